#pragma once

// The player's view of the world: the scene that he sees, and the camera that follows his character.
//
// The scene loads the land around the one whom it follows. The camera manager says where the camera is wanted; here it
// is kept on this side of whatever stands between. Picture, picking and sound all have the place that comes of it.

#include <optional>

#include "client/events/GameEventListener.h"
#include "client/render/frame/CameraView.h"
#include "client/scene/camera/CameraManager.h"
#include "client/scene/camera/CameraSight.h"
#include "client/scene/world/SceneBase.h"
#include "platform/win/Geometry.h"

class RenderFrame;
class Surface;

class WorldView final : public CameraTargetSink, public GameEventListener {
public:
    WorldView() = default;
    ~WorldView() override;

    // It draws into the picture, which outlives it.
    [[nodiscard]] bool Init(WorldMakers& makers, RenderFrame& picture);
    bool HasScene() const { return scene != nullptr; }
    SceneBase& Scene() const { return *scene; }
    CameraManager& Camera() { return manager; }

    // Switches the drawing alone; the world goes on.
    void Enable() { isEnabled = true; }
    void Disable() { isEnabled = false; }
    bool IsEnabled() const { return isEnabled; }

    // Once a frame, each at its time: before the interface, before the device begins to draw, and while it does.
    void Update();
    void PrepareFrame();
    void DrawFrame();

    // --- whom it follows ---
    // Without one, the view stays where it is put.
    void SetTarget(InstanceID object);
    InstanceID Target() const { return target; }
    // He is somewhere else at once, and the world around him has to come first.
    void PlaceTargetAt(IWorldObject& object, const Position& place) override;
    void ShowEvent(DataID settings, float scale, InstanceID source) override {
        manager.ApplySettings(settings, scale, source == InstanceID::Null ? target : source);
    }
    // The player left; with objects, all that the server told of go.
    void Reset(bool withObjects);

    // Of the camera; cell 0 is outside of every world.
    const Position& GetViewPosition() const { return camera.current; }
    // Who did not walk there has to wait until the world around the place is loaded.
    void SetViewPosition(const Position& place, bool isNew);
    void SetFieldOfView(float degrees) { camera.fieldOfView = degrees; }
    // Where the player points at the world, if he does. He may wish to see through his own figure there.
    void SetPointer(std::optional<platform::Point> place) { pointer = place; }

    // What is seen of a journey goes on although the land is there, until it is let go.
    void HoldSceneEffect(bool on) {
        holdsEffect = on;
        on ? scene->StartEffect(isEnabled) : scene->StopEffect();
    }
    bool IsSceneEffectActive() const { return scene->IsEffectActive(); }

    // The next picture of the world raises an event (SceneDrawn).
    void TellWhenDrawn() { tellsWhenDrawn = true; }

    // A picture for the player, in as many tiles as he chose; a single one is the whole screen. Null when it cannot be
    // had.
    RefHandle<Surface> CaptureFrames();

private:
    void OnPlayerObjectCreated(InstanceID object, const Position& place) override;
    void OnRegionKnown(uint32_t region) override;

    IWorldObject* FindTarget() const;
    void UpdateViewer(const Position& viewer);
    void FollowTarget(IWorldObject& object);
    void UpdateCamera(IWorldObject& object, float seconds, bool snaps);
    void ShowTarget(IWorldObject& object, float seconds);
    bool IsTargetAtPointer() const;
    void ShowEffects();
    void ShowBlur();

    RenderFrame* picture = nullptr;
    CameraManager manager;
    std::unique_ptr<SceneBase> scene;
    CameraView camera;
    Position eye;  // without the shaking
    bool isEnabled = true;
    bool holdsEffect = false;
    bool tellsWhenDrawn = false, isDrawn = false;
    double updateTime = 0;

    InstanceID target = InstanceID::Null;
    Position arrival;         // where the target is to appear
    bool hasArrived = false;  // which the scene has not been told yet
    bool isArriving = false;  // the land around him is being loaded

    CameraSight sight;
    bool isBlurred = false;

    std::optional<platform::Point> pointer;
    bool isInTheWay = false;  // of what he points at
    float opacity = 1;        // of his own figure
};
