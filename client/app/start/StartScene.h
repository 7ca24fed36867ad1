#pragma once

// What stands beside the first screen's words.

#include "client/app/start/StandInModels.h"
#include "client/render/frame/ScreenRect.h"

class StartScene {
public:
    explicit StartScene(OverlayList& overlay);

    // Once a frame. In the middle of the window's upper edge.
    void Update();

private:
    StandInModels models;
    UISceneCache scenes{models};
    SceneView view;
};
