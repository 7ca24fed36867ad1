/*
 * Turns an origin and a size into inclusive edges and back, so a width of zero is kept as a right
 * edge one less than the left. The default edges, 0 and -1, therefore make an empty rectangle.
 */
#pragma once

// Rectangles of whole pixels. All four edges belong to them.

#include <cstdint>

struct Rect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = -1;
    int32_t bottom = -1;

    static constexpr Rect FromXYWH(int32_t x, int32_t y, int32_t width, int32_t height) {
        return {x, y, Last(x, width), Last(y, height)};
    }

    constexpr int32_t Width() const { return Extent(left, right); }
    constexpr int32_t Height() const { return Extent(top, bottom); }
    constexpr bool IsEmpty() const { return Width() <= 0 || Height() <= 0; }

    constexpr bool Intersects(const Rect& other) const {
        // Emptiness is tested first because edges alone can mislead: 5 to 4 has no width, yet it
        // would pass the comparisons against 0 to 9.
        return !IsEmpty() && !other.IsEmpty() && left <= other.right && other.left <= right && top <= other.bottom &&
               other.top <= bottom;
    }

    friend constexpr bool operator==(const Rect&, const Rect&) = default;

private:
    // Unsigned, because coordinates come from anywhere and may wrap around.
    static constexpr int32_t Last(int32_t first, int32_t count) {
        // First 10 and count 5 give last 14, from which Extent gets 5 again.
        return static_cast<int32_t>(static_cast<uint32_t>(first) + static_cast<uint32_t>(count) - 1);
    }
    static constexpr int32_t Extent(int32_t first, int32_t last) {
        return static_cast<int32_t>(static_cast<uint32_t>(last) - static_cast<uint32_t>(first) + 1);
    }
};
