#pragma once

// The player's view of the world: where the camera is, and the scene that it sees. Until there is an object to follow,
// the camera stays where it is.

#include <memory>

#include "client/scene/WorldScene.h"
#include "core/math/Position.h"

class WorldView {
public:
    WorldView() = default;
    WorldView(const WorldView&) = delete;
    WorldView& operator=(const WorldView&) = delete;

    [[nodiscard]] bool Init(WorldMakers& makers);

    // Switches the drawing alone; the world goes on.
    void Enable() { isEnabled = true; }
    void Disable() { isEnabled = false; }
    bool IsEnabled() const { return isEnabled; }

    // Once a frame, each at its time: before the interface, before the device begins to draw, and while it does.
    void Update() { scene->Update(); }
    void PrepareFrame();
    void DrawFrame();

    // Of the camera; cell 0 is outside of every world.
    const Position& GetViewPosition() const { return viewPosition; }

private:
    std::unique_ptr<WorldScene> scene;
    Position viewPosition;
    bool isEnabled = true;
};
