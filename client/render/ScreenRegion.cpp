#include "client/render/ScreenRegion.h"

ClipPoint PixelToClip(int32_t x, int32_t y, uint32_t width, uint32_t height) {
    return {static_cast<float>((2.0 * x - 1) / width - 1), static_cast<float>(1 - (2.0 * y + 1) / height)};
}

void ClipToPixel(const ClipPoint& point, uint32_t width, uint32_t height, int32_t& x, int32_t& y) {
    // A clip point has lost its last digits; the small addition keeps the pixel from falling back by one.
    constexpr double little = 1.0 / 256;
    x = static_cast<int32_t>(width * (point.x + 1.0 + 1.0 / width) * 0.5 + little);
    y = static_cast<int32_t>(height * (1.0 - (point.y + 1.0 / height)) * 0.5 + little);
}
