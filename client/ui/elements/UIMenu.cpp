/*
 * Makes a drop-down choice out of a popup and the list in it. Placing the menu builds both once
 * from its layout; after that a click opens or closes the popup, which is put into the menu's
 * layer and measured anew on each opening. Notices of button presses and releases close it again,
 * and a new selection in the list is passed on, first to an element that shows it and then to the
 * menu's own listeners. Without a popup or a list the menu stays usable but empty, so the methods
 * check for both.
 */
#include "client/ui/elements/UIMenu.h"

#include <algorithm>

#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"
#include "client/ui/elements/UIText.h"
#include "core/ids/Actions.h"

namespace {

const UIElementType menu("menu", NewElement<UIMenu>);

constexpr uint32_t Popup = UIName("popup"), ListInPopup = UIName("listbox"), TextItem = UIName("text_item");
constexpr uint32_t DefaultSelectedItem = UIName("default_selected_item");
constexpr uint32_t SelectionDisplay = UIName("selection_display");
constexpr uint32_t OpenUp = UIName("open_up");

}  // namespace

// The popup is no child of the menu, so it does not go with it by itself: it leaves the top level
// and the layer first and is then destroyed.
UIMenu::~UIMenu() {
    TakePopupAway();
    UIManager::Get()->DestroyElement(popup);
}

// --- entries --------------------------------------------------------------------------------------------------------

UIText* UIMenu::AddTextItem(const StringInfo& text, int32_t index) {
    UIManager* const manager = UIManager::Get();
    UIElement* const made = manager->CreateLayout(GetLayout()->GetID(), UIName(GetIdProperty(TextItem)));
    UIText* const item = made ? made->AsText() : nullptr;
    // An element that is no text, or that the list does not take, would belong to nobody, so it is
    // destroyed here and the caller gets null.
    if (!item || !list || !list->InsertItemAt(item, index)) {
        if (made) manager->DestroyElement(made);
        return nullptr;
    }
    item->SetText(text);
    return item;
}

void UIMenu::Clear() {
    if (list) list->Flush();
}

void UIMenu::SelectIndex(int32_t index) {
    if (list) list->SelectIndex(index, true);
}

void UIMenu::SelectItem(UIElement* item) {
    if (list) list->SelectItem(item, true);
}

// --- the popup ------------------------------------------------------------------------------------------------------

void UIMenu::SetPlaced() {
    // Placing may happen again. A popup that exists is kept, and one that could not be made is
    // tried again.
    if (!popup) MakePopup();
    UIElement::SetPlaced();
}

void UIMenu::MakePopup() {
    const uint32_t popupId = GetIdProperty(Popup);
    popup = popupId ? UIManager::Get()->CreateLayout(GetLayout()->GetID(), UIName(popupId)) : nullptr;
    if (!popup) return;
    // These two notices serve only to close the popup, so a menu without one does not ask for
    // them.
    ListenToMessage(ui_notice::ButtonPressed);
    ListenToMessage(ui_notice::ButtonReleased);
    UIElement* const found = popup->FindDescendantById(GetIdProperty(ListInPopup));
    list = found ? found->AsListBox() : nullptr;
    if (!list) return;
    // A popup of 120 by 90 with a list of 100 by 80 leaves 20 by 10, which PlacePopup adds to the
    // list's new size. A list larger than its popup counts as no border, not a negative one.
    border = {std::max(popup->GetWidth() - list->GetWidth(), 0), std::max(popup->GetHeight() - list->GetHeight(), 0)};
    ListenToElement(list->GetId(), ui_list::NewSelection);
    // Comes after the listening has begun, so that the first choice can be heard like later ones.
    if (const uint32_t first = GetIdProperty(DefaultSelectedItem)) list->SelectById(first, true);
}

// Where it is told to, or where there is room above alone.
bool UIMenu::OpensUp(int32_t height) const {
    // In a layer 600 high, a menu at 500 and 20 high leaves 81 below. A popup of 200 does not fit
    // there but fits into the 500 above, so it opens up. Where it fits on neither side it opens
    // down.
    const int32_t top = GetRootRelativePlace().y, room = GetRootLayer()->Area().Height() - (top + GetHeight() - 1);
    return GetProperty(OpenUp) || (height > room && height <= top);
}

// As large as its entries need, in the middle below the menu or above it.
void UIMenu::PlacePopup() {
    // Only for a menu with a list and a layer, which Open has checked. The widest entry gives the
    // width and the sum of all gives the height; without entries the border alone remains.
    int32_t width = 0, height = 0;
    for (int32_t i = 0; i < list->Count(); i++) {
        width = std::max(width, list->GetItem(i)->GetWidth());
        height += list->GetItem(i)->GetHeight();
    }
    list->SetSize(width, height);
    list->ResetView();  // it may have followed its selection while it was smaller
    width += border.width;
    height += border.height;
    popup->SetSize(width, height);
    const platform::Point place = GetRootRelativePlace();
    // A popup 120 wide under a menu 80 wide at 200 begins at 180. Below, it covers the last pixel
    // row of the menu; above, it ends where the menu begins.
    popup->MoveTo(place.x - (width - GetWidth()) / 2, OpensUp(height) ? place.y - height : place.y + GetHeight() - 1);
}

void UIMenu::Open() {
    if (isOpen || !popup || !list || !GetRootLayer()) return;
    popup->AttachToLayer(GetRootLayer());
    UIManager::Get()->AddTopLevel(*popup);
    PlacePopup();
    popup->Invalidate();
    // Must be set before UpdateState, which derives the state from it.
    isOpen = true;
    UpdateState();
    SendMessage(ui_message::Opened);
}

// It knows the menu's layer only while that is sure to be there.
void UIMenu::TakePopupAway() {
    if (!popup) return;
    UIManager::Get()->RemoveTopLevel(*popup);
    popup->AttachToLayer(nullptr);
}

void UIMenu::Close() {
    if (!isOpen) return;
    TakePopupAway();
    isOpen = false;
    UpdateState();
    SendMessage(ui_message::Closed);
}

void UIMenu::UpdateState() {
    // An open menu stays in its open state wherever the cursor is, and ghosted overrides both.
    // Since an equal state is not set again, this may be called after any change.
    uint32_t wanted = isOpen ? ui_state::Open : IsMouseOverTop() ? ui_state::Rollover : ui_state::Closed;
    if (GetProperty(ui_property::Ghosted)) wanted = ui_state::Ghosted;
    if (wanted != GetStateId()) SetState(wanted);
}

void UIMenu::SetVisible(bool on) {
    UIElement::SetVisible(on);
    // The popup hangs in the layer and not under the menu, so hiding the menu or something above
    // it would leave the popup standing.
    if (!IsVisibleInTree()) Close();
}

bool UIMenu::SetBoolProperty(uint32_t name, bool value) {
    const bool isChanged = UIElement::SetBoolProperty(name, value);
    if (name != ui_property::Ghosted) return isChanged;
    // The property is already set here, so Close goes straight to the ghosted state. The update
    // after it serves a menu that was closed, or that is no longer ghosted.
    if (value) Close();
    UpdateState();
    return isChanged;
}

// --- the player -----------------------------------------------------------------------------------------------------

void UIMenu::SetMouseOverTop(bool on, bool& isHandled) {
    UIElement::SetMouseOverTop(on, isHandled);
    UpdateState();
}

void UIMenu::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    if (IsMoving() || IsResizing() || GetProperty(ui_property::Ghosted) || action != action::CLICK_LEFT) return;
    isOpen ? Close() : Open();
    isHandled = true;
}

// A click elsewhere closes the popup, and so does the choice of an entry.
void UIMenu::OnMessage(uint32_t message, uintptr_t data) {
    UIElement::OnMessage(message, data);
    // Over the menu itself the click belongs to OnMousePress. If the popup were closed here as
    // well, that press would open it again.
    if (!isOpen || IsMouseOver()) return;
    const bool isOverPopup = popup && popup->IsMouseOver(), isOverList = list && list->IsMouseOver();
    if (message == ui_notice::ButtonPressed && !isOverPopup) Close();
    // A press on the popup leaves it open so that the list can take the choice, and the release
    // over the list then closes it. A release on the border around the list changes nothing.
    if (message == ui_notice::ButtonReleased && (!isOverPopup || isOverList)) Close();
}

void UIMenu::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    UIElement::OnElementMessage(elementId, sender, message, data);
    if (!list || sender != list || message != ui_list::NewSelection) return;
    const uint32_t display = GetIdProperty(SelectionDisplay);
    if (UIElement* const element = display ? FindDescendantById(display) : nullptr)
        element->OnElementMessage(GetId(), this, ui_menu::DisplaySelection,
                                  static_cast<uintptr_t>(list->GetSelectedIndex()));
    const UIElement* const chosen = list->GetSelectedItem();
    // Sent under the menu's own name with the id of the chosen entry, or 0 for none, so that
    // listeners need not know the list.
    SendMessage(ui_list::NewSelection, chosen ? chosen->GetId() : 0);
}
