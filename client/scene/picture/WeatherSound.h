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

    // Once a frame: how hard it rains, and how much one hears of what is outdoors, from 0 to 1.
    void SetLevel(float rain, float openness = 1);
    // Since the last question.
    bool HasStruckNearby() { return std::exchange(isNearby, false); }

private:
    void Thunder(float openness);

    uint32_t loop = 0;  // a handle; 0: nothing is heard
    double nextThunder = 0;
    bool isNearby = false;
};
