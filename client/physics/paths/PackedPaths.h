#pragma once

// How path maps store measures: places to a tenth of a metre, and room around somebody in a few classes.

#include <cmath>

#include "core/PackCursor.h"
#include "core/math/Vector.h"

namespace packed_paths {

constexpr float Farthest = 3000;

inline int16_t PackCoordinate(float x) {
    if (x >= Farthest) return 30000;
    if (!(x > -Farthest)) return -30000;
    return static_cast<int16_t>(std::floor(x * 10 + 0.5f));
}
inline float UnPackCoordinate(int16_t packed) {
    return static_cast<float>(packed) * 0.1f;
}
inline bool PackCoordinate(PackCursor& cursor, float& x) {
    int16_t packed = PackCoordinate(x);
    if (!PackUInt16(cursor, packed)) return false;
    if (cursor.IsUnPacking()) x = UnPackCoordinate(packed);
    return true;
}
inline bool PackPlace(PackCursor& cursor, Vector& place) {
    return PackCoordinate(cursor, place.x) && PackCoordinate(cursor, place.y) && PackCoordinate(cursor, place.z);
}

// A class is read as the least that belongs to it; -1 tells nothing.
constexpr float ClearanceClasses[] = {-1, 0, 1, 2, 5, 12, 40};

inline uint32_t ClearanceCode(float x) {
    if (x == -1) return 0;
    uint32_t code = 1;
    while (code + 1 < std::size(ClearanceClasses) && x >= ClearanceClasses[code + 1])
        code++;
    return code;
}
// From the lowest bits of a word.
inline float ClearanceOf(uint32_t word) {
    const uint32_t code = word & 15;
    return code < std::size(ClearanceClasses) ? ClearanceClasses[code] : -1;
}

}  // namespace packed_paths
