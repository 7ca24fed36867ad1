#pragma once

// Blends rotations that lie apart by 50 degrees and less, as neighbouring keys of a movement do, without a single sine:
// a few terms of a series are all that a float can tell. Quaternion::Slerp is for all others, and goes this way by
// itself.

#include "core/math/Quaternion.h"

// What 1 lacks to the cosine between the quaternions.
inline constexpr float NearRotationGap = 0.1f;

// sin(t * angle) / sin(angle)
inline float PartOfNearArc(float t, float gap) {
    const float square = t * t;
    const float third = 1 + (9 - square) * gap * (1 / 21.0f) * (1 + (16 - square) * gap * (1 / 36.0f));
    return t * (1 + (1 - square) * gap * (1 / 3.0f) * (1 + (4 - square) * gap * (1 / 10.0f) * third));
}

// False for those that are farther apart.
inline bool SlerpNear(const Quaternion& a, const Quaternion& b, float t, Quaternion& out) {
    const float cosine = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
    const float gap = 1 - std::fabs(cosine);
    if (!(gap < NearRotationGap)) return false;
    const float fromA = PartOfNearArc(1 - t, gap);
    const float fromB = std::copysign(PartOfNearArc(t, gap), cosine);
    out = {a.w * fromA + b.w * fromB, a.x * fromA + b.x * fromB, a.y * fromA + b.y * fromB, a.z * fromA + b.z * fromB};
    return true;
}
