#include "client/objects/PlayerMovementControl.h"

#include <algorithm>
#include <utility>

#include "client/input/DirectInputManager.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieObject.h"
#include "client/scene/camera/CameraManager.h"
#include "core/ids/Actions.h"

namespace {

enum class Movement : uint32_t {
    Ahead = 0x40000001,
    TurnLeft = 0x40000003,
    TurnRight = 0x40000004,
    Right = 0x40000005,
    Left = 0x40000006,
    Jump = 0x40000007,
};

// What a held input asks for, and how much of it. While nothing of the interface has the focus, its arrows walk, and its
// wheel goes nearer.
std::pair<Movement, float> MovementOf(const HeldInput& input) {
    switch (input.action) {
        case action::LEFT: return {Movement::TurnLeft, 1.0f};
        case action::RIGHT: return {Movement::TurnRight, 1.0f};
        case action::UP: return {Movement::Ahead, 1.0f};
        case action::DOWN: return {Movement::Ahead, -1.0f};
        default: break;
    }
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

void PlayerMovementControl::Update() {
    const InputActionDispatcher* const input = InputActionDispatcher::Get();
    PlayerBody* const body = ObjectMaintainer::Get() ? ObjectMaintainer::Get()->Player() : nullptr;
    if (!input || !body || body->GetID() != controlled) return;
    CameraManager* const camera = CameraManager::Get();
    FollowMotionKeys(*input, camera, *body);
    // The game's screen will do this.
    if (camera && input->IsInputHeld(action::WHEEL_UP)) camera->ZoomIn();
    if (camera && input->IsInputHeld(action::WHEEL_DOWN)) camera->ZoomOut();
}

void PlayerMovementControl::FollowMotionKeys(const InputActionDispatcher& input, const CameraManager* camera,
                                             PlayerBody& body) {
    const bool isSteered = camera && camera->IsFreeLook() && (camera->SteersPlayer() || camera->IsFirstPerson());
    PlayerBody::Motion motion;
    for (const HeldInput& each : input.HeldInputs()) {
        const auto [movement, value] = MovementOf(each);
        switch (movement) {
            case Movement::Ahead: motion.ahead += value; break;
            case Movement::Right: motion.right += value; break;
            case Movement::Left: motion.right -= value; break;
            case Movement::TurnRight: (isSteered ? motion.right : motion.turn) += value; break;
            case Movement::TurnLeft: (isSteered ? motion.right : motion.turn) -= value; break;
            case Movement::Jump: body.Jump(); break;
        }
    }
    for (const auto part : {&PlayerBody::Motion::ahead, &PlayerBody::Motion::right, &PlayerBody::Motion::turn})
        motion.*part = std::clamp(motion.*part, -1.0f, 1.0f);
    body.SetMotion(motion);
    if (isSteered) body.SetHeading(camera->GetViewHeading());
}
