#pragma once

// How fast frames follow one another, over the last forty.

#include <algorithm>
#include <array>
#include <cstddef>
#include <numeric>

class FrameRate {
public:
    // The time now, in seconds.
    void Tick(double now) {
        if (previous >= 0) samples[next++ % samples.size()] = now - previous;
        previous = now;
    }
    // 0 until time has passed.
    double PerSecond() const {
        constexpr double little = 0.0002;
        const double sum = std::accumulate(samples.begin(), samples.end(), 0.0);
        return sum > little ? static_cast<double>(std::min(next, samples.size())) / sum : 0;
    }

private:
    std::array<double, 40> samples{};
    size_t next = 0;
    double previous = -1;
};
