/*
 * Lets drops fall around the viewer and draws each as a thin streak turned towards him. Update
 * advances the drops, places new ones through Place and FindLanding, and reports landings nearby
 * to the water effects. Draw then has WriteStreaks turn the same drops into quads, so it shows the
 * state that the last Update left. A drop is kept as its landing place, its direction and the way
 * it still has to go, so the costly search for the ground is needed only when it gets a new place.
 */
#include "client/scene/picture/Precipitation.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "client/data/FetchData.h"
#include "client/render/geometry/Quads.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/picture/WaterEffects.h"
#include "client/scene/terrain/LandVertices.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"
#include "core/Random.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

namespace {

constexpr RGBAColor DropColor{1.3f, 1.3f, 1.4f, 0.45f};  // of the air's

// Metres and seconds. Drops are the denser the nearer the viewer they fall.
constexpr float Reach = 65, Height = 26, Speed = 42, StreakLength = 2.4f;
constexpr float SplashesWithin = 18, RingsWithin = 35;

struct DropVertex {
    static constexpr uint32_t Format = 0x142;
    Vector place;
    uint32_t color;
    float u, v;
};
static_assert(sizeof(DropVertex) == 24);

}  // namespace

// The filled vertex buffer is the sign that this was done. The indices are written once for the
// greatest number of drops, and Draw uses as much of them as it needs.
bool Precipitation::Prepare() {
    if (vertices.Count() > 0) return true;
    material = CopyMaterial(MapDataID(single::Rain, id_map::Singles));
    if (!vertices.Init(4 * MostDrops, DropVertex::Format, false)) return false;
    FillQuads(quads, MostDrops);
    return true;
}

// --- falling --------------------------------------------------------------------------------------------------------

bool Precipitation::FindLanding(const LandscapeDrawObject& land, Position& place, bool& isWater) {
    // The search starts 60 metres above the place or the cell's highest ground, whichever is
    // higher, so that roofs and trees can catch the drop, and goes 260 metres down.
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
    // A ray from height 100 that is stopped after 70 metres puts the landing at 30.
    origin.z = down.origin.z - sight.resultRay.length;
    // A hit below the water's plane means that the drop meets the water first, so the landing is
    // lifted to the surface.
    Plane water;
    isWater = cell->GetWaterPlane(water) && water.Distance(origin) < 0;
    if (isWater) water.SolveZ(origin);
    return true;
}

bool Precipitation::Place(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind, Drop& drop) {
    constexpr float Scatter = 0.5f;
    // Even in distance and not in area: as many fall between 0 and 10 metres as between 50 and 60,
    // which makes them denser near the viewer.
    const float away = RandomFloat(0, Reach), heading = RandomFloat(0, 2 * std::numbers::pi_v<float>);
    drop.ground = viewer;
    drop.ground.frame.origin += Vector{std::sin(heading), std::cos(heading), 0} * away;
    drop.direction = WayIn(wind + Vector{RandomFloat(-Scatter, Scatter), RandomFloat(-Scatter, Scatter), 0});
    return FindLanding(land, drop.ground, drop.isOnWater);
}

void Precipitation::Update(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind, float intensity,
                           WaterEffects& effects) {
    constexpr uint32_t MostMoved = 150;  // in a frame: each asks what stands above its place
    constexpr float Moving = 0.1f;       // of those that have landed; the others fall again where they did
    const double now = GameClock::GameTime();
    const auto seconds = static_cast<float>(now - std::exchange(updateTime, now));
    count = static_cast<uint32_t>(std::clamp(intensity, 0.0f, 1.0f) * MostDrops);
    if (drops.size() < count) drops.resize(count);
    uint32_t moved = 0;
    for (Drop& each : std::span(drops).first(count)) {
        each.above -= Speed * seconds;
        if (each.isThere && each.above > 0) continue;
        // A drop without a place counts as out of reach: it causes no effects and is sure to ask
        // for a place below.
        const float away = each.isThere ? each.ground.HorizontalDistance(viewer) : Reach;
        if (away < SplashesWithin) effects.Add(WaterEffects::Splashes, each.ground);
        if (away < RingsWithin && each.isOnWater) effects.Add(WaterEffects::Rings, each.ground);
        if (away >= Reach || RandomFloat(0, 1) < Moving) {
            const bool isNew = !each.isThere;
            // Beyond the limit Place is not called and the drop is left out until a later frame
            // has room for it. The same happens where no ground was found.
            each.isThere = moved++ < MostMoved && Place(land, viewer, wind, each);
            // Spreads new drops over the height, or they would all come down in step.
            if (isNew) each.above = -RandomFloat(0, Height);
        }
        // Brings the way left back above 0 and to at most Height, even after a long frame: -30
        // becomes -30 + 26 * 2 = 22.
        each.above += Height * (std::floor(-each.above / Height) + 1);
    }
}

// --- the picture ----------------------------------------------------------------------------------------------------

uint32_t Precipitation::WriteStreaks(const Position& eye, const RGBAColor& air) {
    constexpr float WidthByDistance = 0.0011f, Thinnest = 0.004f;
    constexpr float Near = 1.5f, Clear = 6;  // what falls before one's nose is not seen
    constexpr float Overhead = 8;
    // Transparency is 0 here: the upper end of a streak uses this colour as it is, and the lower
    // end gets its strength added further down.
    const uint32_t color = PackClamped({DropColor.r * air.r, DropColor.g * air.g, DropColor.b * air.b, 0});
    auto* const begin = reinterpret_cast<DropVertex*>(vertices.LockVertices(0, vertices.Count()));
    DropVertex* vertex = begin;
    // If the buffer could not be locked, nothing is gone through and the result is 0.
    for (const Drop& each : std::span(drops).first(begin ? count : 0)) {
        if (!each.isThere) continue;
        const Vector ground = each.ground.frame.origin + LandDefs::BlockOffset(eye.cellId, each.ground.cellId);
        Vector bottom = ground - each.direction * each.above;
        // From a tower one sees those that are still as high up as he.
        const float fall = -each.direction.z * Height;
        // Lifts by whole falls, so the drop keeps its phase: with the eye at 50, a bottom at 5 and
        // a fall of 26, floor(53 / 26) = 2 falls bring it to 57.
        bottom.z += fall * std::max(std::floor((eye.frame.origin.z + Overhead - bottom.z) / fall), 0.0f);
        const Vector top = bottom - each.direction * StreakLength;
        const float distance = (bottom - eye.frame.origin).HorizontalLength();
        // At 3.75 metres this is half of the full strength, at 1.5 or less nothing.
        const float strength = DropColor.a * std::clamp((distance - Near) / (Clear - Near), 0.0f, 1.0f);
        const uint32_t low = color | static_cast<uint32_t>(strength * 255) << 24;
        // From about 3.6 metres on, streaks widen with the distance, so that far ones do not
        // become too thin to see.
        const Vector side = eye.frame.GetRight() * std::max(Thinnest, WidthByDistance * distance);
        *vertex++ = {bottom - side, low, 0, 1};
        *vertex++ = {bottom + side, low, 1, 1};
        *vertex++ = {top + side, color, 1, 0};
        *vertex++ = {top - side, color, 0, 0};
    }
    if (begin) vertices.UnlockVertices(false);
    return static_cast<uint32_t>(vertex - begin) / 4;
}

void Precipitation::Draw(RenderFrame& frame, const RGBAColor& air) {
    if (count == 0 || !Prepare() || !material || !material->Rebuild()) return;
    const uint32_t written = WriteStreaks(frame.Viewer(), air);
    // Also keeps the highest index below from wrapping around at 0 streaks.
    if (written == 0) return;
    frame.SetOriginCell(frame.Viewer().cellId);
    frame.SetWorldMatrix({});
    (void)vertices.DrawIndexedRange(quads, 0, 2 * written,
                                    {.material = *material->Drawn(), .highestIndex = 4 * written - 1});
}
