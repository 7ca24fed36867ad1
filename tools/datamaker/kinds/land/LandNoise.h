#pragma once

// Smooth chance over a plane, the same in every run. Waves are about one unit long.

#include <cstdint>

// About -1 to 1.
float Noise2D(float x, float y, uint32_t seed);
// Waves of halving length and height on one another.
float HillNoise(float x, float y, uint32_t octaves, uint32_t seed);
// 0 to 1: sharp crests, with finer ones where the ground is high already.
float RidgeNoise(float x, float y, uint32_t octaves, uint32_t seed);
