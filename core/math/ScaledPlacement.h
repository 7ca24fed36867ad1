#pragma once

// A placement that also stretches along its own axes.

#include "core/math/Frame.h"

struct ScaledPlacement {
    Vector origin;
    Vector scale{1, 1, 1};
    Quaternion rotation;

    void Init(const Frame& frame) { *this = {frame.origin, {1, 1, 1}, frame.GetRotation()}; }

    bool Serialize(PackCursor& cursor) {
        return origin.Serialize(cursor) && scale.Serialize(cursor) && rotation.Serialize(cursor);
    }
};
