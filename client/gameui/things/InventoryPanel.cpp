/*
 * Opens and closes the inventory window and owns the panels inside it. The toggle button and the
 * close button both end in SetActive, which sets the window's visibility first and then refreshes
 * the children.
 */
#include "client/gameui/things/InventoryPanel.h"

#include "client/gameui/things/InventoryPackPanel.h"
#include "client/gameui/things/MoneyBag.h"
#include "client/gameui/things/PanelNames.h"
#include "client/gameui/things/PaperDollPanel.h"
#include "client/gameui/things/SelectionIconController.h"

namespace {

constexpr UIName InventoryField("InventoryField");
constexpr uint32_t ToggleButton = UIName("InventoryButton"), InventoryCloseButton = UIName("InventoryCloseButton");

}  // namespace

InventoryPanel::InventoryPanel(UIController& parent)
    : UIPanelController(parent), field(UIManager::Get()->FindElement(InventoryField)) {
    ListenToElement(ToggleButton, Released);
    ListenToElement(InventoryCloseButton, Released);
    children.push_back(std::make_unique<PaperDollPanel>(*this));
    children.push_back(std::make_unique<InventoryPackPanel>(*this));
    children.push_back(std::make_unique<MoneyBag>(*this));
    children.push_back(std::make_unique<SelectionIconController>(*this));
    // Comes last, because it refreshes the children, which must exist by then.
    InventoryPanel::SetActive(false);
}

void InventoryPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    if (field) field->SetVisible(IsShown());
    for (const auto& child : children)
        child->Refresh();
}

void InventoryPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    // Only the toggle button can open the window, and only when it is closed; every other case
    // closes it, so the close button never opens anything.
    SetActive(elementId == ToggleButton && !IsShown());
}
