/*
 * Keeps the stored ground of a block and answers questions about places on it. Reset sizes the
 * tables, Serialize fills heights and words, and FinishLoad then works out from the block's id how
 * each square is cut; FindGround and SplitFlagAt rely on that. Questions beyond the edge go
 * through Across to the neighbouring block. A change to the ground marks what was prepared as out
 * of date.
 */
#include "client/scene/land/LandBlock.h"

#include <algorithm>
#include <cmath>

#include "client/data/FetchData.h"

static const DataClass landBlock(LandBlock::Type, NewDataObject<LandBlock>);

namespace {

// Where a coordinate lies that may be beyond the edge: how many blocks on, and where there.
struct Across {
    int32_t step;
    int32_t index;
};
// The edge vertices are shared, so the step beyond skips one. With 9 vertices a side, -1 is vertex
// 7 of the block before, whose 8 is our 0, and 9 is vertex 1 of the next. Anything farther out
// gives the same answer as one step beyond.
Across VertexAcross(int32_t vertex, int32_t side) {
    return vertex < 0 ? Across{-1, side - 2} : vertex < side ? Across{0, vertex} : Across{1, 1};
}
// Squares are not shared, so nothing is skipped. With 9 vertices there are 8 squares: -1 is square
// 7 of the block before, 8 is square 0 of the next and 9 its square 1.
Across SquareAcross(int32_t square, int32_t side) {
    const int32_t squares = side - 1;
    return square < 0 ? Across{-1, squares - 1} : square < squares ? Across{0, square} : Across{1, square - squares};
}

}  // namespace

// The tables must have their size before anything is read, since Serialize compares with it.
LandBlock::LandBlock() {
    LandBlock::Reset();
}

void LandBlock::Reset() {
    side = LandDefs::VerticesPerBlockSide();
    const auto vertices = static_cast<size_t>(side) * static_cast<size_t>(side);
    heights.assign(vertices, 0);
    words.assign(vertices, 0);
    // There is one square fewer than vertices in each direction. A side of 0 is taken apart, as -1
    // times -1 would make one square.
    splitFlags.assign(side ? static_cast<size_t>(side - 1) * static_cast<size_t>(side - 1) : 0, 0);
    normals.assign(vertices, {});
    terrainSurfaces.assign(vertices, {});
    roadSurfaces.assign(vertices, {});
    scenes.assign(vertices, 0);
    terrainSurfaceIds.assign(vertices, 0);
    roadSurfaceIds.assign(vertices, 0);

    blockInfoId = pathMapId = 0;
    maxHeight = minHeight = 0;
    hasWater = false;
    waterType = 0;
    waterColor = {};
    waterMaterial = shoreMaterial = 0;
    waterTextureLength = 0;
    waterPlane = {};
    mayBeEntered = 1;
    ForgetPrepared();
}

// Tables of another size belong to another landscape.
bool LandBlock::Serialize(PackCursor& cursor) {
    ForgetPrepared();
    // Taken before reading, because the lists get their size from the data.
    const size_t vertices = heights.size();
    if (!DataObject::Serialize(cursor) || !PackFields(cursor, blockInfoId, pathMapId, heights, words)) return false;
    cursor.Align();
    return vertices != 0 && heights.size() == vertices && words.size() == vertices;
}

void LandBlock::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(blockInfoId, data_type::LandBlockInfo);
    out.Add(pathMapId, data_type::PathMap);
}

void LandBlock::CollectSceneDependencies(QualifiedDataIDSet& out) const {
    // ForgetPrepared lowers the flags and leaves the lists, so the ids may be those of an earlier
    // state until the scenes are prepared again.
    if (!scenesPrepared) return;
    for (const DataID id : scenes)
        out.Add(id, data_type::ScnData);
}

bool LandBlock::FinishLoad() {
    const auto squares = static_cast<uint32_t>(side - 1);
    // The top byte of the id is the block's column from the west, the next its row from the south.
    // With 8 squares a side, block 10 begins at square 80 of the region. The loops go north within
    // each column, in the order of x * (side - 1) + y.
    const uint32_t firstX = (GetID() >> 24) * squares, firstY = (GetID() >> 16 & 0xFF) * squares;
    auto flag = splitFlags.begin();
    for (uint32_t x = firstX; x < firstX + squares; x++) {
        for (uint32_t y = firstY; y < firstY + squares; y++)
            *flag++ = SplitFlagOf(x, y);
    }
    return true;
}

void LandBlock::SetHeightIndex(int32_t x, int32_t y, uint8_t index) {
    heights[VertexIndex(x, y)] = index;
    ForgetPrepared();
}

void LandBlock::SetField(TerrainField field, int32_t x, int32_t y, uint32_t value) {
    LandDefs::Field(field).Set(words[VertexIndex(x, y)], value);
    ForgetPrepared();
}

RefHandle<LandBlock> LandBlock::Neighbour(int32_t stepX, int32_t stepY) const {
    const DataID id = LandDefs::LandBlockIdAtOffset(GetID(), stepX, stepY);
    return id ? FetchData<LandBlock>(id) : RefHandle<LandBlock>();
}

// The index is already that within the block which has the square, so it serves for this one and
// for the neighbour alike. A missing neighbour gives 0.
int32_t LandBlock::SplitFlagAt(int32_t x, int32_t y) const {
    const Across acrossX = SquareAcross(x, side), acrossY = SquareAcross(y, side);
    const auto index = static_cast<size_t>(acrossX.index * (side - 1) + acrossY.index);
    if (acrossX.step == 0 && acrossY.step == 0) return splitFlags[index];
    const auto neighbour = Neighbour(acrossX.step, acrossY.step);
    return neighbour ? neighbour->splitFlags[index] : 0;
}

float LandBlock::HeightAt(int32_t x, int32_t y) const {
    const Across acrossX = VertexAcross(x, side), acrossY = VertexAcross(y, side);
    const uint32_t index = VertexIndex(acrossX.index, acrossY.index);
    // The stored byte is an index into the region's height table, not a height.
    if (acrossX.step == 0 && acrossY.step == 0) return LandDefs::LandHeightTable()[heights[index]];
    const auto neighbour = Neighbour(acrossX.step, acrossY.step);
    return neighbour ? LandDefs::LandHeightTable()[neighbour->heights[index]] : 0;
}

Vector LandBlock::TriangleNormal(Corner p, Corner q, Corner r) const {
    const auto place = [this](Corner corner) {
        return Vector{static_cast<float>(corner.x) * LandDefs::VertexSpacing(),
                      static_cast<float>(corner.y) * LandDefs::VertexSpacing(), HeightAt(corner.x, corner.y)};
    };
    const Vector from = place(p);
    // With the corners against the clock the cross product points up; the other way round it would
    // point into the ground. Corners beyond the edge get their height from the neighbour.
    return (place(q) - from).Cross(place(r) - from).Normalized();
}

// --- places on it ---------------------------------------------------------------------------------------------------

bool LandBlock::FindGround(const Vector& point, Plane& out) const {
    if (!LandDefs::InBlockBounds(point)) return false;
    const float spacing = LandDefs::VertexSpacing();
    // A point on the far edge would fall into a square that does not exist: with 9 vertices a
    // quotient of 8 is brought back to 7.
    const int32_t x = std::min(static_cast<int32_t>(point.x / spacing), side - 2);
    const int32_t y = std::min(static_cast<int32_t>(point.y / spacing), side - 2);
    if (IsHole(x, y)) return false;
    const auto at = [&](int32_t i, int32_t j) { return LandDefs::LandHeightTable()[HeightIndex(x + i, y + j)]; };
    const float southWest = at(0, 0), southEast = at(1, 0), northWest = at(0, 1), northEast = at(1, 1);
    // The place within the square, from 0 in the south-west to 1 at the far sides.
    const float u = point.x / spacing - static_cast<float>(x), v = point.y / spacing - static_cast<float>(y);
    const bool isCutNorthEast = splitFlags[static_cast<size_t>(x * (side - 1) + y)] != 0;
    // With the cut to the north-east, u 0.7 and v 0.2 lie in the southern triangle. With the other
    // cut, u 0.7 and v 0.5 add up to 1.2 and lie in the northern one.
    const bool isInSouth = isCutNorthEast ? u >= v : u + v <= 1;  // of the two triangles
    // The rise along the side of the square that belongs to the triangle: the southern side for
    // the southern triangle, else the northern.
    const float east = isInSouth ? southEast - southWest : northEast - northWest;
    // The eastern side belongs to the southern triangle of one cut and to the northern one of the
    // other, which is why the two flags are compared.
    const float north = isInSouth == isCutNorthEast ? northEast - southEast : northWest - southWest;
    const float corner = isInSouth ? 0 : 1;  // that is one of the triangle's
    // Over one spacing the ground rises by `east` and `north`, so this vector stands upright on
    // both slopes; level ground gives straight up. The south-west corner is in both southern
    // triangles and the north-east in both northern ones, whatever the cut.
    out.SetFromNormalAndPoint(Vector{-east, -north, spacing}.Normalized(),
                              {(static_cast<float>(x) + corner) * spacing, (static_cast<float>(y) + corner) * spacing,
                               isInSouth ? southWest : northEast});
    return true;
}

// A road runs between the corners that have one, half of its width to each side.
bool LandBlock::IsOnRoad(const Vector& point) const {
    if (!LandDefs::InBlockBounds(point)) return false;
    const float spacing = LandDefs::VertexSpacing(), width = LandDefs::RoadWidth();
    const int32_t last = LandDefs::BlockVertexIntervals() - 1;
    const int32_t x = std::min(static_cast<int32_t>(point.x / spacing), last);
    const int32_t y = std::min(static_cast<int32_t>(point.y / spacing), last);
    const float west = point.x - static_cast<float>(x) * spacing, south = point.y - static_cast<float>(y) * spacing;
    const float east = spacing - west, north = spacing - south;
    const auto hasRoad = [this](int32_t i, int32_t j) { return GetRoad(i, j) != 0; };
    enum Corners { SouthWest = 1, NorthWest = 2, SouthEast = 4, NorthEast = 8 };
    // Each corner with a road adds its bit, so every combination has its own number: south-west
    // and south-east make 5, a strip along the southern side.
    switch (hasRoad(x, y) * SouthWest | hasRoad(x, y + 1) * NorthWest | hasRoad(x + 1, y) * SouthEast |
            hasRoad(x + 1, y + 1) * NorthEast) {
        // A single corner gets a small triangle, where the distances from its two sides add up to
        // less than the width.
        case SouthWest: return west + south < width;
        case NorthWest: return west + north < width;
        case SouthEast: return south + east < width;
        case NorthEast: return east + north < width;
        case SouthWest | NorthWest: return west < width;
        case SouthEast | NorthEast: return east < width;
        case SouthWest | SouthEast: return south < width;
        case NorthWest | NorthEast: return north < width;
        // On this diagonal the distances from west and south are equal. With a width of 5, a point
        // at 10 and 8 is on the road, and one at 10 and 4 is not.
        case SouthWest | NorthEast: return std::fabs(west - south) < width;
        case NorthWest | SouthEast: return std::fabs(west - north) < width;
        // Three corners make two strips along the sides that meet in the middle one; the diagonal
        // between the outer two gets no road.
        case SouthWest | NorthWest | SouthEast: return west < width || south < width;
        case SouthWest | NorthWest | NorthEast: return west < width || north < width;
        case SouthWest | SouthEast | NorthEast: return east < width || south < width;
        case NorthWest | SouthEast | NorthEast: return east < width || north < width;
        case SouthWest | NorthWest | SouthEast | NorthEast: return true;
        default: return false;
    }
}
