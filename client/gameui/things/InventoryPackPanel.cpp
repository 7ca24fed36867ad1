/*
 * Spreads the player's own container over four lists, of which ShowPack makes one visible at a
 * time. The lists share one row of place numbers, one after the other, and the last of them takes
 * up changes in the player's capacity. A drop on a button runs from OnElementMessage to DropOn and
 * there becomes a move or an unequip. Stacks and coins first need an amount, so their target waits
 * in a member until OnAmountChosen brings the answer.
 */
#include "client/gameui/things/InventoryPackPanel.h"

#include <algorithm>

#include "client/gameui/common/Player.h"
#include "client/gameui/things/MoneyLimit.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UITexts.h"

namespace {

constexpr uint32_t ShownButton = UIName("normal_pressed"), LetGo = UIName("mouse_release_off");

struct PackWindow {
    UIName field;
    uint32_t button;
};
constexpr PackWindow Packs[] = {
    {UIName("PackMainContainer"), UIName("PackMainButton")},
    {UIName("PackOneContainer"), UIName("PackOneButton")},
    {UIName("PackTwoContainer"), UIName("PackTwoButton")},
    {UIName("PackThreeContainer"), UIName("PackThreeButton")},
};

}  // namespace

InventoryPackPanel::InventoryPackPanel(UIController& parent) : UIPanelController(parent) {
    WeenieObject* const player = PlayerWeenie();
    uint32_t places = 0;
    for (const PackWindow& names : Packs) {
        Pack& pack = packs.emplace_back();
        pack.list = std::make_unique<ContainerListPanel>(*this);
        pack.button = UIManager::Get()->FindElement(names.button);
        UIElement* const field = UIManager::Get()->FindElement(names.field);
        // The sum of what Init has returned so far is the next list's first place: if the first
        // two return 26 each, the third starts at 52. A missing field or player adds nothing, but
        // the entry in packs is made all the same, so that its indices match those of Packs.
        if (field && player)
            places += pack.list->Init(player->GetID(), field, places, static_cast<uint32_t>(packs.size()) - 1);
        ListenToElement(names.button, Released);
        ListenToElement(names.button, LetGo);
        ListenToElement(names.button, ui_message::StopDragItem);
        if (!pack.button) continue;
        pack.button->SetDragInFilter(DraggedItem::IsItemOrCoins);
    }
    if (player) player->Events().Register(game_event::CapacityChanged, *this);
    GameEventRegistry::Listen(*this, game_event::AmountChosen);
    // Must follow the loop, because it looks for the last list among all four.
    FitCapacity();
    ShowPack(0);
}

void InventoryPackPanel::ShowPack(size_t index) {
    shown = index;
    for (size_t i = 0; i < packs.size(); i++) {
        packs[i].list->SetActive(i == index);
        if (packs[i].button) packs[i].button->SetState(i == index ? ShownButton : ui_state::Normal);
    }
}

void InventoryPackPanel::OnCapacityChanged(WeenieObject&) {
    FitCapacity();
}

// The last pack has what the others leave, and one place when they have more than there is.
void InventoryPackPanel::FitCapacity() {
    const WeenieObject* const player = PlayerWeenie();
    if (!player) return;
    ContainerListPanel& last =
        *std::ranges::max_element(packs, {}, [](const Pack& each) { return each.list->FirstPlace(); })->list;
    // The last list is the one with the highest first place. If that is 78, a capacity of 102
    // gives it 24 places, and a capacity of 70 gives it 1, where the unsigned subtraction would
    // wrap round.
    const uint32_t capacity = weenie_call::Capacity(player);
    (void)last.SetPlaceCount(capacity >= last.FirstPlace() ? capacity - last.FirstPlace() : 1);
}

void InventoryPackPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t message, uintptr_t data) {
    const auto* const pressed = std::ranges::find(Packs, elementId, &PackWindow::button);
    if (pressed == std::end(Packs)) return;
    const auto index = static_cast<size_t>(pressed - Packs);
    if (message == Released) return ShowPack(index);
    if (message == LetGo) return ShowPack(shown);  // it was only held
    if (const UIElement* const dropped = AcceptedDrop(data)) DropOn(index, *dropped);
}

void InventoryPackPanel::DropOn(size_t index, const UIElement& dropped) {
    const WeenieObject* const player = PlayerWeenie();
    const Pack& pack = packs[index];
    if (!player || pack.list->ItemCount() >= pack.list->PlaceCount()) return;
    // The number of things serves as the offset of the place behind them: with a first place of 26
    // and 5 things the target is 31. A full pack was refused above, so the target stays within
    // this pack.
    const uint32_t target = pack.list->FirstPlace() + pack.list->ItemCount();
    const DraggedItem item = DraggedItem::Of(dropped);
    if (dropped.GetId() == CoinsField) {
        moneyTarget = target;
        moneyAmount.Ask(InterfaceText("ID_Inventory_MoneyStack"), MostMovableMoney(), InstanceID::Null);
    } else if (item.isWorn) {
        weenie_call::Unequip(player, item.item, target);
    } else if (index != shown || item.container != player->GetID()) {
        // A thing of the player's own that is dropped on the button of the pack he sees stays
        // where it is. One from another container is still taken in.
        DropItem(pack, {item, target});
    }
}

void InventoryPackPanel::DropItem(const Pack& pack, const Move& move) {
    const WeenieObject* const item = ObjectMaintainer::Get()->GetWeenieObject(move.dropped.item);
    if (!item) return;
    const uint32_t size = weenie_call::StackSize(item);
    if (weenie_call::IsStackable(item) && size > 1) {
        // The whole move is kept, since the answer brings only an amount. He can choose no more
        // than the smaller of the two limits: 20 from MostTaken and a stack of 50 give 20.
        pending = move;
        itemAmount.Ask(weenie_call::NameOfAmount(item, size), std::min(weenie_call::MostTaken(item), size),
                       move.dropped.container, pack.list->GetContainer());
    } else {
        weenie_call::MoveItem(PlayerWeenie(), move.dropped.item, move.dropped.container, move.dropped.place,
                              pack.list->GetContainer(), move.target, std::max(size, 1u));
    }
}

void InventoryPackPanel::OnAmountChosen(uint32_t request, uint32_t amount) {
    const WeenieObject* const player = PlayerWeenie();
    if (!player) return;
    // Both questions are answered through the same event, and the request tells them apart. An
    // amount of 0 moves nothing.
    if (itemAmount.IsAnswered(request) && amount > 0) {
        weenie_call::MoveItem(player, pending.dropped.item, pending.dropped.container, pending.dropped.place,
                              player->GetID(), pending.target, amount);
    } else if (moneyAmount.IsAnswered(request) && amount > 0) {
        weenie_call::MoveMoney(player, amount, moneyTarget, player->GetID());
    }
}
