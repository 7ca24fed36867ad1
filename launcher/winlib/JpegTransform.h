#pragma once

// From frequencies back to pixels, for blocks of 8 x 8.

#include <array>
#include <cstddef>
#include <cstdint>

namespace launcher {

// Column by column. Each value was multiplied by its entry of the quantisation table as ScaleFactor makes it.
using JpegBlock = std::array<uint32_t, 64>;

// What a table's entry is multiplied by, so that the transform itself needs few multiplications.
uint32_t JpegScaled(uint32_t entry, size_t row, size_t column);

// Writes eight rows of eight pixels.
void TransformBlock(const JpegBlock& block, uint8_t* out, size_t stride);

}  // namespace launcher
