/*
 * Carries out one request at a time to go to a place or an object, to turn, or both. Begin
 * prepares it, and Update steps the move first, leg by leg over the waypoints, then the turn, and
 * then starts again or finishes. Whatever way a request ends, Finish clears the controller's
 * wishes and reports the outcome to the mover. An object's place comes from the mover's own search
 * or, failing that, from ApplyMoveToResult.
 */
#include "client/objects/motion/MoveToManager.h"

#include <bit>
#include <utility>

#include "client/objects/motion/MotionController.h"
#include "core/PackFields.h"

namespace {

// Either distance makes it a move. With neither, and no heading to turn to, Begin ends the request
// at once as arrived.
bool AsksToMove(const MovementParameters& request) {
    return request.Has(MovementParameters::HasSlowDistance) || request.Has(MovementParameters::HasAlternateDistance);
}
bool AsksToTurn(const MovementParameters& request) {
    return request.Has(MovementParameters::TurnsToHeading);
}
// It begins anew whenever it has ended.
bool AsksToRepeat(const MovementParameters& request) {
    return request.Has(MovementParameters::Repeats);
}
bool TargetsObject(const MovementParameters& request) {
    return request.Has(MovementParameters::TargetsObject);
}

// Asked of new requests and of those read from data, so that no broken place reaches the steering.
bool HasSoundPlaces(const MovementParameters& request) {
    for (const Position& place : request.Waypoints()) {
        if (!place.frame.IsValid()) return false;
    }
    return request.TargetPosition().frame.IsValid() && request.Offset().IsFinite();
}

}  // namespace

// --- from the beginning to the end ----------------------------------------------------------------------------------

bool MoveToManager::MoveTo(const MovementParameters& newRequest, bool needsObject) {
    const bool hasObject = TargetsObject(newRequest) && newRequest.TargetObject() != InstanceID::Null;
    // Checked before Finish, so a request that is refused leaves the present one running.
    if ((needsObject && !hasObject) || !HasSoundPlaces(newRequest)) return false;
    const MovementParameters asked = newRequest;  // which may be of the request that ends here
    Finish(MoveOutcome::Cancelled);
    request = asked;
    target = {};
    unseenTime = 0;
    // Must be set before Begin, which may finish at once; Finish does nothing while this is false.
    isActive = true;
    Begin();
    return true;
}

void MoveToManager::Begin() {
    constexpr float Threshold = 0.5f;
    constexpr double LookAhead = 1;
    if (TargetsObject(request)) {
        mover.Watch(request.TargetObject(), Threshold, LookAhead);
    } else if (const MotionValues& values = controller.GetMotionValues(); !values.IsPulled()) {
        // Written into the request itself. A repetition goes through StartMoving and not through
        // Begin, or the place would rise by the hover height each time.
        Position raised = request.TargetPosition();
        raised.frame.origin.z += values.GetValue(MotionValues::HoverHeight);
        request.SetTargetPosition(raised);
    }
    if (!AsksToMove(request) && !AsksToTurn(request)) return Finish(MoveOutcome::Arrived);
    if (AsksToMove(request)) StartMoving();
    if (AsksToTurn(request)) StartTurning();
}

void MoveToManager::StartMoving() {
    if (!way) way.emplace(mover.GetID());
    progress.Reset();
    // Without a former place the first step of a leg measures nothing, so the last leg does not
    // count for this one.
    before.reset();
    stuckTime = 0;
    way->Configure(mover.GetRadius(), mover.GetHeight(), request.ArrivalDistance(), request.SlowDistance(),
                   request.FailDistance(), request.StepLimit());
    way->SetHeadingSwitch(AsksToTurn(request));
    way->SetCylinderSwitch(request.Has(MovementParameters::MeasuresCylinders));
    if (TargetsObject(request)) return;  // where it is shows at each step
    target.place = request.TargetPosition();
    request.TakeFirstWaypoint(target.place);
    // The offset is laid along the place's own axes, and added anew for each leg. A bare place has
    // no radius or height, hence the zeros.
    target.place.TranslateLocal(request.Offset());
    way->SetTarget(target.place, 0, 0);
}

void MoveToManager::StartTurning() {
    if (!turn) turn.emplace(mover.GetID());
    // The heading towards an object changes as either moves, so StepTurn works it out at each
    // step.
    if (!TargetsObject(request)) turn->SetHeading(request.TargetHeading());
}

void MoveToManager::Finish(MoveOutcome outcome) {
    if (!isActive) return;
    // Cleared first, so that a call coming back from below finds nothing to end.
    isActive = false;
    progress.Reset();
    // Must come before the request is taken away below, which would leave nothing to tell whether
    // an object was watched.
    if (TargetsObject(request)) mover.StopWatching();
    controller.SetMotionInput({});
    controller.ClearHeadingTarget();

    MovementReturn result;
    result.parameters = std::exchange(request, {});
    result.status = static_cast<uint32_t>(outcome);
    result.position = target.place;
    // The bits of the float, not its rounded value: 1.0 goes out as 0x3F800000.
    result.results[0] = std::bit_cast<uint32_t>(target.radius);
    result.results[1] = std::bit_cast<uint32_t>(target.height);
    target = {};
    mover.OnMovementReturn(result);  // who hears of it may ask for the next one
}

// --- each step ------------------------------------------------------------------------------------------------------

void MoveToManager::Update(float seconds, Vector& input, Heading& heading) {
    if (!isActive) return;
    unseenTime += seconds;
    Vector step;
    // Controller::Update passes its own input and heading, which Finish clears through the
    // controller. The step is therefore gathered apart and written only if the request still runs;
    // otherwise the old input would come back.
    const bool hasMoved = StepMove(seconds, step, heading);
    if (!isActive) return;
    input = step;
    if (!hasMoved) return;
    input = {};
    // While waypoints are left, a finished leg leads to the next one, and turning waits for the
    // last.
    if (!TargetsObject(request) && !request.Waypoints().IsEmpty()) return StartMoving();
    if (!StepTurn(heading)) return;
    if (AsksToRepeat(request)) return StartMoving();
    Finish(MoveOutcome::Arrived);
}

bool MoveToManager::StepMove(float seconds, Vector& input, Heading& heading) {
    // Nothing to move counts as having moved, so that Update goes on to the turn.
    if (!AsksToMove(request)) return true;
    if (!way) return false;
    mover.SetMoveBudget(-1);
    mover.ClearMoveDirection();
    // Comes before the target is looked up again: the way just made is measured against where the
    // target was when it was made.
    NoteProgress(seconds);
    if (TargetsObject(request)) {
        if (!FindTarget()) return false;
        Position aim = target.place;
        aim.TranslateLocal(request.Offset());
        way->SetTarget(aim, target.radius, target.height);
    }
    const MoveState state = way->Step(mover.GetPosition(), input, heading);
    if (state == MoveState::Failed || (state == MoveState::Moving && IsStuck(seconds, input)))
        Finish(MoveOutcome::Failed);
    // Finish may have run just above, so a state of Done alone is not enough.
    return isActive && state == MoveState::Done;
}

bool MoveToManager::StepTurn(Heading& heading) {
    if (!AsksToTurn(request)) return true;
    if (!turn) return false;
    const Position& here = mover.GetPosition();
    if (TargetsObject(request)) {
        if (!FindTarget()) return false;
        const Vector offset = here.GetOffset(target.place);
        // Right at, above or below the object there is no direction to turn to, so the present
        // heading will do.
        turn->SetHeading(offset.HorizontalLength() < Tolerance ? mover.GetHeading() : Heading::FromOffset(offset));
    }
    return turn->Step(mover.GetHeading(), heading) == MoveState::Done;
}

// False while nothing is known of it, and when it is lost, which ends the request. So does somebody who never comes.
bool MoveToManager::FindTarget() {
    constexpr float Patience = 10;
    if (const IMover* const found = mover.FindMover(request.TargetObject())) {
        target = {found->GetPosition(), found->GetRadius(), found->GetHeight(), target.status};
        unseenTime = 0;
    } else if (target.status != TargetStatus::Reported) {
        // A reported target is used at its last known place, however long it stays out of sight.
        // An unknown one is waited for, and any other status ends the request at once.
        if (target.status != TargetStatus::Unknown || unseenTime > Patience) Finish(MoveOutcome::TargetLost);
        return false;
    }
    return true;
}

void MoveToManager::ApplyMoveToResult(const Position& place, float radius, float height, TargetStatus status) {
    if (isActive) target = {place, radius, height, status};
}

void MoveToManager::NoteProgress(float seconds) {
    const Position& here = mover.GetPosition();
    if (before && seconds > 0) {
        const Vector offset = here.GetOffset(TargetsObject(request) ? target.place : way->Target());
        const Vector direction = offset.Length() < Tolerance ? Vector() : offset.Normalized();
        // Counts only the part of the way that leads to the target: 3 towards it and 4 aside in
        // half a second make 3 / 0.5 = 6. Going back counts as 0. At the target itself the
        // direction is zero, since so short an offset cannot be normalized.
        progress.AddProgress(std::max(before->GetOffset(here).Dot(direction), 0.0f) / seconds);
    }
    before = here;
}

// Whoever has only just begun to move is slow, too, so it must last.
bool MoveToManager::IsStuck(float seconds, const Vector& input) {
    constexpr float Patience = 1;
    // Compares with the speed the input asks for, without the leash, just as the controller moves
    // it. One good step sets the time back to 0; in steps of 0.4 the third bad one in a row is too
    // many.
    const bool getsOn = progress.AddDemandAndCheck(controller.ScaleInput(input, false).Length());
    stuckTime = getsOn ? 0 : stuckTime + seconds;
    return stuckTime > Patience;
}

bool MoveToManager::Serialize(PackCursor& cursor) {
    constexpr uint32_t Active = 1, Moves = 2, Turns = 4;
    // Without a request the flags are 0, and nothing follows them.
    uint32_t flags = isActive ? Active | (way ? Moves : 0) | (turn ? Turns : 0) : 0;
    if (!PackUInt32(cursor, flags)) return false;
    if (cursor.IsUnPacking()) {
        isActive = flags & Active;
        way.reset();
        turn.reset();
        before.reset();
        stuckTime = unseenTime = 0;
        // Both must exist before they can read themselves below.
        if (flags & Moves) way.emplace(mover.GetID());
        if (flags & Turns) turn.emplace(mover.GetID());
    }
    const auto pack = [&](uint32_t flag, auto&... fields) { return !(flags & flag) || PackFields(cursor, fields...); };
    // The order of the data, with height before radius, and the same for reading and writing.
    const bool isDone = pack(Active, request, target.place, target.height, target.radius, progress, target.status) &&
                        (!(flags & Moves) || way->Serialize(cursor)) && (!(flags & Turns) || turn->Serialize(cursor)) &&
                        HasSoundPlaces(request);
    // A request that was only half read must not be stepped, nor reported as ended later.
    if (!isDone && cursor.IsUnPacking()) isActive = false;
    return isDone;
}
