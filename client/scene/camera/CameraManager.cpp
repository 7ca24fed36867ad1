/*
 * Keeps the heading, pitch and distance that the player wants, and makes a camera pose of them
 * once a frame. Key actions switch the way to see or set the rates in `held`, and the mouse turns
 * the view partly at once and partly through `mouseTrail`; ComputeCamera applies rates and trail
 * by the time passed, adds slope and side, and hands the result to the rig as a CameraAim. It also
 * brings the effects up to date, so FieldOfView and ShakeOffset belong after it in a frame.
 * Options come in through one table, by way of Follow.
 */
#include "client/scene/camera/CameraManager.h"

#include <algorithm>
#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"
#include "core/config/BoolOption.h"
#include "core/config/FloatOption.h"
#include "core/config/OptionTable.h"
#include "core/ids/Actions.h"
#include "core/ids/Bones.h"

namespace {

constexpr float Behind = CameraAim::Behind;
constexpr float Steepest = 1.3744467f;  // 78.75 degrees up or down
constexpr float FromAbove = 1.37f;
constexpr float Nearest = 0.11f, Farthest = 160, InHead = 0.01f, Close = 1.3f, Step = 1.5f;  // metres
// What the mouse turns at once; the rest follows, as much of it again in each of these times.
constexpr float AtOnce = 0.8f, MouseTime = 1.0f / 30;
constexpr float DegreesPerCount = 0.2f;  // of the mouse

float Clamped(float pitch) {
    return std::clamp(pitch, -Steepest, Steepest);
}

// The shorter way round, between minus and plus half a turn: 3 and -3 are 6 radians apart by
// subtraction, but -0.283 here.
float AngleBetween(float a, float b) {
    return std::remainder(a - b, 2 * std::numbers::pi_v<float>);
}

// Quickly from afar, and the last little way at an even pace.
float Approach(float value, float goal, float seconds) {
    constexpr float Little = 0.02f, Pace = 0.05f;
    float away = value - goal;
    if (std::fabs(away) > Little) {
        // The time until only Little is left. From 0.2 away that is ln 10, about 2.3 seconds, and
        // the last 0.02 takes another 0.4 at Pace. Splitting a step at this point makes one long
        // step end where many short ones would.
        const float quickTime = std::log(std::fabs(away) / Little);
        if (seconds < quickTime) return goal + away * std::exp(-seconds);
        away = std::copysign(Little, away);
        seconds -= quickTime;
    }
    // Stops at the goal; without the lower bound of 0 a long frame would carry it past and out on
    // the other side.
    return goal + std::copysign(std::max(std::fabs(away) - Pace * seconds, 0.0f), away);
}

}  // namespace

// --- options --------------------------------------------------------------------------------------------------------

struct CameraManager::Setting {
    const OptionRow& row;
    void (*apply)(CameraManager& camera, float value);  // 0 or 1 for what is off or on
};

// The functions stand in the initializer of a static member, and so may reach the private fields.
// A row's start value also decides how it is read: one that holds an OptionRange as a clamped
// number, the others as a switch.
const CameraManager::Setting CameraManager::settings[] = {
    {OptionNamed("CameraHeight"), [](CameraManager& camera, float value) { camera.rig.height = value; }},
    {OptionNamed("CameraDistance"),
     [](CameraManager& camera, float value) {
         const float wanted = std::max(value, Nearest);  // one may ask for less than nothing
         // Resets the view only when the value differs from the last one. The same value announced
         // again would otherwise throw away the zoom and angle that the player has set since.
         if (std::exchange(camera.defaultDistance, wanted) != wanted) camera.ResetView();
     }},
    {OptionNamed("CameraTilt"),
     [](CameraManager& camera, float value) {
         if (std::exchange(camera.tilt, value) != value) camera.ResetView();
     }},
    {OptionNamed("CameraTransitionTime"),
     [](CameraManager& camera, float value) { camera.rig.transitionTime = value; }},
    {OptionNamed("CameraRotateSpeed"), [](CameraManager& camera, float value) { camera.rotateSpeed = value; }},
    {OptionNamed("CameraZoomSpeed"), [](CameraManager& camera, float value) { camera.zoomSpeed = value; }},
    {OptionNamed("MouseLookSensitivity"), [](CameraManager& camera, float value) { camera.sensitivity = value; }},
    {OptionNamed("CameraAutoDistance"),
     [](CameraManager& camera, float value) { camera.rig.hasAutoDistance = value != 0; }},
    {OptionNamed("InvertY"), [](CameraManager& camera, float value) { camera.isInverted = value != 0; }},
    {OptionNamed("LookAround"), [](CameraManager& camera, float value) { camera.gaze.wanders = value != 0; }},
    {OptionNamed("LooksAtCamera"), [](CameraManager& camera, float value) { camera.gaze.followsCamera = value != 0; }},
    {OptionNamed("LookAtSelection"),
     [](CameraManager& camera, float value) { camera.gaze.followsSelection = value != 0; }},
    {OptionNamed("SteerPlayer"), [](CameraManager& camera, float value) { camera.steersPlayer = value != 0; }},
    {OptionNamed("CameraAlignToSlope"), [](CameraManager& camera, float value) { camera.followsSlope = value != 0; }},
};

void CameraManager::RegisterOptions() {
    Preferences* const preferences = Preferences::GetInstance();
    // Applies each option once before listening to its key. Without Preferences the values are
    // still applied, but no listener is added. The destructor goes through the same table to take
    // the listeners away.
    for (const Setting& each : settings) {
        if (std::holds_alternative<bool>(each.row.start)) {
            Follow(BoolOption(each.row));
        } else {
            Follow(FloatOption(each.row));
        }
        if (preferences) (void)preferences->AddKeyListener(each.row.key, this);
    }
}

void CameraManager::OnPreferencesChanged(const OptionList& options) {
    for (const Option* const each : options)
        Follow(*each);
}

void CameraManager::Follow(const Option& option) {
    const auto* const setting =
        std::ranges::find_if(settings, [&](const Setting& each) { return each.row.key == option.Key(); });
    if (setting == std::end(settings)) return;
    float value = option.GetBoolValue();
    if (const auto* const range = std::get_if<OptionRange>(&setting->row.start)) {
        value = option.GetFloatValue();
        // Clamping lets a value through that is no number, since it compares as neither less nor
        // greater, so that case is caught first and gets the start value.
        value = std::isnan(value) ? range->start : std::clamp(value, range->minimum, range->maximum);
    }
    setting->apply(*this, value);
    // The options may have changed `gaze`, and the target has to be told. SetTarget does the same
    // for a new target.
    if (ICameraSubject* const target = FindTarget()) target->SetGaze(gaze);
}

// --- its life ---------------------------------------------------------------------------------------------------

CameraManager::CameraManager() {
    current = this;
}

CameraManager::~CameraManager() {
    Preferences* const preferences = Preferences::GetInstance();
    for (const Setting& each : settings) {
        if (preferences) (void)preferences->RemoveKeyListener(each.row.key);
    }
    // This clears the pointer whoever it points to, so an old manager has to be gone before the
    // next one is made.
    current = nullptr;
}

// --- whom it follows ------------------------------------------------------------------------------------------------

ICameraSubject* CameraManager::FindTarget() const {
    // Looked up by its ID at each call and not kept as a pointer, because the object may leave the
    // world between frames. Callers have to expect null.
    const LoadedWorld* const world = LoadedWorld::Get();
    return world && world->objects && Target() != InstanceID::Null ? world->objects->GetWorldObject(Target()) : nullptr;
}

void CameraManager::SetTarget(InstanceID object) {
    rig.SetOwnTarget(object);
    // Slope and side were measured on the old target. Forgetting the height keeps FollowSlope from
    // taking the difference in height between the two targets for a climb.
    slopePitch = slopeRate = side = 0;
    knowsHeight = false;
    if (ICameraSubject* const target = FindTarget()) target->SetGaze(gaze);
}

void CameraManager::Reset() {
    SetTarget(InstanceID::Null);
    effects.Clear();
    held = {};
    mouseTrail = {};
    // Cleared directly and before ResetView, which then finds no overhead view to leave and no
    // free look whose heading it would keep.
    isFreeLook = isFirstPerson = isOverhead = false;
    ResetView();
}

// --- what happens in the game ---------------------------------------------------------------------------------------

void CameraManager::ViewFrom(InstanceID object, float hold, float transition) {
    rig.SetLookFrom({object}, hold, transition);
    rig.SetLookAt({}, hold, transition);
}

void CameraManager::LookFromAndAt(InstanceID object, uint32_t fromHook, uint32_t atHook, float hold, float transition) {
    if (!CameraRig::HasPart({object, fromHook})) return isFirstPerson ? void() : LookAt(object, hold, transition);
    rig.SetLookFrom({object, fromHook}, hold, transition);
    rig.SetLookAt({object, atHook}, hold, transition);
}

// Whoever looks out of his own eyes would have them in his neck, and under water while he swims.
void CameraManager::LookAtAnchor(float hold, float transition) {
    const CameraRig::Sight anchor{Target(), bone::Neck};
    if (!isFirstPerson && CameraRig::HasPart(anchor)) rig.SetLookAt(anchor, hold, transition);
}

void CameraManager::LookFromAnchor(float hold, float transition) {
    const CameraRig::Sight anchor{Target(), bone::Chest};
    if (CameraRig::HasPart(anchor)) rig.SetLookFrom(anchor, hold, transition);
}

void CameraManager::ReturnToTarget() {
    constexpr float Hold = 1;
    rig.SetLookFrom({}, Hold, 0);
    rig.SetLookAt({Target()}, Hold, 0);
}

void CameraManager::ApplySettings(DataID settingsId, float scale, InstanceID source) {
    const auto event = FetchData<CameraSettings>(settingsId);
    if (!event || (event->isForTargetOnly && source != Target())) return;
    effects.Add(*event, source, scale);
    // The look at or out of the source is timed by the same numbers as the effects: it holds for
    // their duration and changes over in their fade out time.
    const float hold = event->duration, transition = event->fadeOutTime;
    if (event->viewsFromSource) ViewFrom(source, hold, transition);
    if (event->returnsToTarget) ReturnToTarget();
    if (event->looksFromSource) LookFrom(source, hold, transition);
    if (event->looksAtSource) LookAt(source, hold, transition);
}

// --- ways to see ----------------------------------------------------------------------------------------------------

void CameraManager::TurnTo(float newHeading, float newPitch) {
    heading = newHeading;
    pitch = newPitch;
    if (!isFirstPerson) rig.Restart();
}

// There, or back behind the target.
void CameraManager::Toggle(float newHeading, float newPitch) {
    // Headings are compared as angles, since a full turn more or less is the same view. Once the
    // player has moved the view a little, it no longer counts as being there, and the key brings
    // the named view back first.
    const bool isThere = IsNearZero(AngleBetween(heading, newHeading)) && NearlyEqual(pitch, newPitch);
    if (isThere) {
        TurnTo(isFreeLook ? heading : Behind, tilt);
    } else {
        TurnTo(newHeading, newPitch);
    }
}

void CameraManager::SetFreeLook(bool on) {
    // Has to come before the switch: the heading saved for the overhead view is in the axes of the
    // old mode, and is converted below along with the rest.
    SetOverhead(false);
    if (std::exchange(isFreeLook, on) == on) return;
    const ICameraSubject* const target = FindTarget();
    // The heading is counted from the target's own, but in free look from the world's axes.
    // Converting it keeps the picture still at the switch: with the target turned by 1 radian, a
    // heading of 2 becomes 3, and on the way back 3 becomes 2 if he has not turned meanwhile.
    // Without a target nothing is added.
    const float turned = target ? target->GetWorldPosition().frame.GetHeading().GetRadians() : 0;
    heading += on ? turned : -turned;
}

void CameraManager::SetFirstPerson(bool on) {
    if (isFirstPerson == on) return;
    // Comes while `isFirstPerson` is still false, because SetOverhead does nothing in first
    // person.
    SetOverhead(false);
    if (on) {
        distance = InHead;
        if (!isFreeLook) heading = Behind;
        pitch = 0;
    } else if (NearlyEqual(distance, InHead)) {
        // The view from before first person is not kept, so leaving it starts from the default
        // distance and tilt.
        distance = defaultDistance;
        pitch = tilt;
    }
    isFirstPerson = on;
}

void CameraManager::SetOverhead(bool on) {
    // Returning when nothing changes lets the other methods call this with false at no cost, and
    // keeps a second call with true from saving the overhead view itself as the one to go back to.
    if (isFirstPerson || isOverhead == on) return;
    if (on) beforeOverhead = {heading, pitch, distance};
    const View view = on ? View{Behind, FromAbove, Farthest} : beforeOverhead;
    isOverhead = on;
    distance = view.distance;
    TurnTo(view.heading, view.pitch);
}

void CameraManager::ResetView() {
    // Leaving the overhead view puts the saved distance and angles back, so it has to come before
    // the new ones are set.
    SetOverhead(false);
    distance = isFirstPerson ? InHead : defaultDistance;
    TurnTo(isFreeLook ? heading : Behind, isFirstPerson ? 0 : tilt);
}

void CameraManager::ToggleRaisedView() {
    SetOverhead(false);
    // In free look the heading stays as it is, and the key changes just the pitch.
    if (!isFirstPerson) Toggle(isFreeLook ? heading : Behind, FromAbove);
}

void CameraManager::ToggleFrontView() {
    if (HasChaseView()) Toggle(0, 0);
}

void CameraManager::ToggleSideView(bool isRight) {
    constexpr float Heading = 1.9715f, Pitch = 0.5955f;  // a little from behind, and from above
    if (HasChaseView()) Toggle(isRight ? Heading : -Heading, Pitch);
}

void CameraManager::ToggleCloseDistance() {
    if (!HasChaseView()) return;
    // The exact comparison works because Close is assigned as it stands, and a zoom rate of 1
    // leaves it untouched. From a distance zoomed to by hand the first press goes to Close, and
    // the next to the default.
    distance = distance != Close ? Close : defaultDistance;
    TurnTo(Behind, tilt);
}

void CameraManager::ZoomIn() {
    // In first person the distance has to stay at InHead, by which SetFirstPerson knows on leaving
    // that it must put the default back.
    if (!isFirstPerson) distance = std::max(distance - Step, Nearest);
}

void CameraManager::ZoomOut() {
    if (!isFirstPerson) distance = std::min(distance + Step, Farthest);
}

// --- keys and mouse -------------------------------------------------------------------------------------------------

void CameraManager::OnAction(uint32_t action, float value) {
    constexpr float NearerASecond = 0.75f, FartherASecond = 1.5f;
    switch (action) {
        case action::VIEW_FROM_LEFT: return ToggleSideView(false);
        case action::VIEW_FROM_RIGHT: return ToggleSideView(true);
        case action::VIEW_CLOSE: return ToggleCloseDistance();
        case action::LOOK_AROUND: return SetFreeLook(true);
        case action::MOUSE_LOOK: return SetFreeLook(!isFreeLook);
        case action::VIEW_FIRST_PERSON: return SetFirstPerson(!isFirstPerson);
        case action::VIEW_OVERHEAD: return SetOverhead(!isOverhead);
        case action::VIEW_RAISED: return ToggleRaisedView();
        case action::VIEW_FRONT: return ToggleFrontView();
        case action::VIEW_STEP_NEARER: return ZoomIn();
        case action::VIEW_STEP_FARTHER: return ZoomOut();
        // Clearing the rates stops the movement of keys that are still held, which would otherwise
        // carry the view away again at once.
        case action::VIEW_RESET: held = {}; return ResetView();
        case action::VIEW_UP: held.tilt = value * rotateSpeed; return;
        case action::VIEW_DOWN: held.tilt = -value * rotateSpeed; return;
        default: break;
    }
    // Turning and zooming by keys do not begin in first person. Their end is still taken in
    // OnActionEnd, so a key held since before the switch can be let go.
    if (isFirstPerson) return;
    switch (action) {
        case action::VIEW_RIGHT: held.turn = value * rotateSpeed; return;
        case action::VIEW_LEFT: held.turn = -value * rotateSpeed; return;
        // The strength goes into the exponent, so 0 gives 1 and changes nothing. At strength and
        // speed 1, a second takes 4 metres to 3, or with the other key to 6.
        case action::VIEW_NEARER: held.zoom = std::pow(NearerASecond, value * zoomSpeed); return;
        case action::VIEW_FARTHER: held.zoom = std::pow(FartherASecond, value * zoomSpeed); return;
        default: return;
    }
}

void CameraManager::OnActionEnd(uint32_t action) {
    switch (action) {
        case action::LOOK_AROUND: return SetFreeLook(false);
        case action::VIEW_UP:
        case action::VIEW_DOWN: held.tilt = 0; return;
        case action::VIEW_LEFT:
        case action::VIEW_RIGHT: held.turn = 0; return;
        case action::VIEW_NEARER:
        // The rate is a factor, so 1 is rest; 0 would pull the camera to its least distance.
        case action::VIEW_FARTHER: held.zoom = 1; return;
        default: return;
    }
}

void CameraManager::OnMouseLook(int32_t x, int32_t y) {
    if (Target() == InstanceID::Null || isOverhead) return;
    const float turn = DegreesPerCount * sensitivity;
    const float right = static_cast<float>(x) * turn, down = static_cast<float>(y) * turn;
    // Ten counts at sensitivity 1 are 2 degrees: 1.6 are turned now, and 0.4 go into the trail for
    // ComputeCamera.
    TurnByMouse(right * AtOnce, down * AtOnce);
    mouseTrail.x += right * (1 - AtOnce);
    mouseTrail.y += down * (1 - AtOnce);
}

void CameraManager::TurnByMouse(float x, float y) {
    heading += x * RadiansPerDegree;
    // Up and down are swapped here and not in the trail, since both the part at once and the rest
    // pass through this method, and a second swap would undo the first.
    pitch = Clamped(pitch + (isInverted ? -y : y) * RadiansPerDegree);
}

// --- every frame ----------------------------------------------------------------------------------------------------

Position CameraManager::ComputeCamera(float seconds, const Position& view, bool snaps) {
    constexpr float LeastDistance = 0.1f;
    ICameraSubject* const target = FindTarget();
    if (snaps) rig.Settle();
    // Comes before the aim is made, because EffectiveDistance reads the sums of this frame.
    effects.Update(seconds);
    // The rate raised to the seconds gives the same distance after two half steps as after a whole
    // one.
    if (!isFirstPerson) distance = std::clamp(distance * std::pow(held.zoom, seconds), LeastDistance, Farthest);
    if (!isOverhead) {
        pitch = Clamped(pitch + held.tilt * seconds);
        heading += held.turn * seconds;
    }
    // The share of the trail that is due now: 0.8 in a thirtieth of a second, about 0.55 in a
    // sixtieth. Two of the shorter frames leave 0.2 as well, so the frame rate does not matter.
    const float trail = 1 - std::pow(1 - AtOnce, seconds / MouseTime);
    TurnByMouse(mouseTrail.x * trail, mouseTrail.y * trail);
    mouseTrail = {mouseTrail.x * (1 - trail), mouseTrail.y * (1 - trail)};
    // Brings the heading back to within half a turn of 0. If it grew with each turn, the float
    // would lose its finer steps.
    heading = AngleBetween(heading, 0);

    CameraAim aim{.heading = heading,
                  .pitch = pitch,
                  .distance = EffectiveDistance(),
                  .isInWorldAxes = isFreeLook,
                  .isFirstPerson = isFirstPerson,
                  .isOverhead = isOverhead};
    if (target) {
        FollowSlope(seconds, *target);
        FollowSide(seconds, *target);
        // The slope goes into the aim and not into `pitch`, so the player's own angle is there
        // again when the ground is level. The sum is clamped once more, as two angles within the
        // limit may add up to one beyond it.
        if (followsSlope && !isOverhead && !isFreeLook) aim.pitch = Clamped(pitch + slopePitch);
        aim.side = side;
    }
    constexpr Vector Eyes{0, 0.05f, 0.2f};  // so far back that he sees his hands
    Position pose = rig.Update(seconds, aim, view);
    Position head;
    // Only cell and origin are replaced by those at the neck. When the target is not shown, or has
    // no such hook, the pose stays as the rig made it.
    if (IsInHead() && target && ShowsTarget() && target->FindHook(bone::Neck, Eyes, head)) pose.SetCellAndOrigin(head);
    return pose;
}

float CameraManager::EffectiveDistance() const {
    // The distance that events add is not stored in `distance`, so the player's own returns when
    // they end. In first person and from above it does not count.
    return isFirstPerson || isOverhead ? distance : distance + effects.GetSums().distance;
}

// Uphill the view comes down and looks up. What counts is how fast the target climbs.
void CameraManager::FollowSlope(float seconds, const ICameraSubject& target) {
    constexpr float Jump = 5;              // somebody set him there
    constexpr float PitchBySpeed = 0.05f;  // radians for a metre a second
    const float height = target.GetWorldPosition().frame.origin.z;
    float climbed = height - std::exchange(lastHeight, height);
    // No climb is counted on the first frame with a target, after a jump, or when no time has
    // passed. The exchange stands first in the condition so that it takes place at every call.
    if (!std::exchange(knowsHeight, true) || std::fabs(climbed) >= Jump || seconds <= 0) climbed = 0;
    // The rate moves towards the climbing speed and forgets the old one, twice as fast on level
    // ground. A steady 2 metres a second leads to 0.1 radians, of which about 0.063 are reached
    // after one second.
    const float left = std::exp(IsNearZero(climbed) ? -2 * seconds : -seconds);
    slopeRate *= left;
    if (seconds > 0) slopeRate += climbed / seconds * PitchBySpeed * (1 - left);
    slopeRate = Clamped(slopeRate);
    slopePitch = Clamped(Approach(slopePitch, -slopeRate, seconds));
}

// From nearby one looks past his shoulder.
void CameraManager::FollowSide(float seconds, const ICameraSubject& target) {
    constexpr float From = 2.9f, OfRadius = 0.7f;
    const float farthest = target.GetRadius() * OfRadius;
    float wanted = 0;
    if (!isFirstPerson && !isOverhead) {
        // Nothing from 2.9 metres on, and more the nearer it is: a radius of 0.5 allows 0.35
        // metres, and at a distance of 1.45 half of that is wanted.
        wanted = std::clamp((1 - EffectiveDistance() / From) * farthest, 0.0f, farthest);
        const float ahead = std::cos(heading);
        // Seen from the front, the shift shrinks until it is gone at heading 0.
        if (!isFreeLook && ahead > 0) wanted *= 1 - ahead;
        // Straight ahead and straight behind the sine is close to 0, and rounding could change its
        // sign from frame to frame. The tolerance keeps the shift on one side there.
        if (std::sin(heading) < -Tolerance) wanted = -wanted;
    }
    // Moves by at most the full shift in a second, so that a change of view or side does not make
    // the picture jump.
    side += std::clamp(wanted - side, -farthest * seconds, farthest * seconds);
}

Vector CameraManager::ShakeOffset() const {
    const ICameraSubject* const target = FindTarget();
    return target ? effects.GetShakeOffset(*target) : Vector();
}

float CameraManager::FieldOfView() const {
    constexpr float Narrowest = 65, Least = 10, Most = 85;
    // Without effects the sum of 0 is raised to 10, which gives 75 degrees. Strong effects end at
    // 150.
    return Narrowest + std::clamp(effects.GetSums().fieldOfView, Least, Most);
}

bool CameraManager::ShowsTarget() const {
    constexpr uint32_t Always = 1, DuringCombat = 2;
    if (!IsInHead()) return true;
    const Preferences* const preferences = Preferences::GetInstance();
    const Option* const option =
        preferences ? preferences->FindOption(OptionNamed("VisibleInFirstPerson").key) : nullptr;
    // Without Preferences or the option the choice is 0, and the target stays hidden while the
    // view is from his head.
    const uint32_t choice = option ? option->GetChoiceValue() : 0;
    const ICameraSubject* const target = choice == DuringCombat ? FindTarget() : nullptr;
    return choice == Always || (target && target->IsFighting());
}

Heading CameraManager::GetViewHeading() const {
    // In free look the heading is in the world's axes already, and the target's own turn must not
    // be added.
    const ICameraSubject* const target = isFreeLook ? nullptr : FindTarget();
    const float turned = target ? target->GetWorldPosition().frame.GetHeading().GetRadians() : 0;
    return Heading(heading + turned + Behind, AngleForm::Radians);
}
