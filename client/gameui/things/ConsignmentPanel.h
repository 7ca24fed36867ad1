#pragma once

// What somebody else sells for the player. He takes his money here, or what nobody wanted, lays more of a ware to that
// which is for sale, or begins another sale.

#include "client/gameui/things/PlayerFigure.h"
#include "client/gameui/things/SaleList.h"
#include "client/gameui/things/ShopWindow.h"
#include "client/qualities/records/Adaptors.h"

class ConsignmentPanel final : public ShopWindow {
public:
    explicit ConsignmentPanel(UIController& parent);
    ~ConsignmentPanel() override;

    void SetActive(bool on) override;

private:
    bool Begin() override;
    void End() override;
    void Turn() override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnConsignmentsOpened(WeenieObject& source, const UIShop& shop) override;
    void OnConsignmentsChanged(WeenieObject& source, const UIShop& shop) override;
    void OnConsignmentsClosed(WeenieObject&) override { SetActive(false); }
    void OnCatalogClosed(WeenieObject&) override { SetActive(false); }
    void OnSelectionChanged(WeenieObject& source, InstanceID object) override;
    void OnLookChanged(WeenieObject& source, const VisualDesc& look) override;
    void OnMountChanged(WeenieObject&, bool isMounted) override { keepsLook = isMounted; }
    void OnIconDropped(InstanceID item, uint32_t place, uint32_t source) override;
    void OnAmountChosen(uint32_t request, uint32_t chosen) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;

    void ShowSales(const UIShop& shop);
    void ScrollPage(int32_t direction);
    void ShowPageButtons() const;
    void Press(UIElement* row, uint32_t action);
    void DragOver(UIElement* row, uint32_t isOver);
    bool MayRestock(uint32_t sale, InstanceID item) const;
    void Drop(const UIElement& dropped);
    void Take(uint32_t chosen);
    void Collect(const UIElement* row) const;
    void PlacePortrait() const;

    UILink<UIViewport> portrait;
    PlayerFigure figure;
    bool keepsLook = false;  // he rides: his look is that of both
    UIShop shown;
    SaleList sales;

    // What he has dropped. Sale 0: a new one.
    InstanceID item = InstanceID::Null;
    uint32_t sale = 0;
    uint32_t count = 0;
};
