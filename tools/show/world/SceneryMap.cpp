// A map of everything that stands on the land, as it grew around a viewer who came from that side. The same picture
// comes of it from every side, to the byte.

#include <cstdio>
#include <map>

#include "tools/show/Verb.h"
#include "tools/show/land/Canvas.h"
#include "tools/show/world/Tour.h"

namespace {

constexpr int32_t PixelsPerBlock = 48;

using ThingsByBlock = std::map<DataID, std::vector<std::pair<DataID, Vector>>>;

void Take(const LandscapeGrid& grid, ThingsByBlock& things) {
    for (const LandscapeBlock* block : grid.Window()) {
        // The first sight of a block counts, and later windows that hold it again change nothing.
        if (!block || things.contains(block->BlockId())) continue;
        // Makes the entry even if nothing grows there, so a bare block is also counted and not
        // looked at again.
        auto& there = things[block->BlockId()];
        for (const SceneryInstance& each : block->GetScenery().Instances()) {
            if (!each.isPlacementRecord)
                there.emplace_back(each.desc ? each.desc->sourceId : each.objectId, each.frame.origin);
        }
    }
}

int Draw(const ThingsByBlock& things, const char* path) {
    Canvas canvas(LandDefs::BlocksX() * PixelsPerBlock, LandDefs::BlocksY() * PixelsPerBlock);
    const float scale = PixelsPerBlock / LandDefs::BlockLength();
    size_t count = 0;
    // The map goes by block id and not by the order of visits, so where dots overlap the same one
    // ends on top whichever side the viewer came from.
    for (const auto& [block, there] : things) {
        const auto x = static_cast<int32_t>(block >> 24) * PixelsPerBlock;
        const auto y = static_cast<int32_t>(block >> 16 & 0xFF) * PixelsPerBlock;
        for (const auto& [id, place] : there) {
            RGBAColor color;
            // The product wraps at 32 bits and its upper half is at most 65535, which gives a hue
            // just below 6. One id has one colour everywhere.
            color.FromHSV(static_cast<float>(id * 2654435761u >> 16) / 10923, 0.5f, 1);
            constexpr int32_t Dot = 2;
            // North is up, so rows count from the lower edge: a thing at the corner of block 0, 0
            // begins at Height - 2. The limits keep whole dots inside the picture.
            canvas.Fill(std::min(x + static_cast<int32_t>(place.x * scale), canvas.Width() - Dot),
                        std::max(canvas.Height() - Dot - y - static_cast<int32_t>(place.y * scale), 0), Dot, Dot,
                        color);
        }
        count += there.size();
    }
    std::printf("%zu things on %zu blocks\n", count, things.size());
    return canvas.Save(path);
}

int Show(Verb::Arguments arguments) {
    if (arguments.size() != 3) return Verb::Misused;
    const std::string_view side = arguments[2];
    const bool goesEast = side == "west", goesWest = side == "east", goesNorth = side == "south";
    if (!goesEast && !goesWest && !goesNorth && side != "north") return Verb::Misused;
    Tour tour;
    if (!tour.Open(arguments[0], 1)) return 1;
    ThingsByBlock things;
    const int32_t columns = LandDefs::BlocksX(), rows = LandDefs::BlocksY();
    const int32_t ways = goesEast || goesWest ? rows : columns, length = goesEast || goesWest ? columns : rows;
    // Lanes lie three blocks apart, and the last is drawn back to the edge. Seven rows give 1, 4
    // and 6, so no row is more than one block from a lane; without the + 1 row 6 would be left
    // out.
    for (int32_t way = 1; way < ways + 1; way += 3) {
        for (int32_t step = 0; step < length; step++) {
            const int32_t across = std::min(way, ways - 1), along = goesEast || goesNorth ? step : length - 1 - step;
            const int32_t x = goesEast || goesWest ? along : across, y = goesEast || goesWest ? across : along;
            Position viewer;
            const int32_t cells = LandDefs::CellsPerBlockSide();
            if (!viewer.SetFromGlobalXY(x * cells + cells / 2, y * cells + cells / 2)) return 1;
            // Returns only when nothing is loading any more, so Take finds the window filled.
            tour.Follow(viewer, true);
            Take(tour.Scene().Landscape(), things);
        }
    }
    return Draw(things, arguments[1]);
}

const Verb sceneryMap("scenerymap", "DATA PICTURE north|east|south|west: a map of all that grew, coming from there",
                      Show);

}  // namespace
