#pragma once

// The spots that a bright sun leaves on the glass: pictures on the line from the sun through the middle of the screen.
// They fade away when something comes before the sun.

#include <vector>

#include "client/render/ScreenRegion.h"
#include "client/render/Texture.h"
#include "core/math/Vector.h"

class RenderFrame;

class SunFlare {
public:
    // Its place on the line, -1 at the sun and 1 opposite, and its size in parts of the screen. False for one of no
    // size or without a picture.
    bool AddElement(float position, DataID texture, float size);
    // Once a frame, after the world, with the sun's place as seen from the viewer's block. One at the far plane is
    // hidden by everything. A dim sun leaves faint spots, and none at all when it gives no light.
    void Draw(RenderFrame& frame, const Vector& sun, bool atFarPlane, float brightness = 1);

    float Intensity() const { return intensity; }
    float fadeRate = 4;  // for a second

private:
    void Follow(RenderFrame& frame, bool isInView);
    void Test(RenderFrame& frame, const ClipPoint& place, float depth);

    struct Element {
        float position;
        RefHandle<Texture> texture;
        float size;
    };

    std::vector<Element> elements;
    float intensity = 0;
    double drawTime = 0, testTime = 0;
    bool isVisible = false;
    uint32_t query = 0;
    uint32_t queryFrame = 0;
};
