#pragma once

// The world's grid. The world is a rectangle of square blocks, and a block a square of outdoor cells, both counted from
// the south-west. A cell id names the block in its upper half (x, then y, a byte each) and in its lower half
//
//     1 to N * N            an outdoor cell: north first, then east
//     0x100 to 0xFFFD       an indoor cell, which belongs to the block but has no place in the grid
//     0xFFFC to 0xFFFF      what the block has once: lights, paths, information and its land
//
// Global coordinates count cells (or terrain vertices) through the whole world.
//
// The measures come from the landscape description that is current and do not change while positions are in use. Before
// the first one everything is 0, no cell is valid, and no place lies in the world.

#include <algorithm>
#include <array>
#include <span>

#include "core/math/Vector.h"

struct BBox;
struct Ray;
template <class T>
class DynArray;

// A place in a word: which bits, counted from the lowest.
struct WordField {
    uint32_t offset;
    uint32_t width;

    // Of a value, and of the word's bits.
    uint64_t Mask() const { return (uint64_t{1} << width) - 1; }
    uint32_t Bits() const { return static_cast<uint32_t>(Mask() << offset); }

    uint32_t Get(uint32_t word) const { return static_cast<uint32_t>(word >> offset & Mask()); }
    // A value that does not fit leaves the word as it is.
    void Set(uint32_t& word, uint32_t value) const {
        if (value > Mask()) return;
        word = static_cast<uint32_t>((word & ~Bits()) | static_cast<uint64_t>(value) << offset);
    }
};

// What the word of a terrain vertex tells.
enum class TerrainField { Terrain, Scene, C, Layers, Road, F };

// A corner of a square of the terrain.
enum class SquareCorner { TopLeft = 5, BottomLeft = 6, TopRight = 7, BottomRight = 8 };

// What a landscape description tells of the grid and the terrain.
struct LandMeasures {
    float cellLength = 24;
    uint32_t blockCells = 8;        // a side
    uint32_t cellSubdivisions = 2;  // terrain intervals a side
    float rangeLow = 300;
    float rangeHigh = 1000;
    float vertexMargin = 5;  // the road's width
    std::array<uint32_t, 6> vertexFieldWidths{6, 4, 4, 8, 2, 8};
    std::array<float, 256> heightTable{};
};

struct TerrainVertex {
    int32_t globalX, globalY;
    int32_t localX, localY;  // in its block
    SquareCorner corner;     // of the square that was asked for
    Vector place;            // in its block, with no height
    uint32_t cellId;
};

class LandDefs {
public:
    static constexpr uint32_t BlockShift = 16;
    static constexpr uint32_t BlockMask = 0xFFFF0000;
    static constexpr uint32_t CellMask = 0xFFFF;
    static constexpr uint32_t BlockXShift = 8;
    static constexpr uint32_t BlockXMask = 0xFF00;
    static constexpr uint32_t BlockYMask = 0xFF;
    static constexpr int32_t MaxBlocksPerSide = 255;
    static constexpr int32_t MinBlockX = 0;
    static constexpr int32_t MinBlockY = 0;
    static constexpr uint32_t FirstBlockId = 0;
    static constexpr uint32_t FirstOutdoorCell = 1;
    static constexpr uint32_t FirstIndoorCell = 0x100;
    static constexpr uint32_t LastIndoorCell = 0xFFFD;
    static constexpr uint32_t LightInfoIndex = 0xFFFC;
    static constexpr uint32_t PathMapIndex = 0xFFFD;
    static constexpr uint32_t BlockInfoIndex = 0xFFFE;
    static constexpr uint32_t LandBlockIndex = 0xFFFF;

    // Cells. Lengths are in metres.
    static float CellLength() { return land.cellLength; }
    static float HalfCellLength() { return land.cellLength * 0.5f; }
    static int32_t CellsPerBlockSide() { return land.cellsPerSide; }
    static int32_t CellShift() { return land.cellShift; }  // log2 of the cells per side
    static int32_t CellIndexMask() { return (1 << land.cellShift) - 1; }
    static uint32_t LastOutdoorCell() { return static_cast<uint32_t>(land.cellsPerSide * land.cellsPerSide); }
    static float BlockLength() { return land.blockLength; }

    // The world.
    static int32_t BlocksX() { return land.blocksX; }
    static int32_t BlocksY() { return land.blocksY; }
    static int32_t BlockCount() { return land.blocksX * land.blocksY; }
    static int32_t GridWidth() { return land.blocksX * land.cellsPerSide; }  // cells
    static int32_t GridHeight() { return land.blocksY * land.cellsPerSide; }
    static int32_t MaxBlockX() { return std::max(land.blocksX - 1, 0); }
    static int32_t MaxBlockY() { return std::max(land.blocksY - 1, 0); }
    static uint32_t LastBlockId() { return static_cast<uint32_t>(MaxBlockX() << BlockXShift | MaxBlockY()); }

    // The terrain: vertices in rows, which cut a cell side into intervals.
    static int32_t CellVertexIntervals() { return land.intervals; }
    static int32_t BlockVertexIntervals() { return land.intervals * land.cellsPerSide; }
    static int32_t VerticesPerBlockSide() { return land.intervals ? BlockVertexIntervals() + 1 : 0; }
    static float VertexSpacing() { return land.vertexSpacing; }
    static int32_t TrianglesPerCell() { return 2 * land.intervals * land.intervals; }
    static int32_t BlockTriangleIdEnd() { return land.intervals ? TriangleIdEnd(BlockVertexIntervals()) : 0; }
    static float RoadWidth() { return land.roadWidth; }
    static float HeightLimitLow() { return land.heightLimitLow; }
    static float HeightLimitHigh() { return land.heightLimitHigh; }
    static std::span<const float, 256> LandHeightTable() { return land.heights; }
    static const WordField& Field(TerrainField field) { return land.fields[static_cast<int>(field)]; }

    // All that a description tells; false, and nothing changes, when its measures do not go together. A layout or a
    // height that is refused leaves what was there.
    [[nodiscard]] static bool SetMeasures(const LandMeasures& measures);
    // Answers false at the first value that is out of range; those before it are taken.
    [[nodiscard]] static bool SetGeometry(float cellLength, uint32_t cellsPerBlockSide, uint32_t cellVertexIntervals,
                                          float heightLimitLow, float heightLimitHigh, float roadWidth);
    // Widths in bits, from the lowest field up. Nothing changes when they do not fit into 32.
    [[nodiscard]] static bool SetVertexLayout(std::span<const uint32_t, 6> widths);
    // The number of heights that were taken: up to the first that lies outside of the limits.
    static uint32_t SetHeightTable(std::span<const float, 256> heights);
    // In blocks, 1 to 255 a side; else nothing changes.
    [[nodiscard]] static bool SetWorldSize(int32_t rows, int32_t columns);

    // x and y are global coordinates.
    static bool InBlockGrid(int32_t x, int32_t y) { return 0 <= x && x < GridWidth() && 0 <= y && y < GridHeight(); }
    static bool IsValidCellId(uint32_t cellId);
    // Whether a place, measured from any block, is no farther away than the world is wide.
    static bool IsWithinReach(const Vector& place) {
        const float reach = static_cast<float>(std::max(GridWidth(), GridHeight())) * land.cellLength;
        return std::fabs(place.x) <= reach && std::fabs(place.y) <= reach && std::isfinite(place.z);
    }
    static bool IsValidLandBlockId(uint32_t id);
    static bool IsOutdoor(uint32_t cellId) { return (cellId & CellMask) < FirstIndoorCell; }
    static bool SameBlock(uint32_t a, uint32_t b) { return a && b ? a >> BlockShift == b >> BlockShift : a == b; }
    // The cell at the block's south-west corner. It is answered for every id but 0; false when it is not in the world.
    static bool GetBlockCellXY(uint32_t cellId, int32_t& x, int32_t& y);
    static bool GetGlobalCellXY(uint32_t cellId, int32_t& x, int32_t& y);  // outdoor cells alone have a place
    static uint32_t CellIdFromGlobalXY(int32_t x, int32_t y);              // 0 outside of the world
    static bool BlockIdToXY(uint32_t blockId, int32_t& blockX, int32_t& blockY);
    // Ids of blocks' lands: of the block that holds a cell, and of one that lies some blocks away from that of an id. 0
    // outside of the world.
    static uint32_t LandBlockIdOfGlobalCell(int32_t x, int32_t y) {
        const uint32_t cellId = CellIdFromGlobalXY(x, y);
        return cellId ? cellId | LandBlockIndex : 0;
    }
    static uint32_t LandBlockIdAtOffset(uint32_t cellId, int32_t blocksX, int32_t blocksY) {
        int32_t x, y;
        if (!GetBlockCellXY(cellId, x, y)) return 0;
        return LandBlockIdOfGlobalCell(x + blocksX * land.cellsPerSide, y + blocksY * land.cellsPerSide);
    }

    // From the corner of one id's block to that of the other's; nothing for an id of 0, which lies nowhere.
    static Vector BlockOffset(uint32_t from, uint32_t to) {
        if (from == 0 || to == 0 || from >> BlockShift == to >> BlockShift) return {};
        const int32_t blocksX = static_cast<int32_t>(to >> 24) - static_cast<int32_t>(from >> 24);
        const int32_t blocksY = static_cast<int32_t>(to >> 16 & 0xFF) - static_cast<int32_t>(from >> 16 & 0xFF);
        return {static_cast<float>(blocksX * land.cellsPerSide) * land.cellLength,
                static_cast<float>(blocksY * land.cellsPerSide) * land.cellLength, 0};
    }

    // The outdoor cell at a place that is measured from the block of the id; false when it is not in the world.
    static bool GetOutdoorCellXY(uint32_t cellId, const Vector& place, int32_t& x, int32_t& y);
    static float CellDistanceSquared(uint32_t a, uint32_t b);
    static float CellDistance(uint32_t a, uint32_t b) { return std::sqrt(CellDistanceSquared(a, b)); }

    // The eight neighbours of a block by direction: 0 the block itself, 1 north, 2 south, 3 east, 4 west, 5 north-west,
    // 6 south-west, 7 north-east, 8 south-east.
    static bool GetNeighborOffset(uint32_t direction, int32_t& dx, int32_t& dy);
    static Vector NeighbourCorner(uint32_t direction);

    // The following take places in a block.
    static bool InBlockBounds(const Vector& point) {
        return 0 <= point.x && point.x < BlockLength() && 0 <= point.y && point.y < BlockLength();
    }
    static void ClampToBlock(Vector& point);
    static float BilinearBlend(const Vector& point, float southWest, float southEast, float northWest, float northEast);
    // When the ray leaves its block, `inside` becomes the part before that, and the ray the rest, as seen from the next
    // block, which lies in `direction`. A walk from block to block always ends, however long the ray.
    static bool CrossBlockEdge(Ray& ray, Ray& inside, uint32_t& direction);
    static bool NearestVertex(uint32_t cellId, float x, float y, TerrainVertex& out);
    // Adds the ids of the blocks' lands that a box touches, seen from above; it is measured from the block of the id.
    static bool BlocksForBox(uint32_t cellId, const BBox& box, DynArray<uint32_t>& ids);

    // From -100 in the south and west to 100 in the north and east.
    static bool CellIdToMapCoordinates(uint32_t cellId, float& northSouth, float& eastWest);
    static bool MapCoordinatesToCellId(float eastWest, float northSouth, uint32_t& cellId);

private:
    struct Land {
        float cellLength = 0;
        float blockLength = 0;
        int32_t cellsPerSide = 0;
        int32_t cellShift = 0;
        int32_t blocksX = 0;
        int32_t blocksY = 0;
        int32_t intervals = 0;
        float vertexSpacing = 0;
        float heightLimitLow = 0;
        float heightLimitHigh = 0;
        float roadWidth = 0;
        WordField fields[6] = {{0, 6}, {6, 4}, {10, 4}, {14, 8}, {22, 2}, {24, 4}};
        float heights[256] = {};
    };
    static int32_t TriangleIdEnd(int32_t blockIntervals) { return 1 + 2 * blockIntervals * blockIntervals; }

    static Land land;
};

inline constinit LandDefs::Land LandDefs::land{};
