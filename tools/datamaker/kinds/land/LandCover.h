#pragma once

// What covers a land: kinds of ground by rules, and roads.
//
//     meadow   [ ]                                             # a kind of ground; of several rules the last counts
//     wood     [ grows [ 2 ] along [ birkholt ] soft [ 90 ] patches [ 180 0.7 ] above [ 6 ] flatter [ 32 ] ]
//     snow     [ above [ 165 ] flatter [ 40 ] ]
//
//     grows [ 2 ]             which of the kind's scenes
//     along, wide, soft, bend as in the land's shape; where it grows softer, it also grows rarer
//     patches [ 180 0.7 ]     on seven tenths of the land, in patches of some 180 m
//     above, below [ 6 ]      metres above the sea
//     over_water [ 1.5 ]      up to that much above the water
//     under_water [ 0.5 ]     from that depth on
//     steeper, flatter [ 32 ] degrees
//
// A road has the type of its surface, and kinds of ground under and beside it:
//
//     west_road [ type [ 1 ] under [ earth ] beside [ verge ] ]    # named after its line
//
// It goes from vertex to vertex. With strays [ 9 ] it may leave its line by so many metres, and has few bends.

#include "client/scene/land/TrdData.h"
#include "tools/datamaker/kinds/land/LandShape.h"

struct LandCover {
    std::vector<uint8_t> kinds;
    std::vector<uint8_t> growths;
    std::vector<uint8_t> roads;
};

// What the rules look at. `water` is the water's height, wherever there is any.
struct CoverGround {
    const LandField& heights;
    const LandField& water;
    const LandLines& lines;
    const TrdData& terrains;
};

[[nodiscard]] bool CoverLand(PFileNode& rules, const CoverGround& ground, LandCover& cover);
[[nodiscard]] bool LayRoads(PFileNode& roads, const CoverGround& ground, LandCover& cover);
// Answers false, and tells it at the node, when there is no such kind.
[[nodiscard]] bool FindKind(PFileNode& name, const TrdData& terrains, uint8_t& kind);
