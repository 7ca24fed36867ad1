#pragma once

// How small waves bend what is seen in the water: two signed bytes for each texel.

#include <vector>

#include "client/render/Texture.h"

class RippleTexture {
public:
    static constexpr uint32_t Side = 256, Levels = 8;
    struct Bend {
        int8_t u, v;
    };

    // Made when it is first asked for, and again when the device has lost it. Null when it cannot be had.
    const RefHandle<Texture>& Get();
    static Bend Compute(uint32_t row, uint32_t column);

private:
    static std::vector<Bend> Halved(const std::vector<Bend>& bends, uint32_t side);

    RefHandle<Texture> texture;
};
