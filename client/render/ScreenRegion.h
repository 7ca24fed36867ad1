#pragma once

// The way between pixels and the space that is drawn in, -1 to 1 from left to right and from bottom to top. A pixel's
// place is its centre.

#include <cstdint>

struct ClipPoint {
    float x = 0;
    float y = 0;
};

ClipPoint PixelToClip(int32_t x, int32_t y, uint32_t width, uint32_t height);
// Brings every pixel back from its own clip point.
void ClipToPixel(const ClipPoint& point, uint32_t width, uint32_t height, int32_t& x, int32_t& y);

// A part of a larger picture, told by its corner, whose size the clip space spans.
struct ScreenRegion {
    int32_t x = 0;
    int32_t y = 0;
    uint32_t width = 0;
    uint32_t height = 0;

    ClipPoint PixelToClip(int32_t px, int32_t py) const { return ::PixelToClip(px + x, py + y, width, height); }
    void ClipToPixel(const ClipPoint& point, int32_t& px, int32_t& py) const {
        ::ClipToPixel(point, width, height, px, py);
        px -= x;
        py -= y;
    }
};
