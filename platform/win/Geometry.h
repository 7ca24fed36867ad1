#pragma once

// Points, rectangles and regions in whole pixels. A rectangle holds its left and top edge, not its right and bottom
// one.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace platform {

struct Point {
    int32_t x = 0;
    int32_t y = 0;

    constexpr bool operator==(const Point&) const = default;
    constexpr Point operator+(Point other) const { return {x + other.x, y + other.y}; }
    constexpr Point operator-(Point other) const { return {x - other.x, y - other.y}; }
};

struct Size {
    int32_t width = 0;
    int32_t height = 0;

    constexpr bool operator==(const Size&) const = default;
};

struct PixelRect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    static constexpr PixelRect Of(Point corner, Size size) {
        return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
    }

    constexpr bool operator==(const PixelRect&) const = default;
    constexpr int32_t Width() const { return right - left; }
    constexpr int32_t Height() const { return bottom - top; }
    constexpr Point Corner() const { return {left, top}; }
    constexpr Size Extent() const { return {Width(), Height()}; }
    constexpr bool IsEmpty() const { return right <= left || bottom <= top; }
    constexpr bool Contains(Point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    constexpr PixelRect operator+(Point by) const { return {left + by.x, top + by.y, right + by.x, bottom + by.y}; }
    constexpr PixelRect operator-(Point by) const { return {left - by.x, top - by.y, right - by.x, bottom - by.y}; }
    constexpr PixelRect Inset(int32_t x, int32_t y) const { return {left + x, top + y, right - x, bottom - y}; }
    constexpr PixelRect Inset(int32_t by) const { return Inset(by, by); }
};

// What both have in common; an empty rectangle when that is nothing.
constexpr PixelRect Intersect(const PixelRect& a, const PixelRect& b) {
    const PixelRect common{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                           std::min(a.bottom, b.bottom)};
    return common.IsEmpty() ? PixelRect{} : common;
}

// The smallest rectangle around both; an empty one counts for nothing.
constexpr PixelRect Around(const PixelRect& a, const PixelRect& b) {
    if (a.IsEmpty()) return b;
    if (b.IsEmpty()) return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

// Where a picture is as large as it can be in the middle of a room, in its own proportions.
constexpr PixelRect LargestWithin(Size picture, Size room) {
    const int64_t wide = int64_t{picture.width} * room.height, high = int64_t{picture.height} * room.width;
    Size size = room;
    if (wide > high) size.height = static_cast<int32_t>(high / picture.width);
    if (wide < high) size.width = static_cast<int32_t>(wide / picture.height);
    return PixelRect::Of({(room.width - size.width) / 2, (room.height - size.height) / 2}, size);
}

// A set of pixels, kept as rectangles of which no two overlap and none is empty.
class Region {
public:
    Region() = default;
    Region(const PixelRect& rect) { Add(rect); }

    bool IsEmpty() const { return parts.empty(); }
    const std::vector<PixelRect>& Parts() const { return parts; }
    PixelRect Bounds() const;
    bool Contains(Point point) const;
    bool Touches(const PixelRect& rect) const;

    void Add(const PixelRect& rect);
    void Add(const Region& other);
    void Subtract(const PixelRect& rect);
    void Subtract(const Region& other);
    void Clip(const PixelRect& rect);
    void Clip(const Region& other);
    void Move(Point by);
    void Clear() { parts.clear(); }

private:
    std::vector<PixelRect> parts;
};

}  // namespace platform
