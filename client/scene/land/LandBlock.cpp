#include "client/scene/land/LandBlock.h"

#include "client/data/FetchData.h"

static const DataClass landBlock(LandBlock::Type, NewDataObject<LandBlock>);

namespace {

// Where a coordinate lies that may be beyond the edge: how many blocks on, and where there.
struct Across {
    int32_t step;
    int32_t index;
};
Across VertexAcross(int32_t vertex, int32_t side) {
    return vertex < 0 ? Across{-1, side - 2} : vertex < side ? Across{0, vertex} : Across{1, 1};
}
Across SquareAcross(int32_t square, int32_t side) {
    const int32_t squares = side - 1;
    return square < 0 ? Across{-1, squares - 1} : square < squares ? Across{0, square} : Across{1, square - squares};
}

}  // namespace

LandBlock::LandBlock() {
    LandBlock::Reset();
}

void LandBlock::Reset() {
    side = LandDefs::VerticesPerBlockSide();
    const auto vertices = static_cast<size_t>(side) * static_cast<size_t>(side);
    heights.assign(vertices, 0);
    words.assign(vertices, 0);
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
    waterReference1 = waterReference2 = 0;
    waterScalar = 0;
    waterPlane = {};
    regionFlag = 1;
    ForgetPrepared();
}

// Tables of another size belong to another landscape.
bool LandBlock::Serialize(PackCursor& cursor) {
    ForgetPrepared();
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
    if (!scenesPrepared) return;
    for (const DataID id : scenes)
        out.Add(id, data_type::ScnData);
}

bool LandBlock::FinishLoad() {
    const auto squares = static_cast<uint32_t>(side - 1);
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
    return (place(q) - from).Cross(place(r) - from).Normalized();
}
