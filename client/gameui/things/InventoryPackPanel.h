#pragma once

// The player's four packs, of which one is seen at a time. A thing that is dropped on another one's button goes behind
// all that lies there.

#include "client/gameui/things/ContainerListPanel.h"

class InventoryPackPanel final : public UIPanelController, private GameEventListener {
public:
    explicit InventoryPackPanel(UIController& parent);

private:
    struct Pack {
        std::unique_ptr<ContainerListPanel> list;
        UILink<> button;
    };
    struct Move {
        DraggedItem dropped;
        uint32_t target = 0;
    };

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnCapacityChanged(WeenieObject& source) override;
    void OnAmountChosen(uint32_t request, uint32_t amount) override;

    void ShowPack(size_t index);
    void FitCapacity();
    void DropOn(size_t index, const UIElement& dropped);
    void DropItem(const Pack& pack, const Move& move);

    std::vector<Pack> packs;
    size_t shown = 0;
    Move pending;
    uint32_t moneyTarget = 0;
    AmountQuestion itemAmount, moneyAmount;
};
