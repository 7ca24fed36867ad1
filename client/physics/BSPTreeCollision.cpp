// What a tree answers to a moving body, by the mode of its path.

#include "client/physics/BSPTree.h"
#include "client/physics/Transition.h"

namespace {

// Where the inside of a building is asked, its shell may be met from behind.
bool CountsSolid(const SpherePath& path) {
    return !(path.checksBuilding && path.hitsInterior);
}

// What is hit by an edge or a corner turns a body aside, as the edge of a doorway does; else it would be caught there.
Vector NormalOf(const Polygon& polygon, const LocalPath& local, int sphere) {
    // The direction towards the sphere's old place serves only while the sphere moves against it.
    // When the movement runs along it or away, the plane's own normal is taken.
    const Vector normal = polygon.DirectionTo(local.previous[sphere]);
    return normal.Dot(local.Movement(sphere)) < 0 ? normal : polygon.plane.normal;
}

}  // namespace

// The path's modes are asked in a fixed order, and the first that applies gives the whole answer,
// so a placement or a mere detection never reaches the stepping below. Collided does not mean
// blocked in every mode: while walkable ground is sought, it says that there is some.
StepResult BSPTree::CollisionSphereTest(Transition& transition, const ContactValues& values) const {
    SpherePath& path = transition.path;
    const LocalPath& local = path.local;
    if (path.placementMode == PlacementMode::Placing) return PushOutForPlacement(transition);
    if (path.placementMode == PlacementMode::Placed || path.detectsOnly) {
        for (int i = 0; i < path.sphereCount; i++) {
            if (!TouchesSolid(local.spheres[i], CountsSolid(path))) continue;
            // Who stands in something already, for whatever reason, may leave it.
            const Polygon* polygon = nullptr;
            const Sphere before{local.previous[i], local.spheres[i].radius};
            // To be let go, the sphere must have touched something at its old place already, and
            // its movement must hit no polygon. A path that only detects, or whose beginning is
            // missing, gets no such excuse.
            const bool leaves = !path.isBeginMissing && !path.detectsOnly && TouchesSolid(before, CountsSolid(path)) &&
                                !FindHitPolygon(local.spheres[i], local.Movement(i), polygon);
            if (!leaves) return StepResult::Collided;
        }
        return StepResult::Ok;
    }
    if (path.isCheckingWalkable)
        return TouchesWalkable(local.spheres[0], local.up, path.walkableLimit) ? StepResult::Collided : StepResult::Ok;
    if (path.isSteppingDown) {
        // The tree has its own scale, so the way down is divided by it on each axis: 0.5 down at
        // scale 2 is 0.25 here.
        const Vector down = local.up * -(path.stepDownDistance * path.remaining);
        return SettleAlong(transition, {down.x / local.scale.x, down.y / local.scale.y, down.z / local.scale.z},
                           values);
    }
    if (path.collides) return SettleAlong(transition, local.Movement(0), values);

    for (int i = 0; i < path.sphereCount; i++) {
        const Polygon* polygon = nullptr;
        const bool isHit = FindHitPolygon(local.spheres[i], local.Movement(i), polygon);
        // A polygon may be told without a hit, when it is merely touched; both cases go on from
        // here.
        if (!polygon) continue;
        const Vector normal = local.ToGlobalNormal(NormalOf(*polygon, local, i));
        if (transition.Has(movement_flag::OnGround)) {
            if (isHit) return i == 0 ? transition.StepUpOrSlide(normal) : transition.SlideSphere(normal, i);
            // Who leaves the front of a polygon may go; who is behind it is led back along it.
            if (!path.isBackOffPending && polygon->plane.Distance(local.spheres[i].center) < 0)
                path.SetBackOff(i == 0 ? BackOffMode::StepUp : BackOffMode::Slide, normal);
            // The next sphere is still asked, since a hit there gives an answer at once, while a
            // back-off is only noted.
            continue;
        }
        // This comes before the question for a hit, so a polygon that is merely touched stops such
        // a body too.
        if (transition.Has(movement_flag::StopAtHit)) return SlideAgainstPolygon(transition, i, *polygon);
        if (!isHit) continue;
        // For the first sphere the slope limit changes as well, which SettleAlong reads from the
        // path; the other sphere leaves only a normal.
        if (i == 0) {
            path.SetCollide(normal);
            path.walkableLimit = LandingLimit;
            return StepResult::Adjusted;
        }
        transition.info.SetNormalizedDirection(normal);
        return StepResult::Collided;
    }
    return StepResult::Ok;
}

// Works on a copy of the first sphere, so that the path's own keeps the old centre from which the
// offset is measured. When no ground is found, neither the contact plane nor the offset is set.
StepResult BSPTree::SettleAlong(Transition& transition, const Vector& movement, const ContactValues& values) const {
    SpherePath& path = transition.path;
    const LocalPath& local = path.local;
    Sphere sphere = local.spheres[0];
    const Polygon* ground = nullptr;
    if (!SettleOnWalkable(sphere, movement, local.up, path.walkableLimit, path.remaining, ground))
        return StepResult::Ok;
    transition.info.SetContactPlane(local.ToGlobalPlane(ground->plane, path.check), path.check.cellId, values);
    path.SetWalkable(sphere, *ground);
    path.AddOffsetToCheckPos(local.ToGlobalVec(sphere.center - local.spheres[0].center));
    return StepResult::Adjusted;
}

StepResult BSPTree::SlideAgainstPolygon(Transition& transition, int index, const Polygon& polygon) const {
    SpherePath& path = transition.path;
    const LocalPath& local = path.local;
    const Polygon* met = &polygon;
    Sphere sphere = local.spheres[index];
    // The bisection may put another polygon into `met`, so the normal is read only afterwards.
    const bool settles =
        transition.Has(movement_flag::SettleFirst) && BisectToContact(sphere, local.previous[index], met);
    transition.info.SetNormalizedDirection(local.ToGlobalNormal(met->plane.normal));
    if (!settles) return StepResult::Collided;
    path.AddOffsetToCheckPos(local.ToGlobalVec(sphere.center - local.spheres[index].center));
    return StepResult::Adjusted;
}

// Takes the sphere back to just before it meets anything on its way from `start`.
bool BSPTree::BisectToContact(Sphere& sphere, const Vector& start, const Polygon*& polygon) const {
    constexpr int MostTries = 15;
    const Vector movement = sphere.center - start;
    // Parts of the way: `clear` counts as free, and at `blocked` something is met. The start is
    // taken as free without a test.
    float clear = 0, blocked = 1;
    const auto isHitAt = [&](float part) {
        sphere.center = start + movement * part;
        const Polygon* touched = nullptr;
        const bool isHit = FindHitPolygon(sphere, movement, touched);
        if (isHit) polygon = touched;
        return isHit;
    };
    int tries = 0;
    // Each round asks how far the sphere gets before the present polygon. If something is hit
    // there, that becomes the present polygon and the way shortens; a free place ends the search.
    // The tries are shared with the loop below.
    for (;; tries++) {
        if (tries == MostTries) return false;
        const float part = polygon->PlaneContactFraction(sphere.radius, start, movement);
        if (part == 1) break;
        if (!isHitAt(part)) {
            clear = part;
            break;
        }
        blocked = part;
    }
    // From 0 and 1 it takes six halvings, to 1/64, until the gap is under 0.02. If the tries run
    // out sooner, the last free part still serves.
    for (; blocked - clear >= 0.02f && tries < MostTries; tries++) {
        const float middle = (clear + blocked) / 2;
        (isHitAt(middle) ? blocked : clear) = middle;
    }
    // The last try may have left the sphere at a blocked part.
    sphere.center = start + movement * clear;
    return true;
}

StepResult BSPTree::PushOutForPlacement(Transition& transition) const {
    SpherePath& path = transition.path;
    const LocalPath& local = path.local;
    const bool countsSolid = CountsSolid(path);
    Sphere spheres[] = {local.spheres[0], local.spheres[1]};
    // The radii to search with, which may grow beyond the real ones that the pushes use.
    float reach[] = {spheres[0].radius, spheres[1].radius};
    for (int pushes = 0; pushes <= 20; pushes++) {
        // Null anew in each round, for null after a touch is how a centre in something solid
        // shows.
        const Polygon* polygon = nullptr;
        int met = 0;
        // Each round begins with the first sphere again, as a push for one may bring the other
        // against something.
        while (met < path.sphereCount && !FindTouchedPolygon({spheres[met].center, reach[met]}, countsSolid, polygon))
            met++;
        if (met == path.sphereCount) {
            if (pushes == 0) return StepResult::Ok;
            path.AddOffsetToCheckPos(local.ToGlobalVec(spheres[0].center - local.spheres[0].center));
            return StepResult::Adjusted;
        }
        if (polygon) {
            polygon->PushSpheresOut(spheres[met].center, spheres[1 - met].center, spheres[met].radius, !countsSolid);
            reach[met] = spheres[met].radius;
        } else {
            // With a radius of 0.5 the next searches reach 1, 2 and 4. Once a polygon is found,
            // the reach returns to the real radius.
            reach[met] *= 2;  // deep inside: look farther for a way out
        }
    }
    // After 21 rounds something is still touched or was only just pushed away from; no offset is
    // added then.
    return StepResult::Collided;
}
