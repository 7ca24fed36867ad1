/*
 * Draws one thing into a place of a list and turns clicks on it into selection, use or
 * examination. Refresh looks the object up and sets picture, tooltip and count; ShowMark sets only
 * the states for waiting, selection and dragging, and is enough when nothing else has changed.
 * Events of the player and of the object lead to one or the other. The elements belong to the
 * place and outlive the icon, so the destructor puts them back to their empty look.
 */
#include "client/gameui/things/ItemIcon.h"

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/ItemPicture.h"
#include "client/gameui/common/Player.h"
#include "client/gameui/common/UsageCursor.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UIManager.h"
#include "client/ui/UITexts.h"
#include "core/ids/Actions.h"

namespace {

constexpr UIName IconName("ItemIcon");
constexpr uint32_t Count = UIName("ItemCount");

// A count of 0 or 1 empties the label; 12 is written as "12".
void ShowCount(const UIElement& place, uint32_t count) {
    UIElement* const label = place.FindDescendantById(Count);
    if (!label) return;
    PString text;
    if (count > 1) text.Format("%u", count);
    label->SetText(LiteralText(text.ToWide()));
}

}  // namespace

ItemIcon::ItemIcon(UIElement& itsPlace, const DraggedItem& item)
    : shown(item), place(&itsPlace), icon(itsPlace.NeedDescendant(IconName)) {
    if (!icon) return;
    shown.WriteTo(*icon);
    icon->SetBoolProperty(ui_property::TooltipsOn, true);
    ListenToElement(IconName, ui_message::MousePressTop);
    GameEventRegistry::Listen(*this, game_event::ObjectAppeared);
    if (WeenieObject* const player = PlayerWeenie()) {
        isSelected = weenie_call::Selected(player) == shown.item;
        player->Events().Register(game_event::SelectionChanged, *this);
        player->Events().Register(game_event::UsageCursorChanged, *this);
    }
    Refresh();
}

// What follows the mouse may be a copy of it.
ItemIcon::~ItemIcon() {
    UIManager* const ui = UIManager::Get();
    const UIElement* const dragged = ui ? ui->GetDragged() : nullptr;
    // Item and container must both match, so a drag of some other thing goes on undisturbed.
    if (dragged && dragged->GetId() == IconName && DraggedItem::Of(*dragged).item == shown.item &&
        DraggedItem::Of(*dragged).container == shown.container)
        ui->CancelDrag();
    if (icon) {
        ShowUsageCursor(*icon, false);
        icon->SetBoolProperty(ui_property::Dragable, false);
        icon->SetState(ui_state::Stateless);
        icon->ReleaseImage();
        icon->SetBoolProperty(ui_property::TooltipsOn, false);  // what its place is for shows again
        icon->ClearTooltipText();
    }
    if (!place) return;
    place->SetState(ui_state::Stateless);
    ShowCount(*place, 0);
}

void ItemIcon::SetPlace(uint32_t newPlace) {
    if (shown.place == newPlace) return;
    shown.place = newPlace;
    // Whoever takes a drop reads the place from the element, so the element must be told as well.
    if (icon) shown.WriteTo(*icon);
}

void ItemIcon::SetPending(bool on) {
    if (isPending == on) return;
    isPending = on;
    ShowMark();
}

void ItemIcon::SetDragable(bool on) {
    isDragable = on;
    ShowMark();
}

void ItemIcon::SetDisplayCount(uint32_t shownCount) {
    count = shownCount;
    Refresh();
}

void ItemIcon::Refresh() {
    if (!icon || !place) return;
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    WeenieObject* const item = objects ? objects->GetWeenieObject(shown.item) : nullptr;
    isUnknown = !item;
    if (item) {
        // Registered here and not in the constructor, because the object may come only later,
        // through OnObjectAppeared.
        item->Events().Register(game_event::ItemChanged, *this);
        item->Events().Register(game_event::LookChanged, *this);
        item->Events().Register(game_event::ObjectLeft, *this);
        // Asking for the name or the picture can end this icon. The weak pointer is a local and
        // can still be asked afterwards; once it has expired, no member may be touched.
        const std::weak_ptr<char> self = life;
        const uint32_t amount = count ? *count : weenie_call::StackSize(item);
        const StringInfo name = weenie_call::NameOfAmount(item, amount);
        if (self.expired()) return;
        icon->SetTooltipText(name);
        ShowItemPicture(*icon, *item);
        if (self.expired()) return;
        ShowCount(*place, amount);
    } else {
        icon->SetTooltipText(InterfaceText("ID_Item_TT_WaitingForServer"));
        icon->ReleaseImage();
        ShowCount(*place, 0);
    }
    ShowMark();
}

void ItemIcon::ShowMark() {
    if (!icon || !place) return;
    // Waiting is shown on the place and selection on the icon, so both can be seen together. While
    // the thing waits it cannot be dragged, whatever SetDragable was told; that wish is kept and
    // counts again afterwards.
    place->SetState(Waits() ? PendingState : ui_state::Stateless);
    icon->SetBoolProperty(ui_property::Dragable, !Waits() && isDragable);
    icon->SetState(isSelected ? SelectedState : ui_state::Stateless);
}

void ItemIcon::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t data) {
    if (sender != icon || isUnknown) return;
    if (data != action::CLICK_LEFT && data != action::CLICK_RIGHT && data != action::DOUBLE_CLICK_LEFT) return;
    const WeenieObject* const player = PlayerWeenie();
    // Selecting comes first, because neither UseSelected nor the examination event is given the
    // item. A pending thing still answers to clicks; an unknown one does not.
    weenie_call::Select(player, shown.item);
    if (data == action::DOUBLE_CLICK_LEFT) weenie_call::UseSelected(player);
    if (data == action::CLICK_RIGHT) GameEventRegistry::Tell(game_event::ExaminationWanted);
}

void ItemIcon::OnObjectAppeared(InstanceID object) {
    if (object == shown.item) Refresh();
}

void ItemIcon::OnLookChanged(WeenieObject& source, const VisualDesc&) {
    if (source.GetID() == shown.item) Refresh();
}

void ItemIcon::OnObjectLeft(WeenieObject& source, bool) {
    source.Events().UnregisterAll(*this);
    if (source.GetID() != shown.item || !icon) return;
    isUnknown = true;
    // ShowMark rather than Refresh, so picture, tooltip and count stay as they were while the
    // place is marked as waiting.
    ShowMark();
}

void ItemIcon::OnSelectionChanged(WeenieObject&, InstanceID object) {
    if (isSelected == (object == shown.item)) return;
    isSelected = !isSelected;
    ShowMark();
}

void ItemIcon::OnUsageCursorChanged(WeenieObject&, bool isShown) {
    if (icon) ShowUsageCursor(*icon, isShown);
}
