/*
 * Shows the player's sales as rows and takes what he drops on them. Each opening or change copies
 * the shop into `shown` and builds the rows anew; later drops are checked against that copy. A
 * drop runs through Drop, a question for the amount where there is a stack, and Take, which either
 * announces a new sale or asks for a confirmation that ends in Restock. `item`, `sale` and `count`
 * carry the drop from step to step. The portrait is an element of its own beside the window, so it
 * is moved, shown and destroyed separately.
 */
#include "client/gameui/things/ConsignmentPanel.h"

#include <algorithm>

#include "client/gameui/common/DraggedItem.h"
#include "client/gameui/things/ConsignmentFee.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UITexts.h"
#include "core/ids/Actions.h"
#include "core/ids/IntProperties.h"

namespace {

constexpr UIName Consignment("Consignment"), ConsignmentPortrait("Portrait");
constexpr uint32_t ItemList = UIName("ItemList"), ConsignmentName = UIName("ConsignmentName"),
                   Description = UIName("ConsignmentDesc"), ConsignmentNextButton = UIName("ConsignmentNextButton"),
                   ConsignmentPreviousButton = UIName("ConsignmentPrevButton"),
                   ConsignmentCloseButton = UIName("ConsignmentCloseButton"),
                   NewButton = UIName("NewConsignmentButton"), CollectButton = UIName("CollectConsignmentButton"),
                   Stock = UIName("StockQuantity"), SaleId = UIName("SaleID"), Sold = UIName("sold"),
                   Expired = UIName("expired"), Active = UIName("active"), RelativeX = UIName("relative_x_position"),
                   RelativeY = UIName("relative_y_position");

constexpr int32_t ConsignmentRowsOfPage = 7;

void ShowState(UIElement& row, const UIShopSale& sale) {
    const bool isSold = sale.state == SaleState::Sold, isExpired = sale.state == SaleState::Expired;
    // The row carries the key of its sale, and SaleOf reads it back when the row is pressed,
    // collected or dropped on. `Sold` serves twice: as a property, which Collect reads later, and
    // as the state of the stock field.
    row.SetIntProperty(SaleId, static_cast<int32_t>(sale.key));
    if (isSold) row.SetBoolProperty(Sold, true);
    if (isExpired) row.SetBoolProperty(Expired, true);
    ShowInRow(row, Stock, InterfaceText(isSold ? "ID_Store_Sold" : isExpired ? "ID_Store_Expired" : "ID_Store_Active"));
    if (UIElement* const field = row.FindDescendantById(Stock))
        field->SetState(isSold ? Sold : isExpired ? Expired : Active);
}

uint32_t SaleOf(const UIElement* row) {
    return row ? static_cast<uint32_t>(row->GetIntProperty(SaleId)) : 0;
}

// Things without an entity are of one kind when they share their base.
bool IsOfKind(const WeenieObject& thing, const UIShopSale& sale) {
    // If either side has an entity, the two must be equal: 5 matches 5, but 5 does not match 0.
    // Only when both are 0 are the bases compared, and a ware that the client does not know
    // matches nothing.
    if (sale.entity || thing.GetEntityDataID()) return sale.entity == thing.GetEntityDataID();
    const WeenieObject* const ware = ObjectMaintainer::Get()->GetWeenieObject(sale.object);
    return ware && ware->GetQualities().GetID() == thing.GetQualities().GetID();
}

}  // namespace

ConsignmentPanel::ConsignmentPanel(UIController& parent) : ShopWindow(parent, Consignment) {
    ListenToPlayer(game_event::ConsignmentsOpened, game_event::ConsignmentsChanged, game_event::ConsignmentsClosed,
                   game_event::CatalogClosed, game_event::SelectionChanged, game_event::LookChanged,
                   game_event::MountChanged);
    GameEventRegistry::Listen(*this, game_event::IconDropped, game_event::PopupAnswered, game_event::AmountChosen);
    for (const uint32_t button :
         {ConsignmentNextButton, ConsignmentPreviousButton, ConsignmentCloseButton, NewButton, CollectButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    // The portrait does not move with the window by itself, so it is placed again whenever the
    // window moves.
    ListenToElement(Consignment, ui_message::LocationChanged);
    ListenToElement(ItemList, ui_message::StopDragItem);
    ListenToElement(SaleList::Row, ui_message::MousePress);
    ListenToElement(SaleList::Row, ui_message::MouseOver);
}

ConsignmentPanel::~ConsignmentPanel() {
    weenie_call::LeaveShop(PlayerWeenie());
    // End is called here because a virtual call from the base's destructor would no longer reach
    // this class.
    End();
}

bool ConsignmentPanel::Begin() {
    sales.Attach(Find(ItemList), Find(CollectButton));
    if (!sales.List()) return false;
    // Takes only items that lie in some container, so neither coins nor things without one can be
    // dropped here.
    sales.List()->SetDragInFilter([](UIElement& dragged) {
        return DraggedItem::IsItem(dragged) && DraggedItem::Of(dragged).container != InstanceID::Null;
    });
    // The portrait may be missing, or be no viewport. The window opens all the same, and the code
    // that uses the portrait checks for it.
    portrait = dynamic_cast<UIViewport*>(FindElement(layout::Popups, ConsignmentPortrait));
    // His face, which some have lower than others.
    constexpr int32_t BentRace = 8;
    const WeenieObject* const player = PlayerWeenie();
    const bool isBent = player && player->GetInt(int_property::Race) == BentRace;
    if (portrait) figure.ShowIn(portrait, {.middle = isBent ? 0.625f : 0.875f, .shown = 0.25f});
    return true;
}

void ConsignmentPanel::End() {
    sales.Attach(nullptr, nullptr);
    // The figure is hidden before the viewport it is shown in is destroyed.
    figure.Hide();
    UIElement* own = portrait;
    if (own) DestroyElement(own);
    portrait = nullptr;
}

void ConsignmentPanel::SetActive(bool on) {
    // The base goes first, and the portrait then follows IsShown rather than `on`, so that it
    // matches what has become of the window.
    ShopWindow::SetActive(on);
    if (!portrait) return;
    PlacePortrait();
    portrait->SetVisible(IsShown());
}

void ConsignmentPanel::PlacePortrait() const {
    if (!portrait || !Window()) return;
    const platform::Point place = Window()->GetScreenPlace();
    // The portrait's place is an offset from the window's corner: a window at 200, 100 and an
    // offset of 15, 20 put it at 215, 120.
    portrait->MoveTo(place.x + portrait->GetIntProperty(RelativeX), place.y + portrait->GetIntProperty(RelativeY));
}

void ConsignmentPanel::OnLookChanged(WeenieObject&, const VisualDesc& look) {
    // While he rides, new looks are not passed on, and the figure keeps the last one it was given.
    if (portrait && !keepsLook) figure.SetLook(look);
}

// --- what is for sale -----------------------------------------------------------------------------------------------

void ConsignmentPanel::OnConsignmentsOpened(WeenieObject&, const UIShop& shop) {
    SetActive(true);
    // ShowSales uses the list without a check, so it is called only while the window is shown.
    if (!IsShown()) return;
    ShowText(ConsignmentName, shop.name);
    ShowText(Description, shop.description);
    ShowSales(shop);
}

void ConsignmentPanel::OnConsignmentsChanged(WeenieObject&, const UIShop& shop) {
    if (IsShown()) ShowSales(shop);
}

void ConsignmentPanel::ShowSales(const UIShop& shop) {
    // MayRestock and Take look sales up in this copy, so it has to be replaced together with the
    // rows.
    shown = shop;
    sales.Begin();
    for (const UIShopSale& each : shown.sales) {
        UIElement* const row = MakeElement(SaleList::Row);
        if (!row) break;
        // Each row gets a drag source number of its own. When its icon is dropped elsewhere,
        // FindSource leads from that number back to the row.
        sales.Add(*row, each, NewDragSource());
        ShowState(*row, each);
    }
    // One more row at the end that belongs to no sale. It counts in the list's length, and so in
    // the scrolling below.
    if (UIElement* const spare = MakeElement(SaleList::Row)) (void)sales.List()->AddItemNoLayout(spare);
    sales.End();
    ShowPageButtons();
}

void ConsignmentPanel::ScrollPage(int32_t direction) {
    UIListBox& list = *sales.List();
    // Goes seven rows on, but never past the last full page: with 20 rows and row 10 on top, the
    // next would be 17 and is held at 13. With fewer than seven rows the limit would be negative,
    // so it is raised to 0.
    const int32_t top = std::clamp(list.GetTopRow() + direction * ConsignmentRowsOfPage, 0,
                                   std::max(list.Count() - ConsignmentRowsOfPage, 0));
    const int32_t height = list.Count() > 0 ? list.GetItem(0)->GetHeight() : 0;
    list.SetIntProperty(ui_list::View[1], top * height);
    ShowPageButtons();
}

void ConsignmentPanel::ShowPageButtons() const {
    const int32_t top = sales.List()->GetTopRow();
    SetGhosted(ConsignmentPreviousButton, top == 0);
    // With 20 rows this is grey from top row 13 on. With seven rows or fewer both buttons are
    // grey.
    SetGhosted(ConsignmentNextButton, top >= sales.List()->Count() - ConsignmentRowsOfPage);
}

// The wheel scrolls, too.
void ConsignmentPanel::Turn() {
    ShowPageButtons();
}

// --- what the player does -------------------------------------------------------------------------------------------

void ConsignmentPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    if (!IsShown()) return;
    WeenieObject* const player = PlayerWeenie();
    switch (elementId) {
        case Consignment: return PlacePortrait();
        case SaleList::Row:
            // Both messages come from the same rows, and `data` means something different in each:
            // whether the cursor is over the row, or which button was pressed.
            return message == ui_message::MouseOver ? DragOver(sender, static_cast<uint32_t>(data))
                                                    : Press(sender, static_cast<uint32_t>(data));
        case ItemList: {
            const UIElement* const dropped = sender == sales.List() ? AcceptedDrop(data) : nullptr;
            return dropped ? Drop(*dropped) : void();
        }
        case ConsignmentNextButton: return ScrollPage(1);
        case ConsignmentPreviousButton: return ScrollPage(-1);
        case CollectButton: return Collect(sales.Selected());
        // A new sale without a ware: no item and an amount of 0. Take tells the same event with
        // both filled in.
        case NewButton: GameEventRegistry::Tell(game_event::SaleBegun, InstanceID::Null, 0u); return;
        default:
            // The call leaves the sales; the event after it is what closes this window, through
            // OnConsignmentsClosed.
            weenie_call::LeaveConsignments(player);
            if (player) player->Events().Fire(game_event::ConsignmentsClosed, *player);
    }
}

void ConsignmentPanel::Press(UIElement* row, uint32_t action) {
    if (!sales.Has(row) || (action != action::CLICK_LEFT && action != action::CLICK_RIGHT)) return;
    if (row != sales.Selected()) sales.Select(row);
    // The row is marked before its item is selected, so that OnSelectionChanged finds the two
    // equal and leaves the mark alone. The examination event names no object, so it comes after
    // the selection.
    weenie_call::Select(PlayerWeenie(), sales.SelectedItem());
    if (action == action::CLICK_RIGHT) GameEventRegistry::Tell(game_event::ExaminationWanted);
}

void ConsignmentPanel::OnSelectionChanged(WeenieObject&, InstanceID object) {
    if (IsShown() && sales.Selected() && object != sales.SelectedItem()) sales.Select(nullptr);
}

void ConsignmentPanel::Collect(const UIElement* row) const {
    // Tells along with the key whether the sale was sold, as ShowState noted it in the row.
    // Without a row nothing happens.
    if (row) weenie_call::Collect(PlayerWeenie(), SaleOf(row), row->GetProperty(Sold));
}

void ConsignmentPanel::OnIconDropped(InstanceID, uint32_t, uint32_t from) {
    // Dragging a row's icon into the player's own things collects that sale. Sources that are not
    // of these rows find no row and are passed over, and the place of the drop is not used.
    if (IsShown()) Collect(sales.FindSource(from));
}

// --- what he brings -------------------------------------------------------------------------------------------------

bool ConsignmentPanel::MayRestock(uint32_t ofSale, InstanceID brought) const {
    const WeenieObject* const thing = ObjectMaintainer::Get()->GetWeenieObject(brought);
    UIShopSale found;
    // An expired sale can still be restocked, a sold one cannot. The ware must be stackable, and
    // more than one of it must be takeable.
    return thing && weenie_call::IsStackable(thing) && weenie_call::MostTaken(thing) > 1 &&
           shown.FindSale(ofSale, found) && found.state != SaleState::Sold && IsOfKind(*thing, found);
}

// Shows to which sale it would go.
void ConsignmentPanel::DragOver(UIElement* row, uint32_t isOver) {
    const UIElement* const dragged = UIManager::Get()->GetDragged();
    if (!dragged || !sales.List() || sales.List()->IndexOf(row) < 0) return;
    const auto from = static_cast<uint32_t>(dragged->GetIntProperty(shortcut_property::Source));
    // A row's own icon dragged across the list is no ware being brought, so it marks nothing.
    if (from != 0 && sales.FindSource(from)) return;
    if (isOver == 0) {
        if (row == sales.Selected()) sales.Select(nullptr);
    } else if (row != sales.Selected() || isOver != 1) {
        sales.Select(MayRestock(SaleOf(row), DraggedItem::Of(*dragged).item) ? row : nullptr);
    }
}

void ConsignmentPanel::Drop(const UIElement& dropped) {
    const auto from = static_cast<uint32_t>(dropped.GetIntProperty(shortcut_property::Source));
    const InstanceID brought = DraggedItem::Of(dropped).item;
    const WeenieObject* const thing = ObjectMaintainer::Get()->GetWeenieObject(brought);
    if ((from != 0 && sales.FindSource(from)) || !thing || !PlayerWeenie()) return;
    // An earlier question is withdrawn before the fields change, because OnPopupAnswered sends
    // what stands in them and not what the popup showed.
    Withdraw();
    item = brought;
    sale = SaleOf(sales.List()->GetItemUnderCursor());
    // What does not fit the sale under the cursor is not refused: it begins a new sale.
    if (!MayRestock(sale, item)) sale = 0;
    // A stack size of 0 counts as one thing, and one thing needs no question about the amount.
    const uint32_t size = std::max(weenie_call::StackSize(thing), 1u);
    if (size == 1) return Take(1);
    amount.Ask(InterfaceText(sale ? "ID_Store_ConsignmentRestockStack" : "ID_Store_ConsignmentSellStack"), size,
               InstanceID::Null);
}

void ConsignmentPanel::OnAmountChosen(uint32_t request, uint32_t chosen) {
    // The event is shared with other askers, so the request must be this panel's own. An amount of
    // 0 drops the matter.
    if (amount.IsAnswered(request) && IsShown() && chosen > 0) Take(chosen);
}

void ConsignmentPanel::Take(uint32_t chosen) {
    if (sale == 0) {
        GameEventRegistry::Tell(game_event::SaleBegun, item, chosen);
        return;
    }
    UIShopSale found;
    const WeenieObject* const thing = ObjectMaintainer::Get()->GetWeenieObject(item);
    // The sale is looked up again, as `shown` may have been replaced while the player chose the
    // amount.
    if (!thing || !shown.FindSale(sale, found)) return;
    count = chosen;
    StringInfo text = InterfaceText("ID_Store_ConsignmentConfirmRestock");
    text.SetVariableStringInfo(StringHash("product"), NameOf(*thing, count));
    // The fee is rounded up: a share of 0.25 on a price of 3 for 5 pieces is 3.75, so 4 is shown.
    text.SetVariableUInt(StringHash("cost"), ConsignmentFee(found.cost, count));
    AskWhether(text);
}

void ConsignmentPanel::OnPopupAnswered(uint32_t popup, bool isYes) {
    if (!IsAnswered(popup) || !IsShown()) return;
    // Sends the fields as Drop and Take left them; a sale of 0 never comes this far as a restock.
    if (isYes && sale && item != InstanceID::Null && count) weenie_call::Restock(PlayerWeenie(), item, count, sale);
}
