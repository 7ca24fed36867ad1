#pragma once

// Whom the motion controller and its helpers move, as they see him. The game's objects implement it.

#include "core/InstanceID.h"
#include "core/math/Heading.h"
#include "core/math/Position.h"

class IMover {
public:
    virtual InstanceID GetID() const = 0;
    virtual bool IsPlayer() const = 0;

    virtual const Position& GetPosition() const = 0;
    virtual Heading GetHeading() const = 0;
    // In its own axes: to the right, ahead and up.
    virtual Vector GetLocalVelocity() const = 0;
    virtual Vector GetScale() const = 0;

protected:
    ~IMover() = default;
};
