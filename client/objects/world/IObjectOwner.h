#pragma once

// What an object in the world asks of whoever decides for it, and tells him: its game object. An object without an owner does
// with the answers that stand here.

#include <cstdint>

class BehaviorParams;
class CollisionProfile;
struct MovementReturn;

class IObjectOwner {
public:
    // Whether it may move as the server wants.
    virtual bool AllowsMotion(const BehaviorParams& /*motion*/) { return true; }

    // --- what happened to it ---
    virtual void OnEnterWorld() {}
    virtual void OnLeaveWorld() {}
    virtual void OnStyleChange(uint32_t /*style*/) {}
    virtual void OnVisualDescChange() {}
    // Whom and what it began or ceased to touch.
    virtual void OnContacts(const CollisionProfile& /*contacts*/) {}
    // What came of a flight: 0 and 6 are not told.
    virtual void OnRemoteResult(uint32_t /*code*/) {}
    // What came of a movement that was asked for under this number.
    virtual void OnMotionResult(uint32_t /*request*/, uint32_t /*status*/) {}
    // A move to some place or object has ended.
    virtual void OnMovementReturn(const MovementReturn& /*outcome*/) {}

protected:
    ~IObjectOwner() = default;
};
