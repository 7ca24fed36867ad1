/*
 * Follows one object with the camera: it tells the scene where the viewer is, lets the object
 * enter once its surroundings are loaded, and then moves the eye. PlaceTargetAt and
 * OnPlayerObjectCreated leave `arrival` and `hasArrived` for the next Update to act on.
 * PrepareFrame and DrawFrame use the camera that Update has set, so they come after it. What
 * DrawFrame finds out, such as whether the figure is under the pointer, takes effect in the next
 * Update. Without a target, `eye` is the viewer's place.
 */
#include "client/scene/WorldView.h"

#include <algorithm>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/input/InputActionDispatcher.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/render/RenderDevice.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/WorldMakers.h"
#include "core/GameClock.h"
#include "core/config/Chosen.h"

namespace {

// Parts of a character's height.
constexpr float LookAtHeight = 0.75f, EyeHeight = 0.9f;

}  // namespace

bool WorldView::Init(WorldMakers& makers, RenderFrame& frame) {
    constexpr float SkyDistance = 2600;  // the sky is a thing like others, and that far away
    picture = &frame;
    camera.farDistance = SkyDistance;
    GameEventRegistry::Listen(*this, game_event::RegionKnown, game_event::PlayerObjectCreated);
    scene = makers.CreateWorldScene(frame);
    return scene && scene->Init(makers, this);
}

WorldView::~WorldView() {
    // Reset may reach the picture through ShowBlur, so the frame given to Init must outlive this
    // view.
    if (scene) Reset(true);
}

void WorldView::Reset(bool withObjects) {
    SetTarget(InstanceID::Null);
    if (scene) scene->Reset(withObjects);
    camera.current = eye = arrival = {};
    // ShowBlur asks the manager for its effects, so the manager is reset before it.
    manager.Reset();
    ShowBlur();
}

// --- whom it follows ------------------------------------------------------------------------------------------------

IWorldObject* WorldView::FindTarget() const {
    return target == InstanceID::Null ? nullptr : scene->Objects().GetWorldObject(target);
}

void WorldView::SetTarget(InstanceID object) {
    target = object;
    if (InputActionDispatcher* const input = InputActionDispatcher::Get())
        input->SetControlledObject(static_cast<uint64_t>(object));
    manager.SetTarget(object);
    sight.SetTarget(object);
    if (object == InstanceID::Null) return;
    manager.RegisterOptions();
    manager.ResetView();
    if (const IWorldObject* const found = FindTarget()) arrival = found->GetWorldPosition();
}

void WorldView::PlaceTargetAt(IWorldObject& object, const Position& place) {
    // He leaves first: as long as he is there, FollowTarget overwrites `arrival` with where he
    // stands.
    object.LeaveWorld();
    arrival = place;
    hasArrived = true;
    if (InputActionDispatcher* const input = InputActionDispatcher::Get()) input->ReleaseHeld({}, 0);
    GameEventRegistry::Tell(game_event::PlayerRelocated);
}

// The server named the player's object, or his world.
void WorldView::OnPlayerObjectCreated(InstanceID object, const Position& place) {
    SetTarget(object);
    // Comes after SetTarget, which may have put the object's present position here.
    arrival = place;
    hasArrived = true;
}

void WorldView::OnRegionKnown(uint32_t region) {
    (void)scene->SetRegion(region);
}

// Whoever comes to another place sees how he travels there, for as long as the world around it is being loaded.
void WorldView::UpdateViewer(const Position& viewer) {
    if (hasArrived) scene->StartEffect(isEnabled);
    scene->UpdateViewer(viewer, std::exchange(hasArrived, false));
    if (!scene->IsLoading() && !holdsEffect) scene->StopEffect();
}

// By himself, or with who carries him.
static bool IsThere(const IWorldObject& object) {
    return object.IsInWorld() || (object.IsAttached() && object.GetWorldPosition().cellId);
}

// He appears as soon as the world around him is there.
void WorldView::FollowTarget(IWorldObject& object) {
    constexpr float Moment = 0.1f;
    if (IsThere(object)) arrival = object.GetWorldPosition();
    // UpdateViewer uses hasArrived up, but loading may take many frames, so isArriving remembers
    // it for them.
    isArriving |= hasArrived;
    UpdateViewer(arrival);
    // Goes on only when loading is done and the cell is known, for someone who is not there yet or
    // who has just arrived.
    if (scene->IsLoading() || !arrival.cellId || (IsThere(object) && !isArriving)) return;
    isArriving = false;
    GameEventRegistry::Tell(game_event::LandReady);
    // Who is there already, perhaps carried, does not enter again. With a null cell he stays out,
    // and the next frame tries once more.
    CellBase* const cell = IsThere(object) ? nullptr : GetCell(arrival.cellId);
    if (cell) object.EnterWorld(*cell, Frame(arrival.frame));
    if (IsThere(object)) UpdateCamera(object, Moment, true);
}

void WorldView::SetViewPosition(const Position& place, bool isNew) {
    if (!place.frame.IsValid()) return;
    camera.current = eye = place;
    // Can set the flag but not clear it, so an arrival that still waits is not lost.
    hasArrived |= isNew;
}

// --- every frame ----------------------------------------------------------------------------------------------------

void WorldView::Update() {
    // Told in the Update after the drawing. tellsWhenDrawn is cleared first, so what a listener
    // sets during the event is kept.
    if (std::exchange(isDrawn, false)) {
        tellsWhenDrawn = false;
        GameEventRegistry::Tell(game_event::SceneDrawn);
    }
    const double now = GameClock::GameTime();
    // Subtracted as doubles and narrowed afterwards: near 1000000 seconds, neighbouring floats are
    // 0.0625 apart, more than a frame at 60 a second.
    const auto seconds = static_cast<float>(now - std::exchange(updateTime, now));
    if (IWorldObject* const object = FindTarget()) {
        FollowTarget(*object);
    } else if (eye.cellId) {
        UpdateViewer(eye);
    }
    scene->Update();
    // Looked up again, since the scene's update may have removed the object.
    IWorldObject* const object = FindTarget();
    if (!object || !IsThere(*object)) return;
    UpdateCamera(*object, seconds, false);
    ShowEffects();
}

void WorldView::PrepareFrame() {
    if (isEnabled) scene->Prepare(camera);
}

void WorldView::DrawFrame() {
    if (!isEnabled) return;
    scene->Draw(camera);
    isInTheWay = IsTargetAtPointer();
    isDrawn = tellsWhenDrawn;
    const RGBAColor& color = manager.Effects().color;
    // Alpha 0 would change nothing, so the drawing is spared; 0.25 leaves three quarters of the
    // picture.
    if (color.a > 0) {
        (void)picture->DrawScreenTexture({}, color, platform::BlendFactor::SourceAlpha,
                                         platform::BlendFactor::InverseSourceAlpha);
    }
}

// --- the camera -----------------------------------------------------------------------------------------------------

void WorldView::UpdateCamera(IWorldObject& object, float seconds, bool snaps) {
    Position wanted = manager.ComputeCamera(seconds, eye, snaps);
    if (!wanted.IsValid()) return;
    if (snaps) sight.Settle();
    // For a figure 2 high this is 1.8 in first person and 1.5 otherwise.
    const float height = object.GetHeight() * (manager.IsFirstPerson() ? EyeHeight : LookAtHeight);
    const CameraSight::Window window{camera.nearDistance, camera.fieldOfView};
    const auto keep = [&] {
        if (manager.IsFirstPerson()) return sight.KeepEyes(object, height, window, wanted);
        return sight.Keep(object, height, manager.IsFromAbove(), window, seconds, wanted);
    };
    // A led camera goes where the manager wants it, without `keep`. When `keep` refuses, the eye
    // and the figure's presence stay as they were.
    if (!manager.IsLed() && !keep()) return;
    camera.previous = std::exchange(eye, wanted);
    camera.current = eye;
    ShowTarget(object, seconds);
}

// His own figure gives way to a camera that comes near, and to what he points at.
void WorldView::ShowTarget(IWorldObject& object, float seconds) {
    constexpr float HiddenFrom = 0.75f, SeenFrom = 1.1f;  // metres from his middle
    constexpr float LeastOpacity = 0.3f, Fading = 10;
    if (manager.IsInHead()) return object.SetPresence(manager.ShowsTarget() ? 1.0f : 0.0f, true);
    // The step shrinks with the opacity: at 0.02 seconds a frame, 1 falls to 0.8 and then to 0.64.
    // From 0 it could not rise again, so LeastOpacity must stay above 0.
    const float change = Fading * opacity * seconds;
    opacity = std::clamp(opacity + (isInTheWay ? -change : change), LeastOpacity, 1.0f);
    const Vector away = object.GetWorldPosition().GetOffset(eye) - Vector{0, 0, LookAtHeight * object.GetHeight()};
    // Gives 0 up to a distance of 0.75, one half at 0.925, and 1 from 1.1 on.
    const float near = std::clamp((away.Length() - HiddenFrom) / (SeenFrom - HiddenFrom), 0.0f, 1.0f);
    object.SetPresence(opacity * near, false);
}

// As the last picture of the world shows him.
bool WorldView::IsTargetAtPointer() const {
    constexpr float Far = 100;
    const RenderDevice* const device = RenderDevice::Get();
    IWorldObject* const object = FindTarget();
    if (!pointer || !device || !object || !IsChosen(OptionNamed("MouseHoverTransparency"))) return false;
    const ClipPoint at =
        PixelToClip(pointer->x, pointer->y, device->GetBackBufferWidth(), device->GetBackBufferHeight());
    LOSParameters query;
    query.SetStartRay({picture->UnprojectPoint(at), picture->UnprojectDirection(at), Far}, picture->Viewer().cellId);
    query.PrepareWorkingRay();
    return object->TestRay(query);
}

void WorldView::ShowEffects() {
    const Vector shake = manager.ShakeOffset();
    constexpr float Most = 0.8f;  // of the way to what stands there
    // Starts from the unshaken eye, so that shifts do not add up over the frames. When FreeWay
    // gives 0.5, the camera moves by 0.4.
    camera.current = eye;
    if (!shake.IsNearZero()) camera.current.frame.origin += shake.Normalized() * (Most * sight.FreeWay(eye, shake));
    camera.fieldOfView = manager.FieldOfView();
    ShowBlur();
}

void WorldView::ShowBlur() {
    const float blur = manager.Effects().blur;
    // Nothing is touched without a blur now or before. When a blur ends, one more pass sets the
    // strength to 0 and has the picture read its preferences again, after the blending forced on
    // here.
    if (blur == 0 && !isBlurred) return;
    isBlurred = blur > 0;
    picture->SetBlendStrength(blur);
    picture->SetBlending(true);
    if (!isBlurred) picture->ReadPreferences();
}

// Each tile is a frame of its own, for which water mirrors other parts of the world.
RefHandle<Surface> WorldView::CaptureFrames() {
    if (!picture || !picture->BeginCapture(picture->TilesAcross(), picture->TilesDown())) return {};
    // No Update runs between the tiles, so the view does not move its eye from one to the next. A
    // break still reaches EndCapture, which closes what BeginCapture opened.
    while (!picture->IsCaptureComplete()) {
        PrepareFrame();
        picture->BeginFrame(RenderFrame::ClearAll);
        DrawFrame();
        if (!picture->EndFrame() || RenderDevice::Get()->IsLost()) break;  // another program keeps the display
    }
    return picture->EndCapture();
}
