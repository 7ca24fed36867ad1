/*
 * Makes smooth noise from hashed grid corners, without tables or stored state, so equal arguments
 * give equal results. HillNoise and RidgeNoise add up octaves of Noise2D, each with its own seed.
 */
#include "tools/datamaker/kinds/land/LandNoise.h"

#include <algorithm>
#include <cmath>

namespace {

// Unsigned arithmetic lets the products wrap, also for corners below 0.
uint32_t Hash(int32_t x, int32_t y, uint32_t seed) {
    uint32_t hash =
        static_cast<uint32_t>(x) * 0x9E3779B1u ^ static_cast<uint32_t>(y) * 0x85EBCA77u ^ seed * 0xC2B2AE3Du;
    hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
    hash = (hash ^ hash >> 12) * 0x297A2D39u;
    return hash ^ hash >> 15;
}

// The rise of a slope in one of eight directions.
float Slope(int32_t cornerX, int32_t cornerY, uint32_t seed, float x, float y) {
    constexpr float Diagonal = 0.70710678f;
    static constexpr float Directions[][2] = {{1, 0},  {Diagonal, Diagonal},   {0, 1},  {-Diagonal, Diagonal},
                                              {-1, 0}, {-Diagonal, -Diagonal}, {0, -1}, {Diagonal, -Diagonal}};
    const float* const direction = Directions[Hash(cornerX, cornerY, seed) & 7];
    return direction[0] * x + direction[1] * y;
}

// Flat at 0 and 1, so neighbouring cells join without a crease.
float Ease(float t) {
    return t * t * t * (t * (t * 6 - 15) + 10);
}

}  // namespace

// Each corner contributes a slope that is 0 at the corner itself, so the noise is 0 at all whole
// coordinates. The factor stretches the blend to about -1 to 1.
float Noise2D(float x, float y, uint32_t seed) {
    const float floorX = std::floor(x), floorY = std::floor(y);
    const auto cornerX = static_cast<int32_t>(floorX), cornerY = static_cast<int32_t>(floorY);
    const float fx = x - floorX, fy = y - floorY;
    const float south =
        std::lerp(Slope(cornerX, cornerY, seed, fx, fy), Slope(cornerX + 1, cornerY, seed, fx - 1, fy), Ease(fx));
    const float north = std::lerp(Slope(cornerX, cornerY + 1, seed, fx, fy - 1),
                                  Slope(cornerX + 1, cornerY + 1, seed, fx - 1, fy - 1), Ease(fx));
    return std::lerp(south, north, Ease(fy)) * 1.5f;
}

float HillNoise(float x, float y, uint32_t octaves, uint32_t seed) {
    float sum = 0, height = 1;
    for (uint32_t i = 0; i < octaves; i++, height /= 2) {
        sum += Noise2D(x, y, seed + i) * height;
        // The shift keeps the zeros at whole coordinates from falling together in all octaves.
        x = x * 2 + 17.3f;
        y = y * 2 - 9.1f;
    }
    return sum;
}

// Crests run where the noise passes through 0. Noise of 0.5 gives a crest of 0.5, sharp 0.25, and
// lets the next octave in at 0.4 of its strength. Dividing by the total keeps the result within 1.
float RidgeNoise(float x, float y, uint32_t octaves, uint32_t seed) {
    float sum = 0, total = 0, height = 1, detail = 1;
    for (uint32_t i = 0; i < octaves; i++, height /= 2) {
        const float crest = 1 - std::min(std::fabs(Noise2D(x, y, seed + i)), 1.0f);
        const float sharp = crest * crest * detail;
        sum += sharp * height;
        total += height;
        detail = std::clamp(sharp * 1.6f, 0.0f, 1.0f);
        x = x * 2 + 31.7f;
        y = y * 2 + 5.9f;
    }
    return total > 0 ? sum / total : 0;
}
