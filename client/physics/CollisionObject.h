#pragma once

// An object that moves, or that is in the way of another, as collision sees it. The game's objects implement it.

#include "core/math/Plane.h"

class CollisionObject {
public:
    virtual ~CollisionObject() = default;

    // How much higher or lower the ground may be after a step; 0 for who does not follow the ground.
    virtual float GetStepUpHeight() const = 0;
    virtual float GetStepDownHeight() const = 0;
    virtual uint32_t GetStateWord() const = 0;
    // Whether ground that it stands on is ground to walk on, and how flat that must be: the least z of a normal.
    virtual bool IsWalkable(const Plane& ground) const = 0;
    virtual float GetWalkableZ() const = 0;
    // Whether it counts the steps in which it gets nowhere, so that it ends its fall where it is stuck.
    virtual bool CountsFruitlessSteps() const = 0;
    // It was stopped in the middle of its way.
    virtual void SetVelocity(const Vector& velocity) = 0;
};
