#pragma once

// The land as a place for things: what is dropped on somebody there is given to him, and whom the player has selected
// can be dragged away, as a shortcut.

#include "client/gameui/common/AmountQuestion.h"
#include "client/gameui/common/DraggedItem.h"
#include "client/ui/UIController.h"

class WorldScene;

class SelectionIconController final : public UIPanelController, private GameEventListener {
public:
    explicit SelectionIconController(UIController& parent);

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnAmountChosen(uint32_t request, uint32_t amount) override;

    WorldScene* Scene() const;
    bool PickTarget();
    void Drop(const UIElement& dropped);
    void DragSelected();
    void AskForItem();
    void GiveItem(uint32_t quantity);

    enum class Gift : uint8_t { None, Item, Money };

    UILink<> field, icon;
    Gift dropped = Gift::None;  // until it is known on whom
    // He stays the one who gets it, whatever happens while the player is asked how many he means.
    InstanceID itemTarget = InstanceID::Null, moneyTarget = InstanceID::Null;
    DraggedItem item;
    AmountQuestion itemAmount, moneyAmount;
};
