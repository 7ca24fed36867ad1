/*
 * Shows the player's money, lets coins be dragged out and melts things that are dropped in. A drop
 * is stored in pending and pendingCount and may pass two questions, first how many of a stack and
 * then whether he is sure, before Melt sends it off. Both questions work on that one stored drop,
 * so there is never more than one under way. Forget ends it at any stage, and Melt, a refusal and
 * the destructor all go through it.
 */
#include "client/gameui/things/MoneyBag.h"

#include <algorithm>
#include <utility>

#include "client/gameui/common/Player.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "core/ids/IntProperties.h"
#include "platform/win/Keys.h"

namespace {

constexpr UIName Bag("MoneyBag"), Amount("AmountLabel");

// A thing with all of these bits is as good as money.
constexpr int32_t KindOfMoney = 0xF0081;

bool CanMelt(UIElement& dragged) {
    const WeenieObject* const player = PlayerWeenie();
    const InstanceID item = DraggedItem::Of(dragged).item;
    return item != InstanceID::Null && weenie_call::HasItem(player, item) && !weenie_call::IsUnmeltable(player, item);
}

}  // namespace

MoneyBag::MoneyBag(UIController& parent) : UIPanelController(parent), bag(UIManager::Get()->FindElement(Bag)) {
    if (!bag) return;
    bag->SetDragInFilter(CanMelt);
    ListenToElement(Bag, ui_message::StopDragItem);
    ListenToElement(Bag, ui_message::NotDragable);
    GameEventRegistry::Listen(*this, game_event::AmountChosen, game_event::PopupAnswered);
    WeenieObject* const player = PlayerWeenie();
    if (player) player->Events().Register(game_event::MoneyChanged, *this);
    // A negative amount counts as 0; the cast alone would turn -1 into 4294967295.
    ShowAmount(player ? static_cast<uint32_t>(std::max(player->GetInt(int_property::Money), 0)) : 0);
}

MoneyBag::~MoneyBag() {
    Forget();
}

void MoneyBag::OnMoneyChanged(WeenieObject&, uint32_t newAmount) {
    ShowAmount(newAmount);
}

void MoneyBag::ShowAmount(uint32_t newAmount) {
    amount = newAmount;
    UIElement* const label = bag ? bag->FindDescendantById(Amount) : nullptr;
    if (!label) return;
    StringInfo text = InterfaceText("ID_Inventory_Amount");
    text.SetVariableUInt(StringHash("value"), amount);
    label->SetText(text);
    if (UIElement* const coins = bag->FindDescendantById(CoinsField))
        coins->SetBoolProperty(ui_property::Dragable, amount > 0);
}

void MoneyBag::OnElementMessage(uint32_t, UIElement* sender, uint32_t message, uintptr_t data) {
    if (sender != bag) return;
    if (message == ui_message::NotDragable) return DragCoins();
    if (const UIElement* const dropped = AcceptedDrop(data)) Drop(DraggedItem::Of(*dropped));
}

void MoneyBag::DragCoins() const {
    UIElement* const coins = bag->FindDescendantById(CoinsField);
    if (amount > 0 && coins)
        (void)UIManager::Get()->BeginDrag(coins, {-coins->GetWidth() / 2, -coins->GetHeight() / 2});
}

void MoneyBag::Drop(const DraggedItem& dropped) {
    const WeenieObject* const player = PlayerWeenie();
    const WeenieObject* const item = ObjectMaintainer::Get()->GetWeenieObject(dropped.item);
    if (!player || !item || dropped.container != player->GetID() || dropped.isWorn) return;
    // An earlier drop and its open question must go before the new one is stored, or a late answer
    // would be applied to the wrong thing.
    Forget();
    pending = dropped;
    pendingCount = weenie_call::StackSize(item);
    // All the bits are needed: 0xF00C1 passes, 0xF0080 does not. Such a thing melts as a whole
    // stack without either question.
    if ((item->GetInt(int_property::Kind) & KindOfMoney) == KindOfMoney) return Melt();
    if (weenie_call::IsStackable(item) && pendingCount > 1) {
        itemAmount.Ask(weenie_call::NameOfAmount(item, pendingCount),
                       std::min(weenie_call::MostTaken(item), pendingCount), dropped.container);
    } else {
        AskOrMelt();
    }
}

void MoneyBag::OnAmountChosen(uint32_t request, uint32_t chosen) {
    if (!itemAmount.IsAnswered(request)) return;
    pendingCount = chosen;
    chosen > 0 ? AskOrMelt() : Forget();
}

void MoneyBag::AskOrMelt() {
    const WeenieObject* const item = ObjectMaintainer::Get()->GetWeenieObject(pending.item);
    // For a stack this runs only after the amount is chosen, so Shift counts if it is held at that
    // moment, not at the drop.
    if (weenie_call::MeltsAtOnce(PlayerWeenie()) || platform::key::IsDown(platform::key::Shift)) return Melt();
    if (!item || !GetScreenManager()) return Forget();
    StringInfo text = InterfaceText("ID_Inventory_DragToMoney");
    text.SetVariableStringInfo(StringHash("name"), weenie_call::NameOfAmount(item, pendingCount));
    question = GetScreenManager()->Popups().ShowPopup(*this, text, PopupKind::Confirmation);
}

void MoneyBag::OnPopupAnswered(uint32_t popup, bool isYes) {
    // 0 stands for no open question, so it must not match.
    if (popup == 0 || popup != question) return;
    // Cleared first, since both branches call Forget, which would otherwise dismiss the popup that
    // was just answered.
    question = 0;
    isYes ? Melt() : Forget();
}

void MoneyBag::Melt() {
    // Copies, because Forget empties both members before the call needs them.
    const DraggedItem melted = pending;
    const uint32_t count = pendingCount;
    Forget();
    weenie_call::Melt(PlayerWeenie(), melted.item, count, melted.place, melted.container);
}

void MoneyBag::Forget() {
    itemAmount.Cancel();
    pending = {};
    pendingCount = 0;
    // The exchange sets question to 0 before DismissPopup runs, so an answer arriving during the
    // dismissal would no longer match.
    if (GetScreenManager()) GetScreenManager()->Popups().DismissPopup(std::exchange(question, 0));
}
