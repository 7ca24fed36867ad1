#pragma once

// A movie that an element plays, in front of the element's layer.

#include "client/render/frame/TexturedQuad.h"
#include "client/sound/MoviePlayer.h"

class UIMovie {
public:
    // At a place of the screen. It does not play where the file cannot be read.
    UIMovie(const PString& file, platform::Point place, OverlayList& overlay, float depth);

    // Once a frame: shows the picture of this moment. False when it is over.
    bool Run();

private:
    bool ShowPicture();

    MoviePlayer player;
    const bool isPlaying;
    uint32_t shown = 0;
    DynamicTexture texture;
    TexturedQuad quad;
};
