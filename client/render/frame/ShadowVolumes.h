#pragma once

// Shadows that things throw on everything: volumes of darkness, counted by the stencil. All of a frame share one array
// of vertices and one of indices; what finds no room throws no shadow.

#include <functional>
#include <vector>

#include "client/render/geometry/VertexBuffer.h"

class RenderFrame;

class ShadowVolumes {
public:
    static constexpr uint32_t MostCasters = 100, MostVertices = 40000, MostIndices = 60000;

    struct Volume {
        std::vector<Vector> vertices;
        std::vector<uint16_t> indices;  // triangles, closed, with their fronts outside
    };
    // Fills the volume for a light that shines along a direction; both are in the axes of the caster.
    using Build = std::function<void(const Vector& light, Volume& out)>;

    // As the world matrix places the caster, in the light that its lights were set up with last. False when the device,
    // or the player, wants no such shadows, and when there is no room.
    bool AddShadowCaster(const RenderFrame& frame, const Build& build);
    // Leaves so much of the light in them, or the ambient light, and forgets them.
    void DrawStencilShadows(RenderFrame& frame, const RGBAColor& light);
    void DrawStencilShadows(RenderFrame& frame);
    void Clear();
    // The player wants such shadows, and those that things throw on themselves.
    bool IsWanted() const;
    bool FallOnCasters() const;
    uint32_t CasterCount() const { return static_cast<uint32_t>(casters.size()); }

private:
    struct Caster {
        Matrix4 world;
        uint32_t firstIndex;
        uint32_t triangles;
    };
    void DrawCasters(RenderFrame& frame, platform::CullMode culling);

    std::vector<Caster> casters;
    uint32_t vertexCount = 0, indexCount = 0;
    VertexBuffer vertices;
    IndexBuffer indices;
    Material material;
    Volume scratch;
};
