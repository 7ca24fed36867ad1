/*
 * Holds the measures of the world's grid in one shared record and converts between cell ids,
 * global cells, places in a block and map coordinates. SetMeasures and SetWorldSize both have to
 * succeed before a cell is valid, since the grid's size is the product of what they set.
 * Conversions to an id go through CellIdFromGlobalXY, which answers 0 outside of the world. Rays
 * cross from block to block by CrossBlockEdge, which measures the rest of the ray from the next
 * block's corner.
 */
#include "core/math/LandDefs.h"

#include "core/DynArray.h"
#include "core/math/BBox.h"

namespace {

// How many lengths fit into a coordinate, rounded down. Coordinates come from anywhere: what is far out stays
// countable.
int32_t CountLengths(float coordinate, float length) {
    // The limit leaves room to add a block's coordinates without overflow. Rounding is downward,
    // so a place just west of the corner counts as -1, not 0.
    constexpr int32_t FarOut = 1 << 20;
    return WholePart(std::floor(coordinate / length), -FarOut, FarOut);
}

struct Step {
    int8_t dx, dy;
};
// The position in this table is the direction's number, for GetNeighborOffset as for
// CrossBlockEdge, so the order must stay.
constexpr Step Neighbours[] = {{0, 0}, {0, 1}, {0, -1}, {1, 0}, {-1, 0}, {-1, 1}, {-1, -1}, {1, 1}, {1, -1}};

// -1 or 1 when a ray that ends at `place` leaves the block there, 0 when it does not. At a corner of the block only the
// side counts to which it moves.
int LeavingStep(float place, float direction, bool atCorner) {
    // A ray that runs due east into the north-east corner steps east; without the look at its
    // direction it would step north-east.
    if (place < Tolerance && (!atCorner || direction < 0)) return -1;
    if (place > LandDefs::BlockLength() - Tolerance && (!atCorner || direction > 0)) return 1;
    return 0;
}

bool IsAtEdge(float place) {
    return place < Tolerance || place > LandDefs::BlockLength() - Tolerance;
}

// The part of the way from `from` to `to` that lies in the block.
float PartInside(float from, float to) {
    const float length = LandDefs::BlockLength();
    // With a block of 192, the way from 180 to 204 lies inside for 12 / 24 = 0.5. The divisor is
    // not 0, because `from` is within the tolerance of the block and `to` is beyond it.
    return to < -Tolerance ? from / (from - to) : to > length + Tolerance ? (length - from) / (to - from) : 1;
}

bool HasCellIndex(uint32_t cellId) {
    const uint32_t index = cellId & LandDefs::CellMask;
    return (LandDefs::FirstOutdoorCell <= index && index <= LandDefs::LastOutdoorCell()) ||
           (LandDefs::FirstIndoorCell <= index && index <= LandDefs::LastIndoorCell) ||
           index == LandDefs::LandBlockIndex;
}

}  // namespace

// The geometry goes first, because the heights are checked against the limits it sets. A refused
// layout or height table does not make the whole fail.
bool LandDefs::SetMeasures(const LandMeasures& measures) {
    const Land before = land;
    if (!SetGeometry(measures.cellLength, measures.blockCells, measures.cellSubdivisions, measures.rangeLow,
                     measures.rangeHigh, measures.vertexMargin)) {
        land = before;  // some of the refused measures were taken
        return false;
    }
    (void)SetVertexLayout(measures.vertexFieldWidths);
    (void)SetHeightTable(measures.heightTable);
    return true;
}

bool LandDefs::SetGeometry(float cellLength, uint32_t cellsPerBlockSide, uint32_t cellVertexIntervals,
                           float heightLimitLow, float heightLimitHigh, float roadWidth) {
    // The checks are written as a negated range so that a value that is no number is refused too.
    if (!(0.1f <= cellLength && cellLength <= 1000)) return false;
    land.cellLength = cellLength;

    // A power of two lets shifts and masks split a global coordinate into block and cell: with 8 a
    // side the shift is 3 and the mask 7.
    if (!std::has_single_bit(cellsPerBlockSide) || cellsPerBlockSide < 2 || cellsPerBlockSide > 16) return false;
    land.cellsPerSide = static_cast<int32_t>(cellsPerBlockSide);
    land.cellShift = std::countr_zero(cellsPerBlockSide);
    land.blockLength = static_cast<float>(cellsPerBlockSide) * cellLength;

    if (cellVertexIntervals < 1 || cellVertexIntervals > 64) return false;
    const auto intervals = static_cast<int32_t>(cellVertexIntervals);
    // Triangle ids must fit into 16 bits, which allows 181 intervals along a block. With 8 cells a
    // side that is at most 22 for each cell. The product uses the cells per side just taken.
    if (TriangleIdEnd(intervals * land.cellsPerSide) > 0xFFFF) return false;
    land.intervals = intervals;
    land.vertexSpacing = cellLength / static_cast<float>(intervals);

    if (!(10 <= heightLimitLow && heightLimitLow < 100000)) return false;
    land.heightLimitLow = heightLimitLow;
    if (!(10 <= heightLimitHigh && heightLimitHigh < 1000000)) return false;
    land.heightLimitHigh = heightLimitHigh;
    if (!(0 <= roadWidth && roadWidth <= cellLength)) return false;
    land.roadWidth = roadWidth;
    return true;
}

bool LandDefs::SetVertexLayout(std::span<const uint32_t, 6> widths) {
    // Summed in 64 bits, so that huge widths cannot wrap around to a small sum.
    uint64_t sum = 0;
    for (const uint32_t width : widths)
        sum += width;
    if (sum > 32) return false;
    uint32_t offset = 0;
    for (size_t i = 0; i < widths.size(); i++) {
        land.fields[i] = {offset, widths[i]};
        offset += widths[i];
    }
    return true;
}

// Heights count from 0 to the distance between the two limits, 700 for limits of 300 and 1000.
// Entries after the first refused one keep their earlier values.
uint32_t LandDefs::SetHeightTable(std::span<const float, 256> heights) {
    const float highest = land.heightLimitHigh - land.heightLimitLow;
    uint32_t taken = 0;
    for (const float height : heights) {
        if (!(0 <= height && height <= highest)) break;
        land.heights[taken++] = height;
    }
    return taken;
}

bool LandDefs::SetWorldSize(int32_t rows, int32_t columns) {
    if (rows < 1 || rows > MaxBlocksPerSide || columns < 1 || columns > MaxBlocksPerSide) return false;
    land.blocksY = rows;
    land.blocksX = columns;
    return true;
}

bool LandDefs::IsValidCellId(uint32_t cellId) {
    int32_t x, y;
    return HasCellIndex(cellId) && GetBlockCellXY(cellId, x, y);
}

bool LandDefs::IsValidLandBlockId(uint32_t id) {
    return (id & CellMask) == LandBlockIndex && IsValidCellId(id);
}

bool LandDefs::GetBlockCellXY(uint32_t cellId, int32_t& x, int32_t& y) {
    if (cellId == 0) return false;
    // Both are set before the grid is checked, and GetOutdoorCellXY relies on that for blocks
    // outside of the world.
    x = static_cast<int32_t>(cellId >> 24) << land.cellShift;
    y = static_cast<int32_t>(cellId >> 16 & 0xFF) << land.cellShift;
    return InBlockGrid(x, y);
}

bool LandDefs::GetGlobalCellXY(uint32_t cellId, int32_t& x, int32_t& y) {
    if (!IsOutdoor(cellId) || !IsValidCellId(cellId)) return false;
    // Cells are numbered northward first, so the upper bits of the index are x. With 8 cells a
    // side, 0x1234000A has index 9: one east and one north of the block's corner (144, 416), that
    // is (145, 417).
    const auto index = static_cast<int32_t>((cellId & CellMask) - FirstOutdoorCell);
    GetBlockCellXY(cellId, x, y);
    x += index >> land.cellShift;
    y += index & CellIndexMask();
    return true;
}

// The reverse of GetGlobalCellXY: (145, 417) gives index 8 + 1 and block 0x1234, so 0x1234000A. No
// cell has the id 0, because the lower half starts at 1.
uint32_t LandDefs::CellIdFromGlobalXY(int32_t x, int32_t y) {
    if (!InBlockGrid(x, y)) return 0;
    const int32_t index = ((x & CellIndexMask()) << land.cellShift) + (y & CellIndexMask());
    const int32_t blockId = x >> land.cellShift << BlockXShift | y >> land.cellShift;
    return static_cast<uint32_t>(blockId) << BlockShift | (static_cast<uint32_t>(index) + FirstOutdoorCell);
}

bool LandDefs::BlockIdToXY(uint32_t blockId, int32_t& blockX, int32_t& blockY) {
    // Checked before the shift, which would push higher bits out and make another block's id of
    // it.
    if (blockId > 0xFFFF || !IsValidLandBlockId(blockId << BlockShift | LandBlockIndex)) return false;
    blockX = static_cast<int32_t>((blockId & BlockXMask) >> BlockXShift);
    blockY = static_cast<int32_t>(blockId & BlockYMask);
    return true;
}

bool LandDefs::GetOutdoorCellXY(uint32_t cellId, const Vector& place, int32_t& x, int32_t& y) {
    if (!HasCellIndex(cellId)) return false;
    // The answer is ignored on purpose: a place measured from a block outside of the world may
    // still lie in it. The sum is checked at the end.
    GetBlockCellXY(cellId, x, y);
    x += CountLengths(place.x, land.cellLength);
    y += CountLengths(place.y, land.cellLength);
    return InBlockGrid(x, y);
}

float LandDefs::CellDistanceSquared(uint32_t a, uint32_t b) {
    int32_t xa, ya, xb, yb;
    if (!GetGlobalCellXY(a, xa, ya) || !GetGlobalCellXY(b, xb, yb)) {
        return static_cast<float>(GridHeight()) * land.cellLength;
    }
    const int32_t dx = xa - xb, dy = ya - yb;
    // Measured between the cells' corners, not between places in them: neighbours side by side
    // with cells of 24 give 576.
    return static_cast<float>(dx * dx + dy * dy) * (land.cellLength * land.cellLength);
}

bool LandDefs::GetNeighborOffset(uint32_t direction, int32_t& dx, int32_t& dy) {
    if (direction >= std::size(Neighbours)) return false;
    dx = Neighbours[direction].dx;
    dy = Neighbours[direction].dy;
    return true;
}

Vector LandDefs::NeighbourCorner(uint32_t direction) {
    int32_t dx = 0, dy = 0;
    GetNeighborOffset(direction, dx, dy);
    return Vector{static_cast<float>(dx), static_cast<float>(dy), 0} * land.blockLength;
}

void LandDefs::ClampToBlock(Vector& point) {
    // The upper end stays a tolerance short of the block's length, because InBlockBounds excludes
    // that length itself.
    const auto clamp = [](float value) { return std::max(0.0f, std::min(value, BlockLength() - Tolerance)); };
    point.x = clamp(point.x);
    point.y = clamp(point.y);
}

float LandDefs::BilinearBlend(const Vector& point, float southWest, float southEast, float northWest, float northEast) {
    // The part is held within 0 to 1, so places outside of the block take the values of its edge.
    // A quarter of the way east on the south side gives 0.75 of southWest and 0.25 of southEast.
    const auto part = [](float place) { return place > 0 ? std::min(place / BlockLength(), 1.0f) : 0; };
    const float fx = part(point.x), fy = part(point.y);
    return ((1 - fy) * southWest + fy * northWest) * (1 - fx) + fx * ((1 - fy) * southEast + fy * northEast);
}

// On false the ray and the direction are unchanged. `inside` is then the whole ray if it ends in
// the block, the part up to the edge if no step follows, and untouched if the ray starts outside
// of the block or there are no measures yet.
bool LandDefs::CrossBlockEdge(Ray& ray, Ray& inside, uint32_t& direction) {
    const auto lies = [](float place) { return -Tolerance <= place && place <= BlockLength() + Tolerance; };
    const Vector origin = ray.origin, end = ray.GetEnd();
    if (BlockLength() == 0 || !lies(origin.x) || !lies(origin.y)) return false;

    // The side that is reached first decides where the ray leaves.
    const float part = std::min(PartInside(origin.x, end.x), PartInside(origin.y, end.y));
    if (part >= 0.9998f) {
        inside = ray;
        return false;
    }
    const Vector exit = origin + (end - origin) * part;
    inside.SetFromPoints(origin, exit);

    const bool atCorner = IsAtEdge(exit.x) && IsAtEdge(exit.y);
    const int dx = LeavingStep(exit.x, ray.direction.x, atCorner);
    const int dy = LeavingStep(exit.y, ray.direction.y, atCorner);
    if (dx == 0 && dy == 0) return false;
    // The search cannot fail, as the table holds all nine pairs of -1, 0 and 1.
    const auto* const next = std::find_if(std::begin(Neighbours), std::end(Neighbours),
                                          [&](const Step& step) { return step.dx == dx && step.dy == dy; });
    const auto step = static_cast<uint32_t>(next - Neighbours);

    const Vector corner = NeighbourCorner(step);
    // In a block of 192, leaving at (192, 50) to the east enters the next one at (0, 50). Clamping
    // puts the entry within the bounds that the next call demands.
    Vector entry = exit - corner;
    ClampToBlock(entry);
    Ray rest = Ray::Between(entry, end - corner);
    // Clamping may move the start back a little, which must not make the ray longer than it was.
    rest.length = std::min(rest.length, ray.length);
    // Of a ray that is long enough, a block's length is lost in the rounding: it gets no shorter on its way.
    if (rest.length == ray.length && inside.length >= BlockLength() / 2) return false;
    ray = rest;
    direction = step;
    return true;
}

bool LandDefs::NearestVertex(uint32_t cellId, float x, float y, TerrainVertex& out) {
    int32_t cellX, cellY;
    if (land.intervals == 0 || !GetBlockCellXY(cellId, cellX, cellY)) return false;
    // The number of the vertex, and whether it lies on the far side of its square.
    const auto find = [](float place, int32_t& vertex) {
        // Places outside of the block fall to its outermost squares. With a spacing of 12, place
        // 20 is in square 1, 8 past its near side and so nearer to vertex 2; exactly halfway goes
        // to the near vertex.
        const int32_t square = std::clamp(CountLengths(place, VertexSpacing()), 0, BlockVertexIntervals() - 1);
        const bool isFar = place - static_cast<float>(square) * VertexSpacing() > VertexSpacing() * 0.5f;
        vertex = square + isFar;
        return isFar;
    };
    const bool isRight = find(x, out.localX);
    const bool isTop = find(y, out.localY);
    out.corner = isRight ? (isTop ? SquareCorner::TopRight : SquareCorner::BottomRight)
                         : (isTop ? SquareCorner::TopLeft : SquareCorner::BottomLeft);
    out.globalX = cellX * land.intervals + out.localX;
    out.globalY = cellY * land.intervals + out.localY;
    out.place = Vector{static_cast<float>(out.localX), static_cast<float>(out.localY), 0} * VertexSpacing();
    // A vertex on the block's far edge is given the cell of the next block, and the id 0 if the
    // world ends there.
    out.cellId = CellIdFromGlobalXY(out.globalX / land.intervals, out.globalY / land.intervals);
    return true;
}

// The tolerance keeps out blocks that the box merely touches along an edge. With blocks of 192, a
// box from 0 to 200 seen from block 3 covers blocks 3 and 4. The ranges are cut to the world; when
// an id cannot be added, those before it stay in the list.
bool LandDefs::BlocksForBox(uint32_t cellId, const BBox& box, DynArray<uint32_t>& ids) {
    const auto blockX = static_cast<int32_t>(cellId >> 24), blockY = static_cast<int32_t>(cellId >> 16 & 0xFF);
    const auto first = [](int32_t block, float min) {
        return std::max(block + CountLengths(min + Tolerance, BlockLength()), 0);
    };
    const auto last = [](int32_t block, float max, int32_t count) {
        return std::min(block + CountLengths(max - Tolerance, BlockLength()), count - 1);
    };
    const int32_t endX = last(blockX, box.max.x, BlocksX()), endY = last(blockY, box.max.y, BlocksY());
    for (int32_t x = first(blockX, box.min.x); x <= endX; x++) {
        for (int32_t y = first(blockY, box.min.y); y <= endY; y++) {
            if (!ids.Add(static_cast<uint32_t>(x << BlockXShift | y) << BlockShift | LandBlockIndex)) return false;
        }
    }
    return true;
}

bool LandDefs::CellIdToMapCoordinates(uint32_t cellId, float& northSouth, float& eastWest) {
    int32_t x, y;
    if (!GetGlobalCellXY(cellId, x, y)) return false;
    // Counts from the middle of the world: of 2040 cells, number 1530 is (1530 - 1020) / 1020 *
    // 100 = 50. Cell 0 is -100, and the last one stays just short of 100.
    const auto coordinate = [](int32_t place, int32_t size) {
        const float half = static_cast<float>(size) * 0.5f;
        return (static_cast<float>(place) - half) / half * 100;
    };
    northSouth = coordinate(y, GridHeight());
    eastWest = coordinate(x, GridWidth());
    return true;
}

bool LandDefs::MapCoordinatesToCellId(float eastWest, float northSouth, uint32_t& cellId) {
    const auto place = [](float coordinate, int32_t size) {
        const float half = static_cast<float>(size) * 0.5f;
        // Adding a half before rounding down picks the nearest cell, so a coordinate from
        // CellIdToMapCoordinates that is off by a rounding error still finds its cell. 100 itself
        // leads one cell past the edge, which gives the id 0 and false.
        return CountLengths(half + half * (coordinate * 0.01f) + 0.5f, 1);
    };
    cellId = CellIdFromGlobalXY(place(eastWest, GridWidth()), place(northSouth, GridHeight()));
    return cellId != 0;
}
