#pragma once

// A matrix for row vectors: a point is moved as p * m, so rows 0 to 2 are the images of the axes and row 3 is the
// translation. Angles are in radians.

#include "core/math/Quaternion.h"

struct Matrix4 {
    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    // First a, then b.
    friend Matrix4 operator*(const Matrix4& a, const Matrix4& b);

    // The first three entries.
    Vector Row(int index) const { return {m[4 * index], m[4 * index + 1], m[4 * index + 2]}; }
    void SetRow(int index, const Vector& row);
    Vector Move(const Vector& point) const { return Row(0) * point.x + Row(1) * point.y + Row(2) * point.z + Row(3); }

    // These begin with the identity.
    void SetTranslation(float x, float y, float z) { SetTranslationVector({x, y, z}); }
    void SetTranslationVector(const Vector& translation);
    void SetTexTranslation(float u, float v);  // for pairs of texture coordinates
    void SetScale(float x, float y, float z);
    void SetRotationX(float angle);
    void SetRotationY(float angle);
    void SetRotationZ(float angle);
    void SetEulerRotation(const Vector& angles);
    void SetRows(const Vector& row0, const Vector& row1, const Vector& row2);
    void FromQuaternion(const Quaternion& rotation);
    Quaternion ToQuaternion() const;

    // Right, forward and up for one who looks along `direction`; false, and nothing changes, when that is too short.
    [[nodiscard]] bool SetBasis(const Vector& direction, const Vector& upHint);
    // Stands at `eye`. Where there is no direction, the rotation stays.
    void LookAt(const Vector& eye, const Vector& target, const Vector& upHint);

    void Transpose(const Matrix4& other);
    float Determinant() const;
    void Adjugate(const Matrix4& other);
    // The determinant. When it is 0 or not finite the answer is 0, and this is the adjugate.
    float Invert(const Matrix4& other);
    // The rotation and scale alone. Answers 1 / determinant; 0 when there is no inverse, and then this is the identity.
    float InvertRotation3x3(const Matrix4& other);
};
