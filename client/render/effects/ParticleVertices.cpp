// How particles become triangles and quads.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "client/render/effects/ParticleEmitter.h"
#include "core/math/Matrix4.h"

using namespace particle_attribute;

namespace {

struct Corner {
    float right, up;  // in halves of the particle's size
    float u, v;
};
// Both shapes start at the top and go round clockwise, with v counted downwards, so the upper edge
// of the texture lies at up = 1.
constexpr Corner Quad[] = {{-1, 1, 0, 0}, {1, 1, 1, 0}, {1, -1, 1, 1}, {-1, -1, 0, 1}};
constexpr Corner Triangle[] = {{0, 1, 0.5f, 0}, {1, -1, 1, 1}, {-1, -1, 0, 1}};

// Channels from 0 to 255; what is no number gives 0.
uint32_t PackBytes(const Float4& color) {
    using Int4 [[gnu::vector_size(16)]] = int32_t;
    // The limits come before the conversion, because a float outside the range of int32_t has no
    // defined result there. Fractions are cut off. Element 3 goes into the top byte, then 0, 1 and
    // 2: {255, 128, 0, 64} gives 0x40FF8000.
    const Int4 bytes = __builtin_convertvector(Smaller(Larger(color, Float4{}), Float4{255, 255, 255, 255}), Int4);
    return static_cast<uint32_t>(bytes[3] << 24 | bytes[0] << 16 | bytes[1] << 8 | bytes[2]);
}

// Near enough for a picture: within a thousandth.
struct Turn {
    explicit Turn(float radians) {
        constexpr float farthest = 1e6f;
        const float turns = radians * (0.5f / std::numbers::pi_v<float>);
        // Written as a negation so that NaN ends here as well. The particle then stays unturned,
        // and Wave never casts a number that an int32_t cannot hold.
        if (!(std::fabs(turns) < farthest)) return;
        sine = Wave(turns);
        cosine = Wave(turns + 0.25f);
    }
    static float Wave(float turns) {
        // Takes away the nearest whole number, which leaves -0.5 to 0.5: 1.25 turns become 0.25.
        turns -= static_cast<float>(static_cast<int32_t>(turns + (turns < 0 ? -0.5f : 0.5f)));
        // A parabola stands in for the sine, and the next line bends it closer. A twelfth of a
        // turn gives a bow of 0.556, then 0.556 * 0.9 = 0.5, as the sine of 30 degrees should be.
        const float bow = turns * (8 - 16 * std::fabs(turns));
        return bow * (0.775f + 0.225f * std::fabs(bow));
    }
    float sine = 0, cosine = 1;
};

// From front to back: the fourth float of each place is covered by what follows it.
void WriteVertex(ParticleVertex& vertex, const Float4& place, const Float4& normal, uint32_t color,
                 const Corner& corner) {
    auto* const bytes = reinterpret_cast<uint8_t*>(&vertex);
    std::memcpy(bytes, &place, sizeof place);
    std::memcpy(bytes + offsetof(ParticleVertex, normal), &normal, sizeof normal);
    std::memcpy(bytes + offsetof(ParticleVertex, color), &color, sizeof color);
    // Takes u and v in one copy, so the two must stay neighbours in Corner and in ParticleVertex.
    std::memcpy(bytes + offsetof(ParticleVertex, u), &corner.u, 2 * sizeof(float));
}

struct Sides {
    Vector right, up;
};
// Out of the picture's plane, or the world's axes.
Sides Turned(const Axes& axes, const Vector& angles) {
    Matrix4 aboutX, aboutY, aboutZ;
    aboutX.SetRotationX(angles.x);
    aboutY.SetRotationY(angles.y);
    aboutZ.SetRotationZ(angles.z);
    // Turns about different axes cannot change places, so another order of the factors gives
    // another picture. Row 1 is not needed, as a particle is flat.
    const Matrix4 turn = aboutX * aboutY * aboutZ;
    const auto toWorld = [&](const Vector& v) { return axes.right * v.x + axes.forward * v.y + axes.up * v.z; };
    return {toWorld(turn.Row(0)), toWorld(turn.Row(2))};
}

Sides SidesOf(const ParticleLayout& at, const uint8_t* particle, const Axes& picture) {
    const Vector &right = picture.right, &up = picture.up;
    if (at.Has(StartWorldRotation))
        return Turned({}, at.Get(particle, WorldRotation, at.Get<Vector>(particle, StartWorldRotation)));
    if (!at.Has(StartRotation)) return {right, up};
    const auto angles = at.Get(particle, Rotation, at.Get<Vector>(particle, StartRotation));
    // A turn about the forward axis alone stays in the picture and needs no matrices. With y at a
    // quarter turn, right becomes -up and up becomes right, so the top of the particle points to
    // the right.
    if (angles.x != 0 || angles.z != 0) return Turned(picture, angles);
    const Turn turn(angles.y);
    return {right * turn.cosine - up * turn.sine, right * turn.sine + up * turn.cosine};
}

// From where it is to where it was: the middle moves between the two.
void Stretch(const Vector& tail, const Vector& forward, Vector& middle, Sides& sides, float& height) {
    const Vector way = middle - tail, across = way.Cross(forward);
    const float length = way.Length();
    // A particle that hardly moved, or that flies straight along the view, gives no usable
    // direction and keeps its sides. The second test scales with length, so it judges the angle
    // and not the distance.
    if (length < Tolerance || across.Length() < Tolerance * length) return;
    sides = {across.Normalized(), way / length};
    middle = (middle + tail) / 2;
    // Height is a half here, so the particle reaches past both ends by its own half: 0.5 and a way
    // of 3 give 2, which covers -0.5 to 3.5 along that way.
    height += length / 2;
}

}  // namespace

uint32_t ParticleEmitter::BuildVertices(const ParticleView& view, std::span<ParticleVertex> out) const {
    const uint32_t corners = VertexMode();
    if (corners == 0) return 0;
    const Corner* const shape = corners == 4 ? Quad : Triangle;
    // Only whole particles are written; those for which out has no room are left out.
    const auto shown = std::min(count, static_cast<uint32_t>(out.size() / corners));
    const double between = stepTime - earlierStepTime;
    // Shows particles one step late, between two known places, instead of guessing ahead. With
    // steps at 1.0 and 1.1 and now at 1.15, part is 0.5. Without two different steps the newest
    // place counts.
    const float part = between > 0 ? static_cast<float>(std::min((view.now - stepTime) / between, 1.0)) : 1;
    const auto onItsWay = [part](const Vector& from, const Vector& to) { return from + (to - from) * part; };
    const ParticleLayout at = layout;  // which nothing that is written into vertices can change
    const Axes axes = view.axes;
    // A particle is lit as if it were round.
    constexpr float bulge = 0.8f, unit = 0.6155f;
    // At a corner of a quad the normal is one right, one up and 0.8 towards the eye, so its length
    // is the root of 2.64, and 0.6155 brings that back to 1.
    const Float4 towardsEye = ToFloat4(axes.forward * -bulge);

    const uint8_t* particle = records.data();
    ParticleVertex* vertex = out.data();
    for (uint32_t i = 0; i < shown; i++, particle += at.Stride()) {
        const auto place = at.Get<Vector>(particle, Place);
        Vector middle = onItsWay(at.Get(particle, EarlierPlace, place), place);

        // Stage 0 belongs to key -1, which is also what a particle without Keys gets.
        const Stage& stage = stages[at.Get<int32_t>(particle, Keys, -1) + 1];
        const float age = at.Has(BirthTime) ? static_cast<float>(view.now - at.Get<double>(particle, BirthTime)) : 0;
        // The age stops at the end of the stage: in a stage from 2 to 5, an age of 6 still gives
        // 3.
        const float since = std::min(age, stage.end) - stage.begin;
        const uint32_t color = PackBytes(stage.color.At(since));
        const Float4 size = stage.size.At(since) * (at.Get<float>(particle, SizeScale, 1) * view.scale / 2);
        const float width = size[0];
        float height = size[1];

        Sides sides = SidesOf(at, particle, axes);
        if (at.Has(Tail)) {
            const Vector tail =
                onItsWay(at.Get<Vector>(particle, EarlierTailPlace), at.Get<Vector>(particle, TailPlace));
            // Comes after SidesOf, since a stretched particle follows its way and drops its
            // rotation.
            Stretch(tail, axes.forward, middle, sides, height);
        }
        // Only now, because the tail is measured from the same origin as the place; moved earlier,
        // the two would no longer fit together.
        middle += at.Get(particle, FrameOrigin, view.origin) - view.origin;
        const Float4 right = ToFloat4(sides.right), up = ToFloat4(sides.up), center = ToFloat4(middle);
        const Float4 wide = right * width, high = up * height;
        for (uint32_t c = 0; c < corners; c++, vertex++) {
            const Corner& corner = shape[c];
            WriteVertex(*vertex, center + wide * corner.right + high * corner.up,
                        (right * corner.right + up * corner.up + towardsEye) * unit, color, corner);
        }
    }
    return shown * corners;
}
