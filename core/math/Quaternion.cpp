/*
 * Turns rotations between their forms: four words, an axis with an angle, three axes and a
 * document node. Rotate goes by way of ToAxes, which expects words whose squares add up to 1;
 * Normalize brings them back there after rounding. The functions that can fail build their result
 * aside and assign it last, so a failure leaves the old value.
 */
#include "core/math/Quaternion.h"

#include "core/document/PFileNode.h"
#include "core/math/NearRotation.h"

bool Axes::SetFacing(const Vector& direction, const Vector& upHint) {
    const float length = direction.Length();
    if (length < Tolerance) return false;
    const Vector ahead = direction / length;
    // A hint that lies along the direction leaves nothing once its part along `ahead` is taken
    // away, so the next one is tried. Facing (0, 0, 1), both z hints leave zero, and y gives up
    // (0, 1, 0) and right (-1, 0, 0).
    for (const Vector& hint : {upHint, Vector{0, 0, 1}, Vector{0, 1, 0}}) {
        const Vector upright = hint - ahead * ahead.Dot(hint);
        const float uprightLength = upright.Length();
        if (uprightLength < Tolerance) continue;
        forward = ahead;
        up = upright / uprightLength;
        right = forward.Cross(up);
        return true;
    }
    return false;
}

void Quaternion::Normalize() {
    const float squared = LengthSquared();
    // Put this way round, the test also turns away a length that is no number.
    if (!(squared > SquaredTolerance)) return;
    const float factor = 1 / std::sqrt(squared);
    *this = {w * factor, x * factor, y * factor, z * factor};
}

void Quaternion::SetAxisAngle(const Vector& axis, float radians) {
    const float half = radians * 0.5f;
    const Vector v = axis * Sine(half);
    *this = {Cosine(half), v.x, v.y, v.z};
}

bool Quaternion::RotateByVector(const Vector& rotation) {
    const float squared = rotation.LengthSquared();
    if (squared < SquaredTolerance) return false;
    const float angle = std::sqrt(squared);
    // The new turn stands on the left of the product, so it comes after the rotation held so far.
    Quaternion turn;
    turn.SetAxisAngle(rotation / angle, angle);
    *this = Multiply(turn, *this);
    return true;
}

Vector Quaternion::Rotate(const Vector& v) const {
    const Axes axes = ToAxes();
    return axes.right * v.x + axes.forward * v.y + axes.up * v.z;
}

Quaternion Quaternion::Slerp(const Quaternion& a, const Quaternion& b, float t) {
    Quaternion near;
    if (SlerpNear(a, b, t, near)) return near;
    const float cosine = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
    // A quaternion and its negative are the same rotation. At a cosine of -0.5, b's share is
    // negated and the angle becomes 60 degrees instead of 120.
    const float sign = cosine < 0 ? -1.0f : 1.0f;
    const double angle = ArcCosine(sign * cosine);
    const double sine = std::sin(angle);
    const auto fromA = static_cast<float>(std::sin(angle * (1 - t)) / sine);
    const float fromB = static_cast<float>(std::sin(angle * t) / sine) * sign;
    return {a.w * fromA + b.w * fromB, a.x * fromA + b.x * fromB, a.y * fromA + b.y * fromB, a.z * fromA + b.z * fromB};
}

// The largest of the four words comes from the diagonal, the others from it and what stands beside the diagonal.
Quaternion Quaternion::FromAxes(const Axes& axes) {
    const auto& [r, f, u] = axes;
    float root;
    const auto part = [&](float sum) { return sum * 0.5f / root; };
    const float trace = r.x + f.y + u.z;
    // For true rotation axes, w is at least a half here, so `part` never divides by a small root.
    // A half turn about z has trace -1 and reaches the last case: root is 2, z is 1, the others 0.
    if (trace >= 0) {
        root = std::sqrt(trace + 1);
        return {root * 0.5f, part(f.z - u.y), part(u.x - r.z), part(r.y - f.x)};
    }
    if (r.x >= f.y && r.x >= u.z) {
        root = std::sqrt(r.x - f.y - u.z + 1);
        return {part(f.z - u.y), root * 0.5f, part(r.y + f.x), part(r.z + u.x)};
    }
    if (f.y >= u.z) {
        root = std::sqrt(f.y - u.z - r.x + 1);
        return {part(u.x - r.z), part(r.y + f.x), root * 0.5f, part(f.z + u.y)};
    }
    root = std::sqrt(u.z - r.x - f.y + 1);
    return {part(r.y - f.x), part(r.z + u.x), part(f.z + u.y), root * 0.5f};
}

bool Quaternion::ReadFromNode(const PFileNode& node) {
    if (node.ChildCount() != 4) {
        node.ReportError("invalid quaternion, wrong number of nodes");
        return false;
    }
    float words[4];
    for (uint32_t i = 0; i < 4; i++) {
        if (node.GetChild(i)->GetFloat(words[i])) continue;
        node.ReportError("invalid quaternion, %c is bad", "wxyz"[i]);
        return false;
    }
    const Quaternion read{words[0], words[1], words[2], words[3]};
    if (!read.IsValid()) {
        node.ReportError(
            "invalid quaternion. Even if you don't care about the quaternion, you still need to make the magnitude "
            "work out to 1. Try Q [ 0 0 1 0 ]");
        return false;
    }
    *this = read;
    return true;
}
