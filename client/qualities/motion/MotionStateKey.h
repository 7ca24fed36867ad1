#pragma once

// What somebody is at (peace, a fight), and how he moves meanwhile (on the ground, in the air):
// core/ids/MotionStates.h.

#include "core/PackCursor.h"

struct MotionStateKey {
    uint32_t element = 0;
    uint32_t mode = 0;

    bool operator==(const MotionStateKey&) const = default;
    bool Serialize(PackCursor& cursor) { return PackUInt64(cursor, *this); }
};
inline uint32_t HashOf(const MotionStateKey& key) {
    return key.element * key.mode;
}
