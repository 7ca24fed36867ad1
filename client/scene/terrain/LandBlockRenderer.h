#pragma once

// Draws the land around the viewer: a square of land blocks in full, and around it a ring of others whose vertices
// become fewer with the distance. Places are measured from the corner of the block in the middle.
//
// Nearby, each square of the ground has four vertices of its own, for every one is painted in its own way. What is
// painted alike is drawn at once. Far away one texture covers everything, and the vertices bring the colours.
//
// The land blocks are looked up whenever the land is built. Whoever wants that to be quick has them ready.

#include <array>
#include <cfloat>
#include <functional>
#include <memory>
#include <set>

#include "client/render/frame/RenderFrame.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/sky/SunPlaces.h"
#include "client/scene/terrain/Shoreline.h"
#include "client/scene/terrain/TerrainBlend.h"

// Which part of the land is drawn, and how.
struct LandPass {
    bool isSimple = false;  // with the far land's texture everywhere
    bool isCentreOnly = false;
    float below = FLT_MAX;  // what reaches lower than that
};

// What the water at one level shows. Each texture may be null.
struct WaterView {
    float level = 0;
    RefHandle<Texture> reflection;  // the picture from under the water, upside down
    RefHandle<Texture> ground;      // the picture of what lies below it, or above it for who is under water
};

// How water looks from here.
struct WaterLook {
    RGBAColor color;               // multiplies that of all that mirrors nothing but the sky,
    RGBAColor ownColor;            // and of all that mirrors the world,
    RGBAColor mirrorColor;         // and what that mirrors
    std::vector<WaterView> views;  // each of another level
    bool isFromBelow = false;
    bool hasShallows = false;    // that is seen clearly at the shores
    RGBAColor foam{1, 1, 1, 0};  // along the shores; without alpha there is none
};

class LandBlockRenderer {
public:
    // Blocks to each side of the middle one, and beyond these; of the latter so many are drawn finely. False without a
    // region whose land can be drawn.
    [[nodiscard]] bool Init(int32_t newNearRadius, int32_t newFarWidth, const LandShade& newShade = {},
                            int32_t newFineWidth = INT32_MAX);
    void Release();
    // Whenever the viewer comes into another block, and when the land has changed.
    void Rebuild(uint32_t centreCell);
    // Meanwhile: gets ready for the next time, up to that moment of the game's clock.
    void PrepareAhead(double until);

    // Which hills' shadows are there.
    void SetSunPlace(const SunShare& newPlace);
    // `sun` leads along its rays and is as long as it is strong.
    void ApplyLighting(const Vector& sun, const RGBAColor& sunColor, const RGBAColor& ambient);

    void DrawTerrain(RenderFrame& frame, const LandPass& pass = {});
    // What that draws, one after the other.
    using Visit = std::function<void(VertexBuffer& vertices, IndexBuffer& indices, Material& material)>;
    void VisitTerrain(RenderFrame& frame, const LandPass& pass, const Visit& visit);
    // All of the near land with one material.
    void DrawNearGround(RenderFrame& frame, Material& material);
    // After the terrain. Lights and fog are the frame's.
    void DrawWater(RenderFrame& frame, const WaterLook& look, const LandPass& pass = {});
    // The rectangle of the picture outside of which that would draw none at that level. False when there is none to
    // draw.
    bool FindWater(RenderFrame& frame, float level, ClipPoint& least, ClipPoint& most);

    // From which of the land's vertices to the next one the land goes, in the block that lies so far from the middle.
    int32_t StepAt(int32_t x, int32_t y) const;
    // The height at which a place in a block is drawn then.
    static float FarHeightAt(const LandBlock& land, int32_t step, float x, float y);
    // The levels of the waters that somebody at that height sees when he looks that way, first that of which he sees
    // the most.
    std::vector<float> FindWaterLevels(const Position& viewer, float height) const;

    // How often the near land is drawn: once for each way of painting it.
    size_t BlendCount() const { return grounds.size(); }

    // --- the near land as it is drawn now ---
    // Which corners the two triangles of a square have, by its split flag.
    static constexpr std::array<uint16_t, 6> CutsOf(int32_t splitFlag) {
        return splitFlag ? std::array<uint16_t, 6>{2, 0, 3, 0, 1, 3} : std::array<uint16_t, 6>{0, 1, 2, 1, 3, 2};
    }
    struct Quad {
        GroundVertex corners[4];
        uint16_t indices[6];
    };
    // `x` and `y` are those of the square in the block; beyond its edge they mean the last one. False when it is not
    // drawn.
    bool GetQuad(uint32_t cellId, int32_t x, int32_t y, Quad& out) const;
    // In which square of its block a coordinate lies. What is far out lies just outside of the near land.
    int32_t SquareOf(float metres) const;
    // How much of the sun the hills leave to a place, from 0 to 1. False where no near land is.
    bool GetLightAt(const Position& place, float& out) const;
    // Moves a vertex to the height that it has in its block now, and with it all squares around it.
    bool UpdateVertex(uint32_t cellId, int32_t x, int32_t y);

    // --- the shadows of what stands on it (LandShade) ---
    // The near land as the sun sees it: x to the right, y along the rays, z up, from the corner of the middle block.
    BBox BoundsFrom(const Frame& sun) const;
    // Where in their picture, which shows those bounds, each vertex lies.
    void PlaceShadows(const Frame& sun, const BBox& bounds);
    // Where in it a place on the ground lies.
    GroundVertex::Coordinates GetShadowPlace(const Position& place) const {
        return ShadowPlace(place.frame.origin + LandDefs::BlockOffset(centre, place.cellId));
    }
    const LandShade& Shade() const { return shade; }
    // Where in the clouds' picture a place lies, measured from the corner of the middle block.
    GroundVertex::Coordinates CloudPlace(const Vector& place) const;

private:
    struct Square {
        const LandBlock* block;
        int32_t x, y;
    };
    struct Ground {
        TerrainBlend blend;
        std::vector<Square> squares;
        uint32_t vertexEnd = 0;  // its vertices begin where those of the ground before end
        IndexBuffer indices;
        BBox bounds;
    };
    struct Water {
        DataID id;
        float level;
        RefHandle<MaterialInstance> material;
        std::vector<uint32_t> corners;
        IndexBuffer indices;
        BBox bounds;
    };
    struct PatchBlock {
        int32_t x, y;         // from the one in the middle
        int32_t step = 1;     // of the land's vertices from one to the next
        int32_t squares = 0;  // a side
        uint32_t first = 0;   // vertex
        uint32_t firstWater;
    };
    // Of a patch's water that which lies at one level.
    struct FarWater {
        float level;
        uint32_t firstIndex, triangles;
    };
    // What is seen or not seen as a whole.
    struct Patch {
        int32_t west, south, east, north;  // blocks, all of them inside
        std::vector<PatchBlock> blocks;
        std::vector<FarWater> waters;
        IndexBuffer terrain, water;
        BBox terrainBounds, waterBounds;
    };
    // On the side of a near block's water. Fog is worked out at their corners, and under water it begins near by.
    static constexpr int32_t WaterSquares = 12;
    static constexpr size_t FirstFarPatch = 2;  // behind the block in the middle, and the near land
    struct WaterPlace {
        Vector middle;
        float share;  // of the block that it covers
    };

    void FillNear();
    void FillGround();
    void CollectSquares(const LandBlock& block);
    using Grounds = std::vector<std::unique_ptr<Ground>>;
    static void FindCorners(const Square& square, TerrainBlend::Corners& terrain, TerrainBlend::Corners& roads);
    static Ground* FindGround(const Grounds& among, const Square& square);
    Ground& MakeGround(Grounds& among, const Square& square);
    Ground& TakeGround(const Square& square);
    void WriteSquare(const Square& square, const TerrainBlend& blend, std::span<GroundVertex, 4> corners);
    size_t PlaceOfQuad(const LandBlock& block, int32_t x, int32_t y) const;
    void FillBlockWater(const LandBlock& block, std::vector<struct WaterVertex>& vertices);

    [[nodiscard]] bool LayoutPatches();
    void AddPatch(int32_t west, int32_t south, int32_t east, int32_t north);
    int32_t LongestStep(int32_t x, int32_t y) const;
    int32_t ChooseStep(const PatchBlock& at) const;
    void ChooseSteps();
    const PatchBlock* FindFarBlock(int32_t x, int32_t y) const;
    RefHandle<LandBlock> LandAt(const PatchBlock& place) const;
    void BuildFarMeshes();
    void FillFarLand(const PatchBlock& at, const LandBlock* land, std::span<struct FarVertex> out);
    void FillFarWater(const PatchBlock& at, const LandBlock* land, std::span<struct WaterVertex, 4> out) const;
    void AddWaterPlace(const LandBlock& land, std::span<const struct FarVertex> ground);
    bool IsHidden(const Vector& place, const Vector& eye) const;
    void CutPatch(Patch& patch);
    void SortWater(Patch& patch);
    int32_t CentreX() const { return static_cast<int32_t>(centre >> 24); }
    int32_t CentreY() const { return static_cast<int32_t>(centre >> 16 & 0xFF); }
    Vector OffsetOf(const LandBlock& block) const { return LandDefs::BlockOffset(centre, block.GetID()); }
    GroundVertex::Coordinates ShadowPlace(const Vector& place) const;
    static uint8_t SunlightOf(const LandBlock& block, uint32_t vertex);
    template <class Draw>
    void ForEachSeen(RenderFrame& frame, const LandPass& pass, BBox Patch::*bounds, const Draw& draw) {
        const size_t begin = pass.isCentreOnly ? 0 : pass.isSimple ? 1 : FirstFarPatch;
        const size_t end = pass.isCentreOnly ? 1 : patches.size();
        ClipPoint least, most;
        for (size_t i = begin; i < end; i++) {
            const BBox& box = *patches[i].*bounds;
            if (box.min.z < pass.below && frame.IsBoxVisible(box, least, most)) draw(*patches[i]);
        }
    }

    // Each a vertex's layer bits: where the sun does not shine from, its colour has no sun.
    void ApplySunlight(VertexBuffer& vertices, const std::vector<uint8_t>& sunlight) const;
    void WeighShadows(const Vector& sun, const RGBAColor& sunColor, const RGBAColor& ambient);
    void MakeWaterLayers();
    void ShineTowards(const Position& viewer);
    std::set<float> WaterLevels() const;
    void DrawWaterSurfaces(RenderFrame& frame, const LandPass& pass, float level, Material* material,
                           const RGBAColor& color, uint32_t layers);
    // Of the first of its vertices; NoVertex when it is not drawn.
    static constexpr uint32_t NoVertex = UINT32_MAX;
    uint32_t FindQuad(uint32_t cellId, int32_t x, int32_t y) const;

    int32_t nearRadius = 0, farWidth = 0, fineWidth = 0;
    uint32_t centre = 0;
    SunShare sunPlace;
    LandShade shade;
    Frame shadowSun;
    BBox shadowBounds;
    bool isBlending = true;

    Grounds grounds;
    Grounds spareGrounds;      // ways of painting that are made, but not seen now
    int32_t squaresAhead = 0;  // of the blocks around the near land, those that are looked at
    VertexBuffer groundVertices;
    std::vector<uint8_t> groundSunlight, farSunlight;
    std::vector<uint32_t> quads;  // first vertices, block by block
    Shoreline shoreline;
    std::vector<std::unique_ptr<Water>> waters;
    VertexBuffer waterVertices;

    std::vector<std::unique_ptr<Patch>> patches;
    uint32_t farCount = 0, farWaterCount = 0;
    VertexBuffer farVertices, farWaterVertices;
    RefHandle<MaterialInstance> farMaterial, farWaterMaterial;
    float farScale = 1;
    std::vector<WaterPlace> waterPlaces;
    Vector shineTowards;    // where the eye was when the waters' shine was worked out
    Material mirror, lens;  // what water gives back, and what is seen through it
};
