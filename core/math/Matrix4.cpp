/*
 * Builds, multiplies, transposes and inverts 4x4 matrices that move row vectors. The setters for
 * scale, rotation and basis go through SetRows, which starts from the identity, so a translation
 * must be put in after the rotation or it is lost. Determinant and Invert both rest on Adjugate,
 * which works on whole columns at once. Transpose, Adjugate and the two inversions read what they
 * need of their source before they overwrite it, so a matrix may be given to itself.
 */
#include "core/math/Matrix4.h"

#include "core/math/Float4.h"

namespace {

struct Columns {
    Float4 a, b, c, d;
};

// Transposes in two rounds of interleaving. The first pairs row 0 with row 2 and row 1 with row 3,
// so `even` begins with entries 0 and 8 of m and `odd` with 4 and 12; zipping those two gives 0,
// 4, 8, 12, the first column.
Columns ColumnsOf(const Matrix4& matrix) {
    Float4 rows[4];
    std::memcpy(rows, matrix.m, sizeof(rows));
    const auto zip = [](const Float4& v, const Float4& w) { return __builtin_shufflevector(v, w, 0, 4, 1, 5); };
    const auto zipEnds = [](const Float4& v, const Float4& w) { return __builtin_shufflevector(v, w, 2, 6, 3, 7); };
    const Float4 even = zip(rows[0], rows[2]), odd = zip(rows[1], rows[3]);
    const Float4 evenEnds = zipEnds(rows[0], rows[2]), oddEnds = zipEnds(rows[1], rows[3]);
    return {zip(even, odd), zipEnds(even, odd), zip(evenEnds, oddEnds), zipEnds(evenEnds, oddEnds)};
}

}  // namespace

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

// The fourth entry of the row keeps its value.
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
    // A pair counts as (x, y, 1) here, so the shift belongs in row 2, not in row 3.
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

// Equals SetRotationX(-angles.x), then SetRotationZ(-angles.y), then SetRotationY(-angles.z),
// multiplied out. Mind that angles.y turns about the z axis and angles.z about the y axis.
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

// Reads rows 0 to 2 alone; the translation has no part in the result.
Quaternion Matrix4::ToQuaternion() const {
    Quaternion rotation = Quaternion::FromAxes({Row(0), Row(1), Row(2)});
    rotation.Normalize();
    return rotation;
}

bool Matrix4::SetBasis(const Vector& direction, const Vector& upHint) {
    Axes axes;
    if (!axes.SetFacing(direction, upHint)) return false;
    // Reached only with valid axes, so a refused direction leaves the matrix untouched, while an
    // accepted one also clears the translation.
    SetRows(axes.right, axes.forward, axes.up);
    return true;
}

void Matrix4::LookAt(const Vector& eye, const Vector& target, const Vector& upHint) {
    (void)SetBasis(target - eye, upHint);
    // Has to come after SetBasis, which resets row 3 when it succeeds.
    SetRow(3, eye);
}

void Matrix4::Transpose(const Matrix4& other) {
    const Columns columns = ColumnsOf(other);
    std::memcpy(m, &columns, sizeof(m));
}

float Matrix4::Determinant() const {
    Matrix4 adjugate;
    adjugate.Adjugate(*this);
    // Expands along row 0: the first column of the adjugate holds the cofactors of that row.
    return m[0] * adjugate.m[0] + m[1] * adjugate.m[4] + m[2] * adjugate.m[8] + m[3] * adjugate.m[12];
}

// Four entries at a time, from the determinants of two columns in rows 0 and 1 and in rows 2 and 3. Two columns'
// product below holds both of these, each with either sign, and so the signs of the cofactors come by themselves.
void Matrix4::Adjugate(const Matrix4& other) {
    const auto swapped = [](const Float4& v) { return __builtin_shufflevector(v, v, 1, 0, 3, 2); };
    const auto product = [&](const Float4& left, const Float4& right) {
        // Each determinant comes out twice, as l0 * r1 - l1 * r0 and with the opposite sign beside
        // it. The shuffle then puts those of rows 2 and 3 first, because the cofactors of rows 0
        // and 1 need them.
        const Float4 minors = left * swapped(right) - swapped(left) * right;
        return __builtin_shufflevector(minors, minors, 2, 3, 0, 1);
    };
    const auto [a, b, c, d] = ColumnsOf(other);
    const Float4 ab = product(a, b), ac = product(a, c), ad = product(a, d);
    const Float4 bc = product(b, c), bd = product(b, d), cd = product(c, d);
    const Float4 e = swapped(a), f = swapped(b), g = swapped(c), h = swapped(d);
    const Float4 rows[] = {
        f * cd - g * bd + h * bc,
        g * ad - e * cd - h * ac,
        e * bd - f * ad + h * ab,
        f * ac - e * bc - g * ab,
    };
    std::memcpy(m, rows, sizeof(m));
}

float Matrix4::Invert(const Matrix4& other) {
    const float a = other.m[0], b = other.m[1], c = other.m[2], d = other.m[3];  // `other` may be this one
    Adjugate(other);
    // For a scale by 2 the adjugate has 4, 4, 4, 8 on its diagonal and the determinant is 2 * 4 =
    // 8, which leaves 0.5, 0.5, 0.5, 1.
    const float determinant = a * m[0] + b * m[4] + c * m[8] + d * m[12];
    if (determinant == 0 || !std::isfinite(determinant)) return 0;
    for (float& entry : m)
        entry /= determinant;
    return determinant;
}

float Matrix4::InvertRotation3x3(const Matrix4& other) {
    const Vector a = other.Row(0), b = other.Row(1), c = other.Row(2);
    *this = Matrix4();
    // Divided by the determinant, these cross products are the columns of the inverse. For a scale
    // by 2, 4, 5 the first is (20, 0, 0) and the determinant 40, so the first entry becomes 0.5
    // and the answer 0.025.
    const Vector columns[] = {b.Cross(c), c.Cross(a), a.Cross(b)};
    const float determinant = a.Dot(columns[0]);
    if (determinant == 0) return 0;
    for (int row = 0; row < 3; row++)
        SetRow(row, Vector{columns[0][row], columns[1][row], columns[2][row]} / determinant);
    return 1 / determinant;
}
