#pragma once

// What stands beside the first screen's words.

#include "client/app/StandInModels.h"
#include "client/render/frame/ScreenRect.h"

class StartScene {
public:
    explicit StartScene(OverlayList& overlay);

    // Once a frame. In the middle of the window's upper edge, as high as there is room.
    void Update(uint32_t room);

private:
    StandInModels models;
    UISceneCache scenes{models};
    SceneView view;
};
