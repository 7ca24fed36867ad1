/*
 * Moves a body along a straight way in short steps, or hands over to placement when it has no
 * beginning. The caller sets up object, spheres and path, in that order, and then asks for the
 * position. For each step the wish is bent along known surfaces, written to the check position,
 * put to the cells, and then either made current or taken back. Cells and objects answer through
 * `path` and `info`, and may call back here to slide or step up. Looking for ground runs the same
 * step loop again inside itself, so the mode and flags in `path` tell the answers which question
 * is asked.
 */
#include "client/physics/Transition.h"

#include "core/math/Polygon.h"

namespace {

// A way that is longer ends before its time.
constexpr float MostSteps = 20000;
// How far a body that slides down a slope looks for it.
constexpr float SlopeReach = 0.04f;

}  // namespace

// Clears what belongs to one move. The step counter, the world and the in-use mark stay, for the
// pool sets those.
void Transition::Reset() {
    path = {};
    info.Reset();
    parameters = {};
    cells.pairs.Clear();
    containingCell = nullptr;
    object = nullptr;
    flags = stateWord = 0;
    stepUpHeight = stepDownHeight = 0;
}

// Keeps a pointer to the mover, which must outlive the move. State and step heights are copied
// here, so a later change in the mover is not seen.
void Transition::InitObject(CollisionObject& mover, uint32_t movementFlags) {
    object = &mover;
    flags = movementFlags;
    stateWord = mover.GetStateWord();
    stepUpHeight = mover.GetStepUpHeight();
    stepDownHeight = mover.GetStepDownHeight();
    path.walkableLimit = mover.GetWalkableZ();
}

void Transition::InitSpheres(std::span<const Sphere> spheres, float scale) {
    // Spheres beyond the limit are dropped. The first one must be the lower: the low point, the
    // step length and the ground tests go by it.
    path.sphereCount = static_cast<int>(std::min<size_t>(spheres.size(), SpherePath::MostSpheres));
    for (int i = 0; i < path.sphereCount; i++) {
        const Sphere& sphere = spheres[static_cast<size_t>(i)];
        path.spheres[i] = {sphere.center * scale, sphere.radius * scale};
    }
    path.lowPoint = path.spheres[0].center - Vector{0, 0, path.spheres[0].radius};
}

void Transition::InitPath(CollisionCell* beginCell, const Position* begin, const Position& end) {
    path.beginCell = path.currentCell = beginCell;
    // Without a beginning the end stands in for it, so begin, current and check position all start
    // there and the mode leads to Place.
    path.isBeginMissing = !begin;
    path.placementMode = begin ? PlacementMode::Moving : PlacementMode::Placing;
    path.begin = path.current = begin ? *begin : end;
    path.end = end;
    path.SetCheckPos(path.current, beginCell);
}

void Transition::SetContactPlaneBoth(uint32_t cellId, const Plane& plane, const ContactValues& values) {
    info.SetContactPlane(plane, cellId, values);
    info.lastKnownContact = info.contact;
}

bool Transition::FindTransitionalPosition() {
    return path.placementMode == PlacementMode::Moving ? Move() : Place();
}

// The way and its steps.

Transition::Steps Transition::CalcNumSteps() const {
    const Vector offset = path.begin.GetOffset(path.end);
    const float length = offset.Length();
    const float radius = std::max(path.spheres[0].radius, 0.01f);
    // Steps are one radius long and the last takes the rest: a way of 1 with radius 0.4 gives
    // floor(2.5) + 1 = 3 steps, of 0.4, 0.4 and 0.2. Move works out that rest.
    if (Has(movement_flag::StepByRadius)) {
        if (length <= Tolerance) return {0, {}};
        return {std::floor(length / radius) + 1, offset * (radius / length)};
    }
    if (offset == Vector::Zero) return {0, {}};
    // Equal steps of at most nine tenths of the radius: a way of 1 with radius 0.4 gives ceil(1 /
    // 0.36) = 3 steps of a third each.
    const float count = std::max(1.0f, std::ceil(length / (radius * 0.9f)));
    return {count, offset / count};
}

// False without a beginning cell, for a distance that is not finite, or when the first step comes
// to nothing. A body stopped by a wall still succeeds, as its last good position is current.
bool Transition::Move() {
    if (!path.beginCell || !std::isfinite(path.begin.Distance(path.end))) return false;
    const bool turnsAtOnce = Has(movement_flag::TurnAtOnce);
    const bool stepsByRadius = Has(movement_flag::StepByRadius);
    const Steps way = CalcNumSteps();
    if (turnsAtOnce || way.count == 0) path.current.frame.SetRotation(path.end.frame.GetRotation());
    path.SetCheckPos(path.current, path.currentCell);
    // Nothing is asked when there is no way to go, but the touched cells are still collected for
    // the position.
    if (way.count == 0) {
        CollectCells();
        return true;
    }

    StepResult result = StepResult::Ok;
    for (float i = 1; i <= std::min(way.count, MostSteps); i++) {
        Vector step = way.step;
        if (stepsByRadius && i == way.count) step = path.begin.GetOffset(path.end) - way.step * (i - 1);
        // Uses the contact and sliding normal that the step before left, so it must come before
        // both are cleared below. It may also lift the check position, which is why `next` is read
        // only afterwards.
        path.globalOffset = AdjustOffset(step);
        const auto isStill = [&] { return !stepsByRadius && path.globalOffset.LengthSquared() < SquaredTolerance; };
        // What the body stood against in an earlier move may have gone since.
        if (i == 1 && isStill() && std::exchange(info.isSlidingNormalValid, false))
            path.globalOffset = AdjustOffset(step);
        // Steps already made still count, so only a standstill in the first step is a failure.
        if (isStill()) return i > 1;

        Position next = path.check;
        next.frame.origin += path.globalOffset;
        if (!turnsAtOnce) next.frame.InterpolateRotation(path.begin.frame, path.end.frame, i / way.count);
        path.SetCheckPos(next, path.checkCell);
        path.BeginStep();
        // The answers have to find both anew in this step. The old ground remains in
        // lastKnownContact.
        info.isSlidingNormalValid = info.contact.isValid = false;

        // A wall that was left behind is still told, but nothing slides along it any more.
        const bool hadNormal = std::exchange(info.isCollisionNormalValid, false);
        result = ValidateStep(StepLoop(3));
        // Judged before the older normal is put back, so that only a hit of this step ends the
        // move.
        const bool wasStopped = info.isCollisionNormalValid && Has(movement_flag::StopAtHit);
        info.isCollisionNormalValid |= hadNormal;
        if (info.fruitlessSteps || wasStopped) break;
    }
    return result == StepResult::Ok;
}

Vector Transition::AdjustOffset(Vector offset) {
    // A wall holds only a way that leads into it. One that leads along it or away from it lets go
    // of the normal.
    if (info.isSlidingNormalValid && offset.Dot(info.slidingNormal) >= 0) info.isSlidingNormalValid = false;
    const auto without = [&](const Vector& normal) { return offset - normal * offset.Dot(normal); };
    const ContactPlane& ground = info.contact;
    if (!ground.isValid) return info.isSlidingNormalValid ? without(info.slidingNormal) : offset;

    const Vector& up = ground.plane.normal;
    if (info.isSlidingNormalValid) {
        // Between ground and wall only the line where they meet is free. With ground (0, 0, 1) and
        // wall (-1, 0, 0), an offset of (3, 4, 0) becomes (0, 4, 0). Parallel planes have no such
        // line, and the offset becomes zero.
        const Vector crease = up.Cross(info.slidingNormal);
        const float length = crease.Length();
        offset = length < Tolerance ? Vector() : crease * (offset.Dot(crease) / (length * length));
    } else if (offset.Dot(up) <= 0) {
        // Uphill the part into the ground is lost: with normal (-0.6, 0, 0.8), (1, 0, 0) becomes
        // (0.64, 0, 0.48).
        offset = without(up);
    } else if (std::fabs(up.z) > Tolerance) {
        // Downhill x and y are kept and only z is bent to the plane, so the body does not leave
        // the ground: with the same normal, (-1, 0, 0) becomes (-1, 0, -0.75).
        offset.z = -(up.x * offset.x + up.y * offset.y) / up.z;
    }

    // Lifts a sphere that has sunk into its ground until it touches: radius 0.5, distance 0.45 and
    // up.z 0.8 give 0.05 / 0.8 = 0.0625. This goes straight to the check position and is not part
    // of the returned offset.
    if (ground.values.values[0] == 0 && ground.cellId != 0 && up.z > Tolerance) {
        const Sphere& sphere = path.globalSpheres[0];
        const float distance = ground.Distance(sphere.center, path.check.cellId);
        const float lift = (sphere.radius - distance) / up.z;
        if (distance < sphere.radius - Tolerance && lift < sphere.radius) path.AddOffsetToCheckPos({0, 0, lift});
    }
    return offset;
}

// Makes the check position current or goes back to the current one, and carries contact and
// normals over to the next step. It returns Ok in both cases, since the current position is valid
// either way.
StepResult Transition::ValidateStep(StepResult result) {
    const bool hasMoved = result == StepResult::Ok && !path.check.IsEqual(path.current);
    // Who is caught goes to and fro by millimetres.
    constexpr float LeastShare = 0.1f;
    const bool getsOn =
        hasMoved && path.current.GetOffset(path.check).Length() > LeastShare * path.globalOffset.Length();
    if (hasMoved) {
        path.current = path.check;
        path.currentCell = path.checkCell;
    } else if (result != StepResult::Ok) {
        // The cells were collected for the refused place, so they are collected again for the old
        // one.
        path.SetCheckPos(path.current, path.currentCell);
        CollectCells();
        const Sphere& sphere = path.globalSpheres[0];
        const ContactPlane& ground = info.lastKnownContact;
        info.contact.isValid = false;
        // Back at the old place, the body gets its last ground again if the lower sphere still
        // reaches it.
        if (ground.isValid && std::fabs(ground.Distance(sphere.center, path.check.cellId)) <= sphere.radius + Tolerance)
            info.contact = ground;
        if (!info.isCollisionNormalValid) info.SetNormalizedDirection({0, 0, 1});
    }
    // OnGround still tells how the step began here; the flags are renewed only further down.
    if (info.contact.isValid && !object->IsWalkable(info.contact.plane)) {
        if (!Has(movement_flag::OnGround)) {
            // Else the speed that led into the slope would hold him there.
            info.SetNormalizedDirection(info.contact.plane.normal);
        } else if (!getsOn && path.globalOffset.z < 0 && !Has(movement_flag::StaysOnGround)) {
            StandHere();  // between the slope and what is on its other side
        }
    }
    // Hands the hit to AdjustOffset, which takes it out of the next step's way.
    if (info.isCollisionNormalValid) info.SetSlidingNormal(info.collisionNormal);
    if (!Has(movement_flag::StepByRadius) && object->CountsFruitlessSteps()) CountProgress(getsOn);

    info.lastKnownContact = info.contact;
    flags &= ~(movement_flag::OnGround | movement_flag::OnWalkable);
    if (info.contact.isValid) {
        flags |= movement_flag::OnGround;
        if (object->IsWalkable(info.contact.plane)) flags |= movement_flag::OnWalkable;
    }
    return StepResult::Ok;
}

// Whatever is below.
void Transition::StandHere() {
    Plane ground;
    // A level plane through the lowest point, so the body counts as standing exactly where it is.
    ground.SetFromNormalAndPoint({0, 0, 1}, path.globalLowPoint);
    info.SetContactPlane(ground, path.check.cellId, {});
}

// Any progress sets the count back to 0. Move stops as soon as the count is not 0, so one move
// raises it by one at most. At three the body is given ground under it, and one that was in the
// air also gets a forced upward normal.
void Transition::CountProgress(bool getsOn) {
    info.fruitlessSteps = getsOn ? 0 : std::min(info.fruitlessSteps + 1, 3u);
    if (info.fruitlessSteps < 3) return;
    StandHere();
    if (Has(movement_flag::OnGround)) return;
    info.SetNormalizedDirection({0, 0, 1});
    info.isNormalForced = true;
}

// One step.

StepResult Transition::StepLoop(int attempts) {
    if (!path.checkCell) return StepResult::Ok;
    StepResult result = StepResult::Ok;
    bool hasBackedOff = false;
    while (attempts-- > 0) {
        // A new number for each pass, or objects asked in the last pass would not answer for the
        // new place.
        ++*collisionStep;
        CollisionCell* const cell = path.checkCell;
        result = cell ? cell->FindObjectCollisions(*this) : StepResult::Collided;
        if (result == StepResult::Ok) result = CheckOtherCells(cell);
        // A pending back-off is taken up only after a pass in which nothing else objected.
        if (result != StepResult::Ok) path.isBackOffPending = false;
        if (result == StepResult::Collided) return result;
        if (result == StepResult::Slid) info.contact.isValid = false;
        // Adjusted and Slid each use up an attempt. When none is left, that result goes back to
        // the caller, who takes it as a failure.
        if (result != StepResult::Ok) continue;

        // Placement and the walkable probe want the bare answer; following the ground would move
        // the body away from the place in question.
        if (path.placementMode != PlacementMode::Moving || path.isCheckingWalkable) return result;
        if (path.collides) return FinishCollide();
        // Once for each loop, so that a body between two surfaces does not spend all its attempts
        // on backing off.
        if (path.isBackOffPending && !path.isSteppingDown && !hasBackedOff) {
            path.isBackOffPending = false;
            hasBackedOff = true;
            result = path.backOffMode == BackOffMode::StepUp ? StepUpOrSlide(path.backOffNormal)
                                                             : SlideSphere(path.backOffNormal, 0);
            if (result == StepResult::Collided) return result;
            if (result == StepResult::Slid) info.contact.isValid = false;
            continue;
        }
        // Ground is looked for only when a body that stood on it has lost contact. The
        // isSteppingDown test also ends the recursion, since StepDown runs this loop itself.
        if (info.contact.isValid || !Has(movement_flag::OnGround) || path.isSteppingDown || !path.checkCell ||
            stepDownHeight == 0)
            return result;
        if (KeepToGround(result)) return result;
    }
    return result;
}

// The mode is put back afterwards, because the outer loop goes on in its own mode.
StepResult Transition::StepLoopAs(PlacementMode mode, int attempts) {
    const PlacementMode before = std::exchange(path.placementMode, mode);
    const StepResult result = StepLoop(attempts);
    path.placementMode = before;
    return result;
}

void Transition::CollectCells() {
    // The list is used until the flag is cleared, so repeated calls for the same place cost
    // nothing.
    if (path.isCellArrayValid) return;
    cells.pairs.Clear();
    path.hitsInterior = false;
    containingCell = world->CollectCellsForPath(cells, path);
    path.isCellArrayValid = true;
}

StepResult Transition::CheckOtherCells(const CollisionCell* asked) {
    CollectCells();
    // An answer may try other places and collect the cells anew.
    for (uint32_t i = 0; i < cells.pairs.Count(); i++) {
        CollisionCell* const cell = cells.pairs[i].data;
        if (!cell || cell == asked) continue;
        const StepResult result = cell->FindObjectCollisions(*this);
        if (result != StepResult::Ok) return result;
    }
    // Does nothing if no answer has cleared the flag; otherwise containingCell would belong to a
    // place the body has left.
    CollectCells();
    path.checkCell = containingCell;
    uint32_t cellId = containingCell ? containingCell->GetCellId() : 0;
    // Outside of any cell the body cannot step down. Otherwise the position must yield an outdoor
    // cell id, or the step is refused; checkCell stays null then.
    if (!containingCell) {
        if (path.isSteppingDown) return StepResult::Collided;
        cellId = path.check.cellId;
        Vector place = path.check.frame.origin;
        if (!Position::AdjustToOutside(cellId, place) || cellId == 0) return StepResult::Collided;
    }
    path.SetCheckCellId(cellId);
    return StepResult::Ok;
}

// The body hit something in the air, and was laid on whatever ground there is.
StepResult Transition::FinishCollide() {
    path.collides = false;
    // It has landed only with a contact, with ground under it, and if it fits there at the first
    // try.
    if (info.contact.isValid && CheckWalkable(LandingLimit) && StepLoopAs(PlacementMode::Placed, 1) == StepResult::Ok)
        return StepResult::Ok;
    path.RestoreBackup();
    info.contact.isValid = false;
    // Forgetting the old ground also keeps ValidateStep from giving it back as the contact.
    if (std::exchange(info.lastKnownContact.isValid, false)) {
        object->SetVelocity({});
    } else {
        info.SetNormalizedDirection(path.backOffNormal);
    }
    return StepResult::Collided;
}

// Ground.

float Transition::StandingLimit() const {
    // A body on walkable ground looks for walkable ground again; any other takes whatever is
    // flatter than the landing limit.
    return Has(movement_flag::OnWalkable) ? object->GetWalkableZ() : LandingLimit;
}

// After a step that left the ground. False when the step goes on from where the body was moved to.
bool Transition::KeepToGround(StepResult& result) {
    const float distance = Has(movement_flag::OnWalkable) ? stepDownHeight : SlopeReach;
    const float limit = StandingLimit();
    // EdgeSlide goes back to this place when no ground is found.
    path.SaveBackup();
    if (!StepDownInHalves(distance, limit)) return EdgeSlide(result, distance, limit);
    // The polygon is only of use for sliding along its edge; left here, a later EdgeSlide would
    // take it for its own.
    path.walkable.polygon = nullptr;
    result = StepResult::Ok;
    return true;
}

// A sphere that goes down by more than its own size could pass the ground unseen.
bool Transition::StepDownInHalves(float distance, float limit) {
    // With radius 0.4 and two spheres, a distance of 1.2 is more than 0.8 and becomes two tries of
    // 0.6, the second from where the first left the body. A single sphere tries only 0.2.
    const float size = path.spheres[0].radius * 2;
    if (distance <= size) return StepDown(distance, limit);
    if (path.sphereCount == 1) return StepDown(size / 4, limit);
    return StepDown(distance / 2, limit) || StepDown(distance / 2, limit);
}

bool Transition::StepDown(float distance, float limit) {
    // The whole distance is left at first; TakeBack lowers this share as ground pushes the body
    // up.
    path.remaining = 1;
    path.stepDownDistance = distance;
    path.walkableLimit = limit;
    // When stepping up the body is not lowered: it already stands inside the obstacle, and
    // `distance` limits how far it may be pushed up.
    if (!path.isSteppingUp) {
        info.contact.isValid = false;
        path.AddOffsetToCheckPos({0, 0, -distance});
    }
    path.isSteppingDown = true;
    const StepResult result = StepLoopAs(PlacementMode::Moving, 5);
    path.isSteppingDown = false;
    // Ground counts only if it was found and is flat enough. Last of all, the body must fit there
    // against everything. A failure leaves the check position changed, so callers restore it.
    if (result != StepResult::Ok || !info.contact.isValid || info.contact.plane.normal.z < limit) return false;
    if (Has(movement_flag::StaysOnGround) && !path.isSteppingUp && !CheckWalkable(limit)) return false;
    return StepLoopAs(PlacementMode::Placed, 1) == StepResult::Ok;
}

// How much higher the ground is that the body has come to lie on. Both are measured below its middle: a body that leans
// on the edge of a step is not up yet, and would climb any height in steps that are small enough.
float Transition::RiseOfGround() const {
    // Height of the plane straight below a point: at z 1, with distance 0.4 and normal.z 0.8, it
    // is 1 - 0.5 = 0.5.
    const auto heightBelow = [this](const Vector& lowest, const ContactPlane& ground) {
        return lowest.z - ground.Distance(lowest, path.check.cellId) / ground.plane.normal.z;
    };
    const Vector before = path.PreviousCenter(0) - Vector{0, 0, path.spheres[0].radius};
    const ContactPlane& left = info.lastKnownContact;
    const bool isKnown = left.isValid && left.plane.normal.z > Tolerance;
    // The higher of the feet and the old ground below them, so a body that hovers a little is not
    // charged for that gap.
    const float from = isKnown ? std::max(before.z, heightBelow(before, left)) : before.z;
    return heightBelow(path.globalLowPoint, info.contact) - from;
}

bool Transition::StepUp(const Vector& normal) {
    info.contact.isValid = false;
    path.stepUpNormal = normal;
    path.SaveBackup();
    path.isSteppingUp = true;
    const bool isOnWalkable = Has(movement_flag::OnWalkable);
    // Off walkable ground the body may rise only by the small slope reach, so it cannot climb a
    // step from a steep slope or out of the air.
    const bool isUp = StepDown(isOnWalkable ? stepUpHeight : SlopeReach, StandingLimit()) &&
                      (!isOnWalkable || RiseOfGround() <= stepUpHeight + Tolerance);
    path.isSteppingUp = false;
    if (isUp) return true;
    // A failed try leaves position and contact as if nothing was tried, apart from the contact the
    // caller had, which is gone.
    info.contact.isValid = false;
    path.RestoreBackup();
    return false;
}

// Whether there is ground to stand on under the body, and not only beside it.
bool Transition::CheckWalkable(float limit) {
    // Passes at once for a body that was not on walkable ground, or when the polygon found already
    // lies under it.
    if (!Has(movement_flag::OnWalkable) || path.CheckWalkablePolygon()) return true;
    const float size = path.spheres[0].radius * 2;
    const float distance = stepDownHeight <= size  ? stepDownHeight
                           : path.sphereCount == 1 ? size / 4
                                                   : stepDownHeight / 2;
    const Position place = path.check;
    CollisionCell* const cell = path.checkCell;
    path.walkableLimit = limit;
    // Lowers the body for one pass and puts it back after. Whatever it runs into there counts as
    // ground, so any result but Ok is a yes.
    path.AddOffsetToCheckPos({0, 0, -distance});
    path.isCheckingWalkable = true;
    const StepResult result = StepLoopAs(PlacementMode::Moving, 1);
    path.isCheckingWalkable = false;
    path.SetCheckPos(place, cell);
    return result != StepResult::Ok;
}

// The ground ends here. Bodies go over the edge, but for those that stay on the ground.
bool Transition::EdgeSlide(StepResult& result, float distance, float limit) {
    const bool isSteep = info.contact.isValid && info.contact.plane.normal.z < limit;
    // Copied before the contact is dropped, as CliffSlide needs it.
    const Vector steep = info.contact.plane.normal;
    info.contact.isValid = false;
    // True means that the step is finished, here over the edge and with no contact. False sends
    // StepLoop round again from the new place.
    if (!Has(movement_flag::OnWalkable) || !Has(movement_flag::StaysOnGround)) {
        path.RestoreBackup();
        result = StepResult::Ok;
        return true;
    }
    if (isSteep) {
        path.RestoreBackup();
        CliffSlide(steep);
        result = StepResult::Slid;
        return false;
    }
    bool hasGround = true;
    if (!path.walkable.polygon) {
        // What did the body stand on? Who was caught in the air has nothing to stay on.
        path.SetCheckPos(path.current, path.currentCell);
        hasGround = StepDown(distance, limit);
        info.contact.isValid = false;
    }
    path.RestoreBackup();
    // With a polygon the body slides along its edge; with ground but no polygon it is stopped;
    // with neither it goes over.
    result = path.walkable.polygon ? SlideOffWalkableEdge() : hasGround ? StepResult::Collided : StepResult::Ok;
    return result == StepResult::Ok || result == StepResult::Collided;
}

// Goes along the line where the ground meets a slope that is too steep.
void Transition::CliffSlide(const Vector& steep) {
    // The cross product runs along the line where both planes meet. Turned level by a quarter, it
    // gives the direction across that line, and the movement in that direction is taken out.
    const Vector crease = steep.Cross(info.lastKnownContact.plane.normal);
    const Vector aside = Vector{-crease.y, crease.x, 0}.Normalized();
    const float beyond = aside.Dot(path.Movement(0));
    path.AddOffsetToCheckPos(aside * -beyond);
    info.SetNormalizedDirection(beyond > 0 ? -aside : aside);
}

StepResult Transition::SlideOffWalkableEdge() {
    // Cleared at once, so that the edge of this polygon is not used a second time.
    const Polygon& ground = *std::exchange(path.walkable.polygon, nullptr);
    Vector inward;
    if (!ground.FindCrossedEdge(path.walkable.sphere.center, path.walkable.frame.up, inward))
        return StepResult::Collided;
    const Vector normal = path.walkable.frame.ToGlobalNormal(inward);
    // The normal is turned against the movement, whichever way the edge was crossed, so
    // SlideSphere takes out the part that leads over it.
    return SlideSphere(normal.Dot(path.Movement(0)) > 0 ? -normal : normal, 0);
}

// For the answers.

StepResult Transition::SlideSphere(const Vector& normal, int sphere) {
    const Vector way = path.Movement(sphere);
    if (normal.LengthSquared() < SquaredTolerance) {
        path.AddOffsetToCheckPos(way * -0.5f);
        return StepResult::Adjusted;
    }
    info.SetNormalizedDirection(normal);
    // The contact of this step comes first; early in a step there may be none yet, and the last
    // known ground serves.
    const ContactPlane& ground = info.contact.isValid ? info.contact : info.lastKnownContact;
    const Vector up = ground.isValid ? ground.plane.normal : Vector();
    const Vector crease = normal.Cross(up);
    // No line to follow: either there is no ground, or the surface is parallel to it. Then only
    // the part into the surface is undone: (0.3, 0.4, 0) against (-1, 0, 0) is pushed by (-0.3, 0,
    // 0).
    if (crease.LengthSquared() < SquaredTolerance) {
        if (normal.Dot(up) >= 0) {
            path.AddOffsetToCheckPos(normal * std::max(0.0f, -way.Dot(normal)));
            return StepResult::Slid;
        }
        // Between ground and ceiling there is only the way back.
        if (way.Length() >= Tolerance) info.SetNormalizedDirection(-way);
        return StepResult::Collided;
    }
    // On ground the whole movement is replaced by its part along the line where ground and surface
    // meet. Straight against the surface nothing is left, and the body is stopped.
    const Vector along = crease * (way.Dot(crease) / crease.LengthSquared());
    if (along.LengthSquared() < SquaredTolerance) return StepResult::Collided;
    path.AddOffsetToCheckPos(along - way);
    return StepResult::Slid;
}

StepResult Transition::StepUpOrSlide(const Vector& normal) {
    // StepUp has put the position back by the time the slide begins. Its own copy of the normal is
    // used, as `normal` may refer to path.backOffNormal, which answers can write.
    return StepUp(normal) ? StepResult::Ok : SlideSphere(path.stepUpNormal, 0);
}

bool Transition::TakeBack(float part) {
    // From 1, a part of 0.3 leaves 0.7, and then 0.5 leaves 0.35. A part of zero or less fails
    // too, and so does one that is not a number.
    const float left = path.remaining * (1 - part);
    if (!(left < path.remaining && left >= -0.1f)) return false;
    path.remaining = left;
    return true;
}

StepResult Transition::GroundPlaneTest(const Plane& ground, float heightOffset, const ContactValues& values) {
    const Sphere& sphere = path.globalSpheres[0];
    // Negative when the sphere is in the ground: radius 0.5 at distance 0.4 gives -0.1.
    const float clearance = ground.Distance(sphere.center) - sphere.radius + heightOffset;
    if (clearance > Tolerance) return StepResult::Ok;
    const bool isInside = clearance < -Tolerance;
    if (isInside && path.isCheckingWalkable) return StepResult::Collided;

    // Straight up, so the body does not drift on a slope: a depth of 0.1 with normal.z 0.8 needs
    // 0.125.
    Vector push{0, 0, ground.normal.z > Tolerance ? -clearance / ground.normal.z : 0};
    if (isInside && Has(movement_flag::StepByRadius)) {
        // Goes back along the way to the point of touching: depth 0.1 on a way of (0, 0, -0.5)
        // over level ground is a part of 0.2, so the push is 0.1 up.
        const Vector way = path.Movement(0);
        const float part = clearance / way.Dot(ground.normal);
        if (part > 0 && part <= 1) {
            push = way * -part;
        } else if (!LandDefs::IsOutdoor(path.begin.cellId)) {
            return StepResult::Ok;  // it comes from below
        }
    } else if (isInside && path.isSteppingDown) {
        const float down = path.stepDownDistance * path.remaining;
        // The push as a share of the way down: 0.1 of 0.5 is 0.2. With almost nothing left the
        // share is 0, which TakeBack refuses, so the body is not pushed above its start.
        if (!TakeBack(down < Tolerance ? 0 : push.z / down)) return StepResult::Collided;
    }
    // A walking body does not take a steep plane as its ground here, though it is still pushed out
    // of it.
    if (path.isSteppingDown || !Has(movement_flag::OnWalkable) || object->IsWalkable(ground))
        info.SetContactPlane(ground, path.check.cellId, values);
    if (!Has(movement_flag::OnGround)) {
        info.SetNormalizedDirection(ground.normal);
        info.isNormalForced = true;
    }
    if (!isInside) return StepResult::Ok;
    path.AddOffsetToCheckPos(push);
    return StepResult::Adjusted;
}
