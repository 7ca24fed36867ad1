#pragma once

// A move that is asked of an object, to a place, along several or to another object, and what came of it. Flags tell
// which members count; whoever sets a member sets its flag with it.

#include <cfloat>

#include "core/InstanceID.h"
#include "core/List.h"
#include "core/PackObj.h"
#include "core/math/Position.h"

class MovementParameters : public PackObj {
public:
    enum Flag : uint32_t {
        HasSlowDistance = 0x1,
        TurnsToHeading = 0x2,
        HasAlternateDistance = 0x4,
        Repeats = 0x8,             // so somebody is followed
        Switch10 = 0x10,           // nothing heeds it, nor Switch400
        TargetsObject = 0x20,      // else a place
        MeasuresCylinders = 0x40,  // distances are those between bodies, not between their origins
        HasOffset = 0x100,
        HasAuxValue = 0x200,
        Switch400 = 0x400,
    };

    bool Has(Flag flag) const { return flags & flag; }
    void SetFlag(Flag flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

    float StepLimit() const { return stepLimit; }
    float FailDistance() const { return failDistance; }
    float ArrivalDistance() const { return arrivalDistance; }
    float SlowDistance() const { return slowDistance; }
    float AlternateDistance() const { return alternateDistance; }
    InstanceID TargetObject() const { return targetObject; }
    const Position& TargetPosition() const { return targetPosition; }
    Heading TargetHeading() const { return targetPosition.frame.GetHeading(); }
    const Vector& Offset() const { return offset; }
    uint32_t AuxValue() const { return auxValue; }
    const List<Position>& Waypoints() const { return waypoints; }

    void SetTargetObject(InstanceID id);
    void SetTargetPosition(const Position& position);
    void SetHeading(const Heading& heading);
    void SetOffset(const Vector& way);
    void SetStepLimit(float limit) { stepLimit = limit; }
    void SetFailDistance(float distance) { failDistance = distance; }
    void SetArrivalDistance(float distance);
    // Both set the distance of arrival too.
    void SetSlowDistance(float distance);
    void SetAlternateDistance(float distance);
    void SetWaypoints(List<Position> positions) { waypoints = std::move(positions); }
    bool TakeFirstWaypoint(Position& position) { return waypoints.PopFront(position); }

    // Whoever followed other distances would be nowhere.
    bool IsFinite() const;

    uint32_t userValue = 0;  // for scripts

    // When reading, distances and targets that the bytes lack stay as they are.
    bool Serialize(PackCursor& cursor) override;

private:
    uint32_t flags = MeasuresCylinders;
    float stepLimit = 1;
    float failDistance = FLT_MAX;
    float arrivalDistance = 1;
    float slowDistance = 1;
    float alternateDistance = 100;
    InstanceID targetObject = InstanceID::Null;
    Position targetPosition;
    List<Position> waypoints;
    Vector offset;
    uint32_t auxValue = 0;
};

struct MovementReturn : PackObj {
    MovementParameters parameters;
    uint32_t status = 71;
    uint32_t detail = 0;
    Position position;
    uint32_t results[3] = {};

    bool Serialize(PackCursor& cursor) override;
};
