#pragma once

// A function of time, told by its kind and ten numbers: how lights flicker and textures move. Each velocity is the rate
// at which the number before it grows.
//
// As text, None is its base alone. The others are the kind's name with numbers below it, of which the last may be
// missing: base, amplitude, phase, frequency, roughness, then their velocities in the same order.
//
//     Sine [ 0.5 0.25 0 2 ]

#include "core/PString.h"
#include "core/PackCursor.h"

class PFileNode;

struct Waveform {
    enum class Kind : int32_t { None = 1, Speed, Noise, Sine, Square, Bounce, Perlin, Fractal, FrameLoop };

    Kind kind = Kind::None;  // None is the base alone
    float base = 0, baseVelocity = 0;
    float amplitude = 1, amplitudeVelocity = 0;
    float phase = 0, phaseVelocity = 0;
    float frequency = 1, frequencyVelocity = 0;
    float roughness = 0, roughnessVelocity = 0;

    Waveform() = default;
    explicit Waveform(float constant) : base(constant) {}
    Waveform(Kind ofKind, float ofBase, float ofAmplitude, float ofPhase, float ofFrequency)
        : kind(ofKind), base(ofBase), amplitude(ofAmplitude), phase(ofPhase), frequency(ofFrequency) {}
    void Reset() { *this = {}; }
    // The five that matter most; the others are 0.
    void Set(Kind ofKind, float ofBase, float ofAmplitude, float ofPhase, float ofFrequency) {
        *this = {ofKind, ofBase, ofAmplitude, ofPhase, ofFrequency};
    }

    // Different offsets give values that have nothing to do with one another. Noise is drawn anew at every call.
    float Evaluate(float offset, double time) const;
    float Evaluate(double time) const { return Evaluate(0, time); }
    // What no value exceeds. False when there is no such number.
    [[nodiscard]] bool GetMaxValue(float& out) const;

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
    // Within the tolerance of all geometry.
    bool IsEqual(const Waveform& other) const;
    const char* TypeName() const;
    // False at what makes no sense, which is reported at its node. What stands before that has been read.
    [[nodiscard]] bool ParseText(PFileNode& node);
    // Adds a node.
    void WriteText(PFileNode& parent) const;
};
static_assert(sizeof(Waveform) == 44);

// Three in a row, for what has three components.
struct WaveVector {
    Waveform parts[3];

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
};
static_assert(sizeof(WaveVector) == 132);
