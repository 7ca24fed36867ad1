/*
 * Lets EXPECT_THAT accept a Vector whose distance from the expected one is at most the reach.
 */
#pragma once

// Compares geometry within rounding, and prints it.

#include <gmock/gmock.h>
#include <ostream>

#include "core/math/Vector.h"

// GoogleTest finds this by argument-dependent lookup, so it belongs in Vector's namespace.
inline void PrintTo(const Vector& v, std::ostream* out) {
    *out << "(" << v.x << ", " << v.y << ", " << v.z << ")";
}

MATCHER_P2(NearVector, expected, reach, testing::PrintToString(expected)) {
    return (arg - expected).Length() <= reach;
}

inline auto Near(const Vector& expected, float reach = 1e-4f) {
    return NearVector(expected, reach);
}
