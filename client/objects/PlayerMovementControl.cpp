/*
 * Turns the held inputs into motion of the controlled object once a frame and sends what came of
 * it. Update steers first and asks for the reports afterwards, so that a report holds the wish
 * just set. A plain turn takes another path: Steer only leaves its rate in turn, BeginStep gives
 * that to the controller before each step, and EndStep lets ground follow the result. The object
 * is looked up by its ID at each use, so it may be gone from one call to the next.
 */
#include "client/objects/PlayerMovementControl.h"

#include <algorithm>
#include <utility>

#include "client/input/DirectInputManager.h"
#include "client/input/InputActionDispatcher.h"
#include "client/net/GlueMessages.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/camera/CameraManager.h"
#include "core/config/Chosen.h"

namespace {

enum class Movement : uint32_t {
    Ahead = 0x40000001,
    TurnRight = 0x40000003,
    TurnLeft = 0x40000004,
    Right = 0x40000005,
    Left = 0x40000006,
    Jump = 0x40000007,
    TurnAround = 0x40000009,
    FaceRight = 0x4000000A,
    FaceLeft = 0x4000000B,
};

// What a held input asks for, and how much of it.
std::pair<Movement, float> MovementOf(const HeldInput& input) {
    // Movement 0 matches no case in Steer, so inputs of other kinds fall to its default and change
    // nothing.
    if (input.handler.kind != HandlerKind::Motion) return {};
    return {static_cast<Movement>(input.handler.parameter), input.value * input.handler.scale};
}

}  // namespace

void PlayerMovementControl::NotifyMotionState() {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    WeenieObject* const object = objects ? objects->GetWeenieObject(controlled) : nullptr;
    if (object) object->OnTurnKey();
}

void PlayerMovementControl::CameraActionStart(uint32_t action, float scale) {
    CameraManager* const camera = CameraManager::Get();
    if (!camera) return;
    camera->OnAction(action, scale);
    // An action may switch the free look on or off, so the mouse has to be set anew after it, here
    // and when it ends.
    if (GetInputManager()) GetInputManager()->SetMouseLook(camera->IsFreeLook());
}

void PlayerMovementControl::CameraActionStop(uint32_t action) {
    CameraManager* const camera = CameraManager::Get();
    if (!camera) return;
    camera->OnActionEnd(action);
    if (GetInputManager()) GetInputManager()->SetMouseLook(camera->IsFreeLook());
}

void PlayerMovementControl::MouseLook(int32_t x, int32_t y) {
    if (CameraManager* const camera = CameraManager::Get()) camera->OnMouseLook(x, y);
}

// --- the object -----------------------------------------------------------------------------------------------------

WorldObject* PlayerMovementControl::Controlled() const {
    return ObjectMaintainer::Get() ? ObjectMaintainer::Get()->FindWorldObject(controlled) : nullptr;
}

void PlayerMovementControl::SetControlledObject(uint64_t instance) {
    const InstanceID before = std::exchange(controlled, static_cast<InstanceID>(instance));
    InputActionDispatcher* const input = InputActionDispatcher::Get();
    if (input && controlled != before) input->DropLatchedAction();  // or he would walk off as soon as he comes
    // Also when the ID stays the same: the jumps counted up to now are then taken as told.
    reports.Begin(Controlled());
}

// With the option off the target becomes Null, and nothing is sent if the object has none already.
// Otherwise the server is told the target that the object has after SetTarget, which need not be
// the one asked for.
void PlayerMovementControl::SetPlayerTarget(InstanceID target) {
    WorldObject* const object = Controlled();
    if (!IsChosen(OptionNamed("LookAtSelection"))) {
        if (object && object->GetTargetID() == InstanceID::Null) return;
        target = InstanceID::Null;
    }
    if (object) {
        object->Gaze().SetTarget(target);
        target = object->GetTargetID();
    }
    (void)SendTarget(target);  // who is not connected looks at it all the same
}

void PlayerMovementControl::OnMotionPress() {
    WorldObject* const object = Controlled();
    if (object) (void)object->ResetSequencer();
    if (object && object->GetMovementController()) object->GetMovementController()->CancelMoveTo();
}

// It ends as soon as he is moved.
void PlayerMovementControl::StartAction(uint32_t motion) {
    BehaviorParams wanted(motion);
    wanted.clearable = 1;
    if (WorldObject* const object = Controlled()) (void)object->ApplyEffectRecord(wanted);
}

void PlayerMovementControl::StopAction(uint32_t motion) {
    if (WorldObject* const object = Controlled()) (void)object->VisualCommand(motion);
}

void PlayerMovementControl::Update() {
    InputActionDispatcher* const input = InputActionDispatcher::Get();
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (!input || !objects || controlled == InstanceID::Null) return;
    CameraManager* const camera = CameraManager::Get();
    WorldObject* const object = Controlled();
    if (!object || !object->GetMovementController()) return;
    const bool hasMoved = Steer(*input, camera, *object);
    const uint16_t stamp = objects->FindEntry(controlled)->GetInstanceStamp();
    if (PlayerMovementRecord* const news = reports.NextMovement(*object, stamp, hasMoved)) (void)SendMovement(*news);
    if (const auto look = reports.NextLook(*object)) (void)SendLook(look->pitch, look->heading);
}

bool PlayerMovementControl::Steer(InputActionDispatcher& input, const CameraManager* camera, WorldObject& object) {
    IMotionController& controller = *object.GetMovementController();
    // Cleared ahead of every way out below, or BeginStep would go on turning him after the key is
    // up.
    turn = 0;
    if (controller.IsInterpolating()) {
        input.DropLatchedAction();
        return false;
    }
    // Or he runs on when he is there, or awake.
    if (controller.IsMovingTo() || object.IsHeld()) input.DropLatchedAction();
    // TurnBy may begin anew only when the controller has reached or dropped its heading target.
    if (!controller.HasHeadingTarget()) isTurningRound = false;
    if (object.IsHeld()) return false;

    const bool isFree = camera && camera->IsFreeLook();
    // The view then sets his heading, so the keys that turn him otherwise move him sideways.
    const bool isSteered = isFree && (camera->SteersPlayer() || camera->IsFirstPerson());
    Vector wish;
    bool hasMoved = false;
    // Values add up: Left and Right both at 1 give wish.x 0, yet hasMoved is true, since keys are
    // held.
    for (const HeldInput& each : input.HeldInputs()) {
        const auto [movement, value] = MovementOf(each);
        // To the right is more in wish.x but less in turn. TurnLeft at 1 gives right = -1, and so
        // turn = 1, or wish.x = -1 when he is steered by the view.
        const float right = movement == Movement::Left || movement == Movement::TurnLeft ? -value : value;
        switch (movement) {
            case Movement::Ahead: wish.y += value; break;
            case Movement::Right:
            case Movement::Left: wish.x += right; break;
            case Movement::TurnRight:
            case Movement::TurnLeft: isSteered ? wish.x += right : turn = -right; break;
            // Asked again in each frame that holds the input. Its continue, like those below,
            // passes by hasMoved: such a key alone neither resets the sequencer nor is reported as
            // a movement.
            case Movement::Jump: (void)object.Jump(); continue;
            case Movement::TurnAround: isFree ? void() : TurnBy(object, 180); continue;
            case Movement::FaceRight: isFree ? void() : TurnBy(object, 90); continue;
            case Movement::FaceLeft: isFree ? void() : TurnBy(object, -90); continue;
            default: continue;
        }
        hasMoved = true;
    }
    object.SetUpdateMotion(true);
    if (hasMoved) (void)object.ResetSequencer();
    // The keys' wish is kept from a controller that is on its way somewhere.
    if (!controller.IsMovingTo()) controller.SetMotionInput(wish);
    if (!isSteered) return hasMoved;
    turn = 0;
    if (controller.IsMovingTo()) return hasMoved;  // the server leads him, wherever he looks
    const Heading heading = camera->GetViewHeading();
    object.FaceAtOnce(heading);
    // With the target set as well, NextMovement reports this heading for as long as the controller
    // has one.
    controller.SetHeadingTarget(heading, true);
    return hasMoved;
}

// Only once, until he is there.
void PlayerMovementControl::TurnBy(WorldObject& object, float degrees) {
    // The key is held for many frames, and each would set a new target from the heading reached by
    // then. From 10 degrees FaceRight asks for 100; asked again at 40 it would be 130, and he
    // would never arrive.
    if (std::exchange(isTurningRound, true)) return;
    object.GetMovementController()->SetHeadingTarget(Heading(object.GetHeading().GetDegrees() + degrees));
}

void PlayerMovementControl::BeginStep(WorldObject& object) const {
    IMotionController* const controller = object.GetMovementController();
    // A turn begun by TurnBy goes before the held turn keys until it has ended.
    if (controller && turn != 0 && !isTurningRound && object.GetID() == controlled) controller->SetTurn(turn);
}

void PlayerMovementControl::EndStep(WorldObject& object) {
    // Follow counts steps and compares places, and may put the object back. So it must see this
    // one object alone, and after its step.
    if (object.GetID() == controlled) ground.Follow(object);
}
