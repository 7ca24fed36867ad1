#pragma once

// A rotation. The words stand in the order w, x, y, z, in memory as in packed data.

#include "core/math/Vector.h"

// Where a rotation takes the local axes: x to the right, y forward, z up. The rows of a matrix for row vectors.
struct Axes {
    Vector right{1, 0, 0};
    Vector forward{0, 1, 0};
    Vector up{0, 0, 1};

    // Looks along `direction`, upright as seen by `upHint`; when that lies in the direction, by the world's z or y
    // axis. False, and nothing changes, when the direction is too short.
    [[nodiscard]] bool SetFacing(const Vector& direction, const Vector& upHint = {0, 0, 1});
};

struct Quaternion {
    float w = 1;
    float x = 0;
    float y = 0;
    float z = 0;

    static const Quaternion Identity;

    friend constexpr bool operator==(const Quaternion&, const Quaternion&) = default;

    float LengthSquared() const { return w * w + x * x + y * y + z * z; }
    // False also for what is no number.
    bool IsValid() const { return std::fabs(LengthSquared() - 1) < Tolerance; }
    Quaternion Conjugate() const { return {w, -x, -y, -z}; }
    // Leaves alone what is too short.
    void Normalize();

    // The axis has length 1.
    void SetAxisAngle(const Vector& axis, float radians);
    // Turns on about the vector's direction, by its length in radians. False, and nothing changes, when that is 0.
    bool RotateByVector(const Vector& rotation);
    Vector Rotate(const Vector& v) const;
    // First b, then a.
    static Quaternion Multiply(const Quaternion& a, const Quaternion& b);
    // From a to b by the shorter way.
    static Quaternion Slerp(const Quaternion& a, const Quaternion& b, float t);

    Axes ToAxes() const;
    // Not normalised.
    static Quaternion FromAxes(const Axes& axes);

    // False when the rotation read is not valid; it is kept all the same.
    bool Serialize(PackCursor& cursor) { return PackQuad(cursor, *this) && (!cursor.IsUnPacking() || IsValid()); }
    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
};

inline constexpr Quaternion Quaternion::Identity{};

inline Quaternion Quaternion::Multiply(const Quaternion& a, const Quaternion& b) {
    return {a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z, a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x, a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w};
}

inline Axes Quaternion::ToAxes() const {
    return {{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y)},
            {2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x)},
            {2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y)}};
}
