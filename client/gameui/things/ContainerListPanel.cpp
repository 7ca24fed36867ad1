/*
 * Shows one pack of a container as a list of places, with the icons in front and the empty places
 * behind them. `icons[i]` stands in row i and has the place number firstPlace + i; adding and
 * removing must keep both true. Init binds the list to a container and Reset undoes it. Events
 * about the inventory change single rows or refill the list, and those that come at a bad moment
 * are made up for on the next frame. Drops only send calls: the rows change when the inventory
 * reports it.
 */
#include "client/gameui/things/ContainerListPanel.h"

#include <algorithm>

#include "client/gameui/common/Player.h"
#include "client/gameui/things/MoneyLimit.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName ListName("ContainerListBox"), Background("ItemBackground");
constexpr uint32_t PlaceCountName = UIName("num_slots");

// What has changed in a container.
enum ListChange : uint32_t { All = 0x40000001, Added, Removed, Free, Pending };

}  // namespace

WeenieObject* ContainerListPanel::Container() const {
    // The container is held by id and looked up each time, so once it is gone this gives null
    // instead of a stale pointer.
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    return objects ? objects->GetWeenieObject(container) : nullptr;
}

uint32_t ContainerListPanel::Init(InstanceID itsContainer, UIElement* itsField, uint32_t itsFirstPlace,
                                  uint32_t itsPack) {
    // Reset clears `container`, but the arguments are copies, so SetPlaceCount can pass this
    // panel's own members. A result of 0 can also mean that the list or the container was not
    // found.
    Reset();
    container = itsContainer;
    field = itsField;
    firstPlace = itsFirstPlace;
    pack = itsPack;
    UIElement* const found = field ? field->NeedDescendant(ListName) : nullptr;
    list = found ? found->AsListBox() : nullptr;
    if (!list) return 0;
    list->SetDragInFilter(DraggedItem::IsItemOrCoins);
    ListenToElement(ListName, ui_message::StopDragItem);
    WeenieObject* const object = Container();
    if (!object) return 0;
    constexpr int32_t NotTold = -1;
    // The layout may fix the number of places; without that the container's capacity counts. A
    // told -5 becomes 0, while -1 means that nothing was told.
    const int32_t told = field->GetIntProperty(PlaceCountName, NotTold);
    AddPlaces(told == NotTold ? weenie_call::Capacity(object) : static_cast<uint32_t>(std::max(told, 0)));
    object->Events().Register(game_event::InventoryChanged, *this);
    object->Events().Register(game_event::ObjectLeft, *this);
    GameEventRegistry::Listen(*this, game_event::AmountChosen);
    ListenToMessage(ui_notice::Frame);
    Refill();
    return placeCount;
}

uint32_t ContainerListPanel::SetPlaceCount(uint32_t count) {
    if (count == placeCount || !field) return placeCount;
    // Init reads this property back, so the new number takes the place of the container's
    // capacity.
    field->SetIntProperty(PlaceCountName, static_cast<int32_t>(count));
    return Init(container, field, firstPlace, pack);
}

void ContainerListPanel::Reset() {
    itemAmount.Cancel();
    moneyAmount.Cancel();
    pending = {};
    // Must come before `container` is cleared, since Container looks the object up by that id.
    if (WeenieObject* const object = Container()) object->Events().UnregisterAll(*this);
    if (GameEventRegistry* const events = GameEventRegistry::Get()) events->UnregisterAll(*this);
    StopListeningToElements();
    StopListeningToMessages();
    isOutdated = false;
    // The icons were built on the elements of the list, so they go before the rows do.
    icons.clear();
    if (list) list->Flush();
    list = nullptr;
    container = InstanceID::Null;
    placeCount = 0;
}

void ContainerListPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    if (field) field->SetVisible(on);
}

// --- what is shown --------------------------------------------------------------------------------------------------

// No container is so large that its empty places alone would fill the memory.
void ContainerListPanel::AddPlaces(uint32_t count) {
    constexpr uint32_t Most = 10000;
    placeCount = std::min(count, Most);
    for (uint32_t i = 0; i < placeCount; i++)
        (void)list->AddItemNoLayout(CreateElementFromLayout(layout::Toolbar, Background));
}

void ContainerListPanel::Refill() {
    if (!list) return;
    ClearIcons();
    std::vector<InstanceID> items;
    uint32_t first = 0, count = 0;
    // Brings the contents of the whole container, and with `first` and `count` the stretch that
    // belongs to this pack. With 30 things, first 24 and count 24, the end is 30, and things 24 to
    // 29 go into rows 0 to 5.
    weenie_call::GetContents(Container(), pack, items, first, count);
    const uint64_t end = std::min(items.size(), size_t{first} + count);
    // The list is checked on each round because AddIcon can come back with it gone.
    for (uint64_t index = first; index < end && list; index++)
        AddIcon(items[index], static_cast<uint32_t>(index) - first);
    if (list) list->EndBatch();
}

void ContainerListPanel::ClearIcons() {
    icons.clear();
    // Rows beyond the container's places were added for surplus things and are destroyed; the
    // others stay as empty places. A row taken out of the list has to be destroyed by hand.
    while (static_cast<uint32_t>(list->Count()) > placeCount)
        UIManager::Get()->DestroyElement(list->RemoveItemAtNoLayout(list->Count() - 1));
}

// In the last empty place, which moves there; one more where none is empty.
void ContainerListPanel::AddIcon(InstanceID item, uint32_t row) {
    // Icons leave no gaps: with 3 of them, a thing meant for row 7 goes to row 3. Meant for row 1,
    // it gets the last empty place, which is moved there, so the list keeps its length.
    row = std::min(row, ItemCount());
    UIElement* place = nullptr;
    if (ItemCount() >= static_cast<uint32_t>(list->Count())) {
        place = CreateElementFromLayout(layout::Toolbar, Background);
        if (!place) return;
        (void)list->InsertItemNoLayout(place, static_cast<int32_t>(row));
    } else if (row == ItemCount()) {
        place = list->GetItem(static_cast<int32_t>(row));
    } else {
        place = list->RemoveItemAtNoLayout(list->Count() - 1);
        (void)list->InsertItemNoLayout(place, static_cast<int32_t>(row));
    }
    const DraggedItem shown{.item = item, .container = container, .place = firstPlace + row};
    // Building an icon can set off inventory events. While this is set they only mark the list as
    // outdated, since changing rows now would upset the one being filled.
    isAsking = true;
    auto icon = std::make_unique<ItemIcon>(*place, shown);
    isAsking = false;
    // The list may have been reset meanwhile; the new icon is then simply dropped.
    if (!list) return;
    icons.insert(icons.begin() + row, std::move(icon));
    // The new icon already has its number; those behind it have moved on by one.
    NumberIcons(row + 1);
}

// Its place becomes the last one that is empty.
bool ContainerListPanel::RemoveIcon(InstanceID item) {
    const auto found = std::ranges::find(icons, item, [](const auto& each) { return each->GetItem(); });
    // A thing that is not shown here changes nothing, and the caller then skips the layout.
    if (found == icons.end()) return false;
    const auto row = found - icons.begin();
    icons.erase(found);
    UIElement* const place = list->RemoveItemAtNoLayout(static_cast<int32_t>(row));
    // With 10 places and 11 rows, 10 remain and the emptied row is destroyed. With 10 rows only 9
    // remain, so it goes back in at the end.
    if (static_cast<uint32_t>(list->Count()) >= placeCount) {
        UIManager::Get()->DestroyElement(place);
    } else {
        (void)list->AddItemNoLayout(place);
    }
    NumberIcons(static_cast<size_t>(row));
    return true;
}

void ContainerListPanel::NumberIcons(size_t from) {
    for (size_t row = from; row < icons.size(); row++)
        icons[row]->SetPlace(firstPlace + static_cast<uint32_t>(row));
}

void ContainerListPanel::SetPending(InstanceID item, bool on) {
    for (const auto& each : icons) {
        if (each->GetItem() == item) each->SetPending(on);
    }
}

void ContainerListPanel::OnInventoryChanged(WeenieObject&, InstanceID ofContainer, uint32_t kind, InstanceID item,
                                            uint32_t place) {
    if (ofContainer != container || !list) return;
    // Once one change has been missed, the rows no longer match the inventory and later ones
    // cannot be applied singly. They are left to the refill on the next frame.
    if (isAsking || isOutdated) return void(isOutdated = true);
    switch (kind) {
        case All: return Refill();
        case Added: {
            uint32_t first = 0, count = 0;
            weenie_call::GetPackPlaces(Container(), pack, first, count);
            // The first test keeps the subtraction from wrapping. With firstPlace 24 and count 24,
            // place 30 is row 6, while place 50 lies outside this pack and is ignored.
            if (place < firstPlace || place - firstPlace >= count) return;
            AddIcon(item, place - firstPlace);
            if (list) list->EndBatch();
            return;
        }
        case Removed:
            if (RemoveIcon(item)) list->EndBatch();
            return;
        case Free: return SetPending(item, false);
        case Pending: return SetPending(item, true);
        default: return;
    }
}

void ContainerListPanel::OnMessage(uint32_t, uintptr_t) {
    // The flag is cleared before the refill, so a change that comes during it can set the flag
    // again for the next frame.
    if (std::exchange(isOutdated, false)) Refill();
}

void ContainerListPanel::OnObjectLeft(WeenieObject& source, bool) {
    // Done on the object itself, because Reset looks it up by id and may not find it once it has
    // left.
    source.Events().UnregisterAll(*this);
}

// --- what is dropped ------------------------------------------------------------------------------------------------

uint32_t ContainerListPanel::FindTarget() const {
    const int32_t row = list->IndexOf(list->GetItemUnderCursor());
    // With firstPlace 24 and 5 things, row 9 gives 29, the place right behind the last thing. With
    // no row under the cursor the first place is the target.
    return row < 0 ? firstPlace : firstPlace + std::min(static_cast<uint32_t>(row), ItemCount());
}

void ContainerListPanel::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t data) {
    UIElement* const dropped = sender == list ? AcceptedDrop(data) : nullptr;
    if (!dropped) return;
    const WeenieObject* const player = PlayerWeenie();
    // Coins are told apart first, as they are no item that could be looked up.
    if (dropped->GetId() == CoinsField) return DropMoney();
    const int32_t context = dropped->GetIntProperty(shortcut_property::Source);
    if (context == 0) return DropItem(DraggedItem::Of(*dropped));
    // An icon with a source belongs to another panel, which hears of the drop and acts on it. This
    // is told only for the player's own things.
    if (player && container == player->GetID())
        GameEventRegistry::Tell(game_event::IconDropped, DraggedItem::Of(*dropped).item, FindTarget(),
                                static_cast<uint32_t>(context));
}

void ContainerListPanel::DropItem(const DraggedItem& dropped) {
    const WeenieObject* const player = PlayerWeenie();
    const WeenieObject* const item = ObjectMaintainer::Get()->GetWeenieObject(dropped.item);
    if (!player || !item) return;
    const bool isOwn = container == player->GetID();
    const uint32_t target = FindTarget();
    if (dropped.isWorn) {
        if (isOwn) weenie_call::Unequip(player, dropped.item, target);
        return;
    }
    // What lies in no container can only be taken by the player himself, not put straight into
    // another container.
    if (dropped.container == InstanceID::Null && !isOwn) return;
    if (dropped.container == container && dropped.place == target) return;
    const uint32_t size = std::max(weenie_call::StackSize(item), 1u);
    const Move move{dropped, target, size};
    if (!weenie_call::IsStackable(item) || size < 2) return MoveItem(move, size);
    // The move waits here for the answer, with the target found at the time of the drop, since the
    // cursor will have moved by then.
    pending = move;
    itemAmount.Ask(weenie_call::NameOfAmount(item, size), std::min(weenie_call::MostTaken(item), size),
                   dropped.container, container);
}

void ContainerListPanel::DropMoney() {
    moneyTarget = FindTarget();
    moneyAmount.Ask(InterfaceText("ID_Inventory_MoneyStack"), MostMovableMoney(), InstanceID::Null, container);
}

void ContainerListPanel::OnAmountChosen(uint32_t request, uint32_t amount) {
    if (itemAmount.IsAnswered(request)) {
        // Taking the move out of `pending` makes sure that it is carried out once.
        MoveItem(std::exchange(pending, {}), amount);
    } else if (moneyAmount.IsAnswered(request)) {
        weenie_call::MoveMoney(PlayerWeenie(), amount, moneyTarget, container);
    }
}

// What goes behind the last thing of its own pack leaves its old place first, and the others close up.
void ContainerListPanel::MoveItem(const Move& move, uint32_t amount) const {
    DraggedItem dropped = move.dropped;
    const auto shown = std::ranges::find(icons, dropped.item, [](const auto& each) { return each->GetItem(); });
    const bool isFromHere = dropped.container == container && shown != icons.end();
    if (isFromHere) dropped.place = (*shown)->Shown().place;  // others may have come and gone since it was dropped
    uint32_t target = move.target;
    // With places 0 to 4 filled, thing 1 dropped at 5 goes to 4. If only part of its stack moves,
    // the old place stays filled and the target remains 5.
    if (isFromHere && amount >= move.stackSize && target - firstPlace >= ItemCount()) target--;
    // Compared after the correction: the last thing, at 4, dropped behind itself at 5 also comes
    // to 4, and nothing is sent.
    if (amount == 0 || (dropped.container == container && dropped.place == target)) return;
    weenie_call::MoveItem(PlayerWeenie(), dropped.item, dropped.container, dropped.place, container, target, amount);
}
