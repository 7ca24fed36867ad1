#pragma once

// Two lines for those who look for a fault: how fast frames come, and where the camera is.

#include "client/render/frame/TexturedQuad.h"
#include "core/math/Position.h"

class DebugOverlay {
public:
    void Show(bool on) { isVisible = on; }
    bool IsVisible() const { return isVisible; }
    // Writes anew what has changed. Cell 0 is no place.
    void Update(double framesPerSecond, const Position& camera);
    void Draw(RenderFrame& frame) {
        if (isVisible) quad.Draw(frame);
    }
    // What it says, for those who log it.
    static PString CameraText(const Position& camera);

private:
    bool isVisible = false;
    DynamicTexture texture;
    TexturedQuad quad;
    wpstring written[2];
};
