/*
 * Gathers the lamps that stand on the land around the viewer and draws them as glowing cards
 * turned to the eye. Update walks outward from the centre block in rings and collects into
 * `found`; `lamps`, which Draw reads, is replaced only when the walk is whole, so the old glows
 * stay meanwhile. Draw makes its material and buffers at first use and writes the corners anew
 * each time.
 */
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
    // A block of 0, or one that lacks a link of this chain, ends with null lights, and the loop
    // below then does nothing.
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
    // At the first call, or after Clear, all rings are searched at once. Later a call looks at a
    // single ring, so that a step into another block costs little in one frame.
    const bool hasNone = centre == 0;
    if (std::exchange(centre, middle) != middle) {
        ring = 0;
        found.clear();
    }
    const int32_t last = land.DrawRadius() + land.Radius();
    while (ring <= last) {
        for (int32_t x = -ring; x <= ring; x++) {
            // The two outer columns take each y, the others only both ends: ring 2 has 5 + 3 * 2 +
            // 5 = 16 blocks, none met twice. As rings go outward, the limit in Look leaves out the
            // farthest lamps.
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

void LampGlows::Draw(RenderFrame& frame, float darkness, std::span<const Light* const> inRooms) {
    // Metres; and how a glow grows with the distance, so that it stays a few pixels wide.
    constexpr float Smallest = 0.35f, ByDistance = 0.006f, Near = 4, Far = 60;
    constexpr float Above = 0.003f;  // over far land, which is rough
    constexpr float InRoom = 0.1f;   // of its strength
    constexpr float Thin = 0.12f;    // before the lamp, no more: walls hide what shines behind them
    const bool isDark = darkness > 0 && !lamps.empty();
    if ((!isDark && inRooms.empty()) || !Prepare() || !material->Rebuild()) return;
    const Position& eye = frame.Viewer();
    auto* const first = reinterpret_cast<ParticleVertex*>(vertices.LockVertices(0, vertices.Count()));
    if (!first) return;
    ParticleVertex *out = first, *const end = first + vertices.Count();
    const auto wayTo = [&eye](const Vector& place, uint32_t cell) {
        return place + LandDefs::BlockOffset(eye.cellId, cell) - eye.frame.origin;
    };
    const auto add = [&](const Vector& way, const RGBAColor& light, float share, float mostBefore) {
        const float distance = way.Length(), half = Smallest + ByDistance * distance;
        if (share <= 0 || way.Dot(eye.frame.GetForward()) < 0 || out == end) return;
        const uint32_t color = PackClamped({light.r, light.g, light.b, share});
        const Vector right = way.Cross({0, 0, 1}).Normalized() * half, up = right.Cross(way).Normalized() * half;
        // A lamp 100 metres off has a half side of 0.35 + 0.6 = 0.95, and its card stands as far
        // before it, unless `mostBefore` is less. The 0.5 keeps a near card from coming closer to
        // the eye than half the way.
        const float before = std::min(std::min(half, mostBefore) / distance, 0.5f);
        const Vector middle = eye.frame.origin + way * (1 - before) + Vector{0, 0, Above * distance};
        *out++ = {middle - right - up, {0, 0, 1}, color, 0, 1};
        *out++ = {middle + right - up, {0, 0, 1}, color, 1, 1};
        *out++ = {middle + right + up, {0, 0, 1}, color, 1, 0};
        *out++ = {middle - right + up, {0, 0, 1}, color, 0, 0};
    };
    // These come first, so when the buffer is full it is lamps outside that are dropped. Lights
    // that are no points get a share of 0, which `add` skips.
    for (const Light* const each : inRooms) {
        const float strength = each->kind == LightKind::Point ? each->GetIntensityAt(0) * each->colorScale : 0;
        add(wayTo(each->position, each->cellId), each->diffuse, InRoom * strength, Thin);
    }
    for (const Lamp& each : lamps) {
        const Vector way = wayTo(each.place.frame.origin, each.place.cellId);
        // Nearer than 4 metres the share is negative and nothing is drawn; at 32 metres it is (32
        // - 4) / 56, half the darkness; from 60 on it is the whole.
        add(way, each.color, darkness * std::min((way.Length() - Near) / (Far - Near), 1.0f), Far);
    }
    vertices.UnlockVertices(false);
    const auto count = static_cast<uint32_t>(out - first);
    if (count == 0) return;
    frame.SetOriginCell(eye.cellId);
    frame.SetWorldMatrix({});
    (void)vertices.DrawIndexedRange(quads, 0, count / 2, {.material = *material->Drawn(), .highestIndex = count - 1});
}
