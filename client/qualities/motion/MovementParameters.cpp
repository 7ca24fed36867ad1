/*
 * Setters here keep the flags in step with the members, and Serialize uses the flags to choose
 * which members go into the bytes. Some members share a flag or are overwritten by another's
 * setter, so the order of calls matters.
 */
#include "client/qualities/motion/MovementParameters.h"

#include <algorithm>

#include "core/PackFields.h"

void MovementParameters::SetTargetObject(InstanceID id) {
    targetObject = id;
    SetFlag(TargetsObject, true);
}

void MovementParameters::SetTargetPosition(const Position& position) {
    targetPosition = position;
    SetFlag(TargetsObject, false);
}

// The heading lives in the target position. A later SetTargetPosition replaces it, while the flag
// stays.
void MovementParameters::SetHeading(const Heading& heading) {
    targetPosition.SetHeading(heading);
    SetFlag(TurnsToHeading, true);
}

void MovementParameters::SetOffset(const Vector& way) {
    offset = way;
    SetFlag(HasOffset, !way.IsNearZero());
}

// Arrival has no flag of its own and borrows that of the slow distance, which is then packed too.
void MovementParameters::SetArrivalDistance(float distance) {
    arrivalDistance = distance;
    SetFlag(HasSlowDistance, true);
}

// To have the two differ, set arrival afterwards: slow 5 and then arrival 1 gives 5 and 1, the
// other way round gives 5 and 5.
void MovementParameters::SetSlowDistance(float distance) {
    slowDistance = arrivalDistance = distance;
    SetFlag(HasSlowDistance, true);
}

void MovementParameters::SetAlternateDistance(float distance) {
    alternateDistance = arrivalDistance = distance;
    SetFlag(HasAlternateDistance, true);
}

// FLT_MAX, the fail distance at first, is finite and passes.
bool MovementParameters::IsFinite() const {
    const float distances[] = {stepLimit, failDistance, arrivalDistance, slowDistance, alternateDistance};
    return offset.IsFinite() && std::ranges::all_of(distances, [](float each) { return std::isfinite(each); });
}

bool MovementParameters::Serialize(PackCursor& cursor) {
    if (!PackUInt32(cursor, flags)) return false;
    // Without their flags these two would keep values from an earlier use.
    if (cursor.IsUnPacking()) {
        offset = {};
        auxValue = 0;
    }
    const auto pack = [&](bool isPresent, auto&... fields) { return !isPresent || PackFields(cursor, fields...); };
    return pack(Has(HasSlowDistance) || Has(HasAlternateDistance), stepLimit, failDistance, arrivalDistance) &&
           pack(Has(HasSlowDistance), slowDistance) && pack(Has(HasAlternateDistance), alternateDistance) &&
           pack(Has(TargetsObject), targetObject) && pack(!Has(TargetsObject), targetPosition) &&
           pack(Has(HasOffset), offset) && pack(Has(HasAuxValue), auxValue) && PackFields(cursor, waypoints, userValue);
}

bool MovementReturn::Serialize(PackCursor& cursor) {
    return PackFields(cursor, parameters, status, detail, position, results);
}
