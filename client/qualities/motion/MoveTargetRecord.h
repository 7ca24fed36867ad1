#pragma once

// How an object gets to a target, or to a heading: each frame it asks for the next step.

#include "core/InstanceID.h"
#include "core/PackObj.h"
#include "core/math/Position.h"

enum class MoveState { Moving = 1, Done = 2, Failed = 3 };

class MoveTargetRecord : public PackObj {
public:
    explicit MoveTargetRecord(InstanceID moverId = InstanceID::Null) : mover(moverId) {}

    void Configure(float radius, float height, float arrival, float slow, float fail, float limit);
    void SetTarget(const Position& position, float radius, float height);
    // Distances are those between the bodies, or else between their origins.
    void SetCylinderSwitch(bool on) { cylinderSwitch = on; }
    void SetHeadingSwitch(bool on) { headingSwitch = on; }
    bool TurnsToHeading() const { return headingSwitch != 0; }
    InstanceID Mover() const { return mover; }
    const Position& Target() const { return target; }

    float Distance(const Position& current) const;
    // The step is level, in the mover's axes, and nothing while he still has to turn. The way is that to the target.
    MoveState Step(const Position& current, Vector& step, Heading& way) const;

    bool Serialize(PackCursor& cursor) override;

private:
    InstanceID mover;
    Position target;
    float moverRadius = 0, moverHeight = 0;
    float targetRadius = 0, targetHeight = 0;
    uint32_t headingSwitch = 0;
    uint32_t cylinderSwitch = 1;
    float arrivalDistance = 0.1f;
    float slowDistance = 5;
    float failDistance = 100;
    float stepLimit = 0;
};

class TurnTargetRecord : public PackObj {
public:
    explicit TurnTargetRecord(InstanceID moverId = InstanceID::Null) : mover(moverId) {}

    InstanceID Mover() const { return mover; }
    void SetHeading(const Heading& heading) { wanted = heading; }
    // Done within ten degrees.
    MoveState Step(const Heading& current, Heading& way) const {
        way = wanted;
        return current.WithinDelta(wanted, Heading(10)) ? MoveState::Done : MoveState::Moving;
    }

    bool Serialize(PackCursor& cursor) override { return wanted.Serialize(cursor); }

private:
    InstanceID mover;
    Heading wanted;
};
