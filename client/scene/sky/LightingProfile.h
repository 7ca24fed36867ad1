#pragma once

// Light and fog: what the sky gives at an hour, and what a place makes of it.

#include <array>

#include "client/scene/sky/PackedColor.h"

struct LightRecord {
    float ambientIntensity = 1;
    PackedColor ambientColor;
    float sunIntensity = 1;
    PackedColor sunColor;
    PackedColor backgroundColor;
};

struct FogRecord {
    float start = 0;
    float end = 10000;
    float tint = 0;       // of the whole picture, under water
    float value4 = 0.4f;  // nothing heeds it
    uint32_t isOn = 1;
    PackedColor color;
};

// How a value of the profile joins that of the sky.
enum class BlendMode : uint32_t { Product = 0, Weighted = 1, Sky = 2, Profile = 3, Larger = 4, Smaller = 5 };

struct BlendSlot {
    BlendMode mode = BlendMode::Sky;
    // Packed for Weighted alone.
    float skyWeight = 0;
    float profileWeight = 0;
};

struct LightingProfile {
    enum Slot { AmbientIntensity, AmbientColor, SunIntensity, SunColor, Spare, FogFromLight, FogColor, SlotCount };

    std::array<BlendSlot, SlotCount> slots;
    FogRecord fog;
    LightRecord light;  // the background is not packed

    // Never fails: what the bytes lack is as in a new profile.
    bool Serialize(PackCursor& cursor);
};
