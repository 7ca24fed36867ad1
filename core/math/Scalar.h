#pragma once

// What all geometry agrees on: the tolerances, and arithmetic that gives the same on every machine.
//
// Components are 32-bit floats. The C library's 32-bit functions of angles differ in their last bit from processor to
// processor, so angles go through the 64-bit ones and are rounded once.

#include <cmath>
#include <cstdint>

// Metres, or parts of a unit: what is closer counts as equal, and what is shorter has no direction.
inline constexpr float Tolerance = 0.0002f;
inline constexpr float SquaredTolerance = 3.9999998e-8f;

inline constexpr float RadiansPerDegree = 0.017453292f;
inline constexpr float DegreesPerRadian = 57.29578f;

// The difference is compared as it is, not rounded to a float first.
inline bool NearlyEqual(float a, float b, float tolerance = Tolerance) {
    return std::fabs(static_cast<double>(a) - b) < tolerance;
}
inline bool IsNearZero(float value) {
    return std::fabs(value) < Tolerance;
}

inline float Sine(double radians) {
    return static_cast<float>(std::sin(radians));
}
inline float Cosine(double radians) {
    return static_cast<float>(std::cos(radians));
}
// Rounding takes the components of unit vectors past 1, where there is no angle.
inline double ArcSine(float sine) {
    return std::asin(sine < -1 ? -1.0 : sine > 1 ? 1.0 : static_cast<double>(sine));
}
inline double ArcCosine(float cosine) {
    return std::acos(cosine < -1 ? -1.0 : cosine > 1 ? 1.0 : static_cast<double>(cosine));
}

// The whole part. What has none within the limits, or is no number, gives the nearer limit or the lower one.
inline int32_t WholePart(double value, int32_t lowest, int32_t highest) {
    return !(value > lowest) ? lowest : value < highest ? static_cast<int32_t>(value) : highest;
}
