#pragma once

// The waters of a land. A land block has one water level, and all of its ground below that is under water, so a lake
// needs blocks of its own, and banks: what lies as low as the lake but not in it is raised above its level.
//
//     sea    [ type [ 1 ] level [ 0 ] ]                                            # where there is no other
//     lake   [ type [ 2 ] level [ 8 ] blocks [ 4 7 9 9 ] from [ 1340 1665 ] ]
//     river  [ ... falls [ 1780 1340 1830 1350 ] ]                                 # there it may flow on, lower down
//
// Levels are heights of the landscape's table; the water stands a little above them. Blocks go from one corner to the
// other, and water spreads in them from its point.

#include "client/scene/land/WtdData.h"
#include "tools/datamaker/kinds/land/LandField.h"

class PFileNode;

// The blocks of a land, over its vertices.
struct LandBlocks {
    int32_t rows = 0;  // to the east
    int32_t columns = 0;
    int32_t intervals = 0;
    int32_t originX = 0;  // the block from whose corner places are measured
    int32_t originY = 0;

    size_t Index(int32_t x, int32_t y) const { return static_cast<size_t>(x * columns + y); }
    size_t Size() const { return static_cast<size_t>(rows) * static_cast<size_t>(columns); }
    // That of a vertex; the last vertices belong to the last block.
    size_t OfVertex(int32_t x, int32_t y) const {
        return Index(std::min(x / intervals, rows - 1), std::min(y / intervals, columns - 1));
    }
    // "4 7 9 9", counted from the origin; false when it is nowhere in the land.
    bool ReadRange(PFileNode& node, int32_t (&range)[4]) const;
};

struct LandWaters {
    std::vector<uint8_t> levels;  // by block: indices of heights
    std::vector<uint8_t> types;
};

// `table` has the heights as the land's text tells them.
[[nodiscard]] bool PourWaters(PFileNode& node, const LandBlocks& blocks, std::span<const float, 256> table,
                              LandField& heights, LandWaters& waters);
