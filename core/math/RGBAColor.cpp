/*
 * Converts a colour between float channels, a packed word and hue, saturation and value.
 * SerializeARGB goes through the word in both directions, so what is read back has only 256 steps
 * per channel.
 */
#include "core/math/RGBAColor.h"

#include <algorithm>

#include "core/math/Scalar.h"

uint32_t RGBAColor::ToARGB() const {
    const auto bits = [](float channel) {
        // The fraction is dropped, not rounded: 0.5 gives 127.5 and so 127.
        return static_cast<uint32_t>(WholePart(channel * 255, INT32_MIN, INT32_MAX));
    };
    return bits(a) << 24 | bits(r) << 16 | bits(g) << 8 | bits(b);
}

void RGBAColor::FromARGB(uint32_t word) {
    const auto channel = [&](int shift) { return static_cast<float>(word >> shift & 0xFF) * 0.003921569f; };
    *this = {channel(16), channel(8), channel(0), channel(24)};
}

bool RGBAColor::SerializeARGB(PackCursor& cursor) {
    uint32_t word = ToARGB();
    if (!PackUInt32(cursor, word)) return false;
    // Packing leaves the colour as it was, with its finer channels.
    if (cursor.IsUnPacking()) FromARGB(word);
    return true;
}

void RGBAColor::ClampLow() {
    for (float* channel : {&r, &g, &b, &a})
        *channel = std::max(*channel, 0.0f);
}

void RGBAColor::ClampHigh() {
    for (float* channel : {&r, &g, &b, &a})
        *channel = std::min(*channel, 1.0f);
}

void RGBAColor::ToHSV(float& hue, float& saturation, float& value) const {
    const float smallest = std::min({r, g, b});
    value = std::max({r, g, b});
    hue = saturation = 0;
    // A grey has no hue, and its span of 0 must not become a divisor below.
    if (smallest == value) return;
    const float span = value - smallest;
    saturation = 1 - smallest / value;
    // The largest channel picks the third of the circle: (1, 0.5, 0) gives hue 0.5, and (1, 0,
    // 0.5) gives 5.5.
    if (r == value) {
        hue = g >= b ? (g - b) / span : 6 - (b - g) / span;
    } else if (g == value) {
        hue = 2 + (b - r) / span;
    } else {
        hue = 4 + (r - g) / span;
    }
}

void RGBAColor::FromHSV(float hue, float saturation, float value) {
    *this = {value, value, value, 1};
    if (saturation <= 0 || value <= 0) return;
    if (hue < 0 || hue > 6) {
        // The remainder keeps its sign, so -1 stays -1 and needs the 6 added to become 5.
        hue = std::fmod(hue, 6.0f);
        if (hue < 0) hue += 6;
    }
    const float low = value * (1 - saturation);
    const float span = value - low;
    const float rising = low + (hue - std::floor(hue)) * span;
    const float falling = low + (std::floor(hue) + 1 - hue) * span;
    switch (WholePart(hue, 0, 6)) {
        case 0: *this = {value, rising, low, 1}; break;
        case 1: *this = {falling, value, low, 1}; break;
        case 2: *this = {low, value, rising, 1}; break;
        case 3: *this = {low, falling, value, 1}; break;
        case 4: *this = {rising, low, value, 1}; break;
        // A hue of exactly 6 also lands here. Its distance to 6 makes blue equal `low`, the same
        // red as at 0, where `falling` would give the full value.
        default: *this = {value, low, low + (6 - hue) * span, 1}; break;
    }
    ClampLow();
    ClampHigh();
}
