#pragma once

// What smoke, sparks, spray and the like are made of: a system of emitters, each a recipe for its particles. How texts
// tell one, and what the numbers do, stands in tools/datamaker/kinds/effects/PARTICLES.md.
//
// Curves are functions of the time since their emitter began. All but those of keys count at a particle's birth.

#include <vector>

#include "client/render/materials/MaterialInstance.h"
#include "core/math/Waveform.h"

// Where particles are born.
enum class ParticleShape : uint32_t { Point, Rectangle, Circle, Sphere, Line };

enum class ParticleMotion : uint32_t {
    None = 0,
    Thrown = 1,
    Path = 2,               // of the key's curves, from where the last motion ended
    Attracted = 3,          // by attractors (ParticleAttractor.h)
    Round = 4,              // past the key's points, a metre a second
    RoundAtStartSpeed = 5,  // the same as fast as each began
};

// From an age on, a particle looks and moves otherwise.
struct ParticleKeyframe {
    // What a key tells. The rest goes on towards the next key that tells of it.
    enum Tells : uint32_t { Size = 0x8, Color = 0x10, Pull = 0x20, Motion = 0x3C0, Everything = 0x3F8 };

    float age = 0;
    uint32_t tells = Everything;
    float width = 1, height = 1;
    RGBAColor color;
    float pull = 1;  // in parts of the weight of things; what is negative rises
    ParticleMotion motion = ParticleMotion::Thrown;
    uint32_t pulls = 7;  // a bit for each that there might be; the first is the weight
    WaveVector path;
    std::vector<Vector> points;

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, age, tells, width, height, color, pull, motion, pulls, path, points);
    }
};

struct ParticleEmitterInfo {
    uint32_t maxParticles = 500;
    WaveVector emissionOffset;
    ParticleShape shape = ParticleShape::Point;
    uint32_t verticesPerParticle = 4;  // or 3; others are not seen
    Waveform emissionArea{1};          // how wide the shape is
    Waveform sizeScale{1};
    uint32_t hasRandomDirection = 0;  // where the direction is none
    uint32_t fillsShape = 1;          // 0: they are born on its edge alone
    uint32_t isEnabled = 1;
    float emissionInterval = 0.1f;  // 0: not by time
    Waveform lifetime{1}, startSpeed{1};
    Waveform tail{0};  // how many seconds of its way a particle is drawn over
    // About the axes of the picture: right, into it, up. Radians.
    WaveVector rotation;
    // About those of the world instead: such particles do not turn to the viewer.
    WaveVector worldRotation;
    WaveVector spin;  // radians a second
    WaveVector direction{{Waveform(0), Waveform(0), Waveform(1)}};
    Waveform spreadMinimum{0}, spreadMaximum{0};  // degrees away from the direction
    uint32_t totalParticles = 0;                  // 0: without end
    uint32_t particlesPerEmission = 1;
    float startDelay = 0;
    float activeDuration = 0;            // 0: without end
    float distancePerEmission = 0;       // 0: not by distance
    std::vector<ParticleKeyframe> keys;  // by their ages

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, maxParticles, emissionOffset, shape, verticesPerParticle, emissionArea, sizeScale,
                          hasRandomDirection, fillsShape, isEnabled, emissionInterval, lifetime, startSpeed, tail,
                          rotation, worldRotation, spin, direction, spreadMinimum, spreadMaximum, totalParticles,
                          particlesPerEmission, startDelay, activeDuration, distancePerEmission, unusedWord,
                          unusedNumber, unusedWave, unusedWords, keys);
    }

private:
    uint32_t unusedWord = 0;
    float unusedNumber = -1;
    Waveform unusedWave{0.1f};
    uint32_t unusedWords[3] = {};
};

class ParticleEmitterDesc final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ParticleEmitterDesc;
    static constexpr uint32_t ScalesInstances = 2;
    static constexpr size_t MostEmitters = 64, MostKeys = 256;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t, QualifiedDataIDSet& out) const override { out.Add(materialId); }
    // False when there are more emitters, or keys in one, than anybody needs.
    bool FinishLoad() override;
    bool PostLoad() override;
    void OnUnused() override { material.Release(); }
    void Reset() override { emitters.clear(); }

    // The most seconds that it runs; -1 without an end.
    float GetDuration() const;

    uint32_t instanceScaling = ScalesInstances;
    float stepInterval = 0.1f;  // particles move on at most so often; between, they are drawn on their way
    float preRoll = 0;          // as if it had run so long already
    float systemLifetime = 0;   // of its births; 0: without end
    float fadeStart = 40, fadeEnd = 60;
    // One that follows a frame leaves its particles behind. All others stand with them where they are placed, in as
    // many places as there are.
    uint32_t followsFrame = 1;
    std::vector<ParticleEmitterInfo> emitters;
    DataID materialId = 0;  // of an instance
    RefHandle<MaterialInstance> material;

private:
    uint32_t firstWord = 100, lastWord = 0;
};
