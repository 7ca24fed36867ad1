// What an object meets on its way, and what that does to it; and what others meet who come by.

#include <algorithm>
#include <array>

#include "client/objects/world/WorldObject.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"

// --- its own way ----------------------------------------------------------------------------------------------------

uint32_t WorldObject::TransitionFlags() const {
    uint32_t flags = 0;
    if (Has(object_flag::IgnoreContactPlane)) {
        flags = movement_flag::PassesEnvironment;
    } else if (HasFlag8000()) {
        flags = movement_flag::StaysOnGround;
    }
    if (HasContact()) flags |= movement_flag::OnGround;
    if (IsOnGround()) flags |= movement_flag::OnWalkable;
    if (!visual || !visual->Setup() || visual->Setup()->turnsAtOnce) flags |= movement_flag::TurnAtOnce;
    if (IsRemotelyDriven()) flags |= movement_flag::StopAtHit;
    return flags;
}

// What a move has to know of it. What has no shape of its own moves as a small ball.
void WorldObject::Outfit(Transition& move, uint32_t flags) {
    static constexpr Sphere Ball[] = {{{0, 0, 0.1f}, 0.1f}};
    move.InitObject(*this, flags);
    if (GetSpheres().empty()) {
        move.InitSpheres(Ball, 1);
    } else {
        move.InitSpheres(GetSpheres(), GetEffectiveScale().z);
    }
    // The plane is handed on only with the OnGround flag, because contact keeps its old values
    // after the contact bit has been cleared. The slide normal is guarded by its own bit for the
    // same reason.
    if (flags & movement_flag::OnGround) move.SetContactPlaneBoth(contact.cellId, contact.plane, contact.values);
    if (Is(state_bit::SlideNormalValid)) move.info.SetSlidingNormal(slideNormal);
}

// The order counts: contact is taken first, then whether it is walkable, then the response, which
// compares that with how it stood before. So stoodSafely has to be read before SetOnWalkable
// overwrites the bit.
void WorldObject::ApplyTransition(const Transition& move) {
    const bool stoodSafely = IsOnWalkable();
    auto* const end = static_cast<CellBase*>(move.path.currentCell);
    if (!end) return MoveToPosition(move.path.current);
    position = move.path.current;
    if (end != cell) ChangeCell(*end);

    const CollisionInfo& met = move.info;
    if (!Has(object_flag::IgnoreContactPlane)) {
        contact = met.contact;
        SetState(state_bit::Contact, contact.isValid);
        if (!contact.isValid) SetUpdateContacts(true);
    }
    SetOnWalkable(HasContact() && IsWalkable(contact.plane));
    slideNormal = met.slidingNormal;
    SetState(state_bit::SlideNormalValid, met.isSlidingNormalValid);
    NoteContacts(met);
    const bool hasLanded = !stoodSafely && IsOnWalkable() && move.path.placementMode == PlacementMode::Moving;
    if (tracker && hasLanded) {
        NoteImpact(met, contact.plane.normal);
        SetUpdateContacts(true);
    }
    // By now SetOnWalkable may have added the held back impulse to the velocity, so the response
    // also takes out the part of it that goes into the obstacle.
    CollisionResponse(met, stoodSafely);

    if (HasPolygons()) {
        RelinkToCells();
    } else if (!move.cells.pairs.IsEmpty()) {
        links.Link(*this, move.cells);
    }
}

void WorldObject::SetOnWalkable(bool on) {
    // Only the change from off to on is a landing. Setting it again while it is on must not
    // restart landedAt, or MayJump would keep waiting for its half second on the ground.
    const bool hasLanded = on && !IsOnWalkable();
    SetState(state_bit::OnWalkable, on);
    if (!hasLanded) return;
    const uint32_t mode = GetMotionMode();
    IMotionController* const controller = GetMovementController();
    if (controller && mode != motion_state::Submerged && mode != motion_state::Wading)
        controller->ReportVerticalRateClamped();
    landedAt = GameClock::GameTime();
    // Emptied as it is added, so that FollowTracker does not turn the same impulse into a
    // displacement once more.
    velocity += std::exchange(impulse, {});
}

// Who does not get on for some steps stops. Who walks into a wall keeps his speed, and goes on as soon as he has passed
// it.
void WorldObject::CollisionResponse(const CollisionInfo& met, bool stoodSafely) {
    constexpr uint32_t Stuck = 3;
    constexpr float Bounce = 1.005f, Ceiling = -0.5f;
    // The count travels from step to step, as Move gives it to the next move. At 1 nothing
    // happens, at 2 the velocity goes, at 3 it goes again and the count starts over, before the
    // obstacle's normal is looked at.
    fruitlessSteps = met.fruitlessSteps;
    if (fruitlessSteps > 1) velocity = {};
    if (fruitlessSteps == Stuck) {
        fruitlessSteps = 0;
        return;
    }
    if (!met.isCollisionNormalValid || (stoodSafely && IsOnWalkable())) return;
    if (met.collisionNormal.z < Ceiling) hitHeadAt = GameClock::GameTime();
    const float against = velocity.Dot(met.collisionNormal);
    if (StopsOnContact()) {
        velocity = {};
    } else if (against < 0) {
        // Slightly more than the whole part is taken, so that it leaves the surface instead of
        // staying pressed to it: falling at 10 onto a level floor, against is -10 and z becomes
        // -10 + 10.05 = 0.05.
        velocity -= met.collisionNormal * (Bounce * against);
    }
}

void WorldObject::ResetMotionState() {
    stateBits &= ~(state_bit::Contact | state_bit::OnWalkable | state_bit::SlideNormalValid);
    fruitlessSteps = 0;
    SetUpdateMotion(false);
    SetUpdateAnimation(false);
    SetUpdateContacts(false);
}

// A ray down from a little above its feet, and another one up for who is below the ground. Whom it passes through is
// none.
bool WorldObject::GetGroundDistance(float& out) const {
    constexpr float Far = 1000, Above = 0.1f;
    out = 0;
    if (!IsInWorld()) return false;
    if (HasContact() || GetMotionMode() == motion_state::Levitating) return true;
    for (const float side : {-1.0f, 1.0f}) {
        LOSParameters sight;
        if (tracker) {
            const CollisionParameters& open = tracker->Parameters();
            sight.CopyFilters(open.passedNames, open.passedTypes);
            for (const InstanceID other : open.objects)
                (void)sight.weenieFilter.AddToFirst(other);
        }
        if (id != InstanceID::Null) (void)sight.weenieFilter.AddToFirst(id);
        // Each ray starts 0.1 on the other side of the feet, so that ground exactly at their
        // height is still hit. With feet at 5 and a floor at 2 the result is 3; below the ground
        // it is negative.
        const Vector from = position.frame.origin - Vector{0, 0, side * Above};
        sight.SetStartRay(Ray::Between(from, from + Vector{0, 0, side * Far}), position.cellId);
        if (!TraceLineOfSight(sight) || sight.result != LOSParameters::Result::Blocked) continue;
        out = position.frame.origin.z - sight.resultPoint.z;
        return true;
    }
    return false;
}

float WorldObject::GetStepUpHeight() const {
    return visual ? visual->GetStepUpHeight() * scale.z : 0;
}

float WorldObject::GetStepDownHeight() const {
    constexpr float Less = 0.01f;
    // At least 0.01 less than its height, and not below 0: with a height of 0.3 and a step of 0.5
    // it is 0.29.
    return visual ? std::max(std::min(GetHeight() - Less, visual->GetStepDownHeight() * scale.z), 0.0f) : 0;
}

// --- whom it passes through -----------------------------------------------------------------------------------------

bool WorldObject::TestEtherealRecord(const EtherealWeenieType& names, const EtherealPhysicsType& kinds) const {
    // True means that the two meet. The kinds turn the rule round: with a shared kind only names
    // on the second list are met, without one everybody but the names on the first.
    return ethereal.mask.bits & kinds.mask.bits ? names.IsInSecond(id) : !names.IsInFirst(id);
}

bool WorldObject::Meets(const CollisionParameters& looker, bool& isListed) const {
    if (!TestEtherealRecord(looker.passedNames, looker.passedTypes)) return false;
    isListed |= id != InstanceID::Null && looker.HasObject(id);
    return !isListed;
}

bool WorldObject::ArePairBlocked(const WorldObject& other, bool& isListed) const {
    isListed = false;
    return (tracker && !other.Meets(tracker->Parameters(), isListed)) ||
           (other.tracker && !Meets(other.tracker->Parameters(), isListed));
}

// --- who comes by ---------------------------------------------------------------------------------------------------

// Whom it lets through only learns that it is there.
StepResult WorldObject::FindCollisions(Transition& transition) {
    // Marks the step while asking, so an object that the mover reaches more than once in the same
    // collision step is tested the first time only.
    if (std::exchange(askedInStep, transition.CollisionStep()) == transition.CollisionStep()) return StepResult::Ok;
    if (!visual || Has(object_flag::NonUniformScale)) return StepResult::Ok;
    SpherePath& path = transition.path;
    float near = reach + path.Movement(0).Length();
    // Spheres count from the mover's origin, so both centre and radius widen the circle: with
    // reach 2, a movement of 0.5 and a sphere of 0.4 around a point 1 away, near is 3.4, not 2.5.
    for (int i = 0; i < path.sphereCount; i++)
        near = std::max(near, reach + path.spheres[i].center.Length() + path.spheres[i].radius);
    if (position.GetOffset(path.check).LengthSquared() > near * near) return StepResult::Ok;

    const auto* const mover = dynamic_cast<const WorldObject*>(&transition.Object());
    bool isListed = false;
    const bool isOpen = mover && ArePairBlocked(*mover, isListed);
    const bool isMoving = path.placementMode == PlacementMode::Moving;
    if (isOpen && (!isMoving || (HasFlag08() && !isListed))) return StepResult::Ok;
    // Put back below, since the next object to be tested shares this path.
    const bool before = std::exchange(path.detectsOnly, isOpen);
    const StepResult result = visual->FindCollisions(transition, Standing());
    path.detectsOnly = before;
    // Noted before an open meeting is turned into Ok, so that it is on record though the mover is
    // not held up.
    if (result != StepResult::Ok && isMoving) (void)transition.info.AddCollidedObject(*this, isOpen);
    if (isOpen || result == StepResult::Ok) return StepResult::Ok;
    // What was shot at it does not slide by.
    const MissileController* const flight = mover ? mover->GetFlight() : nullptr;
    return flight && flight->IsHeadingFor(id) ? StepResult::Collided : result;
}

// Whom it carries, or lets through by his name, it lets look through, too.
bool WorldObject::TestRay(LOSParameters& query) {
    const auto lets = [this](InstanceID looker) {
        return FindDescendant(looker) || (tracker && tracker->Parameters().passedNames.IsInFirst(looker));
    };
    if (std::ranges::any_of(query.weenieFilter.First(), lets)) return false;
    return visual && !IsHidden() && TestEtherealRecord(query.weenieFilter, query.physicsFilter) &&
           visual->TestRay(query, Standing());
}
