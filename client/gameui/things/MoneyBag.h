#pragma once

// The player's money: how much he has. Coins can be dragged out of the bag, and things that are dropped on it are
// melted into money, when he is sure.

#include "client/gameui/common/AmountQuestion.h"
#include "client/gameui/common/DraggedItem.h"
#include "client/objects/WeenieObject.h"
#include "client/ui/UIController.h"

class MoneyBag final : public UIPanelController, private GameEventListener {
public:
    explicit MoneyBag(UIController& parent);
    ~MoneyBag() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnMoneyChanged(WeenieObject& source, uint32_t newAmount) override;
    void OnAmountChosen(uint32_t request, uint32_t chosen) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;

    void ShowAmount(uint32_t newAmount);
    void DragCoins() const;
    void Drop(const DraggedItem& dropped);
    void AskOrMelt();
    void Melt();
    void Forget();

    UILink<> bag;
    uint32_t amount = 0;
    DraggedItem pending;
    uint32_t pendingCount = 0;
    AmountQuestion itemAmount;
    uint32_t question = 0;  // popup
};
