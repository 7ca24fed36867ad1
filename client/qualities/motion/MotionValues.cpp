#include "client/qualities/motion/MotionValues.h"

#include <algorithm>
#include <cmath>

namespace {

// Nothing is braked, turned or damped the other way round. Only what lifts a thing, and how high it flies, may be below
// 0.
float Bounded(uint32_t number, float value) {
    constexpr float Most = 1e6f;
    const bool isSigned = number == MotionValues::Lift || number == MotionValues::HoverHeight;
    return std::clamp(value, isSigned ? -Most : 0, number == MotionValues::Damping ? 1 : Most);
}

}  // namespace

bool MotionValues::SetValue(uint32_t number, float value) {
    if (number - 1 >= Measures) return false;
    measures[number - 1] = value;
    return true;
}

bool MotionValues::Serialize(PackCursor& cursor) {
    constexpr uint8_t Pulled = 22;
    constexpr uint8_t PackedOrder[] = {1,  2, 3,  Pulled, 4,  21, 20, 5,  6,  7,  9,
                                       10, 8, 16, 17,     18, 19, 11, 12, 13, 14, 15};
    for (const uint8_t number : PackedOrder) {
        if (number == Pulled) {
            if (!PackUInt32(cursor, isPulled)) return false;
            continue;
        }
        float& measure = measures[number - 1];
        if (!PackUInt32(cursor, measure) || !std::isfinite(measure)) return false;
        if (cursor.IsUnPacking()) measure = Bounded(number, measure);
    }
    return true;
}
