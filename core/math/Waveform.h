#pragma once

// A function of time, told by its kind and ten numbers: how lights flicker and textures move. Each velocity is the rate
// at which the number before it grows.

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

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
    // Within the tolerance of all geometry.
    bool IsEqual(const Waveform& other) const;
    const char* TypeName() const;
    // Adds a node: the base alone, or the kind's name with the ten numbers below it.
    void WriteText(PFileNode& parent) const;
};
static_assert(sizeof(Waveform) == 44);
