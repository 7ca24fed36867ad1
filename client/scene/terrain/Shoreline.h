#pragma once

// The edge of the water: two bands from where the land rises out of it, wide where that is flat and narrow where it is
// steep. In the one the water is so shallow that the ground is seen through it, in the other waves run towards the
// shore.

#include <array>
#include <map>
#include <vector>

#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"

class Shoreline {
public:
    void Clear();
    // One of the land's, with water up to that height. The material is that of the band.
    void AddTriangle(const Vector& a, const Vector& b, const Vector& c, float level, DataID material);
    // After all of them.
    void Build();
    // As the world matrix places the land.
    void DrawShallows(float level, const RefHandle<Texture>& ground);  // the picture of what lies below that water
    void DrawFoam(const RGBAColor& color);

private:
    struct Point {
        Vector place;
        Vector normal;  // the sum of those of the triangles
        uint32_t links[2];
        DataID material;
        bool isInChain = false;
    };
    struct Band {
        DataID id;
        RefHandle<MaterialInstance> material;
        std::vector<uint32_t> corners;
        IndexBuffer indices;
    };
    static constexpr uint32_t NoPoint = UINT32_MAX;

    uint32_t AddPoint(const Vector& place, DataID material);
    void Link(uint32_t a, uint32_t b);
    std::vector<uint32_t> WalkChain(uint32_t from);
    void AddBand(const std::vector<uint32_t>& chain, std::vector<struct ShoreVertex>& vertices);
    Band& BandOf(DataID material);

    std::vector<Point> points;
    std::map<std::array<int32_t, 3>, uint32_t> known;  // by places in millimetres
    std::vector<std::unique_ptr<Band>> bands;
    struct Shallows {
        std::vector<uint32_t> corners;
        IndexBuffer indices;
    };
    std::map<float, Shallows> shallows;  // by the waters' levels
    VertexBuffer vertices;
    Material clear;
};
