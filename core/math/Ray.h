#pragma once

// A line from its origin along a direction of length 1. A length of 100000 stands for no end.

#include "core/math/Vector.h"

struct Ray {
    static constexpr float Unbounded = 100000;

    Vector origin;
    Vector direction;
    float length = Unbounded;

    // A delta of nothing gives length 0, and north for a direction.
    void SetFromDelta(const Vector& from, const Vector& delta) {
        origin = from;
        if (delta.IsNearZero()) {
            direction = {0, 1, 0};
            length = 0;
        } else {
            length = delta.Length();
            direction = delta / length;
        }
    }
    void SetFromPoints(const Vector& from, const Vector& to) { SetFromDelta(from, to - from); }
    static Ray Between(const Vector& from, const Vector& to) {
        Ray ray;
        ray.SetFromPoints(from, to);
        return ray;
    }

    Vector PointAt(float distance) const { return origin + direction * distance; }
    Vector GetEnd() const { return PointAt(length); }
    Vector GetMidpoint() const { return PointAt(length * 0.5f); }

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
};
