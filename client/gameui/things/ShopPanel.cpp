/*
 * Runs the shop window: it fills a page of sales, turns and sorts pages, and takes the player from
 * a chosen row to a purchase. Events bring the shop, its sales and its stock, and each change of
 * page is asked for by a call whose result comes back as such an event. Turn compares the clock
 * with two times, one for the pause after a page was asked for and one for a sort that waits until
 * typing stops. A purchase goes from Choose, through a question if several can be paid for, to
 * Buy, and may be followed by a popup to confirm it.
 */
#include "client/gameui/things/ShopPanel.h"

#include <utility>

#include "client/gameui/common/DraggedItem.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TradeCalls.h"
#include "client/qualities/records/Adaptors.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"

namespace {

constexpr UIName Shop("Shop"), SortName("SortName"), SortText("SortText"), ShopNextButton("ShopNextButton"),
    ShopPreviousButton("ShopPrevButton");
constexpr uint32_t ShopItemList = UIName("ItemList"), PurchaseButton = UIName("PurchaseButton"),
                   ShopName = UIName("ShopName"), ShopDescription = UIName("ShopDesc"),
                   ShopPortrait = UIName("Portrait"), ShopCloseButton = UIName("ShopCloseButton"),
                   ShopStock = UIName("StockQuantity"), Unavailable = UIName("unavailable");

constexpr uint32_t ShopRowsOfPage = 7;
constexpr double PagePause = 1, TypingPause = 3;  // seconds

// The state changes how the stock looks; the property on the row is what Choose reads to refuse a
// purchase.
void MarkUnavailable(UIElement& row) {
    if (UIElement* const stock = row.FindDescendantById(ShopStock)) stock->SetState(Unavailable);
    row.SetBoolProperty(Unavailable, true);
}

void ShowStock(UIElement& row, const UIShopSale& sale) {
    const bool isRestricted = sale.state == SaleState::Restricted;
    // Restriction goes before stock, so a restricted sale with 5 left still reads as restricted.
    // Of the others, 0 is sold out, a negative stock is unlimited and 12 is shown as a number.
    if (isRestricted || sale.stock == 0) {
        ShowInRow(row, ShopStock, InterfaceText(isRestricted ? "ID_Store_Restricted" : "ID_Store_SoldOut"));
        MarkUnavailable(row);
    } else {
        ShowInRow(row, ShopStock,
                  sale.stock < 0 ? InterfaceText("ID_Store_Unlimited") : QuantityText(static_cast<float>(sale.stock)));
    }
}

}  // namespace

// The number goes with whatever is dragged out of these rows, so that OnIconDropped can tell them
// from those of any other window.
ShopPanel::ShopPanel(UIController& parent) : ShopWindow(parent, Shop), source(NewDragSource()) {
    ListenToPlayer(game_event::ShopOpened, game_event::SalesChanged, game_event::StockChanged, game_event::SalesPaged,
                   game_event::ShopClosed, game_event::CatalogClosed, game_event::PurchaseAsked,
                   game_event::SelectionChanged);
    GameEventRegistry::Listen(*this, game_event::IconDropped, game_event::PopupAnswered, game_event::AmountChosen);
    for (const uint32_t button :
         {uint32_t{ShopNextButton}, uint32_t{ShopPreviousButton}, ShopCloseButton, PurchaseButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    for (const uint32_t message : {KeyInput, CharacterInput, Deactivated})
        ListenToElement(SortText, message);
    ListenToElement(SaleList::Row, ui_message::MousePress);
}

ShopPanel::~ShopPanel() {
    weenie_call::LeaveShop(PlayerWeenie());
}

bool ShopPanel::Begin() {
    UIElement* const sortName = Window()->NeedDescendant(SortName);
    UIElement* const sortText = Window()->NeedDescendant(SortText);
    // The window is refused unless these four exist, which is why later code uses them without a
    // check. The list and the purchase button are not asked for here.
    if (!sortName || !sortText || !Window()->NeedDescendant(ShopNextButton) ||
        !Window()->NeedDescendant(ShopPreviousButton))
        return false;
    sortName->SetVisible(false);
    sortText->SetVisible(false);
    // Sort reads the text as a number.
    if (sortText->AsText()) sortText->AsText()->SetCharacterFilter(UIText::DigitFilter);
    sales.Attach(Find(ShopItemList), Find(PurchaseButton));
    return true;
}

void ShopPanel::End() {
    sales.Attach(nullptr, nullptr);
}

// --- what is sold ---------------------------------------------------------------------------------------------------

void ShopPanel::OnShopOpened(WeenieObject&, const UIShop& shop) {
    SetActive(true);
    if (!IsShown()) return;
    ShowText(ShopName, shop.name);
    ShowText(ShopDescription, shop.description);
    if (UIElement* const portrait = Find(ShopPortrait)) portrait->SetImage(shop.picture, image_mode::Blend);
    const bool isSorted = shop.sortLabel.IsValid();
    if (isSorted) ShowText(SortName, shop.sortLabel);
    // What was typed for the last shop has no meaning in this one.
    ShowText(SortText, LiteralText());
    Find(SortName)->SetVisible(isSorted);
    Find(SortText)->SetVisible(isSorted);
    // A sort still waiting from the last shop must not be sent to this one.
    sortsAt = 0;
    ShowSales(shop);
}

void ShopPanel::OnSalesChanged(WeenieObject&, const UIShop& shop) {
    if (IsShown()) ShowSales(shop);
}

void ShopPanel::ShowSales(const UIShop& shop) {
    ShowPages(shop.firstSale, shop.saleCount);
    sales.Begin();
    for (const UIShopSale& sale : shop.sales) {
        UIElement* const row = MakeElement(SaleList::Row);
        // The rows made so far are kept, and End is still reached to close what Begin opened.
        if (!row) break;
        sales.Add(*row, sale, source);
        ShowStock(*row, sale);
    }
    sales.End();
}

void ShopPanel::OnStockChanged(WeenieObject&, InstanceID item, int32_t stock) {
    // Only sales on the page shown have a row; news of any other item is passed over.
    UIElement* const row = IsShown() ? sales.FindItem(item) : nullptr;
    if (!row) return;
    ShowInRow(*row, ShopStock, stock > 0 ? QuantityText(static_cast<float>(stock)) : InterfaceText("ID_Store_SoldOut"));
    if (stock <= 0) MarkUnavailable(*row);
}

// --- pages ----------------------------------------------------------------------------------------------------------

void ShopPanel::OnSalesPaged(WeenieObject&, uint32_t first, uint32_t total) {
    if (IsShown()) ShowPages(first, total);
}

void ShopPanel::ShowPages(uint32_t first, uint32_t total) {
    const auto show = [this](UIName name, bool isAvailable) {
        UIElement* const button = Find(name);
        // Remembers what the button should be once a pause is over. An unavailable button is
        // ghosted at once, but an available one stays as it is during a pause, and Turn frees it
        // later.
        button->SetBoolProperty(Unavailable, !isAvailable);
        if (!isAvailable || pausesUntil == 0) button->SetBoolProperty(ui_property::Ghosted, !isAvailable);
    };
    show(ShopPreviousButton, first != 0);
    // With 15 sales, the page from 7 has a next one, as 14 is less than 15, and the page from 14
    // has none. The sum is made in 64 bits so that a large first cannot wrap around.
    show(ShopNextButton, uint64_t{first} + ShopRowsOfPage < total);
}

void ShopPanel::TurnPage(bool isNext) {
    isNext ? weenie_call::NextSales(PlayerWeenie()) : weenie_call::PreviousSales(PlayerWeenie());
    // Both are blocked until the pause is over, so that quick clicks do not ask for page after
    // page.
    SetGhosted(ShopNextButton, true);
    SetGhosted(ShopPreviousButton, true);
    pausesUntil = GameClock::GameTime() + PagePause;
}

void ShopPanel::Turn() {
    const double now = GameClock::GameTime();
    // Zero means that no time is set. When both times have come, the pause is ended in this call
    // and the sort follows in the next.
    if (pausesUntil != 0 && now >= pausesUntil) {
        pausesUntil = 0;
        for (const UIName name : {ShopNextButton, ShopPreviousButton})
            SetGhosted(name, Find(name)->GetProperty(Unavailable));
    } else if (sortsAt != 0 && now >= sortsAt) {
        Sort();
    }
}

void ShopPanel::Sort() {
    // Cleared first, so that one wait leads to one sort.
    sortsAt = 0;
    pausesUntil = GameClock::GameTime() + PagePause;
    weenie_call::SortSales(PlayerWeenie(), TypedNumber(SortText));
}

// --- what the player wants ------------------------------------------------------------------------------------------

void ShopPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    if (!IsShown()) return;
    if (elementId == SaleList::Row) {
        Press(sender, static_cast<uint32_t>(data));
    } else if (elementId == SortText) {
        // Each key puts the sort off again: keys at 10 and 11 seconds lead to one sort at 14.
        // Leaving the text makes it due at once.
        sortsAt = GameClock::GameTime() + (message == Deactivated ? 0 : TypingPause);
    } else if (elementId == ShopNextButton || elementId == ShopPreviousButton) {
        TurnPage(elementId == ShopNextButton);
    } else if (elementId == PurchaseButton) {
        // The button names no place, so 0 is passed, where a drop passes the place it was dropped
        // on.
        if (sales.Selected()) Choose(sales.SelectedItem(), 0);
    } else if (elementId == ShopCloseButton) {
        WeenieObject* const player = PlayerWeenie();
        weenie_call::LeaveShop(player);
        // Fired here on the player's own events, to which this panel listens as well, rather than
        // waiting to be told.
        if (player) player->Events().Fire(game_event::ShopClosed, *player);
    }
}

void ShopPanel::Press(UIElement* row, uint32_t action) {
    if (!sales.Has(row) || (action != action::CLICK_LEFT && action != action::CLICK_RIGHT)) return;
    if (row != sales.Selected()) {
        // The row is selected before the game is told, so that OnSelectionChanged finds the same
        // item and does not clear it again.
        sales.Select(row);
        weenie_call::Select(PlayerWeenie(), sales.SelectedItem());
    }
    // A right click examines a row that was already selected, too.
    if (action == action::CLICK_RIGHT) GameEventRegistry::Tell(game_event::ExaminationWanted);
}

void ShopPanel::OnSelectionChanged(WeenieObject&, InstanceID object) {
    // The player has selected something else in the game, so the row gives way.
    if (IsShown() && sales.Selected() && object != sales.SelectedItem()) sales.Select(nullptr);
}

void ShopPanel::OnIconDropped(InstanceID item, uint32_t place, uint32_t from) {
    // The page may have changed during the drag, so the item must still have a row.
    if (IsShown() && from == source && sales.FindItem(item)) Choose(item, place);
}

void ShopPanel::Choose(InstanceID item, uint32_t place) {
    Withdraw();
    const UIElement* const row = sales.FindItem(item);
    if (!row || row->GetProperty(Unavailable)) return Refuse("ID_Store_CantPurchase");
    // Set before Buy or the question, as Buy takes the item and its place from here.
    wanted = item;
    wantedPlace = place;
    const uint32_t most = weenie_call::CountAffordable(PlayerWeenie(), item);
    if (most == 0) return Refuse("ID_Store_CantAfford");
    // With enough for just one there is nothing to choose. With enough for 3, the question goes up
    // to 3.
    if (most == 1) return Buy(1);
    amount.Ask(InterfaceText("ID_Store_ShopStack"), most, InstanceID::Null, InstanceID::Null, 0);
}

void ShopPanel::Refuse(const char* reason) {
    WeenieObject* const player = PlayerWeenie();
    if (player) player->Events().Fire(game_event::MessageShown, *player, InterfaceText(reason), true);
}

void ShopPanel::OnAmountChosen(uint32_t request, uint32_t chosen) {
    if (amount.IsAnswered(request)) Buy(chosen);
}

void ShopPanel::Buy(uint32_t count) {
    // Taking the item out means that a further answer buys nothing. A count of 0 forgets it
    // without buying.
    const InstanceID item = std::exchange(wanted, InstanceID::Null);
    if (item != InstanceID::Null && count > 0) weenie_call::Buy(PlayerWeenie(), item, count, wantedPlace);
}

void ShopPanel::OnPurchaseAsked(WeenieObject&, const wpstring& product, uint32_t quantity, const wpstring& currency,
                                uint32_t cost) {
    if (!IsShown()) return;
    StringInfo text =
        InterfaceText(quantity == 1 ? "ID_Store_ConfirmPurchaseSingular" : "ID_Store_ConfirmPurchasePlural");
    text.SetVariableLiteral(StringHash("product"), product);
    text.SetVariableUInt(StringHash("quantity"), quantity);
    text.SetVariableLiteral(StringHash("trade"), currency);
    text.SetVariableUInt(StringHash("cost"), cost);
    AskWhether(text);
}

void ShopPanel::OnPopupAnswered(uint32_t popup, bool isYes) {
    // Yes and no are both sent on, so a refusal is told as well.
    if (IsShown() && IsAnswered(popup)) weenie_call::AnswerPurchase(PlayerWeenie(), isYes);
}
