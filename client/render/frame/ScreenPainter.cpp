/*
 * Draws pictures, quads, lines and polygons with one shared material of a single layer. Init makes
 * that layer and the ready quads, so it has to succeed before the first draw. Each draw sets the
 * blend, depth test, alpha operation and texture it needs, then takes the texture out again.
 * Whole-screen pictures use a ready quad, while the other shapes go through Draw, which copies
 * their corners into a buffer that grows on demand.
 */
#include "client/render/frame/ScreenPainter.h"

using platform::BlendFactor;
using platform::Compare;

using Operation = platform::TextureOperation;

namespace {

// What was drawn into a texture is opaque, whatever its alpha.
bool HasAlpha(const RefHandle<Texture>& texture) {
    const platform::GraphicsImage* const image = texture ? texture->GetImage() : nullptr;
    // A missing texture or image counts as having alpha.
    return !image || image->Description().use != platform::ImageDescription::Use::RenderTarget;
}

constexpr uint32_t Format = platform::VertexPosition | 1 << platform::VertexSetShift;
// Corners are copied into the buffer as raw bytes, so their size must match the format: three
// floats of place and two of texture, 12 + 8.
static_assert(sizeof(ScreenPainter::Corner) == 20);

}  // namespace

MaterialLayer MakeScreenLayer(RefHandle<Texture> texture, bool hasAlpha) {
    using Argument = platform::TextureArgument;
    MaterialLayer layer;
    layer.features = shader_feature::NoFog;
    layer.SetBlend(BlendFactor::SourceAlpha, BlendFactor::InverseSourceAlpha);
    layer.depthCompare = Compare::Always;
    layer.writesDepth = 0;
    layer.cullMode = platform::CullMode::None;
    layer.diffuse = {1, 1, 1, 1};
    TextureRef& stage = layer.stages.emplace_back();
    stage.SetColor(Operation::Modulate, Argument::Texture, Argument::Factor);
    // Without alpha the second argument is taken, the factor's: a colour with alpha 0.5 still
    // makes an opaque picture half transparent.
    stage.SetAlpha(hasAlpha ? Operation::Modulate : Operation::SelectArgument2, Argument::Texture, Argument::Factor);
    stage.SetAddress(platform::TextureAddress::Clamp);
    stage.SetFilter(platform::TextureFilter::Point);
    stage.SetTexture(std::move(texture));
    return layer;
}

bool FillQuad(VertexBuffer& vertices, const ClipPoint& topLeft, const ClipPoint& bottomRight, float u, float v) {
    if (!vertices.Init(4, Format)) return false;
    // Top left, top right, bottom left, bottom right: the order that FillQuadIndices counts on. A
    // u of 0.5 would show the left half of the texture.
    const ScreenPainter::Corner corners[] = {{{topLeft.x, 0, topLeft.y}, 0, 0},
                                             {{bottomRight.x, 0, topLeft.y}, u, 0},
                                             {{topLeft.x, 0, bottomRight.y}, 0, v},
                                             {{bottomRight.x, 0, bottomRight.y}, u, v}};
    std::memcpy(vertices.LockVertices(0, 4), corners, sizeof corners);
    vertices.UnlockVertices(true);
    return true;
}

void FillQuadIndices(IndexBuffer& indices) {
    // The two triangles share the edge from 1 to 2 and turn the same way.
    constexpr uint16_t corners[] = {0, 2, 1, 1, 2, 3};
    indices.Init(std::size(corners));
    std::memcpy(indices.LockIndices<uint16_t>(), corners, sizeof corners);
    indices.UnlockIndices();
}

bool ScreenPainter::Init() {
    material.layers.assign(1, MakeScreenLayer({}, true));
    FillQuadIndices(quad);
    return FillQuad(screen, {-1, 1}, {1, -1}, 1, 1) && FillQuad(unit, {-0.5f, 0.5f}, {0.5f, -0.5f}, 1, 1) &&
           corners.Init(3, Format, false);
}

bool ScreenPainter::DrawScreenTexture(RefHandle<Texture> texture, const RGBAColor& color, BlendFactor source,
                                      BlendFactor destination) {
    MaterialLayer& layer = material.layers[0];
    layer.SetBlend(source, destination);
    layer.depthCompare = Compare::Always;
    // Has to be asked before the texture is moved away below.
    layer.stages[0].alphaOperation = HasAlpha(texture) ? Operation::Modulate : Operation::SelectArgument2;
    layer.stages[0].SetTexture(std::move(texture));
    const bool isDrawn = screen.DrawIndexed(quad, {.material = material, .color = color});
    // Lets go of the texture, which the painter would otherwise hold until a later draw.
    layer.stages[0].SetTexture({});
    return isDrawn;
}

bool ScreenPainter::Draw(platform::Primitive type, std::span<const Corner> places, RefHandle<Texture> texture,
                         const RGBAColor& color, bool isDepthTested, BlendFactor source, BlendFactor destination) {
    const auto count = static_cast<uint32_t>(places.size());
    // The buffer grows but does not shrink: after a fan of 10 corners, a line uses just the first
    // two places.
    if (count == 0 || (corners.Count() < count && !corners.Init(count, Format, false))) return false;
    std::memcpy(corners.LockVertices(0, count), places.data(), places.size_bytes());
    corners.UnlockVertices(false);
    MaterialLayer& layer = material.layers[0];
    layer.SetBlend(source, destination);
    layer.depthCompare = isDepthTested ? Compare::LessEqual : Compare::Always;
    // Set each time, since DrawScreenTexture may have left the other operation behind.
    layer.stages[0].alphaOperation = Operation::Modulate;
    layer.stages[0].SetTexture(std::move(texture));
    layer.stages[0].SetFilter(
        platform::TextureFilter::Linear);  // a picture of any size, unlike one of the screen's own
    const bool isDrawn =
        corners.DrawRange(0, PrimitiveCount(type, count), {.material = material, .color = color, .type = type});
    // DrawScreenTexture does not set the filter and counts on finding Point.
    layer.stages[0].SetFilter(platform::TextureFilter::Point);
    layer.stages[0].SetTexture({});
    return isDrawn;
}

bool ScreenPainter::DrawScreenQuad(const ClipPoint& least, const ClipPoint& most, float depth,
                                   RefHandle<Texture> texture, const RGBAColor& color, BlendFactor source,
                                   BlendFactor destination, bool isDepthTested) {
    // Zigzag order for a strip: corners 0, 1, 2 and 1, 2, 3 make the triangles. The upper edge is
    // most.y and gets a v of 0, so the picture stands upright.
    const Corner places[] = {{{least.x, depth, most.y}, 0, 0},
                             {{most.x, depth, most.y}, 1, 0},
                             {{least.x, depth, least.y}, 0, 1},
                             {{most.x, depth, least.y}, 1, 1}};
    return Draw(platform::Primitive::TriangleStrip, places, std::move(texture), color, isDepthTested, source,
                destination);
}

bool ScreenPainter::DrawLine(const Vector& from, const Vector& to, const RGBAColor& color, bool isDepthTested) {
    const Corner ends[] = {{from}, {to}};
    return Draw(platform::Primitive::LineList, ends, {}, color, isDepthTested);
}

bool ScreenPainter::DrawTriangle(const Corner (&places)[3], RefHandle<Texture> texture, const RGBAColor& color,
                                 bool isDepthTested) {
    return Draw(platform::Primitive::TriangleList, places, std::move(texture), color, isDepthTested);
}

bool ScreenPainter::DrawPolygon(std::span<const Vector> places, const RGBAColor& color, bool isDepthTested) {
    std::vector<Corner> fan;
    for (const Vector& place : places)
        fan.push_back({place});
    // A fan spreads from the first corner, so the places must go round a convex outline; 5 of them
    // give 3 triangles.
    return places.size() >= 3 && Draw(platform::Primitive::TriangleFan, fan, {}, color, isDepthTested);
}
