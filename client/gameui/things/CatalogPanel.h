#pragma once

// The stores that somebody has: the player enters one of them, or goes to where others sell for him.

#include "client/gameui/things/ShopWindow.h"
#include "client/ui/elements/UIListBox.h"

class UIShop;

class CatalogPanel final : public ShopWindow {
public:
    explicit CatalogPanel(UIController& parent);
    ~CatalogPanel() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnCatalogOpened(WeenieObject& source, const StringInfo& header, const std::vector<UIShop>& shops) override;
    void OnCatalogClosed(WeenieObject& source) override;

    UIListBox* List() const;
    void Add(UIListBox& list, const UIShop& shop, uint32_t selectedBefore);
    void Select(UIElement* field);
    void Press(UIElement& field, uint32_t action);
    void Enter() const;

    UILink<> selected;  // of a store's row, the part that is pressed
};
