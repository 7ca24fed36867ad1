// The world around a viewer who runs through the sample land, 100 blocks in four laps: the longest that one frame's own
// work takes, beside the four milliseconds that it may take; and the memory in use after the last lap, beside that
// after the first. Then looks over the land, beside a plain loop over the triangles of the same ground.

#include <cmath>
#include <malloc.h>
#include <numbers>
#include <random>
#include <time.h>

#include "bench/Bench.h"
#include "client/data/ClientDatabase.h"
#include "client/objects/world/PlainObjects.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/scene/world/SceneBase.h"
#include "core/GameClock.h"
#include "platform/Clock.h"
#include "platform/Process.h"

namespace {

constexpr uint32_t Corner = 0x09090001;  // of the land that can be entered

Position PlaceAt(float x, float y, float z) {
    Position place(Corner, Frame({x, y, z}, {}));
    (void)place.AdjustToOutside();
    return place;
}

// Of this thread alone: whatever else the machine does is not the frame's.
double OwnSeconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

struct Lap {
    double worstFrame = 0;
    double memory = 0;  // MB
};

// Where he stands after so many metres on his round of 25 blocks.
Position PlaceOnRound(float way) {
    constexpr float Radius = 25 * 192 / (2 * std::numbers::pi_v<float>), Middle = 1536;
    return PlaceAt(Middle + Radius * std::cos(way / Radius), Middle + Radius * std::sin(way / Radius), 60);
}

void Arrive(ClientDatabase& database, SceneBase& scene, const Position& viewer) {
    bool hasArrived = true;
    do {
        database.Service(true);
        scene.UpdateViewer(viewer, std::exchange(hasArrived, false));
    } while (scene.IsLoading());
}

// A frame for every tenth of a metre, as at 6 m a second.
Lap RunLap(ClientDatabase& database, SceneBase& scene) {
    constexpr float Step = 0.1f;
    Lap lap;
    for (float way = 0; way < 25 * 192; way += Step) {
        const Position viewer = PlaceOnRound(way);
        const double start = OwnSeconds();
        GameClock::Update();
        database.Service();
        scene.UpdateViewer(viewer, false);
        scene.Update();
        lap.worstFrame = std::max(lap.worstFrame, OwnSeconds() - start);
        // In the game there is time between two frames, in which files are read.
        if (scene.Loader().Viewer().cellId != viewer.cellId) platform::Sleep(1);
    }
    lap.memory = static_cast<double>(mallinfo2().uordblks) / 1e6;
    return lap;
}

// --- the peer: every triangle of the ground, one after the other ---

struct Triangle {
    Vector corner, side, otherSide;
};

float NearestHit(const std::vector<Triangle>& triangles, const Ray& ray) {
    float nearest = ray.length;
    for (const Triangle& each : triangles) {
        const Vector p = ray.direction.Cross(each.otherSide);
        const float determinant = each.side.Dot(p);
        if (determinant < 1e-7f) continue;
        const Vector from = ray.origin - each.corner, q = from.Cross(each.side);
        const float u = from.Dot(p), v = ray.direction.Dot(q), way = each.otherSide.Dot(q);
        if (u < 0 || v < 0 || u + v > determinant || way < 0 || way >= nearest * determinant) continue;
        nearest = way / determinant;
    }
    return nearest;
}

std::vector<Triangle> FlattenGround(const LandscapeGrid& grid, uint32_t from) {
    std::vector<Triangle> triangles;
    for (const LandscapeBlock* block : grid.Window()) {
        for (const Polygon& each : block->Triangles()) {
            const Vector& corner = each.GetVertex(0);
            triangles.push_back({corner + LandDefs::BlockOffset(from, block->BlockId()), each.GetVertex(1) - corner,
                                 each.GetVertex(2) - corner});
        }
    }
    return triangles;
}

void CompareLooks(const LandscapeGrid& grid, float length) {
    constexpr size_t Count = 2000;
    const uint32_t from = grid.Center();
    const std::vector<Triangle> triangles = FlattenGround(grid, from);
    std::mt19937 random(7);
    std::vector<Ray> rays;
    while (rays.size() < Count) {
        const auto between = [&](float low, float high) {
            return low + (high - low) * static_cast<float>(random() % 10000) / 10000;
        };
        // From the height of a person's eyes, all around, a little up or down.
        Vector eye{between(0, 192), between(0, 192), 0};
        Ray down{{eye.x, eye.y, 500}, {0, 0, -1}, 1000};
        eye.z = 500 - NearestHit(triangles, down) + 1.7f;
        const float heading = between(0, 2 * std::numbers::pi_v<float>);
        const Vector way{std::sin(heading), std::cos(heading), between(-0.03f, 0.1f)};
        rays.push_back({eye, way.Normalized(), length});
    }
    std::vector<float> ours(Count), peers(Count);
    char name[64];
    std::snprintf(name, sizeof(name), "%zu looks over the land, %.0f m", Count, static_cast<double>(length));
    bench::Compare(
        name,
        [&] {
            for (size_t i = 0; i < Count; i++) {
                LOSParameters query;
                query.mode = LOSParameters::NoObjects;
                query.followsPortals = 0;
                query.SetStartRay(rays[i], from);
                (void)TraceLineOfSight(query);
                ours[i] = query.resultRay.length;
            }
        },
        [&] {
            for (size_t i = 0; i < Count; i++)
                peers[i] = NearestHit(triangles, rays[i]);
        });
    size_t different = 0;
    for (size_t i = 0; i < Count; i++)
        different += std::fabs(ours[i] - peers[i]) > 0.05f;
    if (different > Count / 500) std::printf("%zu of them ended elsewhere\n", different);
}

}  // namespace

int main() {
    GameClock::Init();
    mallopt(M_MMAP_THRESHOLD, 32 << 20);  // as the client has it (platform/graphics/GlContext.cpp)
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    ClientDatabase database;
    PlainMakers makers;
    SceneBase scene;
    if (!database.OpenDatFiles("vantor.dat", true) || !scene.Init(makers) || !scene.SetRegion(1)) return 1;
    Arrive(database, scene, PlaceOnRound(0));
    Lap laps[4];
    for (Lap& lap : laps) {
        lap = RunLap(database, scene);
        const bool isFirst = &lap == laps;
        bench::Print(isFirst ? "longest frame, while all is read first" : "longest frame of the next lap",
                     lap.worstFrame, 0.004);
    }
    for (const Lap& lap : laps)
        std::printf("%-44s %12.2f MB %12.2f MB %8.2f\n", "memory after a lap, and after the first", lap.memory,
                    laps[0].memory, lap.memory / laps[0].memory);

    Arrive(database, scene, PlaceAt(1300, 1250, 60));
    for (const float length : {10.0f, 50.0f, 190.0f})
        CompareLooks(scene.Landscape(), length);
}
