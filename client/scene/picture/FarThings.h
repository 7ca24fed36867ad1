#pragma once

// What stands on the land beyond the things that are drawn themselves, as far as it is tall: woods, houses, a tower. Each is
// a picture on an upright card that looks towards the viewer's block. All of a kind share their pictures, which are taken
// from four sides, in the light of the hour.

#include <map>
#include <memory>
#include <vector>

#include "client/render/frame/RenderFrame.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/world/SetupObject.h"

class FarThings {
public:
    // Before a frame, in the light of the outdoors.
    void Update(RenderFrame& frame, const LandscapeDrawObject& land);
    // The light has changed.
    void Invalidate() { wantsPictures = true; }
    // With the land.
    void Draw(RenderFrame& frame);
    // The land has changed.
    void Clear();

private:
    struct Kind {
        std::unique_ptr<SetupObject> object;  // null for what is too low
        float wide = 0, high = 0;
        uint32_t number = 0;
    };
    struct Thing {
        const Kind* kind;
        float x, y, above;  // in its block, and over its ground
        float size, heading;
        bool isGrown = false;
    };
    struct Block {
        std::vector<uint8_t> heights;  // of its vertices, by their indices in the landscape's table
        std::vector<Thing> things;
    };
    // What lies in one direction from the viewer's block.
    struct Sector {
        std::vector<uint32_t> corners;
        IndexBuffer indices;
        BBox bounds;
    };
    static constexpr size_t SectorCount = 8;

    const Kind* KindOf(DataID setup);
    Block Look(LandBlock& land);
    bool LookAround(const LandscapeDrawObject& land);
    bool IsNear(DataID block, int32_t radius) const;
    void Arrive(int32_t radius);
    bool FollowNearBlocks(const LandscapeDrawObject& land);
    void Build(const LandscapeDrawObject& land);
    void AddCard(const Thing& thing, const Vector& place, std::vector<struct CardVertex>& vertices);
    void TakePictures(RenderFrame& frame);
    bool CopyPictures();

    uint32_t centre = 0;
    std::map<DataID, Kind> kinds;
    uint32_t kindCount = 0;
    std::map<DataID, Block> blocks;
    bool knowsAll = false;
    std::map<DataID, double> nearBlocks;  // whose things are drawn themselves, and since when
    size_t leftOut = 0;                   // of these

    VertexBuffer vertices;
    std::unique_ptr<Sector> sectors[SectorCount];
    Material material;
    RefHandle<Texture> target, pictures;
    RefHandle<Surface> depth;
    bool wantsPictures = true;
};
