/*
 * Scatters particles along the outlines of things near the viewer, by chance, at rates that hold
 * for a second. Begin measures the time that has passed and moves the systems to the viewer.
 * AddThings then finds the water level and the rain at the place of a thing and hands its edges to
 * AddEdge, which decides what comes from where. Begin has to come first, since the counts follow
 * from its time.
 */
#include "client/scene/picture/WaterEffects.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/world/LandscapeGrid.h"
#include "core/GameClock.h"
#include "core/Random.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

namespace {

constexpr uint32_t Keys[] = {single::RainSplash, single::Bubbles, single::WaterRings};
constexpr float SeenWithin = 35;  // metres

// So many a second: for each metre of an outline, and for each place at which it meets the water.
constexpr float SplashesByMetre = 14, BubblesByMetre = 1.2f, RingsByPlace = 0.7f;

}  // namespace

struct WaterEffects::Surroundings {
    uint32_t cellId;
    float level;     // of the water there
    float rain;      // 0: none falls
    Vector fall;     // its way
    float liveness;  // 0 for what never moves by itself
};

void WaterEffects::Begin(const RenderFrame& frame) {
    constexpr double Longest = 0.1;
    const double now = GameClock::GameTime();
    // The first call, or one after a long halt, counts as a tenth of a second, so that no burst
    // follows. A clock that runs back counts as no time.
    passed = static_cast<float>(std::clamp(now - std::exchange(updateTime, now), 0.0, Longest));
    const Position& viewer = frame.Viewer();
    for (size_t i = 0; i < KindCount; i++) {
        // A system that could not be had is asked for again in the next frame.
        if (!systems[i]) systems[i] = ParticleSystem::Acquire(MapDataID(Keys[i], id_map::Singles), false);
        if (systems[i]) systems[i]->Place(frame.FrameNumber(), Position(viewer.cellId, Frame(viewer.frame.origin, {})));
    }
}

void WaterEffects::AddEdge(const OutlineEdge& edge, const Surroundings& around) {
    constexpr float Shortest = 0.05f, Deep = 0.2f, Across = 0.4f;
    const Vector way = edge.to - edge.from;
    const float length = way.Length();
    if (length < Shortest) return;
    const auto add = [&](Kind kind, float part) {
        Add(kind, Position(around.cellId, Frame(edge.from + way * part, {})));
    };
    // However long a frame takes, there are as many.
    const auto countOf = [this](float aSecond) {
        constexpr float MostAtOnce = 12;
        // The random part makes up for the fraction that is cut off: 14 a second in a frame of
        // 0.02 seconds is 0.28, so about 28 such frames in 100 give one.
        return static_cast<uint32_t>(std::min(aSecond * passed + RandomFloat(0, 1), MostAtOnce));
    };

    // Heights above the water. With -0.5 and 1.5 the edge meets it at -0.5 / -2, a quarter of the
    // way.
    const float from = edge.from.z - around.level, to = edge.to.z - around.level;
    if (from * to < 0 && countOf(RingsByPlace * (1 + around.liveness)) > 0) add(Rings, from / (from - to));
    for (uint32_t i = countOf(BubblesByMetre * length * around.liveness); i > 0; i--) {
        const float part = RandomFloat(0, 1);
        if (std::lerp(from, to, part) < -Deep) add(Bubbles, part);
    }
    // The edge has to face the rain and not run along it: if fall has length one, the cosine
    // between the two must stay below 0.6.
    const bool isHit = edge.normal.Dot(around.fall) < 0 && 1 - std::fabs(way.Dot(around.fall)) / length > Across;
    for (uint32_t i = isHit ? countOf(SplashesByMetre * length * around.rain) : 0; i > 0; i--) {
        const float part = RandomFloat(0, 1);
        if (std::lerp(from, to, part) > 0) add(Splashes, part);
    }
}

void WaterEffects::AddThings(const RenderFrame& frame, const LandscapeGrid& land, const std::vector<DrawItem>& things,
                             float rain, const Vector& fall) {
    // Where there is no water, its level lies so deep that edges count as above it, and neither
    // rings nor bubbles come.
    constexpr float HardRain = 0.4f, NoWater = -1e6f;
    for (const DrawItem& each : things) {
        if (each.isIndoors || each.distance > SeenWithin) continue;
        const IDrawnObject& thing = *each.object;
        const Position& place = thing.GetWorldPosition();
        const LandscapeBlock* const block = land.FindBlock(place.cellId);
        const float level = block && block->HasWater() ? block->Land()->WaterLevel() : NoWater;
        Surroundings around{place.cellId, level, rain > HardRain ? rain : 0, fall, 0};
        // Without rain, what stands clear of the water adds nothing, so its outline is not even
        // asked for.
        if (place.frame.origin.z + thing.GetScaledBox().min.z > around.level && around.rain == 0) continue;
        if (thing.IsDynamic()) around.liveness = 1 + thing.GetVelocity().Length();
        outline.clear();
        thing.AddOutline(frame, outline);
        for (const OutlineEdge& edge : outline)
            AddEdge(edge, around);
    }
}
