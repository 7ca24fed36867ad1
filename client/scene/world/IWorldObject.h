#pragma once

// A thing in the world, as whoever meets it there sees it: bodies that move (CollisionObject), cells, the camera and
// the picture. Each asks by an interface of its own, and should name no more than that. The game's objects implement
// all of them, and so do the plainer ones that stand in the land.

#include <algorithm>

#include "client/physics/CollisionObject.h"
#include "client/scene/world/ICameraSubject.h"
#include "client/scene/world/ICellMember.h"
#include "client/scene/world/IDrawnObject.h"

class IWorldObject : public CollisionObject, public ICellMember, public ICameraSubject, public IDrawnObject {
public:
    // What more than one of them asks.
    bool IsDynamic() const override = 0;
    virtual const Position& GetPosition() const = 0;
    const Position& GetWorldPosition() const override { return GetPosition(); }
    Vector GetVelocity() const override { return {}; }

    float GetHeight() const override { return std::max(GetScaledBox().max.z, 0.0f); }
    float GetRadius() const override {
        const Vector half = GetScaledBox().GetHalfSize();
        return std::min(half.x, half.y);
    }
};
