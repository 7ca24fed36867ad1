#pragma once

// Grass and flowers at the viewer's feet: the small things that the cells of the land keep beside all others
// (LandCell::placedRecords).
//
// All that stand around the viewer's cell are written into one array of vertices, and each kind is drawn at once; the
// shaders let them fade with the distance. That happens when he comes to another cell, or light and shadows have
// changed. When the array is full, the farthest are left out. Lamps are followed in every picture.

#include <map>
#include <vector>

#include "client/render/meshes/Mesh.h"
#include "client/scene/world/LandCell.h"

class LandscapeDrawObject;
class RenderFrame;
class SceneLights;
class WorldCell;

class LandscapeFrill {
public:
    static constexpr uint32_t MostVertices = 65535, MostIndices = 120000;

    // After the ground, on which so much of the lamps' light is seen.
    void Draw(RenderFrame& frame, const LandscapeDrawObject& land, float lamplight);
    // Light or shadows have changed.
    void Invalidate() { builtCell = 0; }
    // Those that stand there now.
    size_t Count() const { return count; }

private:
    // What is drawn with one material.
    struct Kind {
        DataID setup;
        RefHandle<Mesh> mesh;
        const IndexBuffer* shape = nullptr;  // null for what cannot be drawn
        RefHandle<MaterialInstance> material;
        uint32_t vertexCount = 0;
        uint32_t firstIndex = 0, indexCount = 0;  // of all that stand there
    };
    struct Plant {
        float distanceSquared;  // from the middle of the viewer's cell
        uint32_t cellId;
        const LandCell::PlacedRecord* record;
        size_t kind;
    };
    // One that was written.
    struct Standing {
        uint32_t cellId;
        Vector place;
        size_t kind;
        uint32_t firstVertex;
        RGBAColor daylight;
        uint32_t light;  // with that of lamps
    };

    size_t KindOf(const LandscapeDrawObject& land, DataID setup);
    std::vector<Plant> Gather(const LandscapeDrawObject& land, uint32_t cellId, float reach);
    void Build(const LandscapeDrawObject& land, const std::vector<Plant>& plants);
    void Write(const LandscapeDrawObject& land, const Plant& plant, uint32_t light, uint8_t* out) const;
    void FollowLamps(const SceneLights& lights, float share);
    void Color(const Standing& plant);

    std::vector<Kind> kinds;
    std::map<uint32_t, std::vector<const WorldCell*>> houses;  // by cell, of those that were gathered last
    std::vector<Standing> standing;
    VertexBuffer vertices;
    IndexBuffer indices;
    RefHandle<Texture> shadows, clouds;  // which the materials lay over them
    uint32_t builtCell = 0;
    size_t builtRecords = 0;
    float builtReach = 0;  // which the player has chosen
    size_t count = 0;
    float seen = 0;  // how far away the last of them fade
};
