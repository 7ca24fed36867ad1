#pragma once

// A way that was found: the nodes that it leads through, the first one at its start, and what it crosses between each
// two.

#include <vector>

#include "core/PackObj.h"
#include "core/math/Position.h"

struct Path : PackObj {
    Position start, end;
    uint32_t startNode = 0, endNode = 0;
    uint64_t id = 0;     // its owner's
    float distance = 0;  // as the links count it
    std::vector<uint32_t> nodes;
    std::vector<Ray> waypoints;

    // Where somebody goes one after the other, each turned towards the next. Without a map of the nodes, there is
    // nothing.
    void ToPositions(std::vector<Position>& out) const;
    void Describe(PString& text) const;

    // Its first node is the start.
    bool Serialize(PackCursor& cursor) override;
};
