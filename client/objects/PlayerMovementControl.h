#pragma once

// Moves the player's object as the held keys say, tells the server of it, and hands the keys of the view to the camera.
// The input dispatcher owns it; without an object to move it does nothing.

#include "client/input/ActionReceivers.h"
#include "client/objects/PlayerReports.h"
#include "client/objects/SafeGround.h"
#include "core/InstanceID.h"

class CameraManager;
class InputActionDispatcher;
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

    // Before and after each step of the object, however many there are in a frame.
    void BeginStep(WorldObject& object) const;
    void EndStep(WorldObject& object);
    // Whom the player selects: his object looks at it, if he wishes that, and the server learns of it.
    void SetPlayerTarget(InstanceID target);

    // Whoever goes by himself stops. What he plays until he is moved ends, even if it holds him.
    void OnMotionPress() override;
    // A key to turn: the object's script hears of it.
    void NotifyMotionState() override;

    void SetControlledObject(uint64_t instance) override;
    void StartAction(uint32_t motion) override;
    void StopAction(uint32_t motion) override;
    void CameraActionStart(uint32_t action, float scale) override;
    void CameraActionStop(uint32_t action) override;
    void MouseLook(int32_t x, int32_t y) override;

private:
    WorldObject* Controlled() const;
    // True when a key has moved him.
    bool Steer(InputActionDispatcher& input, const CameraManager* camera, WorldObject& object);
    void TurnBy(WorldObject& object, float degrees);

    static inline PlayerMovementControl* current = nullptr;

    InstanceID controlled = InstanceID::Null;
    bool isTurningRound = false;  // by a key that turns him so far at once
    float turn = 0;               // to the left is more
    PlayerReports reports;
    SafeGround ground;
};
