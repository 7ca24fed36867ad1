#pragma once

// Four floats that the processor works on at once. The hottest operations use them; whatever is computed is the same,
// to the last bit, as with one float after the other.

#include "core/math/Vector.h"

// No more than a float's alignment, so that what holds one may lie anywhere.
using Float4 [[gnu::vector_size(16), gnu::aligned(4)]] = float;

inline Float4 ToFloat4(const Vector& v, float last = 0) {
    return Float4{v.x, v.y, v.z, last};
}
inline Vector ToVector(const Float4& v) {
    return {v[0], v[1], v[2]};
}

// Each answers `b` where one of the two is no number.
inline Float4 Smaller(const Float4& a, const Float4& b) {
    return a < b ? a : b;
}
inline Float4 Larger(const Float4& a, const Float4& b) {
    return a > b ? a : b;
}
inline float Smallest(const Float4& v) {
    const Float4 pair = Smaller(v, __builtin_shufflevector(v, v, 2, 3, 0, 1));
    return pair[0] < pair[1] ? pair[0] : pair[1];
}
inline float Largest(const Float4& v) {
    const Float4 pair = Larger(v, __builtin_shufflevector(v, v, 2, 3, 0, 1));
    return pair[0] > pair[1] ? pair[0] : pair[1];
}
