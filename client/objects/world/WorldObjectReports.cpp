// What the server goes on to say of an object: where it is, where it was put, and how it is to move from there.
//
// Reports have stamps. What comes late or twice is no news, and a place that the server has put the object to counts
// more than where it has come to by itself.

#include "client/objects/world/WorldObject.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "client/scene/camera/CameraManager.h"
#include "client/scene/world/LoadedWorld.h"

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

// The player knows better where he is, unless he was put somewhere else.
void WorldObject::FollowOrder(const PositionUpdate& told, const Position& place) {
    const bool isPut = IsNewerStamp(told.forcedPositionStamp, updateStamps[update_stamp::Placing]);
    const bool isJourney = CheckStamp(update_stamp::Journey, told.teleportStamp);
    const bool flies = told.flags & PositionUpdate::Flies;
    if (isPut || isJourney || flies) {
        Position goal = place;
        if (!isPut) goal.frame.SetHeading(GetHeading());
        (void)PlaceAt(goal, true);
    }
    if (flies) LaunchWithVelocity(told.velocity);
    if (known && (isJourney || !IsInWorld())) known->OnPlayerPut(place);
}

void WorldObject::FollowReport(const PositionUpdate& told, const Position& place) {
    IMotionController* const controller = GetMovementController();
    if (!::GetCell(place.cellId)) return MoveToPosition(place);
    const bool isPut = IsNewerStamp(told.forcedPositionStamp, updateStamps[update_stamp::Placing]);
    if (isPut || !IsInWorld() || !controller || !IsNearPlayer()) {
        if (controller) controller->ResetInterpolation();
        (void)PlaceAt(place, true);
        (void)IsNearPlayer();  // he may have come back
        return;
    }
    if (IsRemotelyDriven()) return;

    constexpr float Near = 15;  // farther away, nobody jumps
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

// --- whom it looks at -----------------------------------------------------------------------------------------------

LookAtController& WorldObject::LookAt() {
    if (!lookAt) lookAt = std::make_unique<LookAtController>();
    return *lookAt;
}

// Nobody looks at himself, or at what he carries.
void WorldObject::SetTarget(InstanceID target) {
    constexpr float Soon = 0.5f;
    SetUpdateAnimation(true);
    targetId = target == id || FindChild(target) ? InstanceID::Null : target;
    if (!visual) return;
    targetId == InstanceID::Null ? LookAt().Clear(Soon) : LookAt().SetTarget(targetId, Soon, *visual);
}

void WorldObject::SetControlValues(float pitch, float heading) {
    if (IsPlayer()) return;
    controlValueA = pitch;
    controlValueB = heading;
    SetUpdateAnimation(true);
    LookAt().Activate();
}

// The player looks where his camera does, unless he has a target; it is none any more when he has lost sight of it.
void WorldObject::UpdateLook(float seconds) {
    if (!lookAt && !IsPlayer()) return;
    LookAtController::Looker looker{
        .position = position, .height = GetHeight(), .scale = scale, .isPlayer = IsPlayer()};
    looker.controlPitch = controlValueA;
    looker.controlHeading = controlValueB;
    const WorldObject* const other = FindOther(LookAt().GetTarget());
    if (other) looker.target = {other->GetWorldPosition(), other->GetHeight(), other->IsSimulated()};
    if (const CameraManager* const camera = looker.isPlayer ? CameraManager::Get() : nullptr) {
        const float away = camera->GetViewHeading().GetRadians() - GetHeading().GetRadians();
        const float level = Cosine(camera->Pitch());
        looker.cameraWay = Vector{Sine(away) * level, Cosine(away) * level, -Sine(camera->Pitch())};
    }
    if (!LookAt().Update(seconds, *visual, looker)) targetId = InstanceID::Null;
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

// --- flights and stories --------------------------------------------------------------------------------------------

ObjectFlight& WorldObject::Flight() {
    if (!IsRemotelyDriven()) flight = std::make_unique<ObjectFlight>(*this);
    SetUpdateMotion(true);
    return *flight;
}

MissileResult WorldObject::StartFlight(const MissileParameters& how, const MissileTargetingParameters& whereTo) {
    return Flight().Controller().Start(how, whereTo);
}

// It flies already.
void WorldObject::HandleRemoteMove(const Position& place, const Vector& newVelocity, const MissileTarget& target) {
    if (IsInWorld() ? !PlaceAt(place, true) : !EnterWorldAt(place, true)) return;
    Flight().Controller().SetLaunchState(newVelocity, target);
}

void WorldObject::EndFlight(InstanceID launcher, double fade) {
    if (!known) return;
    if (launcher == InstanceID::Null) return known->FadeAndRemove(id, fade, 0);
    LeaveWorld();  // he has it again
    known->ScheduleExpiry(id);
}

// Nothing else moves it meanwhile. What nobody decides for does not try again.
void WorldObject::StepFlight(float seconds, Frame& way) {
    MissileController& controller = flight->Controller();
    const MissileResult result = controller.Update();
    if (result != MissileResult::Ok && result != MissileResult::TargetLost) {
        owner ? owner->OnRemoteResult(static_cast<uint32_t>(result)) : controller.Reset(InstanceID::Null);
    }
    controller.Integrate(velocity, seconds, way);
}

void WorldObject::PlayStory(const PhysicsStory& told) {
    if (!story) story = std::make_unique<ObjectStory>(*this);
    SetUpdateAnimation(true);
    story->Player().Play(told);
}

void WorldObject::ReportMotionStatus(uint32_t request, uint32_t status) {
    if (story) story->Player().OnUpdate(request, status == motion_status::Done);
    if (owner) owner->OnMotionResult(request, status);
}
