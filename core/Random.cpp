#include "core/Random.h"

#include <algorithm>
#include <cmath>
#include <utility>

double RandomSequence::Next() {
    constexpr int64_t FirstModulus = 2147483563, SecondModulus = 2147483399;
    constexpr int64_t Slice = 1 + (FirstModulus - 1) / TableSize;
    constexpr double Largest = 0.99999988;
    first = first * 40014 % FirstModulus;
    second = second * 40692 % SecondModulus;
    last = std::exchange(shuffled[last / Slice], first) - second;
    if (last < 1) last += FirstModulus - 1;
    return std::min(static_cast<double>(last) * (1.0 / FirstModulus), Largest);
}

double RandomUniform() {
    static constinit RandomSequence sequence;
    return sequence.Next();
}

int32_t RandomInt(int32_t a, int32_t b) {
    if (a == b) return a;
    const auto [smallest, largest] = std::minmax(a, b);
    const double count = static_cast<double>(int64_t{largest} - smallest + 1);
    return static_cast<int32_t>(smallest + static_cast<int64_t>(RandomUniform() * count));
}

float RandomFloat(float a, float b) {
    if (a == b) return a;
    const auto [smallest, largest] = std::minmax(a, b);
    return static_cast<float>(smallest + RandomUniform() * (largest - smallest));
}

int32_t RandomPercent() {
    return 1 + static_cast<int32_t>(100 * RandomUniform());
}

// The ratio of two uniform numbers, taken from an area between two ellipses only after the exact test.
double RandomNormal(double mean, double sigma) {
    for (;;) {
        const double u = static_cast<float>(RandomUniform());
        const double v = static_cast<float>(1.7156 * (RandomUniform() - 0.5));
        const double x = u - 0.449871;
        const double y = std::abs(v) + 0.386595;
        const double q = x * x + y * (0.196 * y - 0.25472 * x);
        if (q < 0.27597 || (q <= 0.27846 && v * v <= -4 * u * u * std::log(u))) return mean + sigma * v / u;
    }
}
