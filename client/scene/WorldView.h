#pragma once

// The player's view of the world: where the camera is, and the scene that it sees. Until there is an object to follow,
// the camera stays where it is.

#include "client/render/frame/CameraView.h"
#include "client/scene/world/SceneBase.h"

class WorldView {
public:
    WorldView() = default;
    WorldView(const WorldView&) = delete;
    WorldView& operator=(const WorldView&) = delete;

    [[nodiscard]] bool Init(WorldMakers& makers);
    SceneBase& Scene() const { return *scene; }

    // Switches the drawing alone; the world goes on.
    void Enable() { isEnabled = true; }
    void Disable() { isEnabled = false; }
    bool IsEnabled() const { return isEnabled; }

    // Once a frame, each at its time: before the interface, before the device begins to draw, and while it does.
    void Update() { scene->Update(); }
    void PrepareFrame();
    void DrawFrame();

    // Of the camera; cell 0 is outside of every world.
    const Position& GetViewPosition() const { return camera.current; }

private:
    std::unique_ptr<SceneBase> scene;
    CameraView camera;
    bool isEnabled = true;
};
