#pragma once

// A placement: an origin and an orientation. The orientation is kept twice, as a quaternion and as the local axes that
// it gives, and whatever changes one makes the other follow. Packed are the origin and the quaternion, 28 bytes.

#include "core/math/Float4.h"
#include "core/math/Quaternion.h"

class Heading;
struct Matrix4;

class Frame {
public:
    Frame() = default;
    // The rotation is kept as it is, normalised or not.
    Frame(const Vector& place, const Quaternion& rotation)
        : origin(place), axes(rotation.ToAxes()), orientation(rotation) {}

    Vector origin;

    const Quaternion& GetRotation() const { return orientation; }
    const Vector& GetRight() const { return axes.right; }
    const Vector& GetForward() const { return axes.forward; }
    const Vector& GetUp() const { return axes.up; }

    bool IsValid() const { return !origin.HasNaN() && orientation.IsValid(); }
    // Within the tolerance, by origin and quaternion. Opposite quaternions differ, although they turn alike.
    bool IsEqual(const Frame& other) const;

    // Normalises.
    void SetRotation(const Quaternion& rotation);
    // Turns on about the vector's direction, by its length in radians; false for a turn by nothing.
    bool Rotate(const Vector& rotation);
    // Both have length 1 and stand at right angles.
    void SetAxes(const Vector& up, const Vector& forward);
    // Looks along `direction`, as upright as that allows. Without a direction the frame is not turned at all.
    void SetFacing(const Vector& direction);
    // The way ahead keeps its height.
    void SetHeading(const Heading& heading);
    void SetPitch(float degrees);
    Heading GetHeading() const;
    float GetPitch() const;  // degrees

    Vector LocalToGlobal(const Vector& point) const {
        return ToVector(Row(0) + Row(1) * point.x + Row(2) * point.y + Row(3) * point.z);
    }
    // The same for many points; `out` has as many, and may be the points themselves.
    void LocalToGlobal(std::span<const Vector> points, Vector* out) const;
    Vector LocalToGlobalVec(const Vector& v) const { return ToVector(Row(1) * v.x + Row(2) * v.y + Row(3) * v.z); }
    Vector GlobalToLocal(const Vector& point) const { return GlobalToLocalVec(point - origin); }
    Vector GlobalToLocalVec(const Vector& v) const { return {GetRight().Dot(v), GetForward().Dot(v), GetUp().Dot(v)}; }

    // Frame a as it is seen from frame b.
    void SetRelative(const Frame& a, const Frame& b);
    // Both blend from a to b.
    void InterpolateRotation(const Frame& a, const Frame& b, float t);
    void Interpolate(const Frame& a, const Frame& b, float t);

    Matrix4 ToMatrix() const;
    void FromMatrix(const Matrix4& matrix);

    // False when the frame read is not valid; it is kept all the same.
    bool Serialize(PackCursor& cursor);

private:
    // The origin and the axes, each together with the float behind it, which is of no account: so they are one load
    // each.
    Float4 Row(int index) const {
        Float4 row;
        std::memcpy(&row, reinterpret_cast<const char*>(this) + static_cast<size_t>(index) * sizeof(Vector),
                    sizeof(row));
        return row;
    }
    void CacheMatrix() { axes = orientation.ToAxes(); }
    void SyncQuaternion(const Axes& from);

    Axes axes;
    Quaternion orientation;
};
static_assert(sizeof(Frame) == 64);
