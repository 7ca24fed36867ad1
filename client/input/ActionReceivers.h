#pragma once

// Who does what actions say. The floors above implement these and are handed to the dispatcher.

#include <cstdint>

// Moves the player's object, and the view of it.
class MovementReceiver {
public:
    virtual ~MovementReceiver() = default;

    // A motion began; as long as it is held, it is read from the dispatcher once a frame.
    virtual void OnMotionPress() {}
    virtual void NotifyMotionState() {}
    virtual void StartAction(uint32_t /*parameter*/) {}
    virtual void StopAction(uint32_t /*parameter*/) {}
    virtual void CameraActionStart(uint32_t /*parameter*/, float /*scale*/) {}
    virtual void CameraActionStop(uint32_t /*action*/) {}
    virtual void MouseLook(int32_t /*x*/, int32_t /*y*/) {}
    virtual void SetControlledObject(uint64_t /*instance*/) {}
};

class InterfaceReceiver {
public:
    virtual ~InterfaceReceiver() = default;

    virtual void OnActionPress(uint32_t /*parameter*/, float /*value*/) {}
    virtual void OnActionRelease(uint32_t /*action*/) {}
};
