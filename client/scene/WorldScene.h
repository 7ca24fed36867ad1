#pragma once

// The world that a view shows, with all that is in it.

#include <memory>

#include "client/scene/SceneObjects.h"

class WorldMakers;

class WorldScene {
public:
    WorldScene() = default;
    WorldScene(const WorldScene&) = delete;
    WorldScene& operator=(const WorldScene&) = delete;

    [[nodiscard]] bool Init(WorldMakers& makers);
    // All three once a frame.
    void Update();
    void PrepareFrame();
    void DrawFrame();

private:
    std::unique_ptr<SceneObjects> objects;
};
