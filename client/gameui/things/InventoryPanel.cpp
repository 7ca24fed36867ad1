#include "client/gameui/things/InventoryPanel.h"

#include "client/gameui/things/InventoryPackPanel.h"
#include "client/gameui/things/MoneyBag.h"
#include "client/gameui/things/PaperDollPanel.h"
#include "client/gameui/things/SelectionIconController.h"

namespace {

constexpr UIName Field("InventoryField");
constexpr uint32_t ToggleButton = UIName("InventoryButton"), CloseButton = UIName("InventoryCloseButton"),
                   Released = UIName("mouse_release_on");

}  // namespace

InventoryPanel::InventoryPanel(UIController& parent)
    : UIPanelController(parent), field(UIManager::Get()->FindElement(Field)) {
    ListenToElement(ToggleButton, Released);
    ListenToElement(CloseButton, Released);
    children.push_back(std::make_unique<PaperDollPanel>(*this));
    children.push_back(std::make_unique<InventoryPackPanel>(*this));
    children.push_back(std::make_unique<MoneyBag>(*this));
    children.push_back(std::make_unique<SelectionIconController>(*this));
    InventoryPanel::SetActive(false);
}

void InventoryPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    if (field) field->SetVisible(IsShown());
    for (const auto& child : children)
        child->Refresh();
}

void InventoryPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    SetActive(elementId == ToggleButton && !IsShown());
}
