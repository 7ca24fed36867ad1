#pragma once

// The player's view of the world: where the camera is, and the scene that it sees. Until there is an object to follow,
// the camera stays where it is put.

#include "client/render/frame/CameraView.h"
#include "client/scene/world/SceneBase.h"

class RenderFrame;

class WorldView {
public:
    WorldView() = default;
    WorldView(const WorldView&) = delete;
    WorldView& operator=(const WorldView&) = delete;

    // It draws into the picture, which outlives it.
    [[nodiscard]] bool Init(WorldMakers& makers, RenderFrame& picture);
    SceneBase& Scene() const { return *scene; }

    // Switches the drawing alone; the world goes on.
    void Enable() { isEnabled = true; }
    void Disable() { isEnabled = false; }
    bool IsEnabled() const { return isEnabled; }

    // Once a frame, each at its time: before the interface, before the device begins to draw, and while it does.
    void Update();
    void PrepareFrame();
    void DrawFrame();

    // Of the camera; cell 0 is outside of every world.
    const Position& GetViewPosition() const { return camera.current; }
    // Who did not walk there has to wait until the world around the place is loaded.
    void SetViewPosition(const Position& place, bool hasArrived);
    void StartSceneEffect() { scene->StartEffect(); }
    void StopSceneEffect() { scene->StopEffect(); }
    bool IsSceneEffectActive() const { return scene->IsEffectActive(); }
    void SetFieldOfView(float degrees) { camera.fieldOfView = degrees; }

private:
    std::unique_ptr<SceneBase> scene;
    CameraView camera;
    bool isEnabled = true;
    bool hasArrived = false;  // which the scene has not been told yet
};
