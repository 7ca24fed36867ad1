#pragma once

// A land as its text tells it, worked out to the last vertex: what the region's land blocks and maps are made of.
//
//     region [ lanthorp.rgn ]     # says how large the land is
//     origin [ 9 9 ]              # the block from whose south-west corner all places are measured, in metres
//     sea [ 32 ]                  # where the heights of the text begin in the landscape's table
//     lines [ coast [ 0 300 900 250 ] shore [ closed [ ... ] ] ]
//     shape [ ... ]               # LandShape.h
//     waters [ ... ]              # LandWaters.h
//     ground [ ... ]              # LandCover.h
//     roads [ ... ]
//     holes [ 744 2004 ]          # vertices around which there is no ground
//     things [ lanthorp.things ]  # the ground is level under those that have rooms
//     maps [ fog [ 0 1 [ 4 7 9 9 ] ] ]   # a byte for each block: 0, and 1 from one block to another

#include <memory>

#include "client/scene/land/RgnData.h"
#include "tools/datamaker/kinds/land/LandCover.h"
#include "tools/datamaker/kinds/land/LandWaters.h"

class DataMaker;

// The region, with its landscape made current: sizes and cells depend on it. Null when one of them cannot be had.
RefHandle<RgnData> UseRegion(DataID id);

struct LandPlan {
    static constexpr uint8_t HoleKind = 30;  // the client draws no ground around such a vertex

    DataID region = 0;
    LandGrid grid;
    LandBlocks blocks;
    float sea = 0;
    // By vertex.
    std::vector<uint8_t> heights;  // indices
    LandCover cover;
    std::vector<uint8_t> sunlight;
    // By block.
    std::map<std::string, std::vector<uint8_t>> maps;

    // Of the source with that name. Null, after telling why, when it makes no sense. The landscape of the land's region
    // is current then.
    static std::shared_ptr<const LandPlan> Of(DataMaker& maker, const std::string& source);
};
