#include "client/objects/motion/InterpolationController.h"

#include "client/objects/motion/MotionController.h"
#include "core/PackFields.h"
#include "core/ids/MotionStates.h"

void InterpolationController::Add(const IMotionController::Report& report, bool isMarker, const Vector& velocity,
                                  IMotionController::Event event) {
    if (!report.place.frame.IsValid() || !report.input.IsFinite() || !velocity.IsFinite()) return;
    if (!isActive) {
        path.Clear();
        stallTime = markerTime = 0;
        isThere = false;
        isActive = true;
    }
    const auto part = [](float value) { return std::clamp(value, -1.0f, 1.0f); };
    InterpolationNode node;
    node.place = report.place;
    node.time = report.time;
    node.input = {part(report.input.x), part(report.input.y), part(report.input.z)};
    node.isOwnMove = report.isOwnMove;
    node.velocity = velocity;
    node.event = event;
    path.Append(node, isMarker);
}

void InterpolationController::Reset() {
    if (!isActive) return;
    isActive = false;
    mover.SetMoveBudget(-1);
    mover.ClearMoveDirection();
    controller.EnableLeash(true);
}

Vector InterpolationController::Update(float seconds, Heading& heading) {
    if (mover.IsRemotelyDriven()) Reset();
    if (!isActive) return {};
    const Position here = mover.GetPosition();
    const InterpolationManager::Closest closest = path.ClosestPoint(here);
    const float pace = FindPace(here, closest);
    const float step = controller.ScaleInput({0, 1, 0}, false).Length() * std::min(pace, 1.0f) * seconds;
    Position goal = path.PointAt(closest.distance + step);
    // Who has come down goes on behind the part of the way that led through the air.
    if (mover.HasContact() && controller.GetMotionValues().GetValue(MotionValues::SpeedUp) == 0) {
        for (float ahead = closest.distance + 2 * step;
             step > Tolerance && ahead < path.LastNode().distance + step &&
             here.GetOffset(goal).HorizontalLength() < std::min(step, std::fabs(here.GetOffset(goal).z));
             ahead += step)
            goal = path.PointAt(ahead);
    }
    const bool isOwnMove = path.IsOwnMoveAt(closest.distance);

    constexpr float AtMarker = 0.1f;
    if (here.Distance(goal) < AtMarker && ConsumeMarker(seconds, closest.distance, heading)) return {};
    const bool isOnTheWay = here.Distance(closest.place) < OnTheWay;
    heading = isOnTheWay ? goal.frame.GetHeading() : here.HeadingTo(goal);
    isThere = HasArrived(here, heading);
    const bool isInAir = mover.GetMotionMode() == motion_state::Air;
    if (!isInAir && !isThere && !CheckProgress(seconds, closest.distance)) return JumpToEnd(heading);

    const Vector way = here.GetOffset(goal);
    ApplyDirection(way);
    if (isOwnMove) mover.ResetSequencer();
    if (isThere && mover.GetVelocity().LengthSquared() < Tolerance) Reset();
    if (isThere || isInAir || way.Length() < Tolerance) return {};
    // Who cannot rise by himself comes up with the ground.
    const bool rises = controller.GetMotionValues().GetValue(MotionValues::SpeedUp) != 0;
    return here.GlobalToLocalVec((rises ? way : way.Horizontal()).Normalized()) * pace;
}

// So he neither strays from his way nor goes past its end, whatever his speed.
void InterpolationController::ApplyDirection(const Vector& way) {
    const float length = way.HorizontalLength();
    controller.EnableLeash(path.LastNode().distance <= Tolerance);
    mover.SetMoveBudget(length);
    mover.SetMoveDirection(length < Tolerance ? Vector() : way.Horizontal() / length);
}

// As fast as he was, or faster when he is far behind.
float InterpolationController::FindPace(const Position& here, const InterpolationManager::Closest& closest) const {
    constexpr float Short = 3, Slowest = 0.5f, Hurry = 1.2f;
    if (path.TotalLength() >= Short || here.Distance(closest.place) >= OnTheWay) return Hurry;
    return std::clamp(path.InputAt(closest.distance).Length(), Slowest, 1.0f);
}

bool InterpolationController::HasArrived(const Position& here, Heading& heading) {
    constexpr float End = 4, StandsStill = 0.01f, Near = 0.5f, There = 0.0025f;  // the three last are squares
    const InterpolationNode last = path.LastNode();
    if (last.distance >= End || last.input.LengthSquared() >= StandsStill) return false;
    const float distance = here.DistanceSquared(last.place);
    if (distance < Near) heading = last.place.frame.GetHeading();
    if (distance < There) path.Prune(last.distance);
    return distance < There;
}

// False after two seconds at the same part of the way, or far from its end.
bool InterpolationController::CheckProgress(float seconds, float distance) {
    constexpr float Patience = 2, Far = 15;
    stallTime = path.Prune(distance) > 0 ? 0 : stallTime + seconds;
    return stallTime < Patience && mover.GetPosition().Distance(path.LastNode().place) <= Far;
}

// True when there is a marker, whether or not it could be passed: he does nothing else meanwhile.
bool InterpolationController::ConsumeMarker(float seconds, float distance, Heading& heading) {
    constexpr float Patience = 3;
    const InterpolationNode* const found = path.MarkerAt(distance);
    if (!found) return false;
    const InterpolationNode marker = *found;
    heading = marker.place.frame.GetHeading();
    const bool isDone = Apply(marker);
    isActive = true;  // putting him there ended all his moves
    markerTime = isDone ? 0 : markerTime + seconds;
    if (markerTime > Patience) {
        JumpToEnd(heading);
    } else if (!isDone) {
        return true;
    }
    path.PassMarker();
    return true;
}

bool InterpolationController::Apply(const InterpolationNode& marker) {
    mover.PlaceAt(marker.place, true);
    if (marker.event == IMotionController::Event::Launch) {
        mover.LaunchWithVelocity(marker.velocity);
        return true;
    }
    const Vector own = controller.LimitVelocity(marker.place.GlobalToLocalVec(marker.velocity));
    mover.SetVelocity(marker.place.LocalToGlobalVec(own));
    if (mover.Jump()) return true;
    if (mover.HasContact()) return false;
    mover.LaunchWithVelocity(marker.velocity);  // he was told of when he had left the ground already
    return true;
}

// He goes on there as he was told to, until his leash holds him.
Vector InterpolationController::JumpToEnd(Heading& heading) {
    const InterpolationNode last = path.LastNode();
    Reset();
    mover.PlaceAt(last.place, true);
    controller.SetLeashAnchor(last.place);
    heading = last.place.frame.GetHeading();
    mover.SetVelocity(last.place.LocalToGlobalVec(controller.ScaleInput(last.input, false)));
    return last.input;
}

bool InterpolationController::Serialize(PackCursor& cursor) {
    const bool isDone = PackBool32(cursor, isActive) && path.Serialize(cursor) && !(isActive && path.IsEmpty());
    if (!isDone && cursor.IsUnPacking()) isActive = false;
    return isDone;
}
