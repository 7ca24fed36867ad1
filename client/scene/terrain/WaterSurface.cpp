// How water is drawn: what lies below it, its own surface, what that gives back, and the foam at its edge.

#include <algorithm>

#include "client/render/RenderDevice.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "client/scene/terrain/LandVertices.h"

namespace {

using Argument = platform::TextureArgument;
using Operation = platform::TextureOperation;

constexpr uint32_t WithoutSky = 1;  // the pass in which materials leave out the sky that they are painted with

Waveform Drift(float speed) {
    return {Waveform::Kind::Speed, 0, 1, 0, speed};
}

// Small waves bend what is seen in the water: so much, a metre away. Who is near the surface sees little else, and
// would see nothing right.
float BendingFrom(float height) {
    constexpr float Most = 0.18f, Least = 0.02f, OfHeight = 0.08f;
    return std::clamp(height * OfHeight, Least, Most);
}

// The first stage moves the second one's coordinates, which are those of the screen.
MaterialLayer MakeBentLayer() {
    MaterialLayer layer;
    layer.writesDepth = 0;
    layer.cullMode = platform::CullMode::None;
    layer.SetSecondColor({1, 1, 1, 1});
    TextureRef& waves = layer.stages.emplace_back();
    waves.SetColor(Operation::BumpEnvironment, Argument::Texture, Argument::Current);
    waves.coordinates = 0;
    UVModifier size, drift;
    size.kind = UVModifier::Kind::Scale;
    size.waves[0] = size.waves[1] = Waveform(0.5f);
    drift.waves[0] = Drift(0.01f);
    drift.waves[1] = Drift(0.013f);
    layer.modifiers = {size, drift};
    TextureRef& picture = layer.stages.emplace_back();
    picture.SetColor(Operation::Modulate, Argument::Texture, Argument::Factor);
    picture.SetAlpha(Operation::SelectArgument1, Argument::Diffuse, Argument::Current);
    picture.SetAddress(platform::TextureAddress::Mirror);  // where waves bend it over the edge
    picture.coordinates = coordinate_source::Screen;
    return layer;
}

}  // namespace

void LandBlockRenderer::MakeWaterLayers() {
    lens.layers = {MakeBentLayer()};
    lens.layers[0].writesDepth = 1;
    mirror.layers = {MakeBentLayer()};
    mirror.layers[0].SetBlend(platform::BlendFactor::SourceAlpha, platform::BlendFactor::InverseSourceAlpha);
    // The picture was taken upside down.
    UVModifier turned, moved;
    turned.kind = UVModifier::Kind::Scale;
    // Here the wind roughens it, and there it lies smooth: so a wide water has more than one colour.
    TextureRef& gusts = mirror.layers[0].stages.emplace_back();
    gusts.SetColor(Operation::SelectArgument2, Argument::Texture, Argument::Current);
    gusts.SetAlpha(Operation::Modulate, Argument::Texture, Argument::Current);
    gusts.coordinates = 0;
    UVModifier wide, blown;
    wide.kind = UVModifier::Kind::Scale;
    wide.stage = blown.stage = 2;
    wide.waves[0] = Waveform(0.11f);
    wide.waves[1] = Waveform(0.17f);
    blown.waves[0] = Drift(0.004f);
    blown.waves[1] = Drift(0.002f);
    turned.stage = moved.stage = 1;
    turned.waves[0] = Waveform(1);
    turned.waves[1] = Waveform(-1);
    moved.waves[0] = Waveform(0);
    moved.waves[1] = Waveform(1);
    mirror.layers[0].modifiers.insert(mirror.layers[0].modifiers.end(), {turned, moved, wide, blown});
}

// Who looks down into water sees through it, and who looks over it sees the sky in it.
void LandBlockRenderer::ShineTowards(const Position& viewer) {
    constexpr float Steep = 0.42f, Flat = 0.85f;
    const Vector eye = viewer.frame.origin + LandDefs::BlockOffset(centre, viewer.cellId);
    if (std::exchange(shineTowards, eye) == eye) return;
    for (VertexBuffer* const buffer : {&waterVertices, &farWaterVertices}) {
        if (buffer->Count() == 0) continue;
        auto* vertex = reinterpret_cast<WaterVertex*>(buffer->LockVertices(0, buffer->Count()));
        for (uint32_t i = 0; i < buffer->Count(); i++, vertex++) {
            const Vector way = eye - vertex->position;
            const float flat = 1 - std::fabs(way.z) / std::max(way.Length(), Tolerance);
            vertex->shine = PackClamped({1, 1, 1, std::lerp(Steep, Flat, flat * flat * flat * flat)});
        }
        buffer->UnlockVertices(false);
    }
}

std::set<float> LandBlockRenderer::WaterLevels() const {
    std::set<float> levels;
    for (const auto& each : waters)
        levels.insert(each->level);
    for (const auto& patch : patches) {
        for (const FarWater& each : patch->waters)
            levels.insert(each.level);
    }
    return levels;
}

// That of one level, with a material for all of it, or each with its own.
void LandBlockRenderer::DrawWaterSurfaces(RenderFrame& frame, const LandPass& pass, float level, Material* material,
                                          const RGBAColor& color, uint32_t layers) {
    Material* const far = material ? material : farWaterMaterial ? farWaterMaterial->Drawn() : nullptr;
    if (far) {
        ForEachSeen(frame, pass, &Patch::waterBounds, [&](Patch& patch) {
            const auto part = std::ranges::find(patch.waters, level, &FarWater::level);
            if (part == patch.waters.end()) return;
            (void)farWaterVertices.DrawIndexedRange(patch.water, part->firstIndex, part->triangles,
                                                    {.material = *far, .pass = layers, .color = color});
        });
    }
    if (pass.isSimple) return;
    ClipPoint least, most;
    for (const auto& each : waters) {
        Material* const own = material ? material : each->material ? each->material->Drawn() : nullptr;
        if (own && each->level == level && frame.IsBoxVisible(each->bounds, least, most))
            waterVertices.DrawIndexed(each->indices, {.material = *own, .pass = layers, .color = color});
    }
}

bool LandBlockRenderer::FindWater(RenderFrame& frame, float level, ClipPoint& least, ClipPoint& most) {
    least = {1, 1};
    most = {-1, -1};
    if (!centre) return false;
    frame.SetOriginCell(centre);
    frame.SetWorldMatrix({});
    // Four corners after another make a square, and `side` times as many a column of squares.
    const auto look = [&](const VertexBuffer& vertices, uint32_t first, uint32_t count, uint32_t side) {
        const uint32_t column = 4 * (side - 1), block = 4 * side * side;
        for (uint32_t i = first; i < first + count; i += block) {
            ClipPoint low, high;
            const Vector corners[] = {vertices.Position(i), vertices.Position(i + column * side + 1),
                                      vertices.Position(i + block - 1), vertices.Position(i + column + 2)};
            if (corners[0].z != level || !frame.IsShapeVisible(corners, low, high)) continue;
            least = {std::min(least.x, low.x), std::min(least.y, low.y)};
            most = {std::max(most.x, high.x), std::max(most.y, high.y)};
        }
    };
    if (!waters.empty()) look(waterVertices, 0, waterVertices.Count(), WaterSquares);
    ForEachSeen(frame, {}, &Patch::waterBounds, [&](const Patch& patch) {
        look(farWaterVertices, patch.blocks.front().firstWater, static_cast<uint32_t>(patch.blocks.size()) * 4, 1);
    });
    return least.x < most.x;
}

void LandBlockRenderer::DrawWater(RenderFrame& frame, const WaterLook& look, const LandPass& pass) {
    RenderDevice* const device = RenderDevice::Get();
    if (!centre || !device) return;
    frame.SetOriginCell(centre);
    frame.SetWorldMatrix({});
    ShineTowards(frame.Viewer());
    for (const float level : WaterLevels()) {
        const auto known = std::ranges::find(look.views, level, &WaterView::level);
        const WaterView view = known == look.views.end() ? WaterView{level, {}, {}} : *known;
        device->SetBumpScale(0, BendingFrom(frame.Viewer().frame.origin.z - level));
        const auto drawBent = [&](Material& material, const RefHandle<Texture>& picture, const RGBAColor& color) {
            material.layers[0].stages[0].SetTexture(frame.ripples.Get());
            material.layers[0].stages[1].SetTexture(picture);
            DrawWaterSurfaces(frame, pass, level, &material, color, 0);
        };
        if (view.ground) drawBent(lens, view.ground, {});
        if (view.ground && look.isFromBelow) continue;  // a window to the air, and nothing else
        DrawWaterSurfaces(frame, pass, level, nullptr, view.reflection ? look.ownColor : look.color,
                          view.reflection ? WithoutSky : 0);
        if (view.reflection) drawBent(mirror, view.reflection, look.mirrorColor);
        if (!pass.isSimple && view.ground && look.hasShallows) shoreline.DrawShallows(level, view.ground);
    }
    if (!pass.isSimple && !look.isFromBelow && look.foam.a > 0) shoreline.DrawFoam(look.foam);
}
