#pragma once

// What somebody sells, a page at a time. Who wants a ware presses a button, or drags the ware into his pack; then he is
// asked how many, and told what it costs. Which wares stand on a page, what he can afford and what becomes of his wish,
// the player's script knows.

#include "client/gameui/things/SaleList.h"
#include "client/gameui/things/ShopWindow.h"

class UIShop;

class ShopPanel final : public ShopWindow {
public:
    explicit ShopPanel(UIController& parent);
    ~ShopPanel() override;

private:
    bool Begin() override;
    void End() override;
    void Turn() override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnShopOpened(WeenieObject& source, const UIShop& shop) override;
    void OnSalesChanged(WeenieObject& source, const UIShop& shop) override;
    void OnStockChanged(WeenieObject& source, InstanceID item, int32_t stock) override;
    void OnSalesPaged(WeenieObject& source, uint32_t first, uint32_t total) override;
    void OnShopClosed(WeenieObject&) override { SetActive(false); }
    void OnCatalogClosed(WeenieObject&) override { SetActive(false); }
    void OnPurchaseAsked(WeenieObject& source, const wpstring& product, uint32_t quantity, const wpstring& currency,
                         uint32_t cost) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void OnAmountChosen(uint32_t request, uint32_t chosen) override;
    void OnIconDropped(InstanceID item, uint32_t place, uint32_t source) override;
    void OnSelectionChanged(WeenieObject& source, InstanceID object) override;

    void ShowSales(const UIShop& shop);
    void ShowPages(uint32_t first, uint32_t total);
    void TurnPage(bool isNext);
    void Sort();
    void Press(UIElement* row, uint32_t action);
    void Choose(InstanceID item, uint32_t place);
    void Buy(uint32_t count);
    void Refuse(const char* reason);

    const uint32_t source;  // of what is dragged out of it
    SaleList sales;
    InstanceID wanted = InstanceID::Null;
    uint32_t wantedPlace = 0;  // in his packs
    double pausesUntil = 0;    // no other page before; 0 when there is no pause
    double sortsAt = 0;        // 0 when nobody wants to
};
