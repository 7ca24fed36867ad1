// Particles, beside a plain loop over flat arrays that does the same sums; and welded corners, beside five meshes of a
// fifth of the size.

#include "bench/Bench.h"
#include "client/render/effects/ParticleSystem.h"
#include "client/render/meshes/ShadowShape.h"
#include "core/GameClock.h"
#include "core/Random.h"
#include "platform/StandingClock.h"

namespace {

constexpr uint32_t Systems = 4, Particles = 5000, Frames = 30;
constexpr double Tick = 1 / 60.0;

// The color is red, green, blue, alpha; FlatSmoke::Write relies on that order when it packs the
// channels.
struct Key {
    float age, width, height;
    float color[4];
};
// Ages must rise, because FlatSmoke::Step walks forward through them. The first is 0, so that each
// particle has a key to start from at birth.
constexpr Key Keys[] = {{0, 0.5f, 0.5f, {0.7f, 0.7f, 0.7f, 0}},
                        {1, 1, 1, {0.7f, 0.7f, 0.7f, 0.5f}},
                        {900, 400, 300, {0.8f, 0.8f, 0.8f, 0}}};

RefHandle<ParticleEmitterDesc> Smoke() {
    const RefHandle<ParticleEmitterDesc> desc = MakeRef<ParticleEmitterDesc>();
    desc->stepInterval = 0;
    ParticleEmitterInfo& info = desc->emitters.emplace_back();
    // The total, the limit and the size of one emission are equal, to match FlatSmoke, where all
    // particles exist from the start. CompareParticles checks the number at the end.
    info.maxParticles = info.totalParticles = info.particlesPerEmission = Particles;
    info.lifetime = Waveform(1000);
    info.spreadMaximum = Waveform(30);
    info.startSpeed.Set(Waveform::Kind::Noise, 1, 0.5f, 0, 0);
    info.spin.parts[1].Set(Waveform::Kind::Noise, 0, 1, 0, 0);
    for (const Key& each : Keys) {
        ParticleKeyframe& key = info.keys.emplace_back();
        // The key at age 0 keeps the default for what it tells; the two later ones are marked as
        // giving size and color.
        if (each.age > 0) key.tells = ParticleKeyframe::Size | ParticleKeyframe::Color;
        key.age = each.age;
        key.width = each.width;
        key.height = each.height;
        key.color = {each.color[0], each.color[1], each.color[2], each.color[3]};
        // The same factor stands in the fall that FlatSmoke::Step computes, and the two must
        // change together.
        key.pull = 0.01f;
    }
    return desc;
}

// One array for each number.
struct FlatSmoke {
    // Resizing fills the arrays with zeros, and the starts and origins stay so. Only speeds and
    // spin get random values, in ranges that correspond to the waveforms in Smoke.
    FlatSmoke() {
        for (std::vector<float>* each : {&startX, &startY, &startZ, &speedX, &speedY, &speedZ, &x, &y, &z, &earlierX,
                                         &earlierY, &earlierZ, &originX, &originY, &originZ, &spin, &angle})
            each->resize(Particles);
        birth.assign(Particles, 0);
        death.assign(Particles, 1000);
        key.assign(Particles, 0);
        for (uint32_t i = 0; i < Particles; i++) {
            speedX[i] = RandomFloat(-0.5f, 0.5f);
            speedY[i] = RandomFloat(-0.5f, 0.5f);
            speedZ[i] = RandomFloat(0.5f, 1.5f);
            spin[i] = RandomFloat(-1, 1);
        }
    }
    // Computes each place afresh from the age instead of adding to the last one, so no rounding
    // error builds up. The place before is kept for Write to blend with. Time must not run
    // backwards between calls, as the key index only grows.
    void Step(double now) {
        for (uint32_t i = 0; i < count; i++) {
            if (death[i] < now) continue;  // none is
            const auto age = static_cast<float>(now - birth[i]);
            // Moves on to the last key whose age has been reached and stops at the end of the
            // table: age 0.5 stays at key 0, age 1 goes to key 1.
            while (key[i] + 1 < static_cast<int>(std::size(Keys)) && Keys[key[i] + 1].age <= age)
                key[i]++;
            // Half the acceleration times the age squared: at age 1 the particle has sunk by
            // 0.049.
            const float fall = -9.8f * 0.01f * age * age / 2;
            earlierX[i] = x[i];
            earlierY[i] = y[i];
            earlierZ[i] = z[i];
            x[i] = startX[i] + speedX[i] * age;
            y[i] = startY[i] + speedY[i] * age;
            z[i] = startZ[i] + speedZ[i] * age + fall;
            angle[i] = spin[i] * age;
        }
    }
    // Writes four vertices for each particle, so the buffer needs room for count * 4. Step must
    // have run for the same time, since the key index comes from it. With between = 0 the earlier
    // place is drawn, with 1 the latest.
    void Write(const ParticleView& view, float between, ParticleVertex* vertex) const {
        // The first two numbers are the signs along the width and the height, the last two the
        // texture coordinates: the upper left corner (-1, 1) gets (0, 0).
        static constexpr float corners[4][4] = {{-1, 1, 0, 0}, {1, 1, 1, 0}, {1, -1, 1, 1}, {-1, -1, 0, 1}};
        const Vector &right = view.axes.right, &up = view.axes.up, towardsEye = view.axes.forward * -0.8f;
        for (uint32_t i = 0; i < count; i++) {
            const auto age = static_cast<float>(view.now - birth[i]);
            // At the last key both references name the same entry. The ages are then equal, and
            // the test below avoids a division by zero.
            const Key &from = Keys[key[i]], &to = Keys[std::min<size_t>(key[i] + 1, std::size(Keys) - 1)];
            const float part = to.age > from.age ? (age - from.age) / (to.age - from.age) : 0;
            uint32_t color = 0;
            // Alpha goes first and so ends in the highest byte. At age 0.5 alpha is 0.25, which
            // gives 63, and each color 0.7 gives 178, together 0x3FB2B2B2.
            for (const int channel : {3, 0, 1, 2}) {
                const float value = from.color[channel] + (to.color[channel] - from.color[channel]) * part;
                color = color << 8 | static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255);
            }
            // Halved because the corners lie at -1 and 1, a distance of 2 apart: at age 0.5 the
            // width is 0.75 and each side reaches 0.375 from the middle.
            const float width = (from.width + (to.width - from.width) * part) / 2;
            const float height = (from.height + (to.height - from.height) * part) / 2;
            const Vector place{earlierX[i] + (x[i] - earlierX[i]) * between + originX[i] - view.origin.x,
                               earlierY[i] + (y[i] - earlierY[i]) * between + originY[i] - view.origin.y,
                               earlierZ[i] + (z[i] - earlierZ[i]) * between + originZ[i] - view.origin.z};
            const float sine = Sine(angle[i]), cosine = Cosine(angle[i]);
            // Turns the two axes of the view by the particle's angle; at angle 0 they are right
            // and up themselves. For unit axes at right angles, side + end + towardsEye has the
            // length sqrt(1 + 1 + 0.64), and 0.6155 is its inverse, which makes the normal a unit
            // vector.
            const Vector across = right * cosine - up * sine, along = right * sine + up * cosine;
            for (const auto& corner : corners) {
                const Vector side = across * corner[0], end = along * corner[1];
                *vertex++ = {place + side * width + end * height, (side + end + towardsEye) * 0.6155f, color, corner[2],
                             corner[3]};
            }
        }
    }
    uint32_t count = Particles;
    std::vector<double> birth, death;
    std::vector<int> key;
    std::vector<float> startX, startY, startZ, speedX, speedY, speedZ, x, y, z, earlierX, earlierY, earlierZ, originX,
        originY, originZ, spin, angle;
};

void CompareParticles() {
    const platform::StandingClock clock;
    GameClock::Restart();
    std::vector<std::unique_ptr<ParticleSystem>> systems;
    std::vector<FlatSmoke> flat(Systems);
    for (uint32_t i = 0; i < Systems; i++)
        systems.push_back(std::make_unique<ParticleSystem>(Smoke()));
    // Room for one system at four vertices a particle; the systems on both sides use it in turn.
    std::vector<ParticleVertex> vertices(Particles * 4);
    uint32_t frame = 0;
    double flatTime = 0;
    const Position place(1, Frame({5, 5, 0}, {}));
    const auto ours = [&] {
        for (uint32_t i = 0; i < Frames; i++) {
            // Time moves by one tick before the systems are placed and built, so each frame shows
            // a new moment. The frame number grows with it and is the same for all four systems.
            GameClock::AdvanceTo(GameClock::GameTime() + Tick);
            frame++;
            for (const std::unique_ptr<ParticleSystem>& each : systems) {
                each->Place(frame, place);
                const ParticleView view{.now = GameClock::GameTime(), .origin = place.frame.origin};
                bench::Keep(each->BuildVertices(view, vertices).quads);
            }
        }
    };
    const auto peer = [&] {
        for (uint32_t i = 0; i < Frames; i++) {
            // The flat arrays have a clock of their own, because the other side moves the game
            // clock in its runs.
            flatTime += Tick;
            for (FlatSmoke& each : flat) {
                each.Step(flatTime);
                each.Write({.now = flatTime}, 0, vertices.data());
                bench::Keep(vertices.data());
            }
        }
    };
    bench::Compare("20,000 particles, 30 frames", ours, peer, 15);
    // Checked after the timing: a system that had lost particles would have had less to do than
    // the flat arrays, and the comparison would mean nothing.
    for (const std::unique_ptr<ParticleSystem>& each : systems)
        platform::Require(each->LiveParticles() == Particles, "all particles live");
}

// A bent sheet of squares, whose triangles share no vertices.
struct Sheet {
    explicit Sheet(uint32_t corners) {
        // The corners are rounded down to whole triangles: 50000 gives 16666 triangles, or 49998
        // corners. Two triangles fill a square, and 8333 squares fit in rows of 92.
        const uint32_t triangles = corners / 3, side = static_cast<uint32_t>(std::sqrt(triangles / 2.0)) + 1;
        vertices = VertexArray::Create(true);
        platform::Require(vertices->Init(triangles * 3, 2) && level.Resize(1) &&
                              level.entries[0].CreateIndexed(platform::Primitive::TriangleList, triangles * 3, 4, true),
                          "there is memory for a sheet");
        auto* place = reinterpret_cast<Vector*>(vertices->LockVertices(0, triangles * 3));
        for (uint32_t i = 0; i < triangles * 3; i++) {
            // Two triangles that meet along the diagonal from (1, 0) to (0, 1). For i = 10 the
            // square is 1 and the offset (1, 0), so the corner lies at x = 2, y = 0.
            constexpr uint32_t offsets[6][2] = {{0, 0}, {1, 0}, {0, 1}, {0, 1}, {1, 0}, {1, 1}};
            const auto x = static_cast<float>(i / 6 % side + offsets[i % 6][0]);
            const auto y = static_cast<float>(i / 6 / side + offsets[i % 6][1]);
            *place++ = {x * 0.1f, y * 0.1f, std::sin(x * 0.2f)};
            // Each corner has its own vertex, so only equal places tell that triangles touch.
            // Those are equal to the last bit, as neighbors compute them from the same whole
            // numbers.
            level.entries[0].indices->SetIndex(i, i);
        }
        vertices->UnlockVertices(true);
    }
    // Builds the shape anew on each call, so that the welding itself is timed.
    void Weld() const { bench::Keep(ShadowShape(*vertices, level).Edges().size()); }

    RefHandle<VertexArray> vertices;
    DynamicBufferArray level;
};

}  // namespace

int main() {
    CompareParticles();
    const Sheet large(50000), small(10000);
    bench::Compare(
        "welding 50,000 corners, and 5 x 10,000", [&] { large.Weld(); },
        [&] {
            // Five small sheets have nearly as many corners as the large one, 49995 against 49998,
            // so the ratio shows whether the cost of a corner grows with the size of the mesh.
            for (int i = 0; i < 5; i++)
                small.Weld();
        });
}
