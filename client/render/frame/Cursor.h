#pragma once

// The mouse's cursor: the window's where that can show pictures, else one that is drawn in front of everything.

#include "client/render/frame/TexturedQuad.h"

class Cursor {
public:
    static constexpr uint32_t LargestSide = 32;

    // When there is a device, and again when there is another one.
    [[nodiscard]] bool Init();
    void Shutdown();

    // Once the device is there. A picture that is too large, or cannot be shown, leaves the one before.
    [[nodiscard]] bool SetImageSurface(uint32_t newHotX, uint32_t newHotY, Surface& image);
    void Show(bool on);
    // In pixels of the back buffer.
    void SetPosition(int32_t x, int32_t y);

    bool IsDrawn() const { return isDrawn; }
    void Draw(RenderFrame& frame) {
        if (isDrawn) quad.Draw(frame);
    }
    const TexturedQuad& Quad() const { return quad; }

private:
    DynamicTexture texture;
    TexturedQuad quad;
    uint32_t hotX = 0, hotY = 0;
    bool isDrawn = false;
};
