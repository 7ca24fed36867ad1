#pragma once

// What stands on the land beyond the things that are drawn themselves, as far as it is tall: woods, houses, a tower.
// Each is a picture on an upright card that looks towards the viewer's block. All of a kind share their pictures, which
// are taken from four sides, in the light of the hour; a house that faces another way than its like is another kind.
// Things on the near land become such cards too when they are so far away that nobody sees the difference, if they
// grow: a house that turned its lit side elsewhere would be noticed.

#include <map>
#include <memory>
#include <set>
#include <vector>

#include "client/render/frame/RenderFrame.h"
#include "client/scene/body/LooseBody.h"
#include "client/scene/picture/LandscapeDrawObject.h"

class FarThings {
public:
    // Before a frame, in the light of the outdoors.
    void Update(RenderFrame& frame, const LandscapeDrawObject& land);
    // Pictures are taken anew, a few in a frame, when it has changed so much that one would notice.
    void FollowLight(const LightingEnvironment& environment);
    // Draws the thing with the others, the next time. False when it is too near, or no card can stand for it.
    bool TakeOver(RenderFrame& frame, const LandscapeDrawObject& land, const IDrawnObject& object, float distance);
    // Whether things like it grow by themselves, wherever this one comes from.
    bool IsPlant(const IDrawnObject& object) const { return plants.contains(object.GetLikeness().setup); }
    // With the land.
    void Draw(RenderFrame& frame);
    // The land has changed.
    void Clear();

private:
    struct CardVertex {
        static constexpr uint32_t Format = 0x242;
        static constexpr uint32_t CloudSet = 1;
        Vector position;
        uint32_t diffuse;
        float u, v;
        GroundVertex::Coordinates cloud;
    };
    struct Kind {
        std::unique_ptr<LooseBody> object;  // null for what is too low
        float wide = 0, high = 0;
        float heading = 0;  // in which its pictures are taken
        uint32_t number = 0;
        bool isGrown = false;
        bool isPictured = false;  // since they are taken anew
    };
    struct Thing {
        const Kind* kind;
        float x, y, above;        // in its block, and over its ground
        float size, heading = 0;  // of what grows, all turn the same side to the sun
    };
    struct Block {
        std::vector<Thing> things;
    };
    // A block whose scenes grow just now, a column after the other.
    struct Growth {
        DataID id = 0;
        RefHandle<LandBlock> land;
        RefHandle<LandBlockInfo> info;
        Scenery scenery;
        int32_t columns = 0;
    };
    // What lies in one direction from the viewer's block.
    struct Sector {
        std::vector<uint32_t> corners;
        IndexBuffer indices;
        BBox bounds;
    };
    static constexpr size_t SectorCount = 8;

    // Null for what is not seen from afar.
    const Kind* KindOf(DataID setup, bool isGrown, float heading = 0);
    bool GrowSome(DataID id);
    Block TallThings();
    bool LookAround();
    bool IsNear(DataID block, int32_t radius) const;
    void Arrive(int32_t radius);
    bool FollowNearBlocks(const LandscapeDrawObject& land);
    void Build(const LandscapeDrawObject& land);
    // Towards an eye that lies `way` from it, which it is seen along. Gives that as a heading.
    float AddCard(const LandscapeDrawObject& land, const Thing& thing, const Vector& place, const Vector& way,
                  const RGBAColor& light, std::vector<CardVertex>& out) const;
    void DrawTakenOver();
    void MakeMaterial(const LandShade& shade);
    void TakePictures(RenderFrame& frame, const LandShade& shade);
    void TakePicture(RenderFrame& frame, Kind& kind) const;
    bool CopyPictures();

    uint32_t centre = 0;
    std::multimap<DataID, Kind> kinds;  // by their setups
    std::set<DataID> plants;
    uint32_t kindCount = 0;
    std::map<DataID, Block> blocks;
    Growth growth;
    bool knowsAll = false;
    std::map<DataID, double> nearBlocks;  // whose things are drawn themselves, and since when
    size_t leftOut = 0;                   // of these
    int32_t reach = 0;                    // blocks of land to each side, on which they stand
    RefHandle<Texture> clouds;            // whose shadows lie over them

    std::vector<CardVertex> cards;  // as they were built last; its memory serves the next time
    VertexBuffer vertices;
    std::unique_ptr<Sector> sectors[SectorCount];
    static constexpr uint32_t MostTakenOver = 2000;
    std::vector<CardVertex> takenOver;  // since the last picture
    VertexBuffer takenOverVertices;
    IndexBuffer quads;
    Material material;
    RefHandle<Texture> target, pictures;
    RefHandle<Surface> depth;
    bool wantsPictures = true, isTakingPictures = false, isHurried = false;
    RGBAColor ambient{0, 0, 0, 0}, sun{0, 0, 0, 0};  // of the last ones
    Vector rays;
};
