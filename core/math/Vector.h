#pragma once

// A point, a direction or an extent. In the world, x leads east, y north and z up; metres.

#include "core/PackCursor.h"
#include "core/math/Scalar.h"

class PFileNode;

struct Vector {
    float x = 0;
    float y = 0;
    float z = 0;

    static const Vector Zero;

    // By axis: 0, 1, 2.
    float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }

    friend constexpr Vector operator+(const Vector& a, const Vector& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend constexpr Vector operator-(const Vector& a, const Vector& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend constexpr Vector operator*(const Vector& v, float factor) {
        return {v.x * factor, v.y * factor, v.z * factor};
    }
    friend constexpr Vector operator/(const Vector& v, float divisor) {
        return {v.x / divisor, v.y / divisor, v.z / divisor};
    }
    constexpr Vector operator-() const { return {-x, -y, -z}; }
    Vector& operator+=(const Vector& other) { return *this = *this + other; }
    Vector& operator-=(const Vector& other) { return *this = *this - other; }
    friend constexpr bool operator==(const Vector&, const Vector&) = default;

    constexpr Vector ScaledBy(const Vector& factors) const { return {x * factors.x, y * factors.y, z * factors.z}; }
    constexpr float Dot(const Vector& other) const { return x * other.x + y * other.y + z * other.z; }
    constexpr Vector Cross(const Vector& other) const {
        return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
    }
    constexpr float LengthSquared() const { return Dot(*this); }
    float Length() const { return std::sqrt(LengthSquared()); }
    // Seen from above.
    constexpr float HorizontalLengthSquared() const { return x * x + y * y; }
    float HorizontalLength() const { return std::sqrt(HorizontalLengthSquared()); }
    constexpr Vector Horizontal() const { return {x, y, 0}; }

    // A zero vector stays zero.
    Vector Normalized() const {
        const float length = Length();
        return length > 0 ? *this / length : Vector();
    }

    bool IsEqual(const Vector& other) const {
        return NearlyEqual(x, other.x) && NearlyEqual(y, other.y) && NearlyEqual(z, other.z);
    }
    bool IsNearZero() const { return ::IsNearZero(x) && ::IsNearZero(y) && ::IsNearZero(z); }
    bool HasNaN() const { return std::isnan(x) || std::isnan(y) || std::isnan(z); }
    bool IsFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }

    // Three bytes of a word: x in bits 16 to 23, then y, then z, each from -1 to 1. Reading answers the fourth byte.
    uint8_t FromPackedNormal(uint32_t word);
    uint32_t ToPackedNormal() const;

    PString ToString() const;

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
    // Three child nodes.
    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
    [[nodiscard]] bool WriteToNode(PFileNode& node) const;
};

inline constexpr Vector Vector::Zero{};

// North is heading 0, east 90; the pitch is measured up from the horizontal.
Vector VectorFromAngles(float length, float headingDegrees, float pitchDegrees);
