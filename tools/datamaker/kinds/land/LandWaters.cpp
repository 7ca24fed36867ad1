/*
 * Gives each block its water level and type, and shapes the ground so that a lake stays in its
 * blocks. PourWaters takes the waters in the order of the text, so a later one replaces an earlier
 * one in the blocks they share and finds the banks already raised. For a water with a starting
 * point, Spread floods the ground from there, and RaiseBanks lifts what the flood did not reach
 * above the surface.
 */
#include "tools/datamaker/kinds/land/LandWaters.h"

#include <optional>

#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

constexpr float Bank = 0.35f;  // above the water

// The range is first row, first column, last row, last column, in blocks, with the last ones
// included. The falls are two corners in metres, the lower one first; without them the water may
// fall nowhere.
struct Water {
    uint32_t type = 0;
    float level = 0;
    int32_t range[4] = {};
    std::optional<LandPoint> from;
    std::vector<float> falls;

    bool MayFallAt(LandPoint point) const {
        return falls.size() == 4 && falls[0] <= point.x && falls[1] <= point.y && point.x <= falls[2] &&
               point.y <= falls[3];
    }
};

bool ReadLandWater(PFileNode& node, const LandBlocks& blocks, Water& water) {
    for (const RefHandle<PFileNode>& keyword : node.Children()) {
        std::array<float, 2> point;
        bool isGood = true;
        if (keyword->ValueIs("type")) {
            // The type is kept as one byte for each block.
            isGood = ReadField(*keyword, water.type) && water.type < 256;
        } else if (keyword->ValueIs("level")) {
            isGood = ReadField(*keyword, water.level);
        } else if (keyword->ValueIs("blocks")) {
            isGood = blocks.ReadRange(*keyword, water.range);
        } else if (keyword->ValueIs("from")) {
            isGood = ReadField(*keyword, point);
            water.from = {point[0], point[1]};
        } else {
            isGood = keyword->ValueIs("falls") && ReadField(*keyword, water.falls) && water.falls.size() == 4;
        }
        if (!isGood) return keyword->ReportError("this makes no sense for a water"), false;
    }
    return true;
}

uint8_t NearestIndex(std::span<const float, 256> table, float height) {
    const auto above = std::ranges::lower_bound(table, height);
    if (above == table.end()) return 255;
    if (above == table.begin()) return 0;
    return static_cast<uint8_t>(above - table.begin() - (*above - height > height - above[-1]));
}

// Everything that the water reaches, over the vertices of its blocks.
std::vector<bool> Spread(const Water& water, float surface, const LandBlocks& blocks, const LandField& heights) {
    const LandGrid& grid = heights.grid;
    std::vector<bool> isWet(grid.Size());
    // The starting point must be given and lie below the surface. On higher ground nothing becomes
    // wet, and RaiseBanks then lifts all low ground in the range.
    std::vector<std::pair<int32_t, int32_t>> open{{grid.RowOf(water.from->x), grid.ColumnOf(water.from->y)}};
    while (!open.empty()) {
        const auto [x, y] = open.back();
        open.pop_back();
        // Asked before the height is read, since neighbours are put on the list unseen and may lie
        // off the land. The far edge counts too: with 8 intervals, blocks 4 to 9 have vertices 32
        // to 80.
        const bool isInside = water.range[0] * blocks.intervals <= x && x <= (water.range[2] + 1) * blocks.intervals &&
                              water.range[1] * blocks.intervals <= y && y <= (water.range[3] + 1) * blocks.intervals;
        if (!isInside || heights.At(x, y) >= surface || isWet[grid.Index(x, y)]) continue;
        isWet[grid.Index(x, y)] = true;
        for (const auto& [stepX, stepY] :
             {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {-1, -1}, {1, -1}, {-1, 1}})
            open.emplace_back(x + stepX, y + stepY);
    }
    return isWet;
}

void RaiseBanks(const Water& water, float surface, const LandBlocks& blocks, LandField& heights) {
    const std::vector<bool> isWet = Spread(water, surface, blocks, heights);
    const int32_t firstX = water.range[0] * blocks.intervals, lastX = (water.range[2] + 1) * blocks.intervals;
    const int32_t firstY = water.range[1] * blocks.intervals, lastY = (water.range[3] + 1) * blocks.intervals;
    for (int32_t x = firstX; x <= lastX; x++) {
        for (int32_t y = firstY; y <= lastY; y++) {
            const bool isEdge = x == firstX || x == lastX || y == firstY || y == lastY;
            // Edge vertices are shared with the next blocks, whose water may stand at another
            // level, so even wet ones are raised unless the water may fall there. With a surface
            // of 8, a dry vertex at 5 goes up to 8.35, while one at 12 stays.
            const bool stays =
                isWet[heights.grid.Index(x, y)] && (!isEdge || water.MayFallAt(heights.grid.PlaceOf(x, y)));
            if (!stays) heights.At(x, y) = std::max(heights.At(x, y), surface + Bank);
        }
    }
}

}  // namespace

// Numbers at even places move by originX, the others by originY: with an origin of 9 9, "4 7 9 9"
// becomes 13 16 18 18. The corners must be in order and within the land. The range is overwritten
// even when the answer is false.
bool LandBlocks::ReadRange(PFileNode& node, int32_t (&range)[4]) const {
    std::array<int32_t, 4> numbers;
    if (!ReadField(node, numbers)) return false;
    for (size_t i = 0; i < numbers.size(); i++)
        range[i] = numbers[i] + (i % 2 == 0 ? originX : originY);
    return 0 <= range[0] && range[0] <= range[2] && range[2] < rows && 0 <= range[1] && range[1] <= range[3] &&
           range[3] < columns;
}

bool PourWaters(PFileNode& node, const LandBlocks& blocks, std::span<const float, 256> table, LandField& heights,
                LandWaters& waters) {
    waters.levels.assign(blocks.Size(), 0);
    waters.types.assign(blocks.Size(), 0);
    for (const RefHandle<PFileNode>& each : node.Children()) {
        Water water;
        // A water that names no blocks covers the whole land, so the sea belongs first in the
        // text.
        water.range[2] = blocks.rows - 1;
        water.range[3] = blocks.columns - 1;
        if (!ReadLandWater(*each, blocks, water)) return false;
        const uint8_t level = NearestIndex(table, water.level);
        for (int32_t x = water.range[0]; x <= water.range[2]; x++) {
            for (int32_t y = water.range[1]; y <= water.range[3]; y++) {
                waters.levels[blocks.Index(x, y)] = level;
                waters.types[blocks.Index(x, y)] = static_cast<uint8_t>(water.type);
            }
        }
        // The surface starts from the table's height, not the one asked for, because the blocks
        // keep only the index. Without a starting point the ground stays as it is.
        if (water.from) RaiseBanks(water, table[level] + WaterRise, blocks, heights);
    }
    return true;
}
