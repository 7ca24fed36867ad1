#include "client/qualities/motion/MotionValues.h"

bool MotionValues::SetValue(uint32_t number, float value) {
    if (number - 1 >= Measures) return false;
    measures[number - 1] = value;
    return true;
}

bool MotionValues::Serialize(PackCursor& cursor) {
    constexpr uint8_t Switch = 22;
    constexpr uint8_t PackedOrder[] = {1,  2, 3,  Switch, 4,  21, 20, 5,  6,  7,  9,
                                       10, 8, 16, 17,     18, 19, 11, 12, 13, 14, 15};
    for (const uint8_t number : PackedOrder) {
        if (!(number == Switch ? PackUInt32(cursor, lastSwitch) : PackUInt32(cursor, measures[number - 1])))
            return false;
    }
    return true;
}
