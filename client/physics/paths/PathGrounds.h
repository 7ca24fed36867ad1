#pragma once

// The grounds of a cell on which one walks: for each node a convex outline, with the heights between which it lies.
// Cells may share theirs, and a ground that reaches over several cells stands in the list of each.
//
// They are the places where the middle of a person can be. Whoever leans against a wall or stands in a bush is a little
// outside of them, and belongs to the nearest.

#include <vector>

#include "core/math/Vector.h"

struct PathGround {
    uint32_t nodeId = 0;
    float lowest = 0, highest = 0;
    std::vector<Vector> corners;  // against the clock, as seen from above; their heights are not stored. Of a line two

    // How far a point is from it, to the side and up or down together; 0 for who stands on it. Floors lie closer to
    // each other than bushes are wide, so heights count twice.
    float DistanceTo(const Vector& point) const;

    bool Serialize(PackCursor& cursor);
};

struct PathGrounds {
    uint32_t id = 0;
    std::vector<PathGround> grounds;

    // 0 when all are too far away.
    uint32_t NodeAt(const Vector& point) const;

    bool Serialize(PackCursor& cursor);
};
