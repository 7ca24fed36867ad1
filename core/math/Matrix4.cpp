#include "core/math/Matrix4.h"

#include <utility>

Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
    Matrix4 product;
    for (int row = 0; row < 4; row++) {
        const float* const left = a.m + 4 * row;
        for (int column = 0; column < 4; column++) {
            const float* const right = b.m + column;
            product.m[4 * row + column] =
                left[0] * right[0] + left[1] * right[4] + left[2] * right[8] + left[3] * right[12];
        }
    }
    return product;
}

void Matrix4::SetRow(int index, const Vector& row) {
    m[4 * index] = row.x;
    m[4 * index + 1] = row.y;
    m[4 * index + 2] = row.z;
}

void Matrix4::SetTranslationVector(const Vector& translation) {
    *this = Matrix4();
    SetRow(3, translation);
}

void Matrix4::SetTexTranslation(float u, float v) {
    *this = Matrix4();
    m[8] = u;
    m[9] = v;
}

void Matrix4::SetScale(float x, float y, float z) {
    SetRows({x, 0, 0}, {0, y, 0}, {0, 0, z});
}

void Matrix4::SetRotationX(float angle) {
    const float cosine = Cosine(angle), sine = Sine(angle);
    SetRows({1, 0, 0}, {0, cosine, sine}, {0, -sine, cosine});
}

void Matrix4::SetRotationY(float angle) {
    const float cosine = Cosine(angle), sine = Sine(angle);
    SetRows({cosine, 0, -sine}, {0, 1, 0}, {sine, 0, cosine});
}

void Matrix4::SetRotationZ(float angle) {
    const float cosine = Cosine(angle), sine = Sine(angle);
    SetRows({cosine, sine, 0}, {-sine, cosine, 0}, {0, 0, 1});
}

void Matrix4::SetEulerRotation(const Vector& angles) {
    const float cx = Cosine(-angles.x), sx = Sine(-angles.x);
    const float cy = Cosine(-angles.y), sy = Sine(-angles.y);
    const float cz = Cosine(-angles.z), sz = Sine(-angles.z);
    SetRows({cz * cy, sy, -cy * sz}, {sx * sz - cx * sy * cz, cx * cy, cx * sy * sz + sx * cz},
            {sx * sy * cz + cx * sz, -sx * cy, cx * cz - sx * sy * sz});
}

void Matrix4::SetRows(const Vector& row0, const Vector& row1, const Vector& row2) {
    *this = Matrix4();
    SetRow(0, row0);
    SetRow(1, row1);
    SetRow(2, row2);
}

void Matrix4::FromQuaternion(const Quaternion& rotation) {
    const Axes axes = rotation.ToAxes();
    SetRows(axes.right, axes.forward, axes.up);
}

Quaternion Matrix4::ToQuaternion() const {
    Quaternion rotation = Quaternion::FromAxes({Row(0), Row(1), Row(2)});
    rotation.Normalize();
    return rotation;
}

bool Matrix4::SetBasis(const Vector& direction, const Vector& upHint) {
    Axes axes;
    if (!axes.SetFacing(direction, upHint)) return false;
    SetRows(axes.right, axes.forward, axes.up);
    return true;
}

void Matrix4::LookAt(const Vector& eye, const Vector& target, const Vector& upHint) {
    (void)SetBasis(target - eye, upHint);
    SetRow(3, eye);
}

void Matrix4::Transpose(const Matrix4& other) {
    if (this != &other) *this = other;
    for (int row = 1; row < 4; row++) {
        for (int column = 0; column < row; column++)
            std::swap(m[4 * row + column], m[4 * column + row]);
    }
}

// The three rows and columns beside an entry are taken in turn after it: that is an even exchange of them.
float Matrix4::Cofactor(int row, int column) const {
    const auto at = [&](int down, int across) { return m[4 * ((row + down) & 3) + ((column + across) & 3)]; };
    const float minor = at(1, 1) * (at(2, 2) * at(3, 3) - at(2, 3) * at(3, 2)) -
                        at(1, 2) * (at(2, 1) * at(3, 3) - at(2, 3) * at(3, 1)) +
                        at(1, 3) * (at(2, 1) * at(3, 2) - at(2, 2) * at(3, 1));
    return (row + column) & 1 ? -minor : minor;
}

float Matrix4::Determinant() const {
    return m[0] * Cofactor(0, 0) + m[1] * Cofactor(0, 1) + m[2] * Cofactor(0, 2) + m[3] * Cofactor(0, 3);
}

void Matrix4::Adjugate(const Matrix4& other) {
    const Matrix4 source = other;
    for (int row = 0; row < 4; row++) {
        for (int column = 0; column < 4; column++)
            m[4 * column + row] = source.Cofactor(row, column);
    }
}

float Matrix4::Invert(const Matrix4& other) {
    const float determinant = other.Determinant();
    Adjugate(other);
    if (std::fabs(determinant) < Tolerance) return 0;
    for (float& entry : m)
        entry /= determinant;
    return determinant;
}

float Matrix4::InvertRotation3x3(const Matrix4& other) {
    const Vector a = other.Row(0), b = other.Row(1), c = other.Row(2);
    *this = Matrix4();
    const Vector columns[] = {b.Cross(c), c.Cross(a), a.Cross(b)};
    const float determinant = a.Dot(columns[0]);
    if (determinant == 0) return 0;
    for (int row = 0; row < 3; row++)
        SetRow(row, Vector{columns[0][row], columns[1][row], columns[2][row]} / determinant);
    return 1 / determinant;
}
