#pragma once

// Rain as it is heard, and thunder, far away and near.

#include <cstdint>
#include <utility>

#include "core/math/Position.h"

class WeatherSound {
public:
    WeatherSound() = default;
    WeatherSound(const WeatherSound&) = delete;
    WeatherSound& operator=(const WeatherSound&) = delete;
    ~WeatherSound() { SetLevel(0); }

    // Once a frame: how hard it rains, from 0 to 1.
    void SetLevel(float newLevel);
    // Since the last question.
    bool HasStruckNearby() { return std::exchange(isNearby, false); }

private:
    void Thunder();

    uint32_t loop = 0;  // a handle; 0: nothing is heard
    double nextThunder = 0;
    bool isNearby = false;
};
