#pragma once

// How a square of the near land is painted: the surfaces of its four corners, which go over into one another through
// masks, and a road over them. All squares with such corners share one blend and are drawn at once.
//
// The corners are those at (x, y), (x + 1, y), (x, y + 1) and (x + 1, y + 1).

#include <array>
#include <span>
#include <vector>

#include "client/render/materials/MaterialInstance.h"
#include "client/scene/land/SfdData.h"

// Of the near land.
struct GroundVertex {
    static constexpr uint32_t Format = 0x8D2;

    struct Coordinates {
        float u, v;
    };
    Vector position, normal;
    uint32_t diffuse;   // as it is lit now
    uint32_t specular;  // its own colour; the alpha tells whether the sun reaches it
    Coordinates sets[8];
};
static_assert(sizeof(GroundVertex) == 96);

// What lies over all of the near land: the shadows of what stands there, and clouds that drift by. Both darken.
struct LandShade {
    static constexpr uint32_t CloudSet = 6, ShadowSet = 7;  // of coordinates

    RefHandle<Texture> shadows;
    RefHandle<Texture> clouds;
    float cloudScale = 1;          // repeats in a metre
    float driftU = 0, driftV = 0;  // repeats a second

    bool IsThere() const { return shadows || clouds; }
    // Each as a further stage, if there are any. The coordinates are those of the vertices.
    void AddShadows(MaterialLayer& layer, uint32_t coordinates) const;
    void AddClouds(MaterialLayer& layer, uint32_t coordinates) const;
};

class TerrainBlend {
public:
    using Corners = std::array<const SurfaceRecord*, 4>;
    static constexpr size_t MostLayers = 3;

    bool Matches(const Corners& terrain, const Corners& roads) const;
    // Without blending, the first corner's surface covers all. False when there is nothing to draw with.
    [[nodiscard]] bool Build(const Corners& terrain, const Corners& roads, bool isBlending,
                             const LandShade& shade = {});
    // `x` and `y` are the square's global coordinates, so that textures go on across all edges.
    void WriteCellUVs(std::span<GroundVertex, 4> corners, int32_t x, int32_t y) const;

    Material* Drawn() const { return material->Drawn(); }
    size_t LayerCount() const { return layers.size(); }

private:
    struct Layer {
        SurfaceRecord::Pair paint;
        DataID mask = 0;    // 0 for the lowest
        uint32_t side = 0;  // how the mask lies: 1 to 4
    };
    void ChooseTerrain(const Corners& terrain, bool isBlending);
    void ChooseRoad(const Corners& roads);
    MaterialLayer MakeLayer(uint32_t place) const;

    std::array<SurfaceRecord, 4> terrainCorners, roadCorners;
    uint32_t pattern = 0;  // whose masks count when blends are compared
    std::vector<Layer> layers;
    RefHandle<MaterialInstance> material;
};
