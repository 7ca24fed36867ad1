/*
 * Finds the strip, builds its parts upon it and reports how much of the top of the screen it
 * covers. Without the strip there are no parts, and no inset is told.
 */
#include "client/gameui/play/StatusbarPanel.h"

#include "client/events/GameEventRegistry.h"
#include "client/gameui/play/NetStatusIndicator.h"
#include "client/ui/elements/UIListBox.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName StatusbarField("StatusbarField"), EffectListBox("EffectListBox"), KeptClear("precludeheight");

}  // namespace

StatusbarPanel::StatusbarPanel(UIController& parentController) : UIPanelController(parentController) {
    root = FindElement(layout::Status, StatusbarField);
    if (!root) return;
    parts.push_back(std::make_unique<VitalsPanel>(*this, *root));
    UIElement* const effects = root->NeedDescendant(EffectListBox);
    if (effects && effects->AsListBox()) parts.push_back(std::make_unique<EffectsPanel>(*this, *effects->AsListBox()));
    parts.push_back(std::make_unique<PKStatusIndicator>(*this, *root));
    parts.push_back(std::make_unique<VitaeStatusIndicator>(*this, *root));
    parts.push_back(std::make_unique<NetStatusIndicator>(*this, *root));
    // Comes last, so that the parts exist when the strip is shown and its height is first told.
    StatusbarPanel::SetActive(true);
}

StatusbarPanel::~StatusbarPanel() {
    UIElement* element = root;
    DestroyElement(element);
}

void StatusbarPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    if (!root) return;
    root->SetVisible(IsShown());
    // A hidden strip gives its room back with 0. A negative property is raised to 0, since -1
    // would become a huge unsigned height.
    const int32_t height = IsShown() ? root->GetIntProperty(KeptClear) : 0;
    GameEventRegistry::Tell(game_event::TopInsetChanged, static_cast<uint32_t>(std::max(height, 0)));
}
