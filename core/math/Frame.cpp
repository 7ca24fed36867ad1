/*
 * Moves, turns, blends and packs frames while keeping the quaternion and the axes in step. A
 * change that starts from a quaternion derives the axes with CacheMatrix, and one that starts from
 * axes derives the quaternion with SyncQuaternion. Heading and pitch are both set through
 * SetFacing, from a direction built out of the present one.
 */
#include "core/math/Frame.h"

#include "core/math/Heading.h"
#include "core/math/Matrix4.h"

bool Frame::IsEqual(const Frame& other) const {
    const Quaternion& a = orientation;
    const Quaternion& b = other.orientation;
    return origin.IsEqual(other.origin) && NearlyEqual(a.w, b.w) && NearlyEqual(a.x, b.x) && NearlyEqual(a.y, b.y) &&
           NearlyEqual(a.z, b.z);
}

void Frame::SetRotation(const Quaternion& rotation) {
    orientation = rotation;
    orientation.Normalize();
    CacheMatrix();
}

bool Frame::Rotate(const Vector& rotation) {
    if (!orientation.RotateByVector(rotation)) return false;
    orientation.Normalize();
    CacheMatrix();
    return true;
}

void Frame::SetAxes(const Vector& up, const Vector& forward) {
    // Right is forward cross up: north (0, 1, 0) and up (0, 0, 1) give east (1, 0, 0). The other
    // order would mirror the frame.
    SyncQuaternion({forward.Cross(up), forward, up});
}

void Frame::SetFacing(const Vector& direction) {
    Axes facing;
    if (direction.Length() < Tolerance) {
        // Too short a direction resets the rotation to the identity, whereas one that the axes
        // refuse leaves it as it was.
        SetRotation(Quaternion::Identity);
    } else if (facing.SetFacing(direction)) {
        SyncQuaternion(facing);
    }
}

void Frame::SetHeading(const Heading& heading) {
    const float radians = heading.GetRadians();
    SetFacing({Sine(radians), Cosine(radians), GetForward().z});
}

void Frame::SetPitch(float degrees) {
    const Vector forward = GetForward();
    SetFacing({forward.x, forward.y, Sine(degrees * RadiansPerDegree)});
}

Heading Frame::GetHeading() const {
    const Vector forward = GetForward();
    return Heading::FromDirection(forward.x, forward.y);
}

float Frame::GetPitch() const {
    return static_cast<float>(ArcSine(GetForward().z) * 57.29577951308232);
}

void Frame::LocalToGlobal(std::span<const Vector> points, Vector* out) const {
    const Float4 start = Row(0), right = Row(1), forward = Row(2), up = Row(3);  // no store to `out` can change these
    for (const Vector& point : points)
        *out++ = ToVector(start + right * point.x + forward * point.y + up * point.z);
}

void Frame::SetRelative(const Frame& a, const Frame& b) {
    // Taken before the rotation changes, and stored last, because a or b may be this very frame.
    const Vector place = b.GlobalToLocal(a.origin);
    SetRotation(Quaternion::Multiply(b.orientation.Conjugate(), a.orientation));
    origin = place;
}

void Frame::InterpolateRotation(const Frame& a, const Frame& b, float t) {
    SetRotation(Quaternion::Slerp(a.orientation, b.orientation, t));
}

void Frame::Interpolate(const Frame& a, const Frame& b, float t) {
    // Here t is not limited: 2 goes as far beyond b as b is from a.
    origin = a.origin + (b.origin - a.origin) * t;
    InterpolateRotation(a, b, t);
}

Matrix4 Frame::ToMatrix() const {
    Matrix4 matrix;
    matrix.SetRows(GetRight(), GetForward(), GetUp());
    matrix.SetRow(3, origin);
    return matrix;
}

void Frame::FromMatrix(const Matrix4& matrix) {
    origin = matrix.Row(3);
    // Normalising the rows drops the matrix's scale. The axes stay as taken from the matrix; the
    // last step touches the quaternion alone.
    SyncQuaternion({matrix.Row(0).Normalized(), matrix.Row(1).Normalized(), matrix.Row(2).Normalized()});
    orientation.Normalize();
}

bool Frame::Serialize(PackCursor& cursor) {
    struct {
        Vector origin;
        Quaternion orientation;
    } packed{origin, orientation};
    if (!PackRaw(cursor, packed)) return false;
    if (!cursor.IsUnPacking()) return true;
    *this = Frame(packed.origin, packed.orientation);
    return IsValid();
}

void Frame::SyncQuaternion(const Axes& from) {
    axes = from;
    orientation = Quaternion::FromAxes(from);
}
