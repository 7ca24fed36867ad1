#pragma once

// A thing in the world that sounds come from, and that others may follow.

#include "core/InstanceID.h"
#include "core/math/Position.h"

class IPositionSource {
public:
    virtual ~IPositionSource() = default;

    virtual InstanceID GetID() const { return {}; }
    virtual Position GetFollowPosition() const = 0;
    virtual Vector GetVelocity() const { return {}; }  // metres a second
    // It is out of the game's sight, and nothing is heard of it.
    virtual bool IsInactive() const { return false; }
};
