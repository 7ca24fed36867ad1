/*
 * Lets the player give things to somebody in the land and drag away a shortcut to what is
 * selected. A drop starts a pick in the scene at the cursor, and the frame notices wait until it
 * is done. The target then met is kept, an amount is asked for where there is a choice, and the
 * answer sends the move. Items and money have a question and a target each, so one can be asked
 * about while the other is open.
 */
#include "client/gameui/things/SelectionIconController.h"

#include <algorithm>

#include "client/gameui/common/ItemPicture.h"
#include "client/gameui/common/Player.h"
#include "client/gameui/things/MoneyLimit.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/scene/WorldView.h"
#include "client/scene/picture/LandPick.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"

namespace {

constexpr UIName SelectionField("ItemSelectionField"), SelectionIconName("ItemIcon");

bool CanBeGiven(UIElement& dragged) {
    // Coins pass by their element alone. Anything else needs a container, which a shortcut such as
    // DragSelected makes does not name.
    return dragged.GetId() == CoinsField || DraggedItem::Of(dragged).container != InstanceID::Null;
}

}  // namespace

SelectionIconController::SelectionIconController(UIController& parent)
    : UIPanelController(parent), field(UIManager::Get()->FindElement(SelectionField)) {
    if (!field) return;
    icon = field->NeedDescendant(SelectionIconName);
    field->SetDragInFilter(CanBeGiven);
    ListenToElement(SelectionField, ui_message::NotDragable);
    ListenToElement(SelectionField, ui_message::StopDragItem);
    ListenToMessage(ui_notice::Frame);
    GameEventRegistry::Listen(*this, game_event::AmountChosen);
}

WorldScene* SelectionIconController::Scene() const {
    return GetScreenManager() ? land_pick::SceneOf(GetScreenManager()->GetSceneView()) : nullptr;
}

void SelectionIconController::OnElementMessage(uint32_t, UIElement* sender, uint32_t message, uintptr_t data) {
    if (sender != field) return;
    // The field itself cannot be dragged, so an attempt to do so is the sign to start a drag of
    // the icon instead.
    if (message == ui_message::NotDragable) return DragSelected();
    if (const UIElement* const taken = AcceptedDrop(data)) Drop(*taken);
}

// --- whom he has selected -------------------------------------------------------------------------------------------

void SelectionIconController::DragSelected() {
    const InstanceID selected = weenie_call::Selected(PlayerWeenie());
    const WeenieObject* const object = ObjectMaintainer::Get()->GetWeenieObject(selected);
    if (!icon || !Scene() || !object) return;
    // Picture and item are written afresh for every drag, since the selection may have changed
    // since the last one. The offset puts the icon's middle at the cursor: one of 32 by 32 is
    // moved by -16 and -16.
    ShowItemPicture(*icon, *object);
    DraggedItem{.item = selected}.WriteTo(*icon);
    icon->SetBoolProperty(ui_property::Dragable, true);
    (void)UIManager::Get()->BeginDrag(icon, {-icon->GetWidth() / 2, -icon->GetHeight() / 2});
}

// --- what is dropped on somebody ------------------------------------------------------------------------------------

bool SelectionIconController::PickTarget() {
    WorldScene* const scene = Scene();
    // One pick at a time: a drop during a running pick is refused, so the gift that waits for it
    // is not replaced.
    if (!scene || scene->IsPicking()) return false;
    land_pick::Begin(*scene, UIManager::Get()->GetCursorPlace());
    return true;
}

void SelectionIconController::Drop(const UIElement& taken) {
    const WeenieObject* const player = PlayerWeenie();
    const DraggedItem given = DraggedItem::Of(taken);
    const bool isMoney = taken.GetId() == CoinsField;
    // PickTarget comes last because it starts the pick, which must not happen for a worn item or
    // one the player does not hold directly.
    if (!player || (!isMoney && (given.isWorn || given.container != player->GetID())) || !PickTarget()) return;
    dropped = isMoney ? Gift::Money : Gift::Item;
    if (isMoney) return;
    // The open question was about the item that is now replaced; its answer would otherwise give
    // away the new one.
    itemAmount.Cancel();
    item = given;
}

void SelectionIconController::OnMessage(uint32_t, uintptr_t) {
    if (dropped == Gift::None) return;
    const WorldScene* const scene = Scene();
    if (scene && scene->IsPicking()) return;
    // Taken out before the checks, so a gift is dealt with once, and is dropped when the scene or
    // the player is gone.
    const Gift gift = std::exchange(dropped, Gift::None);
    const WeenieObject* const player = PlayerWeenie();
    if (!scene || !player) return;
    const InstanceID met = land_pick::Found(*scene, player->GetID());
    // Landing on the player himself counts the same as meeting nobody.
    const InstanceID target = met == player->GetID() ? InstanceID::Null : met;
    if (gift == Gift::Item) {
        itemTarget = target;
        AskForItem();
    } else {
        moneyAmount.Ask(InterfaceText("ID_Inventory_MoneyStack"), MostMovableMoney(), InstanceID::Null);
        moneyTarget = target;
    }
}

void SelectionIconController::AskForItem() {
    const WeenieObject* const given = ObjectMaintainer::Get()->GetWeenieObject(item.item);
    // The object may have gone while the pick was running.
    if (!given) return;
    const uint32_t size = std::max(weenie_call::StackSize(given), 1u);
    // A single thing, or one that does not stack, leaves nothing to ask.
    if (!weenie_call::IsStackable(given) || size < 2) return GiveItem(size);
    itemAmount.Ask(weenie_call::NameOfAmount(given, size), std::min(weenie_call::MostTaken(given), size),
                   item.container);
}

void SelectionIconController::GiveItem(uint32_t quantity) {
    // Item and target are cleared even for a quantity of 0, which sends nothing, so a later answer
    // finds nothing to give.
    const DraggedItem given = std::exchange(item, {});
    const InstanceID target = std::exchange(itemTarget, InstanceID::Null);
    if (quantity > 0)
        weenie_call::MoveItem(PlayerWeenie(), given.item, given.container, given.place, target, 0, quantity);
}

void SelectionIconController::OnAmountChosen(uint32_t request, uint32_t amount) {
    if (itemAmount.IsAnswered(request)) {
        GiveItem(amount);
    } else if (moneyAmount.IsAnswered(request) && amount > 0) {
        weenie_call::MoveMoney(PlayerWeenie(), amount, 0, moneyTarget);
    }
}
