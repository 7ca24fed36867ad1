#pragma once

// Decides which screen the player sees. The interface lives as long as its screen manager.

#include "client/ui/UIManager.h"

class WorldView;

class UIScreenManager {
public:
    explicit UIScreenManager(WorldView& worldView) : sceneView(worldView) {}
    UIScreenManager(const UIScreenManager&) = delete;
    UIScreenManager& operator=(const UIScreenManager&) = delete;
    virtual ~UIScreenManager() = default;

    WorldView& GetSceneView() const { return sceneView; }

private:
    WorldView& sceneView;
    UIManager ui;
};
