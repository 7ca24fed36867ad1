#pragma once

// What a flight asks of whoever flies, beside what every mover answers, and tells him.

#include "client/objects/motion/IMover.h"
#include "client/qualities/motion/MissileParameters.h"

// How a flight goes; the object's owner hears of all but the first.
enum class MissileResult : uint32_t {
    Ok = 0,
    NoTarget = 1,
    NoPlace = 2,  // from which to begin, or at which to aim
    OutOfReach = 3,
    BadParameters = 4,
    TargetLost = 6,
};
enum class MissileEvent : uint32_t { RangeEnded, TimeEnded };

class IMissile {
public:
    virtual IMover& AsMover() = 0;
    virtual bool IsInWorld() const = 0;
    virtual const Vector& GetGravity() const = 0;
    virtual Vector GetWind() const { return {}; }

    // A place on an object, and how fast that goes. False when the object is not there, or has no such place.
    virtual bool FindPoint(const MissileTargetingParameters::ObjectPoint& point, Position& place,
                           Vector& velocity) const = 0;
    // Where it lies ready to fly. False when that is told by its parameters.
    virtual bool FindLaunchPoint(Position& /*out*/) const { return false; }

    virtual void OnMissileEvent(MissileEvent event) = 0;
    // It goes back to who has sent it out; without one, it fades.
    virtual void OnFlightEnd(InstanceID launcher) = 0;

protected:
    ~IMissile() = default;
};
