/*
 * Turns the wanted aim, and the things looked at or out of, into a camera pose for the frame.
 * Update does it in order: the distance follows running, time goes on, a timed look may come back,
 * parts are smoothed, then the aim is blended and made a pose. The setters change state that the
 * next Update shows. Two kinds of way share elapsed and duration: one between poses, begun at the
 * last view, and one between aims, begun with a lag in heading, pitch and distance.
 */
#include "client/scene/camera/CameraRig.h"

#include <algorithm>
#include <utility>

#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"

namespace {

constexpr float Circle = 2 * std::numbers::pi_v<float>;

const ICameraSubject* FindObject(InstanceID id) {
    const LoadedWorld* const world = LoadedWorld::Get();
    // Looked up anew at each use: the rig keeps ids, and its callers must handle null.
    return id != InstanceID::Null && world && world->objects ? world->objects->GetWorldObject(id) : nullptr;
}

Position PlaceOf(const ICameraSubject& object, const std::optional<Vector>& part) {
    Position place = object.GetWorldPosition();
    // The part is in the axes of the whole, so it is turned into the world's before it is added.
    if (part) place.frame.origin += place.frame.LocalToGlobalVec(*part);
    return place;
}

}  // namespace

Vector CameraAim::WayFrom(const Frame& target) const {
    // Of length 1, so that callers can scale it by a distance. Heading 0 with pitch 0 gives (0, 1,
    // 0), and Behind gives (0, -1, 0).
    const Vector way{std::sin(heading) * std::cos(pitch), std::cos(heading) * std::cos(pitch), std::sin(pitch)};
    return isInWorldAxes ? way : target.LocalToGlobalVec(way);
}

// --- what it looks at -----------------------------------------------------------------------------------------------

bool CameraRig::HasPart(const Sight& sight) {
    const ICameraSubject* const object = FindObject(sight.object);
    Position place;
    return object && object->FindHook(sight.hook, {}, place);
}

void CameraRig::SetOwnTarget(InstanceID target) {
    own = target;
    at = {target};
    from = {};
    // With both at 0 no transition is running, so the next Update shows the new target at once.
    elapsed = duration = 0;
    returns = isFromView = isNewAim = false;
    lag = {};
}

void CameraRig::Begin(float hold, float transition) {
    elapsed = 0;
    duration = transition;
    returns = hold != NoReturn;
    holdTime = hold;
}

void CameraRig::BeginFromView(float hold, float transition) {
    const ICameraSubject* const target = FindObject(own);
    Begin(hold, transition);
    // Without a target or a valid last view there is no old pose to start from, and Update mixes
    // none in.
    isFromView = target && lastView.IsValid() && lastView.cellId != 0;
    if (!isFromView) return;
    startOffset = target->GetWorldPosition().GetOffset(lastView);
    startRotation = lastView.frame.GetRotation();
}

void CameraRig::SetLookAt(const Sight& sight, float hold, float transition) {
    // Asking again for the same sight must not start its hold time anew.
    if (sight == at) return;
    at = sight;
    // Else the smoothing would start from a part of what was looked at before.
    atPart.reset();
    BeginFromView(hold, transition);
}

void CameraRig::SetLookFrom(const Sight& sight, float hold, float transition) {
    if (sight == from) return;
    from = sight;
    fromPart.reset();
    BeginFromView(hold, transition);
}

void CameraRig::Restart() {
    // Must be read before the lines below clear what it depends on. From elsewhere the camera goes
    // from pose to pose; otherwise the aim is blended, which swings it around its target.
    const bool isAway = IsElsewhere() || (isFromView && IsInTransition());
    isNewAim = true;
    isFromView = false;
    at = {own};
    from = {};
    if (isAway) return BeginFromView(NoReturn, transitionTime);
    Begin(NoReturn, transitionTime);
}

void CameraRig::ComeBack() {
    constexpr float WayBack = 2;
    // Taken before BeginFromView overwrites all three. With a hold of 5 and a transition of 1 it
    // turns back after 4 seconds; a frame that ends at 4.03 has 0.03 of the way back behind it.
    const float late = elapsed - (holdTime - duration);
    at = {own};
    from = {};
    BeginFromView(NoReturn, WayBack);
    elapsed = late;
}

// --- every frame ----------------------------------------------------------------------------------------------------

Position CameraRig::Update(float seconds, const CameraAim& aim, const Position& view) {
    // Comes first, since ComeBack starts its way from here.
    lastView = view;
    const ICameraSubject* const target = FindObject(own);
    FollowRun(seconds, aim, target ? target->GetVelocity() : Vector());
    elapsed += seconds;
    if (returns && IsElsewhere() && elapsed > holdTime - duration) ComeBack();
    FollowPart(seconds, at, atPart);
    FollowPart(seconds, from, fromPart);
    shown = Blend(aim);
    const Position pose = PoseOf(shown, view);
    if (!isFromView || !IsInTransition() || !target) return pose;
    Position start = target->GetWorldPosition();
    start.frame.origin += startOffset;
    start.frame.SetRotation(startRotation);
    Position between = pose;  // whose cell it keeps
    between.Interpolate(pose, start, 1 - Progress());
    return between;
}

// It goes up and down with every step of who runs. The camera would, too, and all that he sees.
void CameraRig::FollowPart(float seconds, const Sight& sight, std::optional<Vector>& part) {
    constexpr float Follows = 2;  // a share of the way in a second
    const ICameraSubject* const object = FindObject(sight.object);
    Position place;
    if (!object || !sight.hook || !object->FindHook(sight.hook, {}, place)) return part.reset();
    const Position& whole = object->GetWorldPosition();
    // In the axes of the whole, so that its own moving and turning are not smoothed, but only the
    // part's motion within it.
    const Vector now = whole.frame.GlobalToLocalVec(whole.GetOffset(place));
    // Of the gap to a part at rest, exp(-1), about 0.37, is left after half a second, in however
    // many frames.
    part = part ? now + (*part - now) * std::exp(-Follows * seconds) : now;
}

// Softly out of the old place, and softly into the new one.
float CameraRig::Progress() const {
    // This also keeps a duration of 0 from being divided by.
    if (!IsInTransition()) return 1;
    const float part = elapsed / duration;
    // A quarter of the time gives 0.0625 * 2.5, about 0.16 of the way; half gives half.
    return part * part * (3 - 2 * part);
}

CameraAim CameraRig::Blend(const CameraAim& aim) {
    CameraAim wanted = aim;
    wanted.distance = distance;
    if (std::exchange(isNewAim, false)) {
        // Measured from what was shown last, so a new aim in the middle of a way does not jump.
        // The remainder takes the shorter turn: from 6.2 to 0.1 the lag is about -0.18, not 6.1.
        lag = {std::remainder(shown.heading - wanted.heading, Circle), shown.pitch - wanted.pitch,
               shown.distance - wanted.distance};
    }
    // A way between poses is made in Update and must not be added twice; in first person the view
    // follows the aim at once.
    const float left = isFromView || aim.isFirstPerson ? 0 : 1 - Progress();
    wanted.heading += lag.heading * left;
    wanted.pitch += lag.pitch * left;
    wanted.distance += lag.distance * left;
    return wanted;
}

// A camera that is close behind would see little of the way: while somebody runs it moves off, and comes back when he
// stands.
void CameraRig::FollowRun(float seconds, const CameraAim& aim, const Vector& velocity) {
    constexpr float CloseBy = 1.5f, RunningFrom = 2;  // metres; a speed's square
    constexpr float WaitsRunning = 2.5f, WaitsStanding = 1, Longest = 6;
    constexpr float Farther = 1.07f, Nearer = 0.97f, ASecond = 10;  // powers of the distance, which is counted from 1
    constexpr float Farthest = 5, Beyond = 5.5f;
    // A newly chosen distance counts at once; an unchanged one leaves the automatic distance
    // alone.
    if (std::exchange(wantedDistance, aim.distance) != aim.distance) distance = aim.distance;
    if (aim.distance > CloseBy || !hasAutoDistance || aim.isFirstPerson || aim.isOverhead) {
        distance = aim.distance;
        runningTime = standingTime = 0;
        return;
    }
    const bool isRunning = velocity.LengthSquared() > RunningFrom;
    runningTime = isRunning ? std::min(runningTime + seconds, Longest) : 0;
    standingTime = isRunning ? 0 : standingTime + seconds;
    // Only time past the wait counts, and no more than this frame's. If running time reaches 2.52
    // in a frame of 0.05, that is 0.02 seconds, or 0.2 steps.
    const float steps =
        ASecond * std::clamp(isRunning ? runningTime - WaitsRunning : standingTime - WaitsStanding, 0.0f, seconds);
    const float wanted = aim.distance + 1;
    float now = distance + 1;
    // Powers of powers multiply, so the frame rate does not matter. From distance 1.5, half a
    // second makes 2.5 into 2.5 to the power 1.07^5, about 3.6; it ends at 5, which is distance 4.
    if (isRunning && now <= Beyond) now = std::min(std::pow(now, std::pow(Farther, steps)), std::max(now, Farthest));
    if (!isRunning && now > wanted) now = std::max(std::pow(now, std::pow(Nearer, steps)), wanted);
    distance = now - 1;
}

// --- poses ----------------------------------------------------------------------------------------------------------

Position CameraRig::PoseOf(const CameraAim& aim, const Position& view) const {
    constexpr float Closer = 1.0f / 3;  // to whom it looks past
    const ICameraSubject* const eye = FindObject(from.object);
    const bool isAtItself = eye && at == Sight{from.object};  // who looks out of himself sees what lies ahead
    const ICameraSubject* const seen = isAtItself ? nullptr : FindObject(at.object);
    // With nobody to look out of it is a chase camera, and with nobody to look at either, the view
    // stays.
    if (!eye) return seen ? ChasePose(aim, *seen) : view;
    const ICameraSubject* const target = FindObject(own);
    Position pose = PlaceOf(*eye, fromPart);
    if (!from.hook || eye != target) pose.frame.origin.z += eye->GetHeight();
    Vector way = eye->GetWorldPosition().frame.GetForward();
    if (seen) {
        // Measured before the camera is moved back, aside and up, so those shift it without
        // turning it.
        way = pose.GetOffset(PlaceOf(*seen, atPart));
        // Past him, over his shoulder.
        if (!at.hook) pose.frame.origin -= way.Normalized() * (eye->GetSizeFactor() * aim.distance * Closer);
    } else {
        pose.frame.origin += aim.WayFrom((target ? target : eye)->GetWorldPosition().frame) *
                             (eye->GetSizeFactor() * aim.distance * Closer);
    }
    pose.frame.origin += eye->GetWorldPosition().frame.GetRight() * aim.side + Vector{0, 0, height};
    pose.frame.SetFacing(way);
    return pose;
}

// Whatever it looks at, it stays on the side from which it sees its own target.
Position CameraRig::ChasePose(const CameraAim& aim, const ICameraSubject& seen) const {
    constexpr float Nearest = 0.5f;
    const ICameraSubject* const target = FindObject(own);
    const Frame& axes = (target ? *target : seen).GetWorldPosition().frame;
    Position pose = PlaceOf(seen, atPart);
    // A copy, because the place below is changed through a reference.
    const Vector foot = pose.frame.origin;
    const Vector way = aim.WayFrom(axes);
    if (aim.isFirstPerson && !at.hook) return OwnEyePose(pose, -way, seen);
    if (!aim.isFirstPerson) {
        Vector& place = pose.frame.origin;
        const float top = at.hook ? 0 : seen.GetHeight();  // a part is looked at where it is
        place += way * (seen.GetSizeFactor() * aim.distance) + Vector{0, 0, height + top} + axes.GetRight() * aim.side;
        const Vector away = (place - foot).Horizontal();
        const float length = away.Length();
        // Pushes it out level to Nearest: at 0.2, 1.5 times that is added, which makes 0.5.
        // Straight above there is no direction to push.
        if (length > 0 && length < Nearest) place += away * (Nearest / length - 1);
    }
    pose.frame.SetFacing(-way);
    return pose;
}

// Out of his eyes, which are ahead of his middle, and more so while he runs.
Position CameraRig::OwnEyePose(const Position& foot, const Vector& ahead, const ICameraSubject& target) const {
    constexpr float Eyes = 0.9f, Ahead = 0.4f, BySpeed = 0.1f;
    const Vector level = ahead.Horizontal();
    const float speed = target.GetVelocity().HorizontalLength();
    Position pose = foot;
    pose.frame.origin += Vector{0, 0, Eyes * target.GetHeight()};
    // At speed 5 the eyes are 0.4 * 1.5 = 0.6 ahead. Looking straight up or down gives no level
    // direction, so they stay above the foot.
    if (level.Length() > Tolerance) pose.frame.origin += level.Normalized() * (Ahead * (1 + BySpeed * speed));
    pose.frame.SetFacing(ahead);
    return pose;
}
