// How an object moves: the steps that it takes, and what pushes it, lifts it or slows it down. How far it gets is a
// matter of what it meets (WorldObjectContact.cpp).
//
// A step goes by the velocity that the object has when it begins, so the first one from rest leads nowhere: it makes
// the velocity by which the next one goes. What happens once in a step is meant for a tenth of a second. The player's
// own steps are shorter, and take a part of it.

#include <algorithm>
#include <cmath>

#include "client/objects/world/WorldObject.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"
#include "core/ids/Motions.h"

namespace {

constexpr float LeastSpeedSquared = 0.0025f;  // who is slower stands still

bool IsTooSlow(const Vector& speed, const Vector& change) {
    // Both must hold: something slow that is still being accelerated is just setting out, and
    // would not get away if it were stopped here.
    return speed.LengthSquared() - LeastSpeedSquared < Tolerance && change.IsNearZero();
}

}  // namespace

// --- its steps ------------------------------------------------------------------------------------------------------

void WorldObject::Update(float seconds) {
    if (!IsRemotelyDriven() && (IsAttached() || !IsInWorld() || IsFrozen() || !IsSimulated())) {
        SetUpdateMotion(false);
        return;
    }
    if (!IsNearPlayer()) return;
    // Has to come before lastPosition is overwritten: it measures the way since the previous step
    // began, seen in the object's own axes of that time. Seconds must not be zero.
    reportedVelocity = lastPosition.frame.GlobalToLocalVec(lastPosition.GetOffset(position)) / seconds;
    lastPosition = position;
    lastLift = lift;
    isShownInPlace = false;
    const bool stoodSafely = IsOnGround();
    if (visual) Move(seconds);
    EvenOutStairs(seconds, stoodSafely);
    if (watcher) watcher->Update();
}

// Who is farther away waits until the server tells of him again.
bool WorldObject::IsNearPlayer() {
    const std::optional<float> distance = MeasurePlayerDistance();
    if (!distance) return true;
    playerDistance = *distance;
    const bool isFar = playerDistance > PlayersReach;
    SetState(state_bit::FarFromPlayer, isFar);
    SetUpdateMotion(!isFar);
    SetUpdateAnimation(!isFar);
    // known is not null here, for without it no distance would have been measured.
    if (isFar && ClassifyInstanceId(id) == InstanceKind::Local) known->ScheduleExpiry(id);
    return !isFar;
}

std::optional<float> WorldObject::MeasurePlayerDistance() const {
    const WorldObject* const player = known ? known->FindWorldObject(known->PlayerID()) : nullptr;
    const Position& place = (parent ? parent : this)->position;
    if (!player || player->position.cellId == 0 || place.cellId == 0) return {};
    return player->position.Distance(place);
}

void WorldObject::Move(float seconds) {
    Frame way;
    StepMotion(seconds, way);
    if (!IsInWorld()) return;  // something has put it elsewhere
    Position next = position;
    next.frame.origin += way.origin;
    next.frame.SetRotation(Quaternion::Multiply(position.frame.GetRotation(), way.GetRotation()));
    if (way.origin.IsNearZero()) {
        SetFrame(Frame(position.frame.origin, next.frame.GetRotation()));
        return;
    }
    if (FacesMovement()) next.frame.SetFacing(velocity);

    // What the move found is needed until all of it has been applied.
    const TransitionPool::Handle move = LoadedWorld::Get()->moves.MakeTransition();
    if (move) {
        Outfit(*move, TransitionFlags());
        move->InitPath(cell, &position, next);
        move->info.fruitlessSteps = fruitlessSteps;
        if (move->FindTransitionalPosition()) return ApplyTransition(*move);
    }
    // No transition to be had, or no place found: it stays where it is but still turns.
    SetFrame(Frame(position.frame.origin, next.frame.GetRotation()));
}

void WorldObject::EvenOutStairs(float seconds, bool stoodSafely) {
    constexpr float Stair = 0.05f, Highest = 0.5f, EvenTime = 0.08f;
    const Vector way = lastPosition.GetOffset(position);
    // More than a slope makes of such a way.
    const float rise = std::fabs(way.z) - way.HorizontalLength();
    // Up 0.2 while going 0.1 is a rise of 0.1, so a stair; a slope of 45 degrees gives 0. lift
    // takes the opposite of the height gained, so that position and lift together do not jump, and
    // then fades: after 0.08 seconds about 37 percent are left.
    if (stoodSafely && IsOnGround() && Stair < rise && rise < Highest) lift -= way.z;
    lift *= std::exp(-seconds / EvenTime);
}

void WorldObject::StepMotion(float seconds, Frame& way) {
    // The copy of the pointer keeps the flight alive until its step is over, even if the step
    // makes the object let go of it.
    if (IsRemotelyDriven()) return std::shared_ptr(flight)->Step(seconds, way);
    IMotionController* const controller = GetMovementController();
    if (!controller) return;
    // The mode is settled first, as Accelerate, FollowTracker and LimitWay go by it. flungFor runs
    // down only afterwards, so the first test after a launch still finds all of it.
    TestWater();
    controller->Update(seconds);
    flungFor = std::max(flungFor - seconds, 0.0f);
    if (!IsInWorld() || std::exchange(isCarriedOn, false)) return;
    // Accelerate runs before FollowTracker, so gravity that a push switches off or on counts from
    // the next step.
    Accelerate(*controller);
    angularAccel = controller->GetAngularAcceleration();
    FollowTracker(seconds);

    if (velocity != Vector::Zero || pendingDisplacement != Vector::Zero) {
        velocity = ClampVelocity(velocity);
        if (IsTooSlow(velocity, acceleration)) velocity = acceleration = {};
        // Goes by the velocity from before this step: at 4 with an acceleration of -10, a step of
        // 0.1 leads 0.4 - 0.05 = 0.35 on, and only after that does the velocity become 3.
        way.origin = LimitWay(velocity * seconds + pendingDisplacement + acceleration * (seconds * seconds / 2));
    }
    if (IsTooSlow(omega, angularAccel)) {
        omega = angularAccel = {};
    } else {
        Turn(seconds, way);
    }
    velocity += acceleration * seconds;
    Damp(seconds, *controller);
}

void WorldObject::Accelerate(const IMotionController& controller) {
    const MotionValues& values = GetMotionValues();
    // Hides the member lift, which belongs to the stairs.
    const float lift = values.GetValue(MotionValues::Lift);
    const uint32_t mode = GetMotionMode();
    acceleration = HasGravity() && values.IsPulled() && !IsOnGround() ? gravity : Vector();
    if ((mode == motion_state::Submerged || mode == motion_state::Wading) && !HasContact() && hasWater) {
        // submergeDepth is 0 where it floats. Within 1 of that the lift grows with the distance
        // and changes sign with it, so it settles instead of leaping: at 0.5 half of it, at -0.5
        // half of it the other way.
        if (std::fabs(submergeDepth) < 1) {
            acceleration.z += submergeDepth * lift;
        } else if (submergeDepth > 1) {
            acceleration.z += lift;
        } else {
            acceleration += gravity;
        }
    } else if (mode == motion_state::Air) {
        float height = 0;
        const float hover = controller.GetHoverHeight();
        if (!values.IsPulled()) {
            (void)GetGroundDistance(height);
            // Who is not pulled gets the lift only when he is 0.1 or more away from his hover
            // height. Where no ground is found the height counts as 0. Who is pulled gets the lift
            // without a ray.
            height = std::max(height, -GetStepDownHeight());
        }
        if (values.IsPulled() || std::fabs(height - hover) >= 0.1f) acceleration.z += lift;
    }
    acceleration += position.LocalToGlobalVec(controller.GetAcceleration());
    // Who is lifted against what is above him gets on below it.
    constexpr double Soon = 0.3;
    if (mode == motion_state::Submerged && GameClock::GameTime() - hitHeadAt < Soon) {
        acceleration.z = std::min(acceleration.z, 0.0f);
        velocity.z = std::min(velocity.z, 0.0f);
    }
}

// What was held back while it flew, and what others' influence adds.
void WorldObject::FollowTracker(float seconds) {
    constexpr float Kept = 0.8f;
    const float share = seconds / WholeStep;
    const CollisionTracker::Push push = tracker ? tracker->SumInfluences(GetMotionMode()) : CollisionTracker::Push();
    // The share is an exponent so that short steps add up to a whole one: two of half length leave
    // 0.8 of the impulse, just as one does.
    if (HasContact() || GetMotionMode() == motion_state::Submerged) impulse = impulse * std::pow(Kept, share);
    if (impulse.LengthSquared() < Tolerance) impulse = {};
    isLevitating = push.lifts;
    const bool isRising = push.velocity.z > Tolerance || push.acceleration.z > Tolerance;
    if (isRising) LeaveGround();
    SetGravity(!isRising);
    if (!isRising && impulse.z > 0) impulse += gravity * share;
    // A way for this step only, not a speed; StepMotion adds it beside the velocity, so it does
    // not build up there.
    pendingDisplacement = (impulse + push.velocity) * seconds + push.acceleration * (seconds * seconds / 2);
    impulse += push.acceleration * share;
}

Vector WorldObject::LimitWay(Vector way) {
    if (GetMotionMode() == motion_state::Air) return way;
    float most = std::numeric_limits<float>::max();
    // A negative budget means no limit. Only the horizontal part is cut to it; the height is left
    // as it is.
    if (moveBudget >= 0) {
        const float length = way.HorizontalLength();
        most = moveBudget;
        if (length > moveBudget) {
            const Vector direction = length < Tolerance ? Vector() : way.Horizontal() / length;
            way = direction * moveBudget + Vector{0, 0, way.z};
        }
        moveBudget -= length;
    }
    // However fast it slides down a slope.
    if (moveDirection) way = moveDirection->Horizontal() * std::min(way.Length(), most) + Vector{0, 0, way.z};
    return way;
}

// To the left is more, and so is a heading to the right.
void WorldObject::Turn(float seconds, Frame& way) {
    constexpr float WholeTurn = 6.2831855f;
    Vector turn = (omega * seconds + angularAccel * (seconds * seconds / 2)) * RadiansPerDegree;
    if (headingTarget) {
        const float here = GetHeading().GetRadians(), next = here - turn.z;
        float target = headingTarget->GetRadians();
        // An example in degrees: from 350 to the right by 30 next is 380, and a target of 10
        // counts as 370, so it has been passed. Without the whole turn it would count as passed
        // from the very start.
        if (turn.z < 0 && target < here) target += WholeTurn;
        if (turn.z >= 0 && target > here) target -= WholeTurn;
        if (turn.z < 0 ? next > target : next < target) {
            // The heading is set directly, so turn.z must be 0, or Move would turn it further by
            // the same step.
            SetHeading(*headingTarget);
            omega.z = angularAccel.z = turn.z = 0;
        }
    }
    if (turn != Vector::Zero) (void)way.Rotate(turn);
    const float before = omega.z;
    omega += angularAccel * seconds;
    // The product is negative when this step has crossed the limit: with 90, going from 80 to 95
    // gives -10 times 5, so omega stays at 90.
    if (omegaZLimit && (before - *omegaZLimit) * (omega.z - *omegaZLimit) < 0) omega.z = *omegaZLimit;
}

// Of what goes aside from where it wants to go, and of all when it wants nothing.
void WorldObject::Damp(float seconds, const IMotionController& controller) {
    constexpr float LeastWish = 4e-8f, Slight = 0.25f;
    const float damping = GetMotionValues().GetValue(MotionValues::Damping);
    if (damping == 0) return;
    const Vector wish = controller.GetAcceleration();
    Vector along;
    if (wish.LengthSquared() > LeastWish) {
        const Vector direction = position.LocalToGlobalVec(wish).Normalized();
        along = direction * std::max(direction.Dot(velocity), 0.0f);
    }
    // A power of the seconds, so the length of the steps does not matter: a damping of 0.5 halves
    // the stray part in a second, and leaves about 0.93 of it after a tenth.
    velocity = along + (velocity - along) * std::pow(1 - damping, seconds);
    if (!IsOnWalkable()) return;
    const float against = velocity.Dot(contact.plane.normal);
    if (std::fabs(against) < Slight) velocity -= contact.plane.normal * against;
}

bool WorldObject::IsAtRest() const {
    if (IsRemotelyDriven()) return false;  // it may still wait for its target
    if (!visual || !IsInWorld() || !IsSimulated() || IsAttached()) return true;
    for (const Vector* moving : {&velocity, &acceleration, &pendingDisplacement, &omega, &angularAccel}) {
        if (!moving->IsNearZero()) return false;
    }
    return !GetMovementController() || !GetMovementController()->HasWish();
}

// --- water ----------------------------------------------------------------------------------------------------------

// How deep it stands in it decides how it moves on.
void WorldObject::TestWater() {
    IMotionController* const controller = GetMovementController();
    if (!IsSimulated() || !controller) return;
    if (!cell) return SetMotionMode(motion_state::Ground);
    // Where nothing pulls it down, nothing holds it on the ground.
    const auto change = [this](uint32_t mode, bool isPulled) {
        SetMotionMode(mode);
        if (!isPulled) LeaveGround();
    };
    const bool isPulled = GetMotionValues().IsPulled();
    if (isLevitating) return change(motion_state::Levitating, isPulled);
    Plane surface;
    hasWater = cell->GetWaterPlane(surface);
    if (!hasWater) {
        if (HasContact()) return change(motion_state::Ground, isPulled);
        return SetMotionMode(motion_state::Air);
    }

    const float depth = -surface.Distance(position.frame.origin), height = GetHeight();
    // An example with a height of 2 and fractions of 0.75 and 0.5: at a depth of 1.8 submergeDepth
    // is 0.3, so it is submerged; at 1.2 it is -0.3, and since 1.2 is more than 1 it wades if it
    // has contact.
    submergeDepth = depth - height * controller->GetUpperFraction();
    if (submergeDepth > 0 && flungFor < Tolerance) {
        if (GetMotionMode() != motion_state::Submerged) {
            controller->ReportVerticalRate();
            velocity += std::exchange(impulse, {});
        }
        return change(motion_state::Submerged, isPulled);
    }
    if (depth > height * controller->GetLowerFraction()) {
        constexpr float Out = -0.3f;
        if (HasContact()) return SetMotionMode(motion_state::Wading);
        // Between the two depths without contact the mode stays as it is, unless it rises well out
        // of the water. That keeps a floating object from changing to and fro at the surface.
        if (velocity.z > 0 && submergeDepth < Out) SetMotionMode(motion_state::Air);
        return;
    }
    if (!HasContact()) return SetMotionMode(motion_state::Air);
    SetMotionMode(motion_state::Ground);
    if (!GetMotionValues().IsPulled()) LeaveGround();
}

void WorldObject::SetMotionMode(uint32_t mode) {
    if (!visual || mode == GetMotionMode()) return;
    SetUpdateAnimation(true);
    placesChildren = true;
    // What has no table of behaviour changes over at once.
    const MotionSequencer* const sequencer = visual->GetSequencer();
    if (sequencer && !sequencer->Table()) return visual->ForceMode(mode);
    (void)visual->SetMode(0, mode);
}

// --- pushes ---------------------------------------------------------------------------------------------------------

void WorldObject::LeaveGround() {
    SetState(state_bit::Contact, false);
    SetUpdateContacts(true);
}

// A step takes it out of the water in which it floats, however short its own steps are.
void WorldObject::LaunchWithVelocity(const Vector& newVelocity) {
    LeaveGround();
    flungFor = WholeStep;
    SetMotionMode(motion_state::Air);
    SetVelocity(newVelocity);
}

void WorldObject::SetVelocity(const Vector& newVelocity) {
    // A velocity that is not finite is dropped and the old one stays.
    if (newVelocity.IsFinite() && !newVelocity.IsEqual(velocity)) velocity = ClampVelocity(newVelocity);
    SetUpdateMotion(true);
}

Vector WorldObject::ClampVelocity(const Vector& wanted) const {
    constexpr uint32_t Fastest = 3;
    const float most = GetMotionValues().GetValue(Fastest);
    return wanted.LengthSquared() > most * most ? wanted.Normalized() * most : wanted;
}

void WorldObject::SetOmega(const Vector& newOmega) {
    // Degrees per second, as Turn converts them: a hundred turns. Each axis is limited on its own,
    // so the axis of the turn may shift.
    constexpr float Fastest = 36000;
    const auto limited = [&](float part) { return std::clamp(part, -Fastest, Fastest); };
    omega = {limited(newOmega.x), limited(newOmega.y), limited(newOmega.z)};
}

void WorldObject::PushFrom(InstanceID target, float speed, bool scaleByDistance, float lift) {
    const WorldObject* const other = known ? known->FindWorldObject(target) : nullptr;
    if (!other || other == this) return;
    const Vector way = other->position.GetOffset(position);
    const float distance = way.Length();
    // Points from the other to this one. At a distance of 4 a speed of 8 pushes with 8, or with 2
    // if scaled by distance. On the same spot only the lift is left, as there is no direction to
    // push in.
    const Vector push = distance < Tolerance ? Vector() : way * (speed / distance / (scaleByDistance ? distance : 1));
    AddVelocity(push + Vector{0, 0, lift});
}

void WorldObject::SetJumpScale(float factor) {
    if (factor >= 0) jumpScale = factor;
    TellOwnSpeeds();
}

float WorldObject::GetJumpSpeed() const {
    constexpr float Least = 0.5f;
    return jumpScale * GetGroundMotionValues().GetValue(MotionValues::JumpSpeed) * std::max(Least, scale.z);
}

bool WorldObject::MayJump() const {
    constexpr double Rest = 0.5;  // seconds on the ground
    const auto canStand = [](uint32_t mode) { return mode == motion_state::Ground || mode == motion_state::Wading; };
    return HasContact() && GameClock::GameTime() - landedAt >= Rest && canStand(GetCurrentMode()) &&
           canStand(GetMotionMode());
}

bool WorldObject::Jump() {
    constexpr float Walking = 2;  // who is faster has no time to crouch
    if (!MayJump() || IsPlaying(motion::Jump)) return false;
    VisualCommand(motion::Land);
    const MotionSequencer* const sequencer = visual->GetSequencer();
    const bool knowsHow = sequencer && sequencer->Table() &&
                          sequencer->Table()->Lookup({sequencer->GetCurrentState(), motion::Jump}).IsSet();
    // True without having left the ground: here only the movement has begun, and the velocity is
    // still as it was. Who moves at 2 or faster, or has no such movement, is launched at once.
    if (GetLocalVelocity().HorizontalLength() < Walking && knowsHow && ApplyAnimationRecord(motion::Jump)) return true;
    return LaunchJump();
}

bool WorldObject::LaunchJump() {
    // Has to come before LeaveGround, which clears the contact that MayJump asks for. Only the
    // vertical velocity is replaced below, so it keeps its way.
    if (!MayJump()) return false;
    LeaveGround();
    ResetSequencer();
    velocity.z = GetJumpSpeed();
    SetUpdateMotion(true);
    SetMotionMode(motion_state::Air);
    jumpCount++;
    return true;
}

void WorldObject::StopMovement() {
    // The velocity is not touched here, so it may still glide on for some steps.
    if (IMotionController* const controller = GetMovementController()) controller->StopAll();
    if (watcher) watcher->Reset();
}
