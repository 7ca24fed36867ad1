#pragma once

// Draws what is no thing of the world: pictures over the whole target, lines, triangles.

#include <span>

#include "client/render/ScreenRegion.h"
#include "client/render/geometry/VertexBuffer.h"

// Without light or fog. The texture, if there is one, is multiplied by the layer's second colour.
MaterialLayer MakeScreenLayer(RefHandle<Texture> texture, bool hasAlpha);

// Four vertices, and the two triangles between them; the y is the distance.
bool FillQuad(VertexBuffer& vertices, const ClipPoint& topLeft, const ClipPoint& bottomRight, float u, float v);
void FillQuadIndices(IndexBuffer& indices);

class ScreenPainter {
public:
    struct Corner {
        Vector place;
        float u = 0, v = 0;
    };

    [[nodiscard]] bool Init();

    // Half a unit to each side of the middle, with all of a texture; and how four such corners make two triangles.
    VertexBuffer& UnitQuad() { return unit; }
    IndexBuffer& QuadIndices() { return quad; }

    // Over all of the device's clip space, as the matrices have it. Without a texture it is the colour alone.
    bool DrawScreenTexture(RefHandle<Texture> texture, const RGBAColor& color, platform::BlendFactor source,
                           platform::BlendFactor destination);
    // A part of that space, at a depth from 0 to 1.
    bool DrawScreenQuad(const ClipPoint& least, const ClipPoint& most, float depth, RefHandle<Texture> texture,
                        const RGBAColor& color, platform::BlendFactor source, platform::BlendFactor destination,
                        bool isDepthTested);
    // These have their places as the world matrix gives them.
    bool DrawLine(const Vector& from, const Vector& to, const RGBAColor& color, bool isDepthTested);
    bool DrawTriangle(const Corner (&corners)[3], RefHandle<Texture> texture, const RGBAColor& color,
                      bool isDepthTested);
    // All of a flat piece, without a texture.
    bool DrawPolygon(std::span<const Vector> corners, const RGBAColor& color, bool isDepthTested);

private:
    bool Draw(platform::Primitive type, std::span<const Corner> places, RefHandle<Texture> texture,
              const RGBAColor& color, bool isDepthTested,
              platform::BlendFactor source = platform::BlendFactor::SourceAlpha,
              platform::BlendFactor destination = platform::BlendFactor::InverseSourceAlpha);

    Material material;
    VertexBuffer screen, unit, corners;
    IndexBuffer quad;
};
