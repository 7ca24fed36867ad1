#include "client/scene/picture/Precipitation.h"

#include <algorithm>
#include <numbers>

#include "client/data/FetchData.h"
#include "client/render/effects/ParticleEmitter.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/terrain/LandVertices.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"
#include "core/Random.h"

namespace {

constexpr uint32_t Tables = 0x40000002, MaterialKeys[] = {0x4000000F, 0x40FF0003, 0x40FF0004};
constexpr RGBAColor DropColor{0.9f, 0.9f, 1, 0.45f};

// Metres and seconds. Drops are the denser the nearer the viewer they fall.
constexpr float Reach = 65, Height = 26, Speed = 42, Streak = 2.4f;
constexpr float SplashesWithin = 18, RingsWithin = 35, SplashTime = 0.16f, RingTime = 0.5f;

// Two triangles between four corners, the first of which has the texture's lower left.
void AddQuad(ParticleVertex*& out, const Vector& corner, const Vector& right, const Vector& up, uint32_t low,
             uint32_t high) {
    constexpr Vector Up{0, 0, 1};
    *out++ = {corner, Up, low, 0, 1};
    *out++ = {corner + right, Up, low, 1, 1};
    *out++ = {corner + right + up, Up, high, 1, 0};
    *out++ = {corner + up, Up, high, 0, 0};
}

}  // namespace

bool Precipitation::Prepare() {
    constexpr uint32_t MostQuads = MostDrops + MostSplashes;
    if (vertices.Count() > 0) return true;
    for (size_t i = 0; i < materials.size(); i++)
        materials[i] = CopyMaterial(MapDataID(MaterialKeys[i], Tables));
    if (!vertices.Init(4 * MostQuads, ParticleVertex::Format, false)) return false;
    quads.Init(6 * MostQuads, 2, true, false);
    for (uint32_t i = 0; i < MostQuads; i++) {
        constexpr uint32_t Corners[] = {0, 1, 2, 0, 2, 3};
        for (uint32_t j = 0; j < std::size(Corners); j++)
            quads.SetIndex(6 * i + j, 4 * i + Corners[j]);
    }
    quads.UnlockIndices();
    return true;
}

// --- falling --------------------------------------------------------------------------------------------------------

bool Precipitation::FindLanding(const LandscapeDrawObject& land, Position& place, bool& isWater) {
    constexpr float Above = 60, Below = 200;
    if (!place.AdjustToOutside()) return false;
    const LandCell* const cell = land.FindCell(place.cellId);
    if (!cell) return false;
    Vector& origin = place.frame.origin;
    Ray down;
    down.SetFromDelta({origin.x, origin.y, std::max(origin.z, cell->maxHeight) + Above}, {0, 0, -Above - Below});
    sight.followsPortals = 0;
    sight.SetStartRay(down, place.cellId);
    if (!TraceLineOfSight(sight) || sight.result != LOSParameters::Result::Blocked) return false;
    origin.z = down.origin.z - sight.resultRay.length;
    Plane water;
    isWater = cell->GetWaterPlane(water) && water.Distance(origin) < 0;
    if (isWater) water.SolveZ(origin);
    return true;
}

bool Precipitation::Restart(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind, Drop& drop) {
    constexpr float Gravity = 9.8f, Scatter = 0.5f;
    const float away = RandomFloat(0, Reach), heading = RandomFloat(0, 2 * std::numbers::pi_v<float>);
    drop.ground = viewer;
    drop.ground.frame.origin += Vector{std::sin(heading), std::cos(heading), 0} * away;
    drop.isThere = FindLanding(land, drop.ground, drop.isOnWater);
    drop.direction =
        (wind + Vector{RandomFloat(-Scatter, Scatter), RandomFloat(-Scatter, Scatter), -Gravity}).Normalized();
    return drop.isThere;
}

void Precipitation::AddSplash(const Position& viewer, const Drop& drop) {
    const float away = drop.ground.HorizontalDistance(viewer);
    if (away > (drop.isOnWater ? RingsWithin : SplashesWithin)) return;
    splashes[nextSplash] = {drop.ground, updateTime, drop.isOnWater};
    nextSplash = (nextSplash + 1) % splashes.size();
}

void Precipitation::Update(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind,
                           float intensity) {
    constexpr uint32_t MostNew = 150;  // in a frame: each asks what stands above its place
    const double now = GameClock::GameTime();
    const auto seconds = static_cast<float>(now - std::exchange(updateTime, now));
    count = static_cast<uint32_t>(std::clamp(intensity, 0.0f, 1.0f) * MostDrops);
    if (drops.size() < count) drops.resize(count);
    uint32_t restarted = 0;
    for (Drop& each : std::span(drops).first(count)) {
        if (each.isThere) {
            each.above -= Speed * seconds;
            if (each.above > 0) continue;
            AddSplash(viewer, each);
            each.isThere = false;
        }
        const bool isNew = each.above == 0;
        if (restarted++ >= MostNew || !Restart(land, viewer, wind, each)) continue;
        each.above = isNew ? RandomFloat(0, Height) : std::max(each.above + Height, 1.0f);
    }
}

// --- the picture ----------------------------------------------------------------------------------------------------

uint32_t Precipitation::WriteStreaks(const Frame& eye, uint32_t cell, const RGBAColor& light,
                                     ParticleVertex* out) const {
    constexpr float WidthByDistance = 0.0011f, Thinnest = 0.004f;
    const uint32_t low =
        PackClamped({DropColor.r * light.r, DropColor.g * light.g, DropColor.b * light.b, DropColor.a});
    const uint32_t high = low & 0xFFFFFF;
    uint32_t written = 0;
    for (const Drop& each : std::span(drops).first(count)) {
        if (!each.isThere) continue;
        const Vector ground = each.ground.frame.origin + LandDefs::BlockOffset(cell, each.ground.cellId);
        const Vector bottom = ground - each.direction * each.above;
        const float width = std::max(Thinnest, WidthByDistance * (bottom - eye.origin).Length());
        const Vector side = eye.GetRight() * width;
        AddQuad(out, bottom - side, side * 2, each.direction * -Streak, low, high);
        written++;
    }
    return written;
}

uint32_t Precipitation::WriteSplashes(const Frame& eye, uint32_t cell, const RGBAColor& light, bool onWater,
                                      ParticleVertex* out) const {
    const float lasts = onWater ? RingTime : SplashTime;
    uint32_t written = 0;
    for (const Splash& each : splashes) {
        const auto age = static_cast<float>(updateTime - each.time) / lasts;
        if (each.time < 0 || each.isOnWater != onWater || age > 1) continue;
        const float size = onWater ? 0.05f + 0.3f * age : 0.05f + 0.08f * age;
        const uint32_t color = PackClamped({light.r, light.g, light.b, 0.5f * (1 - age)});
        const Vector place = each.place.frame.origin + LandDefs::BlockOffset(cell, each.place.cellId);
        const Vector right = onWater ? Vector{size, 0, 0} : eye.GetRight() * size;
        const Vector up = onWater ? Vector{0, size, 0} : Vector{0, 0, size};
        const Vector middle = onWater ? right + up : right;
        AddQuad(out, place + Vector{0, 0, 0.01f} - middle, right * 2, up * 2, color, color);
        written++;
    }
    return written;
}

void Precipitation::Draw(RenderFrame& frame, const RGBAColor& light) {
    if (count == 0 || !Prepare()) return;
    const uint32_t cell = frame.Viewer().cellId;
    const Frame& eye = frame.Viewer().frame;
    auto* const room = reinterpret_cast<ParticleVertex*>(vertices.LockVertices(0, vertices.Count()));
    if (!room) return;
    uint32_t ends[BatchCount];
    ends[Streaks] = WriteStreaks(eye, cell, light, room);
    ends[Drops] = ends[Streaks] + WriteSplashes(eye, cell, light, false, room + 4 * ends[Streaks]);
    ends[Rings] = ends[Drops] + WriteSplashes(eye, cell, light, true, room + 4 * ends[Drops]);
    vertices.UnlockVertices(false);
    frame.SetOriginCell(cell);
    frame.SetWorldMatrix({});
    uint32_t first = 0;
    for (size_t i = 0; i < BatchCount; i++) {
        const uint32_t begin = std::exchange(first, ends[i]);
        if (begin == ends[i] || !materials[i] || !materials[i]->Rebuild()) continue;
        (void)vertices.DrawIndexedRange(quads, 6 * begin, 2 * (ends[i] - begin),
                                        {.material = *materials[i]->Drawn(), .highestIndex = 4 * ends[Rings] - 1});
    }
}
