#pragma once

// A colour of four channels, usually between 0 and 1. Packed, it takes four floats or one word, 0xAARRGGBB.

#include "core/PackCursor.h"
#include "core/math/Scalar.h"

struct RGBAColor {
    float r = 1;
    float g = 1;
    float b = 1;
    float a = 1;

    friend constexpr bool operator==(const RGBAColor&, const RGBAColor&) = default;
    // Within the tolerance of all geometry.
    bool IsEqual(const RGBAColor& other) const {
        return NearlyEqual(r, other.r) && NearlyEqual(g, other.g) && NearlyEqual(b, other.b) && NearlyEqual(a, other.a);
    }

    // A channel outside of 0 to 1 spills into its neighbours' bits: whoever may have one clamps first.
    uint32_t ToARGB() const;
    void FromARGB(uint32_t word);
    void ClampLow();
    void ClampHigh();

    // The hue runs from red at 0 over green at 2 and blue at 4 to 6.
    void ToHSV(float& hue, float& saturation, float& value) const;
    void FromHSV(float hue, float saturation, float value);

    bool Serialize(PackCursor& cursor) { return PackQuad(cursor, *this); }
    bool SerializeARGB(PackCursor& cursor);
};
