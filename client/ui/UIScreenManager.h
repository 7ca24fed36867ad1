#pragma once

// Decides which screen the player sees. The interface lives as long as its screen manager.

#include "client/ui/UIManager.h"

class WorldView;

class UIScreenManager {
public:
    UIScreenManager(WorldView& worldView, const UIStage& stage) : sceneView(worldView), ui(stage) {}
    UIScreenManager(const UIScreenManager&) = delete;
    UIScreenManager& operator=(const UIScreenManager&) = delete;
    virtual ~UIScreenManager() = default;

    WorldView& GetSceneView() const { return sceneView; }

private:
    WorldView& sceneView;
    UIManager ui;
};
