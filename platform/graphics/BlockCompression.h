#pragma once

// Blocks of 4 x 4 pixels: two colours of 16 bits and two bits a pixel to choose between them and what lies halfway,
// behind them, in the larger kinds, the alpha of each pixel, either in 4 bits or chosen the same way.

#include <cstddef>
#include <cstdint>

#include "platform/graphics/Pixels.h"

namespace platform {

// 8 or 16.
constexpr size_t BlockBytes(PixelCode code) {
    return code == PixelCode::Dxt1 ? 8 : 16;
}

// Sixteen pixels in A8R8G8B8, row after row.
void DecodeBlock(PixelCode code, const std::byte* block, uint32_t (&pixels)[16]);
void EncodeBlock(PixelCode code, const uint32_t (&pixels)[16], std::byte* block);

}  // namespace platform
