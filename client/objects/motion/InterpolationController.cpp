#include "client/objects/motion/InterpolationController.h"

#include "client/objects/motion/MotionController.h"
#include "core/PackFields.h"
#include "core/ids/MotionStates.h"

void InterpolationController::Add(const IMotionController::Report& report, bool isMarker, const Vector& velocity,
                                  IMotionController::Event event) {
    if (!report.place.frame.IsValid() || !report.input.IsFinite() || !velocity.IsFinite()) return;
    if (!isActive) {
        path.Clear();
        isActive = true;
        isTakenAlong = false;
        leap.reset();
        heldUp = 0;
        reached = report.time - Moment;  // he has yet to go there
    }
    const auto part = [](float value) { return std::clamp(value, -1.0f, 1.0f); };
    InterpolationNode node;
    node.place = report.place;
    node.time = report.time;
    node.input = {part(report.input.x), part(report.input.y), part(report.input.z)};
    node.isOwnMove = report.isOwnMove;
    node.velocity = velocity;
    node.event = event;
    if (path.IsEmpty() || node.time > path.LastNode().time) sinceLast = 0;
    path.Append(node, isMarker);
}

void InterpolationController::Reset() {
    if (!isActive) return;
    isActive = false;
    isTakenAlong = false;
    mover.SetMoveBudget(-1);
    mover.ClearMoveDirection();
    controller.EnableLeash(true);
}

Vector InterpolationController::Update(float seconds, Heading& heading) {
    constexpr float Far = 15;
    constexpr double Late = 1, Silence = 1;
    if (mover.IsRemotelyDriven()) Reset();
    if (!isActive) return {};
    const Position here = mover.GetPosition();
    path.PruneBefore(reached);
    if (path.EndsWithThrow() && !isTakenAlong) return FlyOn(seconds);
    const InterpolationManager::Closest closest = path.ClosestPoint(here);
    const float aside = here.Distance(closest.place);
    if (aside > Far) return JumpToEnd(heading);

    sinceLast += static_cast<double>(seconds);
    const double last = path.LastNode().time, now = last + sinceLast;
    const bool isLate = IsHeldUp(seconds, closest.time) || std::min(now - Late, last) > reached;
    if (isTakenAlong || isLate) return TakeAlong(seconds, here, now, heading);
    if (leap) {
        if (mover.HasContact()) return {};
        mover.SetVelocity({leap->x, leap->y, mover.GetVelocity().z});
        leap.reset();
    }
    const bool isInAir = mover.GetMotionMode() == motion_state::Air;
    NoteReached(seconds, closest.time, aside, isInAir);

    const float pace = FindPace(here, closest);
    const float step = controller.ScaleInput({0, 1, 0}, false).Length() * std::min(pace, 1.0f) * seconds;
    const Position goal = path.PointAt(closest.distance + step);
    const bool isOwnMove = path.IsOwnMoveAt(closest.distance);
    if (ConsumeMarker(here, closest.distance, heading)) return {};
    heading = aside < OnTheWay || isInAir ? goal.frame.GetHeading() : here.HeadingTo(goal);
    const bool isThere = HasArrived(here, heading);

    const Vector way = here.GetOffset(goal);
    ApplyDirection(way);
    if (mover.IsOnSlope()) LimitSlide(closest.time);
    if (isOwnMove) mover.ResetSequencer();
    // Whoever goes on is told of again and again. He stops when nothing more is heard of him.
    const bool isSilent = sinceLast > Silence && closest.time > last;
    if (isSilent || (isThere && mover.GetVelocity().LengthSquared() < Tolerance)) Reset();
    if (isSilent || isThere || isInAir || way.Length() < Tolerance) return {};
    // Who cannot rise by himself comes up with the ground.
    const bool rises = controller.GetMotionValues().GetValue(MotionValues::SpeedUp) != 0;
    return here.GlobalToLocalVec((rises ? way : way.Horizontal()).Normalized()) * pace;
}

// Something keeps him that did not keep his player. The longer he waited to come free, the farther he would have to
// hurry after him.
bool InterpolationController::IsHeldUp(float seconds, double closest) {
    constexpr double Patience = 0.15, LeastPace = 0.25, Ahead = 0.1;
    const bool getsOn = closest - std::exchange(lastClosest, closest) >= LeastPace * static_cast<double>(seconds);
    const bool isAwaited = path.LastNode().time > std::max(reached, closest) + Ahead;
    heldUp = getsOn || leap || !isAwaited ? 0 : heldUp + static_cast<double>(seconds);
    return heldUp > Patience;
}

void InterpolationController::NoteReached(float seconds, double closest, float aside, bool isInAir) {
    constexpr float Near = 0.5f;
    // A flight takes as long as his player's, whatever its way.
    if (aside < Near) reached = isInAir ? reached + static_cast<double>(seconds) : std::max(reached, closest);
    if (aside > AtMarker) reached = std::min(reached, path.LastNode().time - Moment);  // its end he reaches exactly
}

// Until more is told, his flight takes him where it does, however long, and he stays where he lands.
Vector InterpolationController::FlyOn(float seconds) {
    sinceLast += static_cast<double>(seconds);
    reached += static_cast<double>(seconds);
    if (mover.GetMotionMode() != motion_state::Air) Reset();
    return {};
}

// He follows a little behind his player until he can go on by himself, and hurries only as much as one may run.
Vector InterpolationController::TakeAlong(float seconds, const Position& here, double now, Heading& heading) {
    constexpr double Behind = 0.4;
    constexpr float Hurry = 1.3f, There = 0.1f;
    reached = std::min(now - Behind, path.LastNode().time);
    const bool hasLeapt = path.SkipTo(reached);
    Position goal = path.PlaceAt(reached);
    const Vector velocity = path.VelocityAt(reached), way = here.GetOffset(goal);
    const float length = way.Length();
    const float running = controller.GetGroundMotionValues().GetValue(MotionValues::SpeedAhead) * mover.GetScale().y;
    const float left = std::max(length - Hurry * std::max(velocity.Length(), running) * seconds, 0.0f);
    isTakenAlong = left > There;
    leap.reset();  // that is past
    heldUp = 0;
    heading = goal.frame.GetHeading();
    if (left > 0) goal.frame.origin -= way * (left / length);
    mover.CarryTo(goal);
    if (hasLeapt) mover.LaunchWithVelocity(velocity);
    mover.SetVelocity(velocity);
    return {};
}

// So he neither strays from his way nor goes past its end, whatever his speed.
void InterpolationController::ApplyDirection(const Vector& way) {
    const float length = way.HorizontalLength();
    controller.EnableLeash(path.LastNode().distance <= Tolerance);
    mover.SetMoveBudget(length);
    mover.SetMoveDirection(length < Tolerance ? Vector() : way.Horizontal() / length);
}

// No faster than his player slid there, who may have braked.
void InterpolationController::LimitSlide(double closest) {
    constexpr float Slowest = 1, Hurry = 1.2f;
    const Vector told = path.VelocityAt(std::min(closest, path.LastNode().time - Moment));
    const float most = std::max(Hurry * told.Length(), Slowest);
    const Vector velocity = mover.GetVelocity();
    if (velocity.Length() > most) mover.SetVelocity(velocity.Normalized() * most);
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

// True when there is a marker, whether or not it could be passed: he does nothing else meanwhile.
bool InterpolationController::ConsumeMarker(const Position& here, float distance, Heading& heading) {
    constexpr float Higher = 1;
    const InterpolationNode* const found = path.MarkerAt(distance, Higher);
    if (!found) return false;
    // He may be told of when he had left the ground already.
    const Vector way = here.GetOffset(found->place);
    const bool isBelow = mover.HasContact() && way.z > 0 && way.z < Higher;
    // And he may have run on meanwhile: he leaps where he is, and does not go back for it.
    const bool isPast = mover.HasContact() && way.Dot(found->velocity.Horizontal()) < 0 && way.Length() < Higher;
    if (!isPast && (isBelow ? way.HorizontalLength() : way.Length()) > AtMarker) return false;
    const InterpolationNode marker = *found;
    heading = marker.place.frame.GetHeading();
    if (Apply(here, marker)) {
        path.PassMarker();
        reached = marker.time;
    }
    isActive = true;  // putting him there ended all his moves
    return true;
}

bool InterpolationController::Apply(const Position& here, const InterpolationNode& marker) {
    if (here.Distance(marker.place) < AtMarker) mover.PlaceAt(marker.place, true);
    if (marker.event == IMotionController::Event::Launch) {
        mover.LaunchWithVelocity(marker.velocity);
        return true;
    }
    const Vector own = controller.LimitVelocity(marker.place.GlobalToLocalVec(marker.velocity));
    mover.SetVelocity(marker.place.LocalToGlobalVec(own));
    if (mover.Jump()) {
        if (mover.HasContact()) leap = mover.GetVelocity();
        return true;
    }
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
    if (isActive && cursor.IsUnPacking()) reached = path.ClosestPoint(mover.GetPosition()).time;
    return isDone;
}
