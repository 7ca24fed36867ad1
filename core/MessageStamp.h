#pragma once

// Stamps and sequences of the server's messages about objects. They have 16 bits and wrap around.

#include <cstdint>

// Within half of all numbers ahead.
constexpr bool IsNewerStamp(uint16_t stamp, uint16_t than) {
    constexpr int32_t Half = 0x8000;
    return stamp > than ? stamp - than < Half : than - stamp >= Half;
}
// Without a wrap: as far from the last one as the stamps are.
constexpr int64_t ExtendStamp(uint16_t stamp, int64_t last) {
    const auto lastStamp = static_cast<uint16_t>(last);
    return IsNewerStamp(stamp, lastStamp) ? last + static_cast<uint16_t>(stamp - lastStamp)
                                          : last - static_cast<uint16_t>(lastStamp - stamp);
}
