/*
 * Works out one frame of a walk to a target from the mover's current position. Configure and
 * SetTarget supply sizes and distances, and Step, which changes nothing in the record, gives a
 * direction, a step and a verdict.
 */
#include "client/qualities/motion/MoveTargetRecord.h"

#include "core/PackFields.h"

void MoveTargetRecord::Configure(float radius, float height, float arrival, float slow, float fail, float limit) {
    moverRadius = radius;
    moverHeight = height;
    arrivalDistance = arrival;
    slowDistance = slow;
    failDistance = fail;
    stepLimit = limit;
}

void MoveTargetRecord::SetTarget(const Position& position, float radius, float height) {
    target = position;
    targetRadius = radius;
    targetHeight = height;
}

float MoveTargetRecord::Distance(const Position& current) const {
    if (!cylinderSwitch) return current.Distance(target);
    return Position::CylinderDistance(moverRadius, moverHeight, current, targetRadius, targetHeight, target);
}

MoveState MoveTargetRecord::Step(const Position& current, Vector& step, Heading& way) const {
    const float distance = Distance(current);
    way = current.HeadingTo(target);
    step = {};
    // Until he faces the target within 90 degrees the step stays zero, and the way tells where to
    // turn.
    if (distance > arrivalDistance && current.frame.GetHeading().WithinDelta(way, Heading(90))) {
        const Vector ahead = current.GlobalToLocalVec(current.GetOffset(target)).Horizontal();
        if (ahead.Length() >= Tolerance) step = ahead.Normalized();
        const float slow = slowDistance / 2;
        // Slows down evenly, but not below 0.3. With a slow distance of 5 and arrival at 0.1, a
        // distance of 1.3 gives 1.2 / 2.4 = 0.5. The divisor is above 0, as the distance lies
        // between the two.
        if (distance < slow) step = step * std::max((distance - arrivalDistance) / (slow - arrivalDistance), 0.3f);
    }
    step = {std::min(step.x, stepLimit), std::min(step.y, stepLimit), std::min(step.z, stepLimit)};

    if (distance >= failDistance) return MoveState::Failed;
    if (distance <= arrivalDistance) return MoveState::Done;
    // Right above or below the target, it will not come nearer.
    Position level = current;
    level.frame.origin.z = target.frame.origin.z;
    // Measured again at the target's height: if hardly any level distance is left while the true
    // one exceeds the slow distance, only height separates them.
    const bool isOutOfReach = Distance(level) < 0.2f * arrivalDistance && distance > slowDistance;
    return isOutOfReach ? MoveState::Failed : MoveState::Moving;
}

// The mover and the sizes of both bodies are not packed; a record that is read keeps its own.
bool MoveTargetRecord::Serialize(PackCursor& cursor) {
    return PackFields(cursor, target, stepLimit, arrivalDistance, slowDistance, failDistance, headingSwitch,
                      cylinderSwitch);
}
