#pragma once

// One emitter of a running system, and its particles.
//
// Particles are records of equal size in one block; the last one takes the place of one that dies. When each dies
// stands beside them. They move on in steps, at most one an interval, and are drawn on their way between the last two.
//
// Particles are born by time, not by frame: after a pause, those that fell into it are there, each as far as it would
// be.

#include <span>
#include <vector>

#include "client/render/effects/ParticleEmitterDesc.h"
#include "client/render/effects/ParticleLayout.h"
#include "core/math/Float4.h"
#include "core/math/Frame.h"

struct ParticleVertex {
    static constexpr uint32_t Format = 0x152;

    Vector place, normal;
    uint32_t color;
    float u, v;
};
static_assert(sizeof(ParticleVertex) == 36);

// An attractor as it stands in the axes of a system.
struct ParticlePull {
    Vector place;
    float strength, reach, whirl;
};

// How particles are looked at.
struct ParticleView {
    double now = 0;
    Axes axes = {};      // of the picture: to the right, into it, up
    Vector origin = {};  // from which vertices are measured
    float scale = 1;
};

class ParticleEmitter {
public:
    static constexpr uint32_t MostParticles = 8192;  // what the shared vertices show of one system
    static constexpr Vector Weight{0, 0, -9.8f};

    // Both outlive the emitter.
    ParticleEmitter(const ParticleEmitterDesc& ofSystem, const ParticleEmitterInfo& ofEmitter);

    // From this time on, after which it has no particles.
    void Start(double time);
    // Of a system that follows a frame: it stands there now.
    void SetPlacement(const Frame& newFrame, float newScale);
    // What was born since the last time.
    void Update(double now);
    void StepParticles(double now, std::span<const ParticlePull> pulls = {});
    // One emission beside those that are due. `offset` leads to its place from the frame's.
    void Emit(double now, const Vector& offset);

    bool IsDone(double now) const;
    bool UsesAttractors() const { return usesAttractors; }
    uint32_t Count() const { return count; }
    // 0, 3 or 4 for each particle.
    uint32_t VertexMode() const {
        return info.verticesPerParticle == 3 || info.verticesPerParticle == 4 ? info.verticesPerParticle : 0;
    }
    // Answers how many it wrote, never more than there is room for.
    uint32_t BuildVertices(const ParticleView& view, std::span<ParticleVertex> out) const;

    const ParticleLayout& Layout() const { return layout; }
    const uint8_t* Particle(uint32_t index) const { return &records[size_t{index} * layout.Stride()]; }

private:
    // Numbers that grow from one key to the next.
    struct Line {
        Float4 start{}, growth{};
        Float4 At(float time) const { return start + growth * time; }
    };
    // From a key to the next one; the first stage lies before all keys.
    struct Stage {
        float begin = 0, end = 0;
        Line color;  // of bytes
        Line size;   // width and height
        float pull = 1, pullGrowth = 0;
        ParticleMotion motion = ParticleMotion::None;
        uint32_t motionKey = 0;  // which tells it
        float motionAge = 0;     // and when it began
    };
    static constexpr uint16_t NoPoint = 0xFFFF;
    static Vector ValueAt(const WaveVector& waves, double time) {
        return {waves.parts[0].Evaluate(time), waves.parts[1].Evaluate(time), waves.parts[2].Evaluate(time)};
    }

    Line LineFrom(int32_t key, uint32_t tells, Float4 (*read)(const ParticleKeyframe& key)) const;
    void BuildStages();
    uint32_t ComputeAttributes();

    uint32_t Room() const;
    uint32_t CountOfNext() const;
    void EmitByInterval(double until, double now);
    void EmitByDistance(double until, double now);
    void EmitParticle(double now, double birth, const Vector& offset);
    Vector BirthOffset(double time, const Vector& direction) const;
    Vector BirthDirection(double time) const;

    void StepParticle(const ParticleLayout& at, uint8_t* particle, double now, float seconds,
                      std::span<const ParticlePull> pulls) const;
    void MoveNewborn(uint8_t* particle, double seconds) const;
    void ApplyKeys(uint8_t* particle, float age) const;
    static Vector ThrownPlace(const ParticleLayout& at, const uint8_t* particle, const Stage& stage, float age);
    static Vector ThrownVelocity(const ParticleLayout& at, const uint8_t* particle, const Stage& stage, float age);
    Vector PathPlace(const uint8_t* particle, const Stage& stage, float age) const;
    Vector AttractedPlace(uint8_t* particle, float seconds, std::span<const ParticlePull> pulls) const;
    Vector RoundPlace(uint8_t* particle, const Stage& stage, float way) const;

    const ParticleEmitterDesc& system;
    const ParticleEmitterInfo& info;
    std::vector<Stage> stages;
    bool usesAttractors = false;
    ParticleLayout layout;

    std::vector<uint8_t> records;
    std::vector<double> deaths;  // a time for each particle
    uint32_t capacity = 0, count = 0;

    double zero = 0;  // of its curves
    double nextEmission = 0;
    double updateTime = 0, stepTime = 0, earlierStepTime = 0;
    uint64_t emitted = 0;
    Frame frame, earlierFrame;
    bool isPlaced = false;
    float scale = 1;
    double walked = 0;  // of the way to the next emission by distance
};
