#include "client/gameui/company/SocialPanel.h"

#include "client/outside/HelpComponent.h"
#include "core/ids/PlayTexts.h"

namespace {

constexpr uint32_t HelpButton = UIName("SocialHelpButton");

}  // namespace

SocialPanel::SocialPanel(UIController& parent)
    : SidePanel(parent, {UIName("SocialField"), UIName("SocialButton"), UIName("SocialCloseButton")}) {
    ListenToElement(HelpButton, ui_message::MouseReleaseOn);
}

void SocialPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    SidePanel::OnElementMessage(elementId, sender, message, data);
    if (elementId == HelpButton && HelpComponent::Get())
        (void)HelpComponent::Get()->ShowTopic(StringHash("ID_Help_Social"), string_table::Help);
}
