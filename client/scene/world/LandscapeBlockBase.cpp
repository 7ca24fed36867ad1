/*
 * Turns a land record into the ground that can be walked on and traced: triangles from the vertex
 * heights, and cells that point at those triangles. Load runs the steps in the order they depend
 * on each other, and OnEvent repeats just those that a kind of edit calls for. EditVertex changes
 * the record alone, so triangles and cells lag behind until OnEvent is called. The cells are given
 * addresses inside the triangle array, which ties the two together.
 */
#include "client/scene/world/LandscapeBlockBase.h"

#include <algorithm>

#include "client/data/FetchData.h"

// When the record can't be fetched, nothing is touched and the land loaded before stays in place.
bool LandscapeBlockBase::Load(DataID landBlockId) {
    RefHandle<LandBlock> found = FetchData<LandBlock>(landBlockId);
    if (!found) return false;
    landBlock = std::move(found);
    landBlock->PrepareScenes();
    BuildTriangles();
    // Triangles come before the cells, which take pointers to them, and the heights come last
    // because they are written into the cells.
    BuildCells();
    ComputeCellHeights();
    return true;
}

// The split flag picks the diagonal: set, it runs from south-west to north-east, otherwise from
// south-east to north-west. In both cases the corners go counterclockwise seen from above, so the
// two triangles face the same way.
void LandscapeBlockBase::MakeTriangles(const LandBlock& land, int32_t x, int32_t y, Polygon* both) {
    const float spacing = LandDefs::VertexSpacing();
    const auto corner = [&](int32_t i, int32_t j) {
        return Vector{static_cast<float>(i) * spacing, static_cast<float>(j) * spacing,
                      LandDefs::LandHeightTable()[land.HeightIndex(i, j)]};
    };
    const Vector southWest = corner(x, y), southEast = corner(x + 1, y);
    const Vector northWest = corner(x, y + 1), northEast = corner(x + 1, y + 1);
    if (land.SplitFlagAt(x, y)) {
        both[0].SetCorners(0, {southWest, southEast, northEast});
        both[1].SetCorners(0, {southWest, northEast, northWest});
    } else {
        both[0].SetCorners(0, {southWest, southEast, northWest});
        both[1].SetCorners(0, {northEast, northWest, southEast});
    }
}

void LandscapeBlockBase::BuildTriangles() {
    const int32_t squares = LandDefs::BlockVertexIntervals();
    (void)triangles.SetCount(static_cast<uint32_t>(2 * squares * squares));
    // The order here, columns from the west and squares from the south in each, is what BuildCells
    // counts on when it works out an index.
    Polygon* next = triangles.Data();
    for (int32_t x = 0; x < squares; x++) {
        for (int32_t y = 0; y < squares; y++, next += 2)
            MakeTriangles(*landBlock, x, y, next);
    }
}

void LandscapeBlockBase::BuildCells() {
    const int32_t side = LandDefs::CellsPerBlockSide(), intervals = LandDefs::CellVertexIntervals();
    int32_t cornerX = 0, cornerY = 0;
    (void)LandDefs::GetBlockCellXY(landBlock->GetID(), cornerX, cornerY);
    // Cells are made once and then set anew for each land, so handles to them outlive a reload.
    while (cells.size() < LandDefs::LastOutdoorCell())
        cells.push_back(MakeRef<LandCell>());
    for (int32_t i = 0; i < side; i++) {
        for (int32_t j = 0; j < side; j++) {
            LandCell& cell = *cells[static_cast<size_t>(i * side + j)];
            cell.position = Position();
            (void)cell.position.SetFromGlobalXY(cornerX + i, cornerY + j);
            std::vector<const Polygon*> ground;
            for (int32_t x = i * intervals; x < (i + 1) * intervals; x++) {
                for (int32_t y = j * intervals; y < (j + 1) * intervals; y++) {
                    // The same place that BuildTriangles wrote to. With 8 squares to a side,
                    // square (2, 3) has its pair at 2 * (2 * 8 + 3) = 38 and 39.
                    const Polygon* const first = &triangles[static_cast<uint32_t>(2 * (x * side * intervals + y))];
                    const bool isThere = !landBlock->IsHole(x, y);
                    // A hole leaves two nulls instead of nothing, so the places of the other
                    // triangles in the cell don't shift.
                    ground.insert(ground.end(), {isThere ? first : nullptr, isThere ? first + 1 : nullptr});
                }
            }
            cell.SetTriangles(std::move(ground));
        }
    }
}

void LandscapeBlockBase::ComputeCellHeights() {
    const int32_t side = LandDefs::CellsPerBlockSide(), intervals = LandDefs::CellVertexIntervals();
    for (int32_t i = 0; i < side; i++) {
        for (int32_t j = 0; j < side; j++) {
            LandCell& cell = *cells[static_cast<size_t>(i * side + j)];
            // Starting from the opposite extremes lets the first vertex set both bounds.
            cell.minHeight = FLT_MAX;
            cell.maxHeight = -FLT_MAX;
            // The far edge is included, since a cell with one square has vertices on both sides of
            // it; neighbours therefore share the heights along their border.
            for (int32_t x = i * intervals; x <= (i + 1) * intervals; x++) {
                for (int32_t y = j * intervals; y <= (j + 1) * intervals; y++) {
                    const float height = LandDefs::LandHeightTable()[landBlock->HeightIndex(x, y)];
                    cell.minHeight = std::min(cell.minHeight, height);
                    cell.maxHeight = std::max(cell.maxHeight, height);
                }
            }
        }
    }
}

void LandscapeBlockBase::EditVertex(int32_t x, int32_t y, LandEdit kind, uint32_t value) {
    const int32_t side = LandDefs::VerticesPerBlockSide();
    if (!landBlock || x < 0 || x >= side || y < 0 || y >= side) return;
    switch (kind) {
        case LandEdit::Height: return landBlock->SetHeightIndex(x, y, static_cast<uint8_t>(value));
        case LandEdit::Road: return landBlock->SetField(TerrainField::Road, x, y, value);
        case LandEdit::Terrain: return landBlock->SetField(TerrainField::Terrain, x, y, value);
        case LandEdit::Scene: return landBlock->SetField(TerrainField::Scene, x, y, value);
        case LandEdit::C: return landBlock->SetField(TerrainField::C, x, y, value);
        // Surfaces and Tables carry no value for a single vertex; they only drop what was
        // prepared.
        default: return landBlock->ForgetPrepared();
    }
}

// Holes may have come or gone with the kind of ground.
bool LandscapeBlockBase::OnEvent(LandEdit kind) {
    if (!landBlock) return false;
    if (kind == LandEdit::Surfaces || kind == LandEdit::Tables) landBlock->ForgetPrepared();
    landBlock->PrepareScenes();
    // New heights move corners but not the squares of a cell, so the cells keep their pointers and
    // only their bounds are computed again.
    if (kind == LandEdit::Height) {
        BuildTriangles();
        ComputeCellHeights();
    }
    if (kind == LandEdit::Terrain) BuildCells();
    return true;
}
