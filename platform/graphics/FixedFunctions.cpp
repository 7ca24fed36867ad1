/*
 * Keeps the transforms, material and lights it is told and, when asked, works them into the
 * numbers that programs read. Write multiplies the matrices, derives fog and point sizes from the
 * render states and, if lighting is on, adds the material and the enabled lights in view space.
 * The helpers take a matrix as rows of four and a point as a row vector, so products read from
 * left to right: world, view, projection.
 */
#include "platform/graphics/FixedFunctions.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <iterator>

namespace platform {

namespace {

// `out` must be another array than `a` and `b`, which are still read while it is filled.
void Multiply(const float (&a)[16], const float (&b)[16], float (&out)[16]) {
    for (int row = 0; row < 4; row++) {
        for (int column = 0; column < 4; column++) {
            float sum = 0;
            for (int i = 0; i < 4; i++)
                sum += a[4 * row + i] * b[4 * i + column];
            out[4 * row + column] = sum;
        }
    }
}

// The matrix that keeps normals upright on whatever a matrix does to surfaces: its upper left part inverted and
// transposed. A flat matrix has none and leaves no normals.
void InvertForNormals(const float (&m)[16], float (&out)[16]) {
    std::fill(std::begin(out), std::end(out), 0.0f);
    float cofactors[3][3];
    for (int row = 0; row < 3; row++) {
        for (int column = 0; column < 3; column++) {
            // Going round in a circle gives each cofactor its sign without a further step: row 0
            // and column 1 take rows 1, 2 and columns 2, 0, which is m[6] * m[8] - m[4] * m[10].
            const int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
            cofactors[row][column] = m[4 * r1 + c1] * m[4 * r2 + c2] - m[4 * r1 + c2] * m[4 * r2 + c1];
        }
    }
    const float determinant = m[0] * cofactors[0][0] + m[1] * cofactors[0][1] + m[2] * cofactors[0][2];
    if (determinant == 0) return;
    // The inverse is the transposed cofactors over the determinant, so cofactors left as they are
    // give the inverse already transposed.
    for (int row = 0; row < 3; row++) {
        for (int column = 0; column < 3; column++)
            out[4 * row + column] = cofactors[row][column] / determinant;
    }
}

// A point (w 1) or a direction (w 0) through a matrix.
void Transfer(const float (&vector)[3], float w, const float (&m)[16], float* out) {
    // The translation stands in elements 12 to 14, so w 0 leaves it out.
    for (int i = 0; i < 3; i++)
        out[i] = vector[0] * m[i] + vector[1] * m[4 + i] + vector[2] * m[8 + i] + w * m[12 + i];
}

void Normalize(float* vector) {
    const float length = std::sqrt(vector[0] * vector[0] + vector[1] * vector[1] + vector[2] * vector[2]);
    if (length == 0) return;
    for (int i = 0; i < 3; i++)
        vector[i] /= length;
}

template <size_t Count>
void Copy(const float (&from)[Count], float* to) {
    std::copy(std::begin(from), std::end(from), to);
}

}  // namespace

// 0x80FF0000 becomes 1, 0, 0 and about 0.502.
void UnpackColor(uint32_t color, float (&out)[4]) {
    for (int i = 0; i < 3; i++)
        out[i] = static_cast<float>(color >> (16 - 8 * i) & 0xFF) / 255.0f;
    out[3] = static_cast<float>(color >> 24) / 255.0f;
}

FixedFunctions::FixedFunctions() {
    constexpr float identity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    for (auto& matrix : transforms)
        Copy(identity, matrix);
}

void FixedFunctions::SetTransform(Transform which, const float (&matrix)[16]) {
    Copy(matrix, transforms[static_cast<size_t>(which)]);
}

void FixedFunctions::WriteLight(const GraphicsLight& light, FixedBlock::Light& out) const {
    const auto& view = transforms[static_cast<size_t>(Transform::View)];
    Copy(light.diffuse, out.diffuse);
    Copy(light.specular, out.specular);
    Copy(light.ambient, out.ambient);
    Transfer(light.position, 1, view, out.position);
    out.position[3] = light.range;
    Transfer(light.direction, 0, view, out.direction);
    Normalize(out.direction);
    // LightText tells the kinds apart by this number: above 0 a light has a position, above 1 also
    // a cone.
    out.direction[3] = light.type == LightType::Directional ? 0.0f : light.type == LightType::Point ? 1.0f : 2.0f;
    Copy(light.attenuation, out.attenuation);
    out.attenuation[3] = light.falloff;
    // Both angles span the whole cone, while the shader measures from its axis, hence the halves.
    out.cone[0] = std::cos(light.theta / 2);
    out.cone[1] = std::cos(light.phi / 2);
}

void FixedFunctions::Write(const uint32_t* states, FixedBlock& out) const {
    const auto state = [states](RenderState which) { return states[static_cast<size_t>(which)]; };
    const auto number = [&state](RenderState which) { return std::bit_cast<float>(state(which)); };
    const auto transform = [this](Transform which) -> const float(&)[16] {
        return transforms[static_cast<size_t>(which)];
    };
    Multiply(transform(Transform::World), transform(Transform::View), out.worldView);
    Multiply(out.worldView, transform(Transform::Projection), out.worldViewProjection);
    InvertForNormals(out.worldView, out.normalMatrix);
    // This copies as many matrices as the block holds, so the other texture transforms must follow
    // Texture0 directly in the enumeration.
    std::memcpy(out.textureMatrix, transform(Transform::Texture0), sizeof out.textureMatrix);

    const float start = number(RenderState::FogStart), end = number(RenderState::FogEnd);
    out.fog[0] = start;
    out.fog[1] = end;
    // Start 10 and end 50 give 0.025; equal ones would divide by zero and give a very steep step
    // instead.
    out.fog[2] = end == start ? 1e6f : 1 / (end - start);
    out.pointSize[0] = number(RenderState::PointSize);
    out.pointSize[1] = number(RenderState::PointSizeMinimum);
    // GLSL leaves clamp undefined when the lower bound exceeds the upper, so the maximum is never
    // below the minimum.
    out.pointSize[2] = std::max(number(RenderState::PointSizeMaximum), out.pointSize[1]);

    // Without lighting the rest of the block stays as the caller passed it.
    if (!state(RenderState::Lighting)) return;
    Copy(material.diffuse, out.materialDiffuse);
    Copy(material.ambient, out.materialAmbient);
    Copy(material.specular, out.materialSpecular);
    Copy(material.emissive, out.materialEmissive);
    UnpackColor(state(RenderState::Ambient), out.ambient);
    uint32_t count = 0;
    for (uint32_t i = 0; i < MaxLights; i++) {
        // Lights are packed without gaps: with only 0 and 3 enabled, light 3 goes to slot 1 and
        // the count is 2.
        if (isEnabled[i]) WriteLight(lights[i], out.lights[count++]);
    }
    out.counts[0] = static_cast<float>(count);
    out.counts[1] = material.power;
}

}  // namespace platform
