#pragma once

// A running system of particles. Its owners say in every frame where it is:
//
//     RefHandle<ParticleSystem> smoke = ParticleSystem::Acquire(id, true);
//     smoke->Place(frame.FrameNumber(), chimney);         // every frame, before UpdateAll
//
// When the last owner lets it go, what it has brought forth lives on where it was, until the last particle is dead.

#include <memory>
#include <vector>

#include "client/render/effects/ParticleEmitter.h"
#include "client/render/frame/SceneLights.h"
#include "client/render/geometry/VertexBuffer.h"

class RenderFrame;

class ParticleSystem {
public:
    static constexpr uint32_t MostVertices = 4 * ParticleEmitter::MostParticles;

    // Once there is a device, before anything can be seen. Scenes of the interface show theirs from then on, too.
    static bool InitShared(RenderFrame& frame);
    // Before the device goes.
    static void ShutdownAll();

    // Null when there is none of that id. Who reuses may get a system that stands in other places, too.
    static RefHandle<ParticleSystem> Acquire(DataID descriptionId, bool reuses);
    // Runs there until it ends by itself. False when it cannot be had, or has no end.
    static bool PlayAt(DataID descriptionId, const Position& at, const Vector& scale = {1, 1, 1});
    // Draws what was placed in this frame, and what has no owners any more.
    static void UpdateAll(RenderFrame& frame);

    explicit ParticleSystem(RefHandle<ParticleEmitterDesc> ofDescription);
    ParticleSystem(const ParticleSystem&) = delete;
    ParticleSystem& operator=(const ParticleSystem&) = delete;

    void AddReference() { references++; }
    // The references that are left.
    int32_t Release();
    void SetStopsWhenReleased(bool on) { stopsWhenReleased = on; }
    // One that is not shared is never reused.
    void SetShared(bool on) { isShared = on; }

    void Place(uint32_t frameNumber, const Position& at, const Vector& scale = {1, 1, 1});
    // What each of its emitters brings forth at once, somewhere else. For a placed system that leaves its particles
    // behind.
    void EmitAt(const Position& place);
    bool IsFinished();

    DataID GetID() const { return description->GetID(); }
    // What it has brought forth stays behind where it goes on.
    bool FollowsFrame() const { return description->followsFrame != 0; }
    uint32_t LiveParticles() const { return liveParticles; }
    // As many as there is room for: quads, then triangles.
    struct VertexCounts {
        uint32_t quads = 0, triangles = 0;
    };
    VertexCounts BuildVertices(const ParticleView& view, std::span<ParticleVertex> out) const;

private:
    struct Placement {
        Position place;
        Vector scale;
    };
    struct Orphan {
        std::unique_ptr<ParticleSystem> system;
        Placement last;
    };
    struct Shared {
        VertexBuffer vertices;
        IndexBuffer quads;
    };

    static void DrawPlaced(RenderFrame& frame);

    double Now() const;
    double EndOfBirths() const;
    bool IsReusable() const;
    bool IsUnwanted() const;
    void Advance(uint32_t frameNumber);
    void FindPulls(uint32_t frameNumber);
    void DrawPlacements(RenderFrame& frame);
    void DrawPlacement(RenderFrame& frame, const Placement& placement, const VertexCounts& counts,
                       DrawCache (&caches)[2]);

    static inline std::vector<ParticleSystem*> active;
    static inline std::vector<Orphan> orphans;
    static inline std::unique_ptr<Shared> shared;

    const RefHandle<ParticleEmitterDesc> description;
    std::vector<ParticleEmitter> emitters;
    int32_t references = 1;
    bool stopsWhenReleased = false, isShared = true;
    const double firstTime;
    double startTime = 0, finishMark = -1;
    bool isStarted = false;
    uint32_t liveParticles = 0;

    uint32_t placedIn = 0;  // a frame's number
    std::vector<Placement> placements;
    Placement last;
    Frame frame;  // which it follows, as seen from the block where it began
    uint32_t homeCell = 0;
    std::vector<ParticlePull> pulls;
    ObjectLights lights;
};
