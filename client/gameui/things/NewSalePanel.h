#pragma once

// One of his wares, how many of it, and for how much somebody else is to sell it.

#include "client/gameui/things/ShopWindow.h"

class NewSalePanel final : public ShopWindow {
public:
    explicit NewSalePanel(UIController& parent);

private:
    bool Begin() override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnSaleBegun(InstanceID begunItem, uint32_t begunCount) override;
    void OnCatalogClosed(WeenieObject&) override { SetActive(false); }
    void OnConsignmentsClosed(WeenieObject&) override { SetActive(false); }
    void OnAmountChosen(uint32_t request, uint32_t chosen) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;

    void ShowSale();
    void Drop(const UIElement& dropped);
    void Propose();

    InstanceID item = InstanceID::Null;
    uint32_t count = 0;
    uint32_t price = 0;                     // of each
    InstanceID dropped = InstanceID::Null;  // while he is asked how many
};
