/*
 * Turns clicks on the land, keys and events into the player's selection. A click starts a pick in
 * the scene, and each frame message looks whether it has ended; FinishPick then selects what was
 * found and uses or examines it if that was asked. Keys and wishes told by other parts of the game
 * meet in SelectBy. The panel also listens to the objects it learns of, so that when the selected
 * one leaves or dies it can clear the selection or look for an enemy instead.
 */
#include "client/gameui/play/ItemSelectionPanel.h"

#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/gameui/common/UsageCursor.h"
#include "client/gameui/play/TargetCycle.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/input/DirectInputManager.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/scene/WorldView.h"
#include "client/scene/picture/LandPick.h"
#include "client/ui/UIScreenManager.h"
#include "core/ids/Actions.h"
#include "core/ids/BoolProperties.h"
#include "core/ids/IntProperties.h"
#include "core/ids/Layouts.h"
#include "core/ids/OtherProperties.h"

namespace {

constexpr UIName Field("ItemSelectionField");

// The selection and the target of the movement must name the same object, so the panel changes
// them together, here. Null clears both.
void Select(WeenieObject& player, InstanceID object) {
    weenie_call::Select(&player, object);
    if (PlayerMovementControl* const movement = PlayerMovementControl::Get()) movement->SetPlayerTarget(object);
}

InstanceID Selected() {
    return weenie_call::Selected(PlayerWeenie());
}

WorldScene* SceneOf(const UIController& panel) {
    const UIScreenManager* const screens = panel.GetScreenManager();
    return screens ? land_pick::SceneOf(screens->GetSceneView()) : nullptr;
}

// Some see and take hold of whatever there is.
bool MayPickAll(const WeenieObject& player) {
    // The six lowest bits must all be set: 0x3F and 0x7F pass, 0x1F does not.
    constexpr int32_t All = 0x3F;
    return (player.GetInt(int_property::Kind) & All) == All;
}

}  // namespace

ItemSelectionPanel::ItemSelectionPanel(UIController& parent)
    : UIPanelController(parent), field(FindElement(layout::Popups, Field)) {
    ListenToElement(Field, ui_message::MousePressTop);
    ListenToMessage(ui_notice::ActionPressed);
    ListenToMessage(ui_notice::Frame);
    GameEventRegistry::Listen(*this, game_event::ObjectAppeared, game_event::SelectionWanted);
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::TargetProposed, *this);
        player->Events().Register(game_event::UsageCursorChanged, *this);
    }
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (!objects) return;
    // ObjectAppeared tells of those that come from now on, so those that are already there must be
    // followed here.
    objects->ForEachEntry([this](const ObjectEntry& entry) {
        if (entry.GetWeenie()) Follow(*entry.GetWeenie());
    });
}

ItemSelectionPanel::~ItemSelectionPanel() {
    DestroyElement(field);
}

void ItemSelectionPanel::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::ActionPressed) {
        return SelectBy(static_cast<uint32_t>(data));
    }
    TellPointer();
    if (pick.isPending) FinishPick();
}

void ItemSelectionPanel::TellPointer() const {
    const UIManager& ui = *UIManager::Get();
    // The scene gets a pointer only while the field itself lies under the mouse. Over a window, or
    // while the mouse turns the view, it gets none.
    const bool isShown = !GetInputManager() || !GetInputManager()->IsMouseLook();
    const bool isOnLand = isShown && field && ui.GetElementUnderMouse() == field;
    if (const UIScreenManager* const screens = GetScreenManager())
        screens->GetSceneView().SetPointer(isOnLand ? std::optional(ui.GetCursorPlace()) : std::nullopt);
}

// --- clicks on the land ---------------------------------------------------------------------------------------------

void ItemSelectionPanel::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t data) {
    if (data != action::CLICK_LEFT && data != action::CLICK_RIGHT && data != action::DOUBLE_CLICK_LEFT) return;
    // A click during a pending pick joins it instead of starting another, so a double click whose
    // first click is not answered yet adds its use to the same pick. If no pick could be started,
    // the click is dropped.
    if (!pick.isPending) StartPick();
    if (!pick.isPending) return;
    pick.uses |= data == action::DOUBLE_CLICK_LEFT;
    pick.examines |= data == action::CLICK_RIGHT;
}

void ItemSelectionPanel::StartPick() {
    WorldScene* const scene = SceneOf(*this);
    // The pick counts as pending only once it has begun, or FinishPick would take up a result that
    // this panel did not ask for.
    if (!scene || scene->IsPicking()) return;
    land_pick::Begin(*scene, UIManager::Get()->GetCursorPlace());
    pick.isPending = true;
}

void ItemSelectionPanel::FinishPick() {
    const WorldScene* const scene = SceneOf(*this);
    if (scene && scene->IsPicking()) return;
    // Cleared before the result is looked at, so that each way out below leaves the panel ready
    // for a new click.
    const Pick done = std::exchange(pick, {});
    WeenieObject* const player = PlayerWeenie();
    if (!scene || !player) return;
    const InstanceID picked = land_pick::Found(*scene, player->GetID());
    const WeenieObject* const object = ObjectMaintainer::Get()->GetWeenieObject(picked);
    // Something that may not be picked leaves the selection as it was, while a click on nothing
    // clears it.
    if (object && !object->GetBool(bool_property::CanBePicked) && !MayPickAll(*player)) return;
    const bool isOwn = object && object->GetIID(other_property::WornBy) == player->GetID();
    // Neither the use nor the examination below is told the object, so the selection must be set
    // before them. What the player wears himself is selected but not used.
    Select(*player, object ? picked : InstanceID::Null);
    if (done.uses && !isOwn) weenie_call::UseSelected(PlayerWeenie());
    if (done.examines && object) GameEventRegistry::Tell(game_event::ExaminationWanted);
}

void ItemSelectionPanel::OnUsageCursorChanged(WeenieObject&, bool isShown) {
    if (field) ShowUsageCursor(*field, isShown);
}

// --- keys -----------------------------------------------------------------------------------------------------------

void ItemSelectionPanel::SelectBy(uint32_t action) {
    WeenieObject* const player = PlayerWeenie();
    if (!player) return;
    InstanceID target = InstanceID::Null;
    // A target that stays Null clears the selection, as CANCEL does when none of its tests
    // returns. When FindTarget gives false the selection is left alone, which matters because
    // pressed actions come here unsorted.
    switch (action) {
        case action::SELECT_BEFORE: target = weenie_call::SelectedBefore(player); break;
        case action::SELECT_PROPOSED: target = proposed; break;
        case action::SELECT_SELF:
            // Asked for again while he has himself selected, it goes back to the one before.
            target = Selected() == player->GetID() ? weenie_call::SelectedBefore(player) : player->GetID();
            break;
        case action::CANCEL:
            // It answers a question, leaves a line, or ends that the mouse turns the view, and nothing else.
            if (UIManager::Get()->IsTalking()) return;
            if (GetScreenManager() && !GetScreenManager()->Popups().IsEmpty()) return;
            if (GetInputManager() && GetInputManager()->IsMouseLook()) return;
            break;
        default:
            if (!FindTarget(action, *player, target)) return;
    }
    Select(*player, target);
}

// --- who comes and goes ---------------------------------------------------------------------------------------------

void ItemSelectionPanel::Follow(WeenieObject& object) {
    object.Events().Register(game_event::ObjectLeft, *this);
    object.Events().Register(game_event::StateChanged, *this);
}

void ItemSelectionPanel::OnObjectAppeared(InstanceID id) {
    if (WeenieObject* const object = ObjectMaintainer::Get()->GetWeenieObject(id)) Follow(*object);
}

void ItemSelectionPanel::OnObjectLeft(WeenieObject& source, bool) {
    // Done for whoever leaves, selected or not, and so ahead of the tests that may return.
    source.Events().UnregisterAll(*this);
    WeenieObject* const player = PlayerWeenie();
    if (!player || &source == player || Selected() != source.GetID()) return;
    if (weenie_call::SelectsTargets(player)) {
        weenie_call::LoseTarget(player, source.GetID());
        SelectBy(action::SELECT_NEAREST_ENEMY);
    }
    // The search may have found nobody and left the selection as it was, so it is tested again
    // before it is cleared.
    if (Selected() == source.GetID()) Select(*player, InstanceID::Null);
}

// Somebody has died, unless he still is one to be selected.
void ItemSelectionPanel::OnStateChanged(WeenieObject& source, uint32_t flag) {
    WeenieObject* const player = PlayerWeenie();
    if (flag || !player || &source == player || Selected() != source.GetID()) return;
    // Unlike in OnObjectLeft, the selection is cleared before the search, so it stays Null if no
    // enemy is found. One with HidesByScript stays selected unless the search gives another.
    // Either way he is still followed, until he leaves.
    if (!source.GetBool(bool_property::HidesByScript)) Select(*player, InstanceID::Null);
    weenie_call::LoseTarget(player, source.GetID());
    if (weenie_call::SelectsTargets(player)) SelectBy(action::SELECT_NEAREST_ENEMY);
}

void ItemSelectionPanel::OnTargetProposed(WeenieObject& source, InstanceID target) {
    // Noted in any case, so that SELECT_PROPOSED can take it later. It is taken at once only if
    // targets are selected for the player and he does not keep the one he has.
    proposed = target;
    if (weenie_call::SelectsTargets(&source) && !weenie_call::KeepsTarget(&source)) SelectBy(action::SELECT_PROPOSED);
}
