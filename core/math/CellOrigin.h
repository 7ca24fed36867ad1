#pragma once

// A place without an orientation.

#include "core/math/Position.h"

struct CellOrigin {
    uint32_t cellId = 0;
    Vector origin;

    Position ToPosition() const { return {cellId, Frame(origin, Quaternion::Identity)}; }

    bool Serialize(PackCursor& cursor) { return PackUInt32(cursor, cellId) && origin.Serialize(cursor); }
};
