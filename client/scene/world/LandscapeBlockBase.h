#pragma once

// The ground of a land block that is loaded: its triangles, and the squares that they belong to.

#include "client/scene/land/LandBlock.h"
#include "client/scene/world/LandCell.h"

// What is changed of a vertex, and told to those who follow the land. Nothing heeds C.
enum class LandEdit : uint32_t { Height = 1, Road = 2, Terrain = 3, Scene = 4, C = 5, Surfaces = 6, Tables = 7 };

class LandscapeBlockBase {
public:
    LandscapeBlockBase() = default;
    LandscapeBlockBase(const LandscapeBlockBase&) = delete;
    LandscapeBlockBase& operator=(const LandscapeBlockBase&) = delete;

    // Null while no block is loaded.
    const RefHandle<LandBlock>& Land() const { return landBlock; }
    // In columns from the west, each from the south.
    const std::vector<RefHandle<LandCell>>& Cells() const { return cells; }
    LandCell& CellAt(int32_t column, int32_t row) const {
        return *cells[static_cast<size_t>(column * LandDefs::CellsPerBlockSide() + row)];
    }
    const PolygonArray& Triangles() const { return triangles; }

    bool HasWater() const { return landBlock && landBlock->hasWater; }
    uint32_t GetWaterType() const { return landBlock ? landBlock->waterType : 0; }
    // Null without water.
    const Plane* GetWaterPlane() const { return HasWater() ? &landBlock->waterPlane : nullptr; }

    // The two triangles of a square.
    static void MakeTriangles(const LandBlock& land, int32_t x, int32_t y, Polygon* both);

    // Nothing outside of the block.
    void EditVertex(int32_t x, int32_t y, LandEdit kind, uint32_t value);

protected:
    ~LandscapeBlockBase() = default;

    [[nodiscard]] bool Load(DataID landBlockId);
    [[nodiscard]] bool OnEvent(LandEdit kind);
    void ReleaseLand() { landBlock.Release(); }

private:
    void ComputeCellHeights();
    void BuildTriangles();
    void BuildCells();

    RefHandle<LandBlock> landBlock;
    std::vector<RefHandle<LandCell>> cells;
    PolygonArray triangles;  // two for each square between vertices
};
