#pragma once

// A choice that opens when it is clicked. The popup with its list, and the entries in it, are elements of the menu's
// own layout, which its properties name. While it is open, the popup is a tree of its own in the menu's layer.

#include "client/ui/elements/UIListBox.h"

namespace ui_menu {
constexpr uint32_t Type = UIName("menu");
constexpr uint32_t DisplaySelection = UIName("display_selection");  // to the element that shows the choice
}  // namespace ui_menu

class UIMenu final : public UIElement {
public:
    using UIElement::UIElement;
    ~UIMenu() override;

    // Null when the layout has no text for entries.
    UIText* AddTextItem(const StringInfo& text, int32_t index);
    void Clear();
    UIElement* GetItem(int32_t index) const { return list ? list->GetItem(index) : nullptr; }
    int32_t GetItemCount() const { return list ? list->Count() : 0; }
    UIElement* GetSelectedItem() const { return list ? list->GetSelectedItem() : nullptr; }
    int32_t GetSelectedIndex() const { return list ? list->GetSelectedIndex() : 0; }
    void SelectIndex(int32_t index);
    void SelectItem(UIElement* item);

    void Open();
    void Close();
    bool IsOpen() const { return isOpen; }

    bool IsForClicks() const override { return true; }
    void SetPlaced() override;
    void SetVisible(bool on) override;
    bool SetBoolProperty(uint32_t name, bool value) override;
    void SetMouseOverTop(bool on, bool& isHandled) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

private:
    void MakePopup();
    void PlacePopup();
    bool OpensUp(int32_t height) const;
    void TakePopupAway();
    void UpdateState();

    UILink<> popup;
    UILink<UIListBox> list;  // within it
    platform::Size border;   // what the popup has around its list
    bool isOpen = false;
};
