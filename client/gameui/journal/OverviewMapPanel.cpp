#include "client/gameui/journal/OverviewMapPanel.h"

#include "core/ids/Layouts.h"

namespace {

constexpr UIName OverviewWindow("OverviewMap"), OverviewTitle("Panel_Label_OverviewMap"),
    OverviewArea("OverviewMapClientArea");
constexpr uint32_t OverviewCloseButton = UIName("OverviewMapCloseButton");

}  // namespace

OverviewMapPanel::OverviewMapPanel(UIController& parent) : UIPanelController(parent) {
    ListenToElement(OverviewCloseButton, ui_message::MouseReleaseOn);
    OverviewMapPanel::SetActive(false);
}

OverviewMapPanel::~OverviewMapPanel() {
    DestroyElement(window);
}

void OverviewMapPanel::ShowPart(uint32_t part) {
    SetActive(true);
    if (title) title->SetState(part);
    if (map) map->SetState(part);
}

void OverviewMapPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    if (on && !window) {
        window = FindElement(layout::Popups, OverviewWindow);
        title = window ? window->NeedDescendant(OverviewTitle) : nullptr;
        map = window ? window->NeedDescendant(OverviewArea) : nullptr;
    }
    const bool isWhole = title && map;
    if (on && isWhole) return window->SetVisible(IsShown());
    title = map = nullptr;
    DestroyElement(window);
}

void OverviewMapPanel::Refresh() {
    UIPanelController::Refresh();
    SetActive(IsShown());
}

void OverviewMapPanel::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) {
    SetActive(false);
}
