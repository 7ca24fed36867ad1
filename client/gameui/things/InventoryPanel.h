#pragma once

// What the player carries: what he wears, his packs, and his money. Here is only the window; each of them has a panel.

#include <memory>
#include <vector>

#include "client/ui/UIController.h"

class InventoryPanel final : public UIPanelController {
public:
    explicit InventoryPanel(UIController& parent);

    void SetActive(bool on) override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    UILink<> field;
    std::vector<std::unique_ptr<UIPanelController>> children;
};
