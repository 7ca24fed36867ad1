#pragma once

// How small waves bend what is seen in the water: two signed bytes for each texel.

#include "client/render/Texture.h"

class RippleTexture {
public:
    static constexpr uint32_t Side = 256;

    // Made when it is first asked for, and again when the device has lost it. Null when it cannot be had.
    const RefHandle<Texture>& Get();
    static void Compute(uint32_t x, uint32_t y, int8_t& du, int8_t& dv);

private:
    RefHandle<Texture> texture;
};
