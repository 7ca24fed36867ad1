/*
 * Collects the shadow volumes of a frame in shared buffers, then draws them into the stencil and
 * darkens what lies inside. AddShadowCaster takes the shadow direction that the frame's lights
 * hold at that moment, so the caster's lights must be set up first. DrawStencilShadows uses up the
 * collected casters and empties the list.
 */
#include "client/render/frame/ShadowVolumes.h"

#include <algorithm>

#include "client/render/frame/RenderFrame.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"

using platform::BlendFactor;
using platform::Compare;
using platform::CullMode;
using platform::StencilOperation;

namespace {

// A choice of the option; those behind the simple one have volumes.
constexpr uint32_t Simple = 1, Volumetric = 2;

uint32_t PlayersChoice() {
    const RenderDevice* const device = RenderDevice::Get();
    const Preferences* const preferences = Preferences::GetInstance();
    const Option* const option =
        preferences ? preferences->FindOption(OptionNamed("DynamicObjectShadows").key) : nullptr;
    // 0, which is less than Simple, when the device has no stencil or the option cannot be found.
    return device && device->Capabilities().stencil && option ? option->GetChoiceValue() : 0;
}

}  // namespace

bool ShadowVolumes::IsWanted() const {
    return PlayersChoice() > Simple;
}

bool ShadowVolumes::FallOnCasters() const {
    return PlayersChoice() > Volumetric;
}

void ShadowVolumes::Clear() {
    casters.clear();
    vertexCount = indexCount = 0;
}

bool ShadowVolumes::AddShadowCaster(const RenderFrame& frame, const Build& build) {
    if (!IsWanted() || casters.size() == MostCasters) return false;
    if (vertices.Count() == 0) {
        if (!vertices.Init(MostVertices, platform::VertexPosition)) return false;
        indices.Init(MostIndices);
        MaterialLayer& layer = material.layers.emplace_back(MakeScreenLayer({}, false));
        layer.stages.clear();
        // Keeps the picture as it is; the volumes leave their mark in the stencil alone.
        layer.SetBlend(BlendFactor::Zero, BlendFactor::One);
        layer.depthCompare = Compare::LessEqual;
    }
    Matrix4 toCaster;
    toCaster.InvertRotation3x3(frame.WorldMatrix());
    const Vector& light = frame.lights.ShadowDirection();
    scratch = {};
    // The rows of the inverse, weighted by the light's parts, turn its direction into the caster's
    // axes; normalizing brings the length back to 1.
    build((toCaster.Row(0) * light.x + toCaster.Row(1) * light.y + toCaster.Row(2) * light.z).Normalized(), scratch);
    const auto newVertices = static_cast<uint32_t>(scratch.vertices.size()),
               newIndices = static_cast<uint32_t>(scratch.indices.size());
    // After the shift below, an index past this volume's own vertices would reach into another
    // caster's.
    const bool isSound = std::ranges::all_of(scratch.indices, [&](uint16_t each) { return each < newVertices; });
    if (newIndices < 3 || !isSound || newVertices > MostVertices - vertexCount || newIndices > MostIndices - indexCount)
        return false;
    std::memcpy(vertices.LockVertices(vertexCount, newVertices), scratch.vertices.data(), newVertices * sizeof(Vector));
    vertices.UnlockVertices(false);
    uint16_t* const to = indices.LockIndices<uint16_t>() + indexCount;
    // With 8 vertices already there, index 2 becomes 10. The limit of 40000 vertices keeps the sum
    // within 16 bits.
    std::ranges::transform(scratch.indices, to,
                           [this](uint16_t each) { return static_cast<uint16_t>(each + vertexCount); });
    indices.UnlockIndices();
    // Comes before the counts go up, as firstIndex is where this caster begins.
    casters.push_back({frame.WorldMatrix(), indexCount, newIndices / 3});
    vertexCount += newVertices;
    indexCount += newIndices;
    return true;
}

void ShadowVolumes::DrawCasters(RenderFrame& frame, CullMode culling) {
    material.layers[0].cullMode = culling;
    for (const Caster& each : casters) {
        frame.SetWorldMatrixAsIs(each.world);
        vertices.DrawIndexedRange(indices, each.firstIndex, each.triangles, {.material = material});
    }
}

void ShadowVolumes::DrawStencilShadows(RenderFrame& frame) {
    DrawStencilShadows(frame, frame.lights.Ambient());
}

void ShadowVolumes::DrawStencilShadows(RenderFrame& frame, const RGBAColor& light) {
    RenderDevice* const device = RenderDevice::Get();
    if (casters.empty() || !device) return;
    // Backs behind what is seen count up, fronts behind it count down: what is left lies within a volume, even when the
    // eye does, too.
    device->SetStencilEnable(true);
    device->SetStencilFunc(Compare::Always);
    device->SetStencilMask(0xFFFFFFFF);
    device->SetStencilRef(0);
    // Counting up goes first: the other way round, the count would have to fall below 0.
    device->SetStencilZFail(StencilOperation::Increment);
    DrawCasters(frame, CullMode::CounterClockwise);
    device->SetStencilZFail(StencilOperation::Decrement);
    DrawCasters(frame, CullMode::Clockwise);

    // Passes where 0 is less than the count.
    device->SetStencilFunc(Compare::Less);
    device->SetStencilZFail(StencilOperation::Keep);
    // Zeroes the count while darkening, so a pixel is darkened once however many volumes hold it.
    // A light of 0.5 turns 0.8 into 0.4, under one volume or three.
    device->SetStencilPass(StencilOperation::Zero);
    (void)frame.DrawScreenTexture({}, light, BlendFactor::Zero, BlendFactor::SourceColor);
    device->SetStencilFunc(Compare::Always);
    device->SetStencilPass(StencilOperation::Keep);
    device->SetStencilEnable(false);
    Clear();
}
