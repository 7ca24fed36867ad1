#pragma once

// A rectangle of pixels in memory, 0xAARRGGBB each. Rows run down or, in stored images, up; `pitch` is the step from
// one row to the next one below, in pixels.

#include <cstddef>
#include <cstdint>
#include <vector>

#include "platform/win/Drawing.h"
#include "platform/win/Geometry.h"

namespace platform {

constexpr uint32_t ToPixel(Color color) {
    return 0xFF000000 | (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr Color ToColor(uint32_t pixel) {
    return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF);
}

// `cover` of 255 parts of `over`, the rest of `under`; opaque.
constexpr uint32_t Blend(uint32_t under, uint32_t over, uint32_t cover) {
    const uint32_t share = cover + (cover >> 7);  // 0 to 256
    const uint32_t redBlue = (under & 0xFF00FF) * (256 - share) + (over & 0xFF00FF) * share;
    const uint32_t green = (under & 0x00FF00) * (256 - share) + (over & 0x00FF00) * share;
    return 0xFF000000 | (redBlue >> 8 & 0xFF00FF) | (green >> 8 & 0x00FF00);
}

class Surface {
public:
    Surface() = default;
    explicit Surface(Size size)
        : owned(static_cast<size_t>(size.width) * static_cast<size_t>(size.height)),
          first(owned.data()),
          pitch(size.width),
          size(size) {}
    Surface(uint32_t* first, ptrdiff_t pitch, Size size) : first(first), pitch(pitch), size(size) {}
    Surface(Surface&&) = default;
    Surface& operator=(Surface&&) = default;

    Size Extent() const { return size; }
    PixelRect Area() const { return PixelRect::Of({}, size); }
    uint32_t* Row(int32_t y) { return first + y * pitch; }
    const uint32_t* Row(int32_t y) const { return first + y * pitch; }
    uint32_t& At(Point p) { return Row(p.y)[p.x]; }
    uint32_t At(Point p) const { return Row(p.y)[p.x]; }

    // Copies a part that both surfaces have, at the same place.
    void Take(const Surface& other, const PixelRect& part) {
        const PixelRect common = Intersect(part, Intersect(Area(), other.Area()));
        for (int32_t y = common.top; y < common.bottom; ++y) {
            std::copy(other.Row(y) + common.left, other.Row(y) + common.right, Row(y) + common.left);
        }
    }

private:
    std::vector<uint32_t> owned;
    uint32_t* first = nullptr;
    ptrdiff_t pitch = 0;
    Size size;
};

}  // namespace platform
