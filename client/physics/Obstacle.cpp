/*
 * Decides whether a sphere or an upright cylinder blocks one step of a body, and where it can,
 * shifts the check position and sets the contact plane instead. TestTransition places the shape in
 * the check position's block and hands it to Answer, which puts the same questions to both shapes.
 * Get looks for an overlap first and then chooses by the state of the path. A hit in the air takes
 * two calls: one marks the path with SetCollide, and one that finds the mark uses LieDownOn to see
 * where the body comes to rest.
 */
#include "client/physics/Obstacle.h"

#include "client/physics/Transition.h"

namespace {

// After which part of its way a point comes as near as `reach` to another, from which it begins at `offset`.
bool SphereSweepFraction(const Vector& movement, const Vector& offset, float reach, float& part) {
    // Solves for the moment when the distance equals the reach. Movement (4, 0, 0), offset (-3, 0,
    // 0) and reach 1 give beyond 8, speed 16, approach 12 and discriminant 16, so part is (12 - 4)
    // / 16 = 0.5.
    const float beyond = offset.LengthSquared() - reach * reach;
    const float speed = movement.LengthSquared();
    const float approach = -offset.Dot(movement);
    const float discriminant = approach * approach - speed * beyond;
    // No hit for a point that hardly moves, moves away or passes by at a greater distance.
    if (speed < SquaredTolerance || approach <= 0 || discriminant < 0) return false;
    // A start within reach gives a negative root, which becomes 0: contact at once.
    part = std::max(0.0f, (approach - std::sqrt(discriminant)) / speed);
    return part <= 1;
}

// Both shapes as the block of the body's check position sees them, with the same questions.

struct SphereShape : Sphere {
    bool Overlaps(const Sphere& body) const {
        // The tolerance keeps a body that just touches from counting as overlapping.
        const float reach = radius + body.radius - Tolerance;
        return (body.center - center).LengthSquared() <= reach * reach;
    }
    float Top() const { return center.z + radius; }
    // The way up for a body that is in it, to where it lies on top; with the normal there.
    float Rise(const Sphere& body, Vector& normal) const {
        const Vector offset = body.center - center;
        const float reach = radius + body.radius;
        // How high the body's centre must be over this one for the two to touch. With reach 5 and
        // 3 to the side it is 4; a body that is 1 up already has to rise 3.
        const float height = std::sqrt(std::max(0.0f, reach * reach - offset.HorizontalLengthSquared()));
        normal = Vector{offset.x, offset.y, height}.Normalized();
        return height - offset.z;
    }
    // Towards a body that is not in it yet.
    Vector NormalTo(const Sphere& body) const { return (body.center - center).Normalized(); }
    bool FindContact(const Sphere& start, const Vector& movement, float& part, Vector& normal) const {
        const Vector offset = start.center - center;
        if (!SphereSweepFraction(movement, offset, radius + start.radius, part)) return false;
        normal = (offset + movement * part).Normalized();
        return true;
    }
};

struct CylinderShape : Cylinder {
    bool Overlaps(const Sphere& body) const {
        // Measured from the middle: with height 2 and a body of radius 0.5, the centre may be up
        // to 1.5 from it, less the tolerance.
        return IsOver(body) && std::fabs(height / 2 - (body.center.z - base.z)) <= height / 2 + body.radius - Tolerance;
    }
    bool IsOver(const Sphere& body) const {
        const float reach = radius + body.radius - Tolerance;
        return (body.center - base).HorizontalLengthSquared() <= reach * reach;
    }
    float Rise(const Sphere& body, Vector& normal) const {
        normal = {0, 0, 1};
        // The top counts as flat out to the rim, so the sideways offset does not matter.
        return Top() + body.radius - body.center.z;
    }
    Vector NormalTo(const Sphere& body) const {
        // The z is 0 beside the cylinder and 1 or -1 over or under it; FindContact tells side from
        // cap by that.
        if (IsOver(body)) return {0, 0, body.center.z > base.z + height / 2 ? 1.0f : -1.0f};
        return (body.center - base).Horizontal().Normalized();
    }
    bool FindContact(const Sphere& start, const Vector& movement, float& part, Vector& normal) const {
        normal = NormalTo(start);
        if (normal.z == 0)
            return SphereSweepFraction(movement.Horizontal(), (start.center - base).Horizontal(), radius + start.radius,
                                       part);
        const float cap = normal.z > 0 ? Top() + start.radius : base.z - start.radius;
        // Top 2, radius 0.5, start at 4 and movement -3 give (2.5 - 4) / -3 = 0.5. Without
        // vertical movement the quotient is infinite or not a number, and the range test refuses
        // it.
        part = (cap - start.center.z) / movement.z;
        return 0 <= part && part <= 1;
    }
};

// Holds references to the move and the shape, so it must not outlive them. Its methods are const,
// yet they change the path and the collision info through those references.
template <class Shape>
class Answer {
public:
    Answer(Transition& move, const Shape& placedShape, bool nobodyStandsHere)
        : transition(move), path(move.path), shape(placedShape), carriesNobody(nobodyStandsHere) {}

    StepResult Get() const {
        const bool meetsFirst = shape.Overlaps(path.globalSpheres[0]);
        const bool meetsSecond = path.sphereCount > 1 && shape.Overlaps(path.globalSpheres[1]);
        if (!meetsFirst && !meetsSecond) return StepResult::Ok;
        if (path.detectsOnly || path.isCheckingWalkable) return StepResult::Collided;
        if (path.placementMode == PlacementMode::Placed) {
            // A placed body that began inside the shape may go on, provided each sphere that
            // overlaps now did so at the start and is not moving further in.
            const bool leaves = !path.isBeginMissing && (!meetsFirst || Leaves(0)) && (!meetsSecond || Leaves(1));
            return leaves ? StepResult::Ok : StepResult::Collided;
        }
        if (path.isSteppingDown || path.collides) {
            // Only the lower sphere can come to rest on something.
            if (carriesNobody || !meetsFirst) return StepResult::Ok;
            return path.isSteppingDown ? StepDownOnto() : LieDownOn();
        }

        // Runs over 0 and 1 when both spheres meet the shape, else over the one that does.
        for (int met = meetsFirst ? 0 : 1; met < (meetsSecond ? 2 : 1); met++) {
            const Vector normal = shape.NormalTo(Start(met));
            if (IsOnWayOut(normal, met)) continue;
            if (transition.Has(movement_flag::OnGround)) {
                const Vector aside = PassBy(normal, met);
                if (met == 0 && !carriesNobody && CanStepUp()) return transition.StepUpOrSlide(aside);
                return transition.SlideSphere(aside, met);
            }
            // From here on the body is in the air, since the case on the ground has returned.
            if (met == 1 || transition.Has(movement_flag::StopAtHit)) return SlideOrSettle(met, normal);
            path.SetCollide(normal);
            // LieDownOn compares its normal with this limit once the path is marked.
            path.walkableLimit = LandingLimit;
            return StepResult::Adjusted;
        }
        return StepResult::Ok;
    }

private:
    bool IsOnWayOut(const Vector& normal, int sphere) const {
        // Movement along the surface gives 0 and counts as leaving. A zero normal would give 0
        // too, but it names no direction, so it is ruled out.
        return normal.Dot(path.Movement(sphere)) >= 0 && normal != Vector::Zero;
    }
    // It stood in the shape already.
    bool Leaves(int sphere) const {
        return shape.Overlaps(Start(sphere)) && IsOnWayOut(shape.NormalTo(Start(sphere)), sphere);
    }
    // Whoever comes straight at something round would stand before it for ever. He is led past it.
    Vector PassBy(const Vector& normal, int sphere) const {
        constexpr float Least = 0.2f;  // of his speed, aside
        const Vector right = Vector{-normal.y, normal.x, 0}.Normalized();
        const Vector way = path.Movement(sphere).Horizontal().Normalized();
        const float aside = way.Dot(right);
        if (normal.z != 0 || way == Vector::Zero || std::fabs(aside) >= Least) return normal;
        // Tilts the normal so that sliding has a way aside. Normal (-1, 0, 0) and way (1, 0, 0)
        // give right (0, -1, 0) and, before normalizing, (-1, -0.2, 0); a slide along that drifts
        // towards -y.
        return (right * (aside < 0 ? -Least : Least) - way).Normalized();
    }
    Sphere Start(int sphere) const { return {path.PreviousCenter(sphere), path.globalSpheres[sphere].radius}; }
    bool CanStepUp() const {
        Vector normal;
        return shape.Rise(path.globalSpheres[0], normal) <= transition.StepUpHeight();
    }

    void StandOn(const Vector& normal, const Vector& push) const {
        // Must come first: the plane is laid through the point where the shifted sphere touches,
        // and body refers to that sphere.
        path.AddOffsetToCheckPos(push);
        const Sphere& body = path.globalSpheres[0];
        Plane ground;
        ground.SetFromNormalAndPoint(normal, body.center - normal * body.radius);
        transition.info.SetContactPlane(ground, path.check.cellId, {});
    }

    StepResult StepDownOnto() const {
        const float down = path.stepDownDistance * path.remaining;
        if (down < Tolerance) return StepResult::Collided;
        Vector normal;
        const float rise = shape.Rise(path.globalSpheres[0], normal);
        // Too steep to stand on, so the shape is no ground and the step down goes on.
        if (normal.z <= path.walkableLimit) return StepResult::Ok;
        // The rise as a part of the way down: 0.1 of 0.4 is 0.25. If that is refused, no ground is
        // set.
        if (!transition.TakeBack(rise / down)) return StepResult::Collided;
        StandOn(normal, {0, 0, rise});
        return StepResult::Adjusted;
    }

    // After a hit in the air: back to where the body first touched, if it can stay there.
    StepResult LieDownOn() const {
        const Vector way = path.Movement(0);
        float part;
        Vector normal;
        if (!shape.FindContact(Start(0), way, part, normal)) return StepResult::Collided;
        if (normal.z <= path.walkableLimit) return StepResult::Ok;
        if (!transition.TakeBack(1 - part)) return StepResult::Collided;
        // Runs backwards along the way: contact at part 0.75 of (4, 0, 0) gives (-1, 0, 0), and
        // 0.25 of the step is taken back.
        StandOn(normal, way * (part - 1));
        return StepResult::Adjusted;
    }

    StepResult SlideOrSettle(int sphere, const Vector& normal) const {
        // Recorded whichever answer follows.
        transition.info.SetNormalizedDirection(normal);
        const Vector way = path.Movement(sphere);
        float part;
        Vector contact;
        if (!transition.Has(movement_flag::SettleFirst) || !shape.FindContact(Start(sphere), way, part, contact))
            return StepResult::Collided;
        // With SettleFirst the body is set back to the point of contact instead of being stopped.
        path.AddOffsetToCheckPos(way * (part - 1));
        return StepResult::Adjusted;
    }

    Transition& transition;
    SpherePath& path;
    const Shape& shape;
    const bool carriesNobody;
};

}  // namespace

StepResult TestTransition(Transition& transition, const Sphere& shape, const Position& position, const Vector& scale,
                          bool carriesNobody) {
    SphereShape placed;
    placed.center = transition.path.check.LocalToGlobal(position, shape.center.ScaledBy(scale));
    // The radius follows z alone, so an uneven scale still leaves a sphere.
    placed.radius = shape.radius * scale.z;
    return Answer<SphereShape>(transition, placed, carriesNobody).Get();
}

StepResult TestTransition(Transition& transition, const Cylinder& shape, const Position& position, const Vector& scale,
                          bool carriesNobody) {
    CylinderShape placed;
    static_cast<Cylinder&>(placed) = shape;
    // Scaled while still in the object's own axes; only then is the base taken into the block of
    // the check position.
    placed.Scale(scale);
    placed.base = transition.path.check.LocalToGlobal(position, placed.base);
    return Answer<CylinderShape>(transition, placed, carriesNobody).Get();
}
