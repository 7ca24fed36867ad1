// What the server goes on to say of an object: where it is, where it was put, and how it is to move from there.
//
// Reports have stamps. What comes late or twice is no news, and a place that the server has put the object to counts
// more than where it has come to by itself.

#include "client/objects/world/WorldObject.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "client/scene/camera/CameraManager.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"

bool WorldObject::ApplyServerPosition(const PositionUpdate& told) {
    if (!LoadedWorld::Get()) return false;
    if (!IsNewerStamp(told.positionStamp, updateStamps[update_stamp::Position])) return true;
    if (told.cellId == 0) return false;
    const Position place = told.GetPosition();
    if (hasMarkerTrail) AddTrailMarker(place);
    if (IMotionController* const controller = GetMovementController()) controller->SetLeashAnchor(place);

    IsPlayer() ? FollowOrder(told, place) : FollowReport(told, place);
    updateStamps[update_stamp::Position] = told.positionStamp;
    updateStamps[update_stamp::Placing] = told.forcedPositionStamp;
    return true;
}

// The player knows better where he is and whither he looks, unless he was put somewhere else.
void WorldObject::FollowOrder(const PositionUpdate& told, const Position& place) {
    const bool isPut = IsNewerStamp(told.forcedPositionStamp, updateStamps[update_stamp::Placing]);
    const bool isJourney = CheckStamp(update_stamp::Journey, told.teleportStamp);
    const bool flies = told.flags & PositionUpdate::Flies;
    Position goal = place;
    if (!isPut) goal.frame.SetHeading(GetHeading());
    if (isPut || isJourney || flies) (void)PlaceAt(goal, true);
    if (flies) LaunchWithVelocity(told.velocity);
    if (known && (isJourney || (!IsInWorld() && !IsAttached()))) known->OnPlayerPut(goal);
}

void WorldObject::FollowReport(const PositionUpdate& told, const Position& place) {
    IMotionController* const controller = GetMovementController();
    if (!::GetCell(place.cellId)) return MoveToPosition(place);
    const bool isPut = IsNewerStamp(told.forcedPositionStamp, updateStamps[update_stamp::Placing]);
    constexpr float Near = 15;  // farther away, nobody jumps
    if (isPut || !IsInWorld() || !controller || !IsNearPlayer()) {
        const Position seen = view.position;
        const bool isOnItsWay = !isPut && IsInWorld() && seen.Distance(place) < Near;
        if (controller) controller->ResetInterpolation();
        (void)PlaceAt(place, true);
        TestWater();  // who is far away takes no step, and would swim on land
        if (isOnItsWay) glide = {position.GetOffset(seen), GameClock::GameTime()};
        (void)IsNearPlayer();  // he may have come back
        return;
    }
    if (IsRemotelyDriven()) return;

    using Event = IMotionController::Event;
    const IMotionController::Report report{told.time, place, told.GetWish(),
                                           (told.flags & PositionUpdate::OwnMove) != 0};
    const bool isMarker = told.flags & (PositionUpdate::Moves | PositionUpdate::Flies);
    SetUpdateMotion(true);
    if (!isMarker) return controller->AddInterpolationNode(report);
    if (position.DistanceSquared(place) > Near * Near) return (void)PlaceAt(place, true);
    controller->AddInterpolationMarker(report, told.velocity,
                                       told.flags & PositionUpdate::Flies ? Event::Launch : Event::Jump);
}

bool WorldObject::HandlePlayerMotion(const MovementParameters& movement, uint16_t newStamp) {
    IMotionController* const controller = GetMovementController();
    if (!IsPlayer() || !controller) return false;
    updateStamps[update_stamp::PlayerMotion] = newStamp;
    ResetSequencer();
    SetUpdateMotion(true);
    return controller->MoveTo(movement);
}

// --- what the player's own movements do to him and to his view ------------------------------------------------------

// Whatever keys or the server had him do ends, or he would go on with it for as long.
void WorldObject::BeginPlayerControl() {
    isHeld = IsPlayer();
    IMotionController* const controller = isHeld ? GetMovementController() : nullptr;
    if (!controller) return;
    controller->CancelMoveTo();
    controller->SetMotionInput({});
    controller->SetHeadingTarget(GetHeading());
}

void WorldObject::EndPlayerControl() {
    isHeld = false;
}

void WorldObject::CameraReset() {
    if (CameraManager* const camera = CameraManager::Get()) camera->ReturnToTarget();
}

void WorldObject::CameraMove1(float seconds, float fadeTime) {
    if (CameraManager* const camera = CameraManager::Get()) camera->LookAtAnchor(seconds, fadeTime);
}

void WorldObject::CameraMove2(float seconds, float fadeTime) {
    if (CameraManager* const camera = CameraManager::Get()) camera->LookFromAnchor(seconds, fadeTime);
}

bool WorldObject::IsFocusTargetValid(InstanceID other, uint32_t) const {
    const WorldObject* const target = FindOther(other);
    return target && target->IsInWorld();
}

void WorldObject::CameraFocus(InstanceID other, uint32_t fromHook, uint32_t atHook, float seconds, float transition) {
    if (CameraManager* const camera = CameraManager::Get())
        camera->LookFromAndAt(other, fromHook, atHook, seconds, transition);
}

// --- what its body tells it -----------------------------------------------------------------------------------------

void WorldObject::ReportMotionStatus(uint32_t request, uint32_t status) {
    if (story) story->Player().OnUpdate(request, status != motion_status::Done);
    if (owner) owner->OnMotionResult(request, status);
}
