/*
 * Keeps a window's visibility in step with its controller: both buttons and the constructor go
 * through SetActive, which never activates a panel whose field was not found.
 */
#include "client/gameui/common/SidePanel.h"

SidePanel::SidePanel(UIController& parent, const Names& ofParts)
    : UIPanelController(parent), names(ofParts), field(UIManager::Get()->FindElement(names.field)) {
    ListenToElement(names.open, names.openedBy);
    ListenToElement(names.shut, ui_message::MouseReleaseOn);
    // Named with its class, as overrides of derived classes are not reached from here.
    SidePanel::SetActive(false);
}

void SidePanel::SetActive(bool on) {
    UIPanelController::SetActive(on && field);
    if (field) field->SetVisible(IsShown());
}

void SidePanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    if (elementId == names.open) SetActive(!IsShown());
    if (elementId == names.shut) SetActive(false);
}
