/*
 * Makes a turning lamp wherever BodyModels has no model to give. The lamp's constructor sends each
 * outline of rings through Turn, which spins it about the upright axis into vertices and indices
 * and answers the list of places where that part stands. Animate moves the angle on, and Draw sets
 * the lights once and then draws each part at each of its places. The outlines are fixed, so the
 * geometry is built once for each lamp.
 */
#include "client/app/start/StandInModels.h"

#include <cmath>
#include <numbers>
#include <span>

#include "client/data/DataNames.h"
#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"

namespace {

struct Ring {
    float radius, height;
};

// Written straight into the locked vertex buffer, so the order and size of the members must agree
// with Format.
struct Vertex {
    Vector position, normal;
    uint32_t color;
    Vector tangents[3];
    float u, v;
};
constexpr uint32_t Format = 0x70000152;

constexpr float Seconds = 14;  // for a turn

// From bottom to top.
constexpr Ring Foot[] = {{0, -1},         {0.62f, -1},     {0.66f, -0.95f}, {0.6f, -0.88f}, {0.46f, -0.82f},
                         {0.42f, -0.72f}, {0.48f, -0.64f}, {0.44f, -0.58f}, {0, -0.58f}};
constexpr Ring Roof[] = {{0, 0.42f},     {0.5f, 0.42f}, {0.56f, 0.46f}, {0.5f, 0.52f}, {0.34f, 0.66f}, {0.2f, 0.74f},
                         {0.16f, 0.84f}, {0.2f, 0.88f}, {0.12f, 0.94f}, {0.05f, 1},    {0, 1.02f}};
// Drawn up about the axis like the other parts; the constructor then gives it six places away from
// the axis.
constexpr Ring Post[] = {{0.03f, -0.6f}, {0.03f, 0.44f}};
constexpr Ring Glass[] = {{0.2f, -0.58f}, {0.32f, -0.45f}, {0.36f, -0.1f}, {0.32f, 0.25f}, {0.22f, 0.42f}};

}  // namespace

class StandInModels::Lamp final : public SceneModel {
public:
    Lamp() {
        const RefHandle<Material> brass = FetchReadyData<Material>(FindDataIDByNameOfType("brass.mat", Material::Type));
        // The glass shares nothing with the brass: its material is made here and not fetched.
        const RefHandle<Material> glow = MakeRef<Material>();
        glow->layers.push_back(MakeScreenLayer({}, false));
        glow->layers[0].depthCompare = platform::Compare::LessEqual;
        glow->layers[0].writesDepth = 1;
        glow->layers[0].SetSecondColor({1, 0.78f, 0.42f, 1});
        Turn(Foot, brass);
        Turn(Roof, brass);
        Turn(Glass, glow);
        // The list belongs to a part on the heap, so the reference would hold even if more parts
        // were added. Its one place at the centre has to go before the six are put in.
        std::vector<Vector>& posts = Turn(Post, brass);
        posts.clear();
        for (int i = 0; i < 6; i++) {
            // Steps of 60 degrees on a circle of 0.43: post 1 stands at about (0.37, 0.22).
            const float around = static_cast<float>(i) * std::numbers::pi_v<float> / 3;
            posts.push_back({std::sin(around) * 0.43f, std::cos(around) * 0.43f, 0});
        }
    }

    void SetFrame(const Frame& placement) override { frame = placement; }
    void Animate(double seconds) override {
        // Kept within one turn, so that a float stays fine enough however long the lamp is shown.
        // Seven seconds add half a turn.
        angle = static_cast<float>(std::fmod(angle + seconds / Seconds * 2 * std::numbers::pi, 2 * std::numbers::pi));
    }
    void Draw(RenderFrame& picture) override;

private:
    std::vector<Vector>& Turn(std::span<const Ring> rings, const RefHandle<Material>& material);

    Frame frame;
    float angle = 0;
    std::vector<std::unique_ptr<Turned>> parts;
};

std::vector<Vector>& StandInModels::Lamp::Turn(std::span<const Ring> rings, const RefHandle<Material>& material) {
    // The first column is repeated as the last: both lie at the same place, but u is 0 at one and
    // 3 at the other, so the texture closes without running backwards.
    constexpr uint32_t sides = 48, row = sides + 1;
    Turned& part = *parts.emplace_back(std::make_unique<Turned>());
    part.material = material;
    const auto count = static_cast<uint32_t>(rings.size());
    if (!part.vertices.Init(count * row, Format)) return part.places;
    // Six indices for each of the 48 quads between two rings: the nine rings of Foot need 8 * 48 *
    // 6 = 2304.
    part.indices.Init((count - 1) * sides * 6);
    auto* vertex = reinterpret_cast<Vertex*>(part.vertices.LockVertices(0, count * row));
    auto* index = part.indices.LockIndices<uint16_t>();
    for (uint32_t i = 0; i < count; i++) {
        // The slope at a ring is taken from its two neighbours; the first and last ring stand in
        // for the neighbour they lack.
        const Ring &below = rings[i ? i - 1 : 0], &above = rings[std::min(i + 1, count - 1)];
        // The outline's direction turned by a right angle. At the first ring of Foot out is 0 and
        // up is -0.62, so the normal points straight down; along a post up is 0 and it points
        // outwards.
        const float out = above.height - below.height, up = below.radius - above.radius;
        for (uint32_t j = 0; j < row; j++, vertex++) {
            const float u = static_cast<float>(j) / sides, around = u * 2 * std::numbers::pi_v<float>;
            const Vector outwards{std::sin(around), -std::cos(around), 0}, along{std::cos(around), std::sin(around), 0};
            const Vector normal = (outwards * out + Vector{0, 0, up}).Normalized();
            *vertex = {outwards * rings[i].radius + Vector{0, 0, rings[i].height},
                       normal,
                       0xFFFFFFFF,
                       {along, normal.Cross(along) * -1, {}},
                       u * 3,
                       rings[i].height};
            // The last ring and the repeated column only close quads that were begun before them.
            if (i + 1 == count || j == sides) continue;
            const uint32_t corner = i * row + j;
            // Two triangles that share an edge: from corner 0 they are 0, 1, 49 and 1, 50, 49.
            for (const uint32_t step : {0u, 1u, row, 1u, row + 1, row})
                *index++ = static_cast<uint16_t>(corner + step);
        }
    }
    part.vertices.UnlockVertices(true);
    part.indices.UnlockIndices();
    return part.places;
}

void StandInModels::Lamp::Draw(RenderFrame& picture) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    const Position place(0, frame);
    picture.lights.SetupObjectLights(*device, picture.Viewer().cellId, place, 1, {});
    Matrix4 turn;
    turn.SetRotationZ(angle);
    for (const std::unique_ptr<Turned>& part : parts) {
        // The brass comes from the data files and may be absent; its parts are then left out, and
        // the glass is still drawn.
        if (!part->material) continue;
        for (const Vector& each : part->places) {
            Matrix4 shift;
            shift.SetTranslationVector(each);
            // The shift comes before the turn, so the posts go round the lamp's axis instead of
            // each spinning on its own.
            picture.SetWorldMatrix(shift * turn * frame.ToMatrix());
            part->vertices.DrawIndexed(part->indices, {.material = *part->material});
            picture.pick.AddGeometry(picture, part->vertices, part->indices, {.id = 1});
        }
    }
}

std::unique_ptr<SceneModel> StandInModels::CreateModel(DataID model, InstanceID instance) {
    if (auto made = BodyModels::CreateModel(model, instance)) return made;
    return std::make_unique<Lamp>();
}
