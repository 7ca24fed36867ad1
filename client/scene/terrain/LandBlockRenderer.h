#pragma once

// Draws the land around the viewer: a square of land blocks in full, and around it a ring of others whose vertices become
// fewer with the distance. Places are measured from the corner of the block in the middle.
//
// Nearby, each square of the ground has four vertices of its own, for every one is painted in its own way. What is
// painted alike is drawn at once. Far away one texture covers everything, and the vertices bring the colours.
//
// The land blocks are looked up whenever the land is built. Whoever wants that to be quick has them ready.

#include <memory>

#include "client/render/frame/RenderFrame.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/terrain/TerrainBlend.h"

// Which part of the land is drawn, and how.
struct LandPass {
    bool isSimple = false;  // with the far land's texture everywhere
    bool isCentreOnly = false;
};

class LandBlockRenderer {
public:
    // Blocks to each side of the middle one, and beyond these. False without a region whose land can be drawn.
    [[nodiscard]] bool Init(int32_t newNearRadius, int32_t newFarWidth);
    void Release();
    // Whenever the viewer comes into another block.
    void Rebuild(uint32_t centreCell);
    // The near land alone.
    void Refill();

    // By the shadows for this place of the sun (SunPlaces.h).
    void SetSunFilter(uint32_t sunPlace);
    // `sun` leads along its rays and is as long as it is strong.
    void ApplyLighting(const Vector& sun, const RGBAColor& sunColor, const RGBAColor& ambient);

    void DrawTerrain(RenderFrame& frame, const LandPass& pass = {});
    // After the terrain. Lights and fog are the frame's; the colour multiplies the water's own.
    void DrawWater(RenderFrame& frame, const RGBAColor& color, const LandPass& pass = {});

    // How often the near land is drawn: once for each way of painting it.
    size_t BlendCount() const { return grounds.size(); }

private:
    struct Square {
        const LandBlock* block;
        int32_t x, y;
    };
    struct Ground {
        TerrainBlend blend;
        std::vector<Square> squares;
        IndexBuffer indices;
    };
    struct Water {
        DataID id;
        RefHandle<MaterialInstance> material;
        std::vector<uint32_t> corners;
        IndexBuffer indices;
    };
    struct PatchBlock {
        int32_t x, y;     // from the one in the middle
        int32_t step;     // of the land's vertices from one to the next
        int32_t squares;  // a side
        uint32_t first;   // vertex
        uint32_t firstWater;
    };
    // What is seen or not seen as a whole.
    struct Patch {
        int32_t west, south, east, north;  // blocks, all of them inside
        std::vector<PatchBlock> blocks;
        IndexBuffer terrain, water;
        BBox terrainBounds, waterBounds;
    };

    void FillNear();
    void CollectSquares(const LandBlock& block);
    Ground& FindGround(const Square& square);
    void WriteSquare(const Square& square, std::span<GroundVertex, 4> corners) const;
    void FillBlockWater(const LandBlock& block, std::vector<struct WaterVertex>& vertices);

    [[nodiscard]] bool LayoutPatches();
    void AddPatch(int32_t west, int32_t south, int32_t east, int32_t north);
    void CutPatch(Patch& patch);
    void BuildFarMeshes();
    int32_t StepAt(int32_t x, int32_t y) const;
    Vector OffsetOf(const LandBlock& block) const { return LandDefs::BlockOffset(centre, block.GetID()); }
    uint32_t ColorWord(const LandBlock& block, uint32_t vertex, const RGBAColor& color) const;
    template <class Draw>
    void ForEachSeen(RenderFrame& frame, const LandPass& pass, BBox Patch::*bounds, const Draw& draw);

    int32_t nearRadius = 0, farWidth = 0;
    uint32_t centre = 0;
    uint32_t sunBit = 0;  // of the vertices' layer bits; 0: the sun reaches all
    bool isBlending = true;

    std::vector<std::unique_ptr<Ground>> grounds;
    VertexBuffer groundVertices;
    std::vector<std::unique_ptr<Water>> waters;
    VertexBuffer waterVertices;

    std::vector<std::unique_ptr<Patch>> patches;
    uint32_t farCount = 0, farWaterCount = 0;
    VertexBuffer farVertices, farWaterVertices;
    RefHandle<MaterialInstance> farMaterial, farWaterMaterial;
    float farScale = 1;
};
