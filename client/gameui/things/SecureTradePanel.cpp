/*
 * Shows a trade between the player and a partner, moved along by game events. A request either
 * opens the field in its waiting state or raises a popup, and the opened event turns it to
 * trading. From then on items come and go in a list for each side, and a marker tells who accepts.
 * Clicks and drops send calls, and the rows and markers change when an event comes back. When the
 * partner ends the trade, the field stays with a message until its delay has passed, which is
 * looked at on each frame notice.
 */
#include "client/gameui/things/SecureTradePanel.h"

#include <algorithm>
#include <utility>

#include "client/gameui/things/MoneyLimit.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TradeCalls.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName TradeField("SecureTradeField"), ItemTemplate("TradeItemTemplate");
constexpr uint32_t TradeCloseButton = UIName("SecureTradeCloseButton"),
                   CancelButton = UIName("SecureTradeCancelButton"), AcceptButton = UIName("AcceptTradeButton"),
                   DeclineButton = UIName("DeclineTradeButton"), PartnerLabel = UIName("PartnerLabel"),
                   EndedText = UIName("EndedText"), Marker = UIName("TradeButtonInner"), Delay = UIName("delay");

// What goes on in the window.
constexpr uint32_t Trading = UIName("trade"), Waiting = UIName("acceptpending"), Ended = UIName("partnerclosed");

// Mark puts one of these on the marker of a side.
constexpr uint32_t Accepted = UIName("accepted"), NotAccepted = UIName("notaccepted");

// Indexed by Side, so the order must stay that of the enum: Self is 0, Other is 1.
constexpr struct {
    uint32_t group, list;
} Sides[] = {
    {UIName("Self"), UIName("TradeListBoxSelf")},
    {UIName("Other"), UIName("TradeListBoxOther")},
};

}  // namespace

SecureTradePanel::SecureTradePanel(UIController& parent)
    : UIPanelController(parent), field(FindElement(layout::Popups, TradeField)) {
    // Nothing is listened to without the field, which is why the event handlers use it unchecked.
    // SetActive is public, so it checks for itself.
    if (!field) return;
    ListenToMessage(ui_notice::Frame);
    for (const uint32_t button : {TradeCloseButton, CancelButton, AcceptButton, DeclineButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    // The lists hear of what is dropped on them, the rows of how a drag that began there has
    // ended. The braces around ItemTemplate give all three the one type that such a loop needs.
    for (const uint32_t place : {Sides[Self].list, Sides[Other].list, uint32_t{ItemTemplate}})
        ListenToElement(place, ui_message::StopDragItem);
    GameEventRegistry::Listen(*this, game_event::PopupAnswered, game_event::AmountChosen);
    ListenToPlayer(game_event::TradeAsked, game_event::TradeOpened, game_event::TradeEnded, game_event::TradeAccepted,
                   game_event::TradeDeclined, game_event::TradeEmptied, game_event::TradeReset,
                   game_event::TradeItemAdded, game_event::TradeItemRemoved);
    // Read once. SideOf compares every owner with it, and anybody else counts as the other side.
    if (const WeenieObject* const player = PlayerWeenie()) self = player->GetID();
    SetActive(false);
}

SecureTradePanel::~SecureTradePanel() {
    if (GetScreenManager()) GetScreenManager()->Popups().DismissPopup(question);
    // The icons were built on rows within the field, so they go before the field does.
    offers = {};
    DestroyElement(field);
}

void SecureTradePanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    // Follows what the base class says is shown, which need not be the same as what was asked for.
    if (field) field->SetVisible(IsShown());
}

void SecureTradePanel::Close() {
    isClosing = false;
    SetActive(false);
}

// --- with whom ------------------------------------------------------------------------------------------------------

// While he is asked, or trades, nobody else can take his partner's place.
void SecureTradePanel::OnTradeAsked(WeenieObject&, InstanceID asker, InstanceID asked, const wpstring& name) {
    const bool isOwnWish = asker == self;
    // A request by somebody else is dropped while a question is known or the field is in use, but
    // not while it merely shows that the last trade has ended. If popup 7 was answered with yes,
    // question is still 7, so a third player is ignored until OnTradeEnded sets it to 0.
    if (!isOwnWish && (question != 0 || (IsActive() && !isClosing))) return;
    // The message about the last trade makes way for the new one, and its closing time no longer
    // counts.
    if (isClosing) Close();
    partner = isOwnWish ? asked : asker;
    partnerName = LiteralText(name);
    // Only the one who asks sees the field at this point. The one who is asked gets the popup, and
    // his field appears with OnTradeOpened.
    if (isOwnWish) {
        SetActive(true);
        field->SetState(Waiting);
        if (UIElement* const label = field->FindDescendantById(PartnerLabel)) label->SetText(partnerName);
    } else if (GetScreenManager()) {
        StringInfo text = InterfaceText("ID_SecureTrade_AcceptTradeText");
        text.SetVariableStringInfo(StringHash("value"), partnerName);
        question = GetScreenManager()->Popups().ShowPopup(*this, text, PopupKind::Confirmation);
    }
}

void SecureTradePanel::OnPopupAnswered(uint32_t popup, bool isYes) {
    // Zero stands for no question, so an answer with that number must not match.
    if (popup == 0 || popup != question) return;
    if (isYes) {
        weenie_call::AcceptTrade(PlayerWeenie(), partner);
    } else {
        // A refusal clears nothing here: partner and question are reset when OnTradeEnded comes.
        weenie_call::EndTrade(PlayerWeenie());
    }
}

// Without his answer when each has asked the other one.
void SecureTradePanel::OnTradeOpened(WeenieObject&) {
    // The popup goes but its number is kept, so that other requests are still turned away.
    if (GetScreenManager()) GetScreenManager()->Popups().DismissPopup(question);
    isClosing = false;
    Empty();
    SetActive(true);
    field->SetState(Trading);
    // Both lists take drops, and OnElementMessage treats them alike: what the player drops on the
    // partner's list is offered by the player, too.
    for (const Side side : {Self, Other}) {
        if (UIListBox* const list = ListOf(side)) list->SetDragInFilter(DraggedItem::IsItemOrCoins);
    }
    // Set here as well, since a trade that the partner asked for has not filled in the label
    // before.
    if (UIElement* const label = field->FindDescendantById(PartnerLabel)) label->SetText(partnerName);
}

void SecureTradePanel::OnTradeEnded(WeenieObject&, InstanceID who, uint32_t) {
    // The number is already 0 when the popup is dismissed, so an answer that came of it would
    // match nothing.
    if (GetScreenManager()) GetScreenManager()->Popups().DismissPopup(std::exchange(question, 0));
    partner = InstanceID::Null;
    Empty();
    // There is nothing to read when the player ended it himself, or when it ended before the field
    // was in use. Otherwise the field stays open, and partnerName, which is not cleared, goes into
    // the message.
    if (!IsActive() || who == self) return Close();
    field->SetState(Ended);
    StringInfo text = InterfaceText("ID_SecureTrade_Ended");
    text.SetVariableStringInfo(StringHash("name"), partnerName);
    if (UIElement* const words = field->FindDescendantById(EndedText)) words->SetText(text);
    // With a delay of 5 at time 100, the first frame later than 105 closes the field.
    closeTime = GameClock::GameTime() + static_cast<double>(field->GetFloatProperty(Delay));
    isClosing = true;
}

void SecureTradePanel::OnMessage(uint32_t, uintptr_t) {
    if (isClosing && GameClock::GameTime() > closeTime) Close();
}

// --- what is offered ------------------------------------------------------------------------------------------------

UIElement* SecureTradePanel::Find(Side side, uint32_t name) const {
    // Both sides use the same name for their marker, so the search has to begin in the group of
    // the side, not in the field.
    const UIElement* const group = field->FindDescendantById(Sides[side].group);
    return group ? group->FindDescendantById(name) : nullptr;
}

UIListBox* SecureTradePanel::ListOf(Side side) const {
    UIElement* const list = Find(side, Sides[side].list);
    // Null also when the element is there but is no list box, so callers test the result once for
    // both.
    return list ? list->AsListBox() : nullptr;
}

void SecureTradePanel::OnTradeItemAdded(WeenieObject&, InstanceID owner, InstanceID item, uint32_t itsAmount) {
    const Side side = SideOf(owner);
    UIListBox* const list = ListOf(side);
    const auto isSame = [item](const Offer& each) { return each.icon->GetItem() == item; };
    // An item is listed once for each side: being told of it again adds no second row.
    if (!list || std::ranges::any_of(offers[side], isSame)) return;
    const UILink<> row = CreateElementFromLayout(layout::Popups, ItemTemplate);
    if (!row || !list->AddItem(row)) return;
    auto icon = std::make_unique<ItemIcon>(*row, DraggedItem{.item = item});
    // Only his own offers can be dragged, as dragging a row away is how an item is withdrawn.
    icon->SetDragable(side == Self);
    icon->SetDisplayCount(itsAmount);
    // It can only be taken out of the trade, and is a shortcut for nobody else.
    if (icon->Icon()) icon->Icon()->SetIntProperty(shortcut_property::Kind, shortcut_kind::None);
    // If the row is no longer in the list, the icon dies with this function instead of staying in
    // offers after Empty has cleared them.
    if (list->IndexOf(row) >= 0) offers[side].push_back({row, std::move(icon)});  // its script may have ended the trade
}

void SecureTradePanel::OnTradeItemRemoved(WeenieObject&, InstanceID owner, InstanceID item) {
    std::vector<Offer>& side = offers[SideOf(owner)];
    const auto found = std::ranges::find(side, item, [](const Offer& each) { return each.icon->GetItem(); });
    if (found == side.end()) return;
    // Erasing the entry destroys its link and its icon, so the row is remembered first. The icon
    // is thus gone before the row it was built on is deleted.
    const UILink<> row = found->row;
    side.erase(found);
    if (UIListBox* const list = row ? ListOf(SideOf(owner)) : nullptr) (void)list->DeleteItem(row);
}

void SecureTradePanel::OnTradeEmptied(WeenieObject&) {
    // Emptying also cancels questions and resets the markers, so it is done only in the trading
    // state and leaves the waiting and the ended field as they are.
    if (field->GetStateId() == Trading) Empty();
}

// A question about an amount was one of this trade alone.
void SecureTradePanel::Empty() {
    amount.Cancel();
    moneyAmount.Cancel();
    pending = InstanceID::Null;
    for (const Side side : {Self, Other}) {
        // The icons go first, then the list drops the rows they were built on.
        offers[side].clear();
        if (UIListBox* const list = ListOf(side)) list->Flush();
        Mark(side, NotAccepted);
    }
}

void SecureTradePanel::OfferItem(const DraggedItem& dropped) {
    const WeenieObject* const item = ObjectMaintainer::Get()->GetWeenieObject(dropped.item);
    // Only what the player holds directly, and does not wear, is offered. An item whose container
    // is anything else is passed over without a word.
    if (!item || dropped.container != self || dropped.isWorn) return;
    // A size of 0 counts as a single item, so that what is offered is at least 1.
    const uint32_t size = std::max(weenie_call::StackSize(item), 1u);
    if (!weenie_call::IsStackable(item) || size < 2)
        return void(weenie_call::OfferItem(PlayerWeenie(), dropped.item, size));
    // The answer brings only a request number and an amount, so the item has to be remembered
    // here.
    pending = dropped.item;
    // For a stack of 20 of which 12 can be taken, the question goes up to 12; if 50 could be
    // taken, up to 20.
    amount.Ask(weenie_call::NameOfAmount(item, size), std::min(weenie_call::MostTaken(item), size), self);
}

// What is given to the partner while he trades is an offer, too: so the rules have it.
void SecureTradePanel::OfferMoney() {
    moneyAmount.Ask(InterfaceText("ID_Inventory_MoneyStack"), MostMovableMoney(), InstanceID::Null);
}

void SecureTradePanel::OnAmountChosen(uint32_t request, uint32_t chosen) {
    // Every amount question answers through this one event, so each is asked whether the request
    // was its own. The money goes to whoever is the partner now; Empty cancels the question when
    // the trade ends.
    if (moneyAmount.IsAnswered(request) && chosen > 0) weenie_call::MoveMoney(PlayerWeenie(), chosen, 0, partner);
    if (!amount.IsAnswered(request)) return;
    // Forgotten even when 0 was chosen, which offers nothing.
    const InstanceID item = std::exchange(pending, InstanceID::Null);
    if (chosen > 0) weenie_call::OfferItem(PlayerWeenie(), item, chosen);
}

// --- who accepts ----------------------------------------------------------------------------------------------------

// Through the plain state, so that the same mark is seen to come again.
void SecureTradePanel::Mark(Side side, uint32_t state) const {
    UIElement* const marker = Find(side, Marker);
    if (!marker) return;
    marker->SetState(ui_state::Stateless);
    marker->SetState(state);
}

void SecureTradePanel::FreeButton(uint32_t button) const {
    // Undoes the ghosting that OnElementMessage does when the button is pressed.
    if (UIElement* const pressed = Find(Self, button)) pressed->SetBoolProperty(ui_property::Ghosted, false);
}

// Without anybody, the player may press the button again.
void SecureTradePanel::OnTradeAccepted(WeenieObject&, InstanceID who) {
    who == InstanceID::Null ? FreeButton(AcceptButton) : Mark(SideOf(who), Accepted);
}

void SecureTradePanel::OnTradeDeclined(WeenieObject&, InstanceID who) {
    who == InstanceID::Null ? FreeButton(DeclineButton) : Mark(SideOf(who), NotAccepted);
}

void SecureTradePanel::OnTradeReset(WeenieObject&) {
    // Unlike Empty, this leaves the items and any open question about an amount alone.
    Mark(Self, NotAccepted);
    Mark(Other, NotAccepted);
}

// --- the mouse ------------------------------------------------------------------------------------------------------

void SecureTradePanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    const WeenieObject* const player = PlayerWeenie();
    if (message == ui_message::StopDragItem) {
        const auto* const drop = reinterpret_cast<const UIDropRecord*>(data);
        if (!drop || !drop->element) return;
        if (elementId != ItemTemplate) {
            // The lists act on a drop that was taken, the rows below on one that nobody took. An
            // own item let go over nothing is withdrawn, while one that lands on a taker stays in
            // the trade as far as this panel is concerned.
            if (!drop->isAccepted) return;
            drop->element->GetId() == CoinsField ? OfferMoney() : OfferItem(DraggedItem::Of(*drop->element));
        } else if (!drop->isAccepted) {
            weenie_call::WithdrawItem(player, InstanceID{drop->element->GetInt64Property(shortcut_property::Data)});
        }
    } else if (elementId == AcceptButton || elementId == DeclineButton) {
        elementId == AcceptButton ? weenie_call::AcceptOffers(player) : weenie_call::DeclineOffers(player);
        // Prevents a second press while the first is on its way. FreeButton lifts it when the
        // event names nobody.
        sender->SetBoolProperty(ui_property::Ghosted, true);
    } else if (isClosing) {
        // The close and cancel buttons come here. Once the partner has ended the trade there is
        // nothing left to end, so the field just closes.
        Close();
    } else {
        // The field stays until OnTradeEnded names the player as the one who ended it.
        weenie_call::EndTrade(player);
    }
}
