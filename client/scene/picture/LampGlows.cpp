#include "client/scene/picture/LampGlows.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/effects/ParticleEmitter.h"
#include "client/render/geometry/Quads.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/land/LightInfo.h"
#include "client/scene/terrain/LandVertices.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

// --- which there are ------------------------------------------------------------------------------------------------

void LampGlows::Look(DataID block) {
    const auto land = block ? FetchData<LandBlock>(block) : RefHandle<LandBlock>();
    const auto info =
        land && land->blockInfoId ? FetchData<LandBlockInfo>(land->blockInfoId) : RefHandle<LandBlockInfo>();
    const auto lights = info && info->lightInfoId ? FetchData<LightInfo>(info->lightInfoId) : RefHandle<LightInfo>();
    for (size_t i = 0; lights && i < lights->lights.size() && found.size() < Most; i++) {
        const LightEntry& each = lights->lights[i];
        if (each.lists.empty())
            found.push_back({Position(block, Frame(each.light->position, {})), each.light->diffuse});
    }
}

void LampGlows::Update(const LandscapeDrawObject& land) {
    if (!land.Center()) return;
    const uint32_t middle = land.Center() | LandDefs::LandBlockIndex;
    const bool hasNone = centre == 0;
    if (std::exchange(centre, middle) != middle) {
        ring = 0;
        found.clear();
    }
    const int32_t last = land.DrawRadius() + land.Radius();
    while (ring <= last) {
        for (int32_t x = -ring; x <= ring; x++) {
            for (int32_t y = -ring; y <= ring; y += std::abs(x) == ring ? 1 : std::max(2 * ring, 1))
                Look(LandDefs::LandBlockIdAtOffset(centre, x, y));
        }
        if (ring++ == last) lamps = std::exchange(found, {});
        if (!hasNone) return;
    }
}

// --- the picture ----------------------------------------------------------------------------------------------------

bool LampGlows::Prepare() {
    if (!material) material = CopyMaterial(MapDataID(single::LampGlow, id_map::Singles));
    if (!material || vertices.Count() > 0) return static_cast<bool>(material);
    if (!vertices.Init(4 * Most, ParticleVertex::Format, false)) return false;
    FillQuads(quads, Most);
    return true;
}

void LampGlows::Draw(RenderFrame& frame, float darkness) {
    // Metres; and how a glow grows with the distance, so that it stays a few pixels wide.
    constexpr float Smallest = 0.35f, ByDistance = 0.006f, Near = 4, Far = 60;
    constexpr float Above = 0.003f;  // over far land, which is rough
    if (darkness <= 0 || lamps.empty() || !Prepare() || !material->Rebuild()) return;
    const Position& eye = frame.Viewer();
    auto* const first = reinterpret_cast<ParticleVertex*>(vertices.LockVertices(0, vertices.Count()));
    if (!first) return;
    ParticleVertex* out = first;
    for (const Lamp& each : lamps) {
        const Vector place = each.place.frame.origin + LandDefs::BlockOffset(eye.cellId, each.place.cellId);
        const Vector way = place - eye.frame.origin;
        const float distance = way.Length(), half = Smallest + ByDistance * distance;
        if (distance < Near || way.Dot(eye.frame.GetForward()) < 0) continue;
        const float share = darkness * std::min((distance - Near) / (Far - Near), 1.0f);
        const uint32_t color = PackClamped({each.color.r, each.color.g, each.color.b, share});
        const Vector right = way.Cross({0, 0, 1}).Normalized() * half, up = right.Cross(way).Normalized() * half;
        const Vector middle = place - way * std::min(half / distance, 0.5f) + Vector{0, 0, Above * distance};
        *out++ = {middle - right - up, {0, 0, 1}, color, 0, 1};
        *out++ = {middle + right - up, {0, 0, 1}, color, 1, 1};
        *out++ = {middle + right + up, {0, 0, 1}, color, 1, 0};
        *out++ = {middle - right + up, {0, 0, 1}, color, 0, 0};
    }
    vertices.UnlockVertices(false);
    const auto count = static_cast<uint32_t>(out - first);
    if (count == 0) return;
    frame.SetOriginCell(eye.cellId);
    frame.SetWorldMatrix({});
    (void)vertices.DrawIndexedRange(quads, 0, count / 2, {.material = *material->Drawn(), .highestIndex = count - 1});
}
