/*
 * Makes repeatable noise from a table of 256 gradients that is computed at compile time. Noise1D
 * blends the slopes of the two whole numbers around a place, and FractalNoise sums it at rising
 * frequencies.
 */
#include "core/math/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>

namespace {

constexpr double Origin = 10000;

// The gradient at each whole number, in a shuffled order that repeats after 256 of them.
constexpr std::array<float, 256> MakeGradients() {
    uint32_t state = 0;
    const auto draw = [&] {
        state = state * 214013 + 2531011;
        return static_cast<int>(state >> 16 & 0x7FFF);
    };
    std::array<float, 256> gradients{};
    for (float& gradient : gradients)
        gradient = static_cast<float>(draw() % 512 - 256) / 256;
    // The shuffle goes on with the same sequence of draws, so one draw more or less anywhere
    // changes all noise.
    for (int last = 255; last > 0; last--)
        std::swap(gradients[static_cast<size_t>(last)], gradients[static_cast<size_t>(draw() % 256)]);
    return gradients;
}

constexpr std::array<float, 256> Gradients = MakeGradients();

}  // namespace

double Noise1D(double x) {
    if (std::isnan(x)) return 0;
    // The upper bound keeps the cast within uint32_t; NaN would pass through the clamp, so it is
    // answered before.
    const double place = std::clamp(x + Origin, 0.0, 4e9);
    const auto cell = static_cast<uint32_t>(place);
    const double f = place - cell;
    const double fromLeft = f * Gradients[cell & 255];
    const double fromRight = (f - 1) * Gradients[(cell + 1) & 255];
    return fromLeft + (fromRight - fromLeft) * f * f * (3 - 2 * f);
}

double FractalNoise(double x, double h, double lacunarity, double octaves) {
    octaves = std::min(octaves, 50.0);
    double sum = 0;
    double frequency = 1;
    const auto addOctave = [&](double share) {
        sum += Noise1D(x) * std::pow(frequency, -h) * share;
        x *= lacunarity;
        frequency *= lacunarity;
    };
    // With 2.5 octaves, 0, 1 and 2 lie below: three count in full and the fourth by half.
    for (int octave = 0; octave < octaves; octave++)
        addOctave(1);
    const double rest = octaves - std::floor(octaves);
    if (rest > 0) addOctave(rest);
    return sum;
}
