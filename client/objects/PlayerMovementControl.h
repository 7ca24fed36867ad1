#pragma once

// Moves the player's object as the held keys say, and hands the keys of the view to the camera. The input dispatcher owns
// it; without an object to move it does nothing.

#include <utility>

#include "client/input/ActionReceivers.h"
#include "core/InstanceID.h"

class CameraManager;
class InputActionDispatcher;
class PlayerBody;
struct HeldInput;

class PlayerMovementControl final : public MovementReceiver {
public:
    // There is one at a time.
    PlayerMovementControl() { current = this; }
    PlayerMovementControl(const PlayerMovementControl&) = delete;
    PlayerMovementControl& operator=(const PlayerMovementControl&) = delete;
    ~PlayerMovementControl() override { current = nullptr; }

    // Null when there is none.
    static PlayerMovementControl* Get() { return current; }

    // Once a frame.
    void Update();

    void OnMotionPress() override { wasPressed = true; }
    // A key to turn: the object's script hears of it.
    void NotifyMotionState() override;
    // Whether a key of movement went down since it was asked last, however short.
    bool TakeMotionPress() { return std::exchange(wasPressed, false); }

    void SetControlledObject(uint64_t instance) override { controlled = static_cast<InstanceID>(instance); }
    void CameraActionStart(uint32_t action, float scale) override;
    void CameraActionStop(uint32_t action) override;
    void MouseLook(int32_t x, int32_t y) override;

private:
    static void FollowMotionKeys(const InputActionDispatcher& input, const CameraManager* camera, PlayerBody& body);

    static inline PlayerMovementControl* current = nullptr;

    InstanceID controlled = InstanceID::Null;
    bool wasPressed = false;
};
