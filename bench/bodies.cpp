// 200 small figures with three motions each, animated and drawn. The peer does the same sums in straight loops over
// flat arrays, and draws by OpenGL calls alone: keys, places of bones, vertices that follow them, one draw for each
// figure. Then what a thing costs that stands still and is not seen.

#include <EGL/egl.h>
#include <cstdlib>
#include <cstring>

#include "bench/Bench.h"
#include "bench/Movements.h"
#include "bench/PlainGl.h"
#include "client/objects/world/PlainObjects.h"
#include "client/objects/world/WorldObject.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/render/frame/RenderFrame.h"
#include "platform/graphics/GlContext.h"
#include "tests/support/MemoryDatabase.h"

using platform::gl;

namespace {

constexpr uint32_t Width = 800, Height = 600, Figures = 200, Bones = 20, Around = 12, Playing = 3, Animations = 12;
// There are 21 rings of 12 corners, 252 in all, and 20 bands of 12 squares between them, with two
// triangles each, which makes 1440 indices.
constexpr uint32_t Vertices = (Bones + 1) * Around, Indices = Bones * Around * 6, Frames = 5;
constexpr float Weights[Playing] = {0.5f, 0.3f, 0.2f}, Duration = 1.1f, Step = 0.08f, Thick = 0.1f;
constexpr DataID FigureId = 0x04000001, MeshId = 0x06000001;
constexpr Vector Sun{0.4f, 0.5f, -0.77f};

// A tube around a row of bones. Each ring follows the bones on both sides of it.
struct Corner {
    Vector position, normal;
    // The corner follows both by half. Ring 5 has bones 5 and 4, while the ends have one bone
    // twice: ring 0 has 0 and 0, ring 20 has 19 and 19.
    uint32_t bones[2];
};
std::vector<Corner> Corners() {
    std::vector<Corner> corners;
    for (uint32_t i = 0; i < Vertices; i++) {
        const uint32_t ring = i / Around;
        const float angle = static_cast<float>(i % Around) * 6.2832f / Around;
        const Vector out{std::cos(angle), std::sin(angle), 0};
        // Bone i rests at Step * (i + 1), so this height puts a ring halfway between its two
        // bones. Ring 5 is at 0.44, between bone 4 at 0.40 and bone 5 at 0.48.
        corners.push_back({out * Thick + Vector{0, 0, Step * (static_cast<float>(ring) + 0.5f)},
                           out,
                           {std::min(ring, Bones - 1), ring ? ring - 1 : 0}});
    }
    return corners;
}
std::vector<uint16_t> Triangles() {
    std::vector<uint16_t> indices;
    for (uint32_t i = 0; i < Bones * Around; i++) {
        // The last corner of a ring joins its first: corner 11 goes on to 0, not to 12, which
        // belongs to the next ring.
        const uint32_t next = i % Around == Around - 1 ? i + 1 - Around : i + 1;
        // Two triangles share the edge from `next` to `i + Around` and run the same way round.
        for (const uint32_t each : {i, next, i + Around, next, next + Around, i + Around})
            indices.push_back(static_cast<uint16_t>(each));
    }
    return indices;
}
// Twenty figures stand in a row, 0.6 apart, with 1.5 between rows. Figure 45 is sixth in the third
// row, at x = -3 and y = 15.
Vector PlaceOf(uint32_t figure) {
    return {static_cast<float>(figure % 20) * 0.6f - 6, static_cast<float>(figure / 20) * 1.5f + 12, 0};
}
// Both crowds ask here, so that a figure has the same pose on either side in a frame of the same
// number. The whole part counts full rounds, and the fraction says how far the present one has
// come.
float PhaseOf(uint32_t frame, uint32_t figure) {
    return static_cast<float>(frame) * 0.015f + static_cast<float>(figure) * 0.37f;
}

// Draws the figures through the game's own objects. The mesh and the setup go into the database
// first, since the visual objects are then asked for by id, and the material is set last on the
// mesh that the database gives out. The movements are only referred to and must outlive the crowd.
class Crowd {
public:
    explicit Crowd(const bench::Movements& ofMovements) : movements(ofMovements) {
        PutFigure();
        CameraView view;
        view.current = Position(1, Frame({0, 0, 4}, {}));
        view.farDistance = 100;
        if (!frame.Init()) std::exit(1);
        camera = view;
        for (uint32_t i = 0; i < Figures; i++) {
            figures.push_back(bodies.GetVisualObject(nullptr, FigureId, false));
            if (!figures.back()) std::exit(1);
        }
        SetMaterial();
    }
    ~Crowd() {
        // The figures go before the materials of the mesh they draw. The database and the frame
        // are members, so they still exist while this runs.
        figures.clear();
        drawn->ReleaseMaterials();
    }

    void Draw(uint32_t number) {
        frame.BeginFrame(RenderFrame::ClearAll);
        frame.SetCamera(camera);
        frame.lights.SetSunLight(Sun, {0.8f, 0.8f, 0.8f, 1}, 1, {0, 0, 0, 1}, {0.3f, 0.3f, 0.3f, 1});
        for (uint32_t i = 0; i < Figures; i++) {
            VisualObject& figure = *figures[i];
            std::vector<PlayedAnimation> playing;
            for (uint32_t k = 0; k < Playing; k++)
                playing.push_back({*movements.animations[(i + k) % Animations], Weights[k], PhaseOf(number, i)});
            figure.PlayPose(playing);
            // Each figure is given the same distance whatever its place, so that nothing that goes
            // by distance differs from one to the next.
            const BodyView view{.position = Position(1, Frame(PlaceOf(i), {})), .distance = 2, .isDynamic = true};
            light[i].SetUp(frame, {view.position, 2, 2, true, false});
            if (!figure.Draw(frame, view)) std::exit(1);
        }
        (void)frame.EndFrame();
        // The picture is fetched inside the measured time, as PlainCrowd::Draw does too, and the
        // last one is kept for Covered.
        shown = RenderDevice::Get()->CaptureFrontBuffer();
    }
    // Hands the game's camera to the plain crowd as one matrix, so that both look from the same
    // spot. It sets the camera, origin cell and world matrix of the frame on the way.
    Matrix4 ToPicture() {
        frame.SetCamera(camera);
        frame.SetOriginCell(1);
        frame.SetWorldMatrix({});
        return frame.ToPicture();
    }
    // Pixels with somebody on them.
    size_t Covered() const {
        SurfaceRect whole(*shown);
        size_t count = 0;
        for (uint32_t y = 0; whole.Lock(true) && y < whole.Height(); y++) {
            const auto* const row = reinterpret_cast<const uint32_t*>(whole.Row(y));
            // The top byte is left out, so that a black background counts as empty whatever its
            // alpha.
            count += static_cast<size_t>(
                std::count_if(row, row + whole.Width(), [](uint32_t each) { return each & 0xFFFFFF; }));
            whole.Unlock();
        }
        return count;
    }

private:
    void SetMaterial() {
        drawn = FetchData<Mesh>(MeshId);
        const auto plain = MakeRef<Material>();
        MaterialLayer& layer = plain->layers.emplace_back();
        layer.features = shader_feature::Lit;
        // White in both, so that the colour comes from the light alone, as it does in the plain
        // shader.
        layer.ambient = layer.diffuse = {1, 1, 1, 1};
        auto instance = MakeRef<MaterialInstance>();
        instance->SetMaterial(plain);
        if (!drawn || !drawn->SetPartMaterial(0, std::move(instance))) std::exit(1);
    }

    void PutFigure() {
        Mesh mesh;
        mesh.vertices = CreateVertexBuffer();
        if (!mesh.vertices->Init(Vertices, 0x12 | 2 << 16, false)) std::exit(1);
        const VertexLayout& layout = mesh.vertices->Layout();
        uint8_t* to = mesh.vertices->LockVertices(0, Vertices);
        // Fields are placed by the offsets that the buffer's layout names, and only the position
        // is taken to be at the start. Twelve bytes are three floats.
        for (const Corner& each : Corners()) {
            const float half[2] = {0.5f, 0.5f};
            std::memcpy(to, &each.position, 12);
            std::memcpy(to + layout.normal, &each.normal, 12);
            // Bone numbers go up to 19, so a byte holds them.
            for (uint32_t i = 0; i < 2; i++)
                to[layout.extraBytes + i] = static_cast<uint8_t>(each.bones[i]);
            std::memcpy(to + layout.extraValues, half, 8);
            to += layout.stride;
        }
        mesh.vertices->UnlockVertices(true);
        mesh.data->levels = MakeRef<DegradeLevels>();
        mesh.data->levels->SetCount(1);
        DynamicBufferArray& level = mesh.data->levels->levels[0];
        if (!level.Resize(1) || !level.entries[0].CreateIndexed(platform::Primitive::TriangleList, Indices, 2, true))
            std::exit(1);
        const std::vector<uint16_t> triangles = Triangles();
        for (uint32_t i = 0; i < Indices; i++)
            level.entries[0].indices->SetIndex(i, triangles[i]);
        level.entries[0].id = 0;
        mesh.materials->entries.emplace_back();
        database.Put(MeshId, mesh);

        SetupData setup;
        SetupData::PlacementTrack rest{SetupData::PlacementTrack::Rest, {}};
        for (uint32_t i = 0; i < Bones; i++) {
            setup.hierarchy.push_back({static_cast<int32_t>(i) - 1, i + 1});
            // Each bone rests one Step above its parent, which puts bone i at Step * (i + 1) in
            // the figure. Corners and the plain crowd's `restInverses` build on the same heights,
            // so a change here needs one there.
            rest.keys.push_back({{{0, 0, Step}, {1, 1, 1}, {}}});
        }
        setup.placements = {rest};
        setup.parts = {MeshId};
        database.Put(FigureId, setup);
    }

    // Members are destroyed from the last to the first, so the database outlives the mesh, the
    // cache and the figures declared after it.
    MemoryDatabase database;
    RefHandle<Mesh> drawn;
    VisualObjectCache bodies;
    const bench::Movements& movements;
    std::vector<RefHandle<VisualObject>> figures;
    BodyLight light[Figures];
    RenderFrame frame;
    CameraView camera;
    RefHandle<Surface> shown;
};

// Does the work by hand in an OpenGL context of its own, so that its state and the game's do not
// mix. Both the constructor and Draw leave that context current, so whoever draws with the game
// next must first make the game's current again.
class PlainCrowd {
public:
    PlainCrowd(const bench::Movements& ofMovements, const Matrix4& toPicture)
        : movements(ofMovements), matrix(toPicture), corners(Corners()) {
        if (!context.Create(nullptr)) std::exit(1);
        own = eglGetCurrentContext();
        Find(setMatrix, "glUniformMatrix4fv");
        Find(drawElements, "glDrawElementsBaseVertex");
        GLuint buffers[2];
        gl.CreateBuffers(2, buffers);
        vertices = buffers[0];
        const std::vector<uint16_t> triangles = Triangles();
        gl.NamedBufferStorage(buffers[1], Indices * 2, triangles.data(), 0);
        gl.CreateVertexArrays(1, &input);
        // Attribute 0 is the position and 1 the normal, 12 bytes further on. Together they fill
        // the stride of 24 that Draw writes.
        for (GLuint i = 0; i < 2; i++) {
            gl.EnableVertexArrayAttrib(input, i);
            gl.VertexArrayAttribFormat(input, i, 3, GL_FLOAT, GL_FALSE, i * 12);
            gl.VertexArrayAttribBinding(input, i, 0);
        }
        // The buffer has no storage yet. Draw gives it some each frame under the same name, so
        // this binding holds.
        gl.VertexArrayVertexBuffer(input, 0, vertices, 0, 24);
        gl.VertexArrayElementBuffer(input, buffers[1]);
        gl.BindVertexArray(input);
        target = bench::MakeTarget(Width, Height);
        bench::UseNewProgram(VertexText, PixelText);
        // Takes a corner from its rest place into the space of its bone, so that the bone's pose
        // can move it from there. Bone 4 rests at 0.4, so its matrix moves down by 0.4.
        for (uint32_t i = 0; i < Bones; i++)
            restInverses[i].SetTranslation(0, 0, -Step * static_cast<float>(i + 1));
    }

    void Draw(uint32_t number) {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, own);
        const float background[4] = {};
        gl.ClearNamedFramebufferfv(target.framebuffer, GL_COLOR, 0, background);
        gl.ClearNamedFramebufferfi(target.framebuffer, GL_DEPTH_STENCIL, 0, 1, 0);
        constexpr GLsizeiptr Size = GLsizeiptr{Figures} * Vertices * 24;
        // New storage each frame spares a wait for draws that may still read the old.
        gl.NamedBufferData(vertices, Size, nullptr, GL_STREAM_DRAW);
        auto* to = static_cast<Vector*>(gl.MapNamedBufferRange(vertices, 0, Size, GL_MAP_WRITE_BIT));
        for (uint32_t i = 0; i < Figures; i++) {
            // Fills `bones` for this figure alone, so its corners must be written before the next
            // figure is posed.
            Pose(number, i);
            for (const Corner& each : corners) {
                const Matrix4 &a = bones[each.bones[0]], &b = bones[each.bones[1]];
                // Averaging the two matrices first gives the same as moving the corner by each and
                // taking the middle. Rows 0 to 2 turn and row 3 moves, which is why the normal
                // leaves row 3 out.
                const auto half = [&](int row) { return (a.Row(row) + b.Row(row)) * 0.5f; };
                const Vector x = half(0), y = half(1), z = half(2);
                *to++ = x * each.position.x + y * each.position.y + z * each.position.z + half(3);
                *to++ = x * each.normal.x + y * each.normal.y + z * each.normal.z;
            }
        }
        gl.UnmapNamedBuffer(vertices);
        for (uint32_t i = 0; i < Figures; i++) {
            Matrix4 place;
            const Vector at = PlaceOf(i);
            // The shader passes positions on as x, z, y, so the move is given in that order too.
            place.SetTranslation(at.x, at.z, at.y);
            // The place comes first in the product, as vectors here are rows. The shader
            // multiplies from the other side with columns, so the numbers go over without being
            // transposed.
            setMatrix(0, 1, GL_FALSE, (place * matrix).m);
            // The base vertex is added to each index, so one list of indices serves all figures.
            // Figure 3 starts at vertex 756.
            drawElements(GL_TRIANGLES, Indices, GL_UNSIGNED_SHORT, nullptr, static_cast<GLint>(i * Vertices));
        }
        // Reading into ordinary memory waits until the drawing is done, so the measured time
        // includes it. The order of blue, green, red, alpha leaves alpha in the top byte, where
        // Covered masks it out.
        gl.GetTextureSubImage(target.color, 0, 0, 0, 0, Width, Height, 1, GL_BGRA, GL_UNSIGNED_BYTE,
                              static_cast<GLsizei>(picture.size() * 4), picture.data());
    }
    size_t Covered() const {
        // The pixel shader's light never falls below 0.3, so no pixel of a figure is taken for the
        // background.
        return static_cast<size_t>(std::ranges::count_if(picture, [](uint32_t each) { return each & 0xFFFFFF; }));
    }

private:
    // The cast takes its type from the pointer that is filled, so the name has to be kept in step
    // with that type by hand. A context must be current.
    template <class Call>
    static void Find(Call& call, const char* name) {
        call = reinterpret_cast<Call>(eglGetProcAddress(name));
    }

    // Leaves in `bones` the matrices that take corners from rest to the pose: sum the movements,
    // even out the sums, chain the bones, then take off the rest pose.
    void Pose(uint32_t number, uint32_t figure) {
        std::fill_n(transforms, Bones, AnimTransform{{{}, {}, {0, 0, 0, 0}}});
        std::fill_n(weights, Bones, 0.0f);
        const float phase = PhaseOf(number, figure);
        const float time = (phase - std::floor(phase)) * Duration;
        for (uint32_t k = 0; k < Playing; k++)
            movements.flat[(figure + k) % Animations].AddTo(transforms, weights, time, Weights[k]);
        for (uint32_t i = 0; i < Bones; i++) {
            // Dividing by the weight makes the sum a mean. Each bone must have been given some
            // weight, which holds because each movement has a track for each bone.
            transforms[i].Scale(1 / weights[i]);
            // A weighted mean of different unit turns is shorter than 1 and would shrink the bone.
            transforms[i].rotation.Normalize();
            transforms[i].Apply(bones[i], true);
            // The walk starts at the root, so the parent's matrix is already that of the whole
            // figure.
            if (i) bones[i] = bones[i] * bones[i - 1];
        }
        // This needs a loop of its own. Within the one above, a child would take over its parent's
        // matrix with the rest pose already taken off.
        for (uint32_t i = 0; i < Bones; i++)
            bones[i] = restInverses[i] * bones[i];
    }

    // The direction and the strengths 0.8 and 0.3 repeat what Crowd::Draw gives to SetSunLight. If
    // one side changes alone, the two no longer draw the same light.
    static constexpr const char* VertexText = R"(#version 450 core
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 0) uniform mat4 matrix;
out vec3 shade;
void main() {
    gl_Position = matrix * vec4(position.xzy, 1);
    shade = vec3(0.3 + 0.8 * max(dot(normalize(normal), -vec3(0.4, 0.5, -0.77)), 0.0));
}
)";
    static constexpr const char* PixelText = R"(#version 450 core
in vec3 shade;
out vec4 result;
void main() { result = vec4(shade, 1); }
)";

    const bench::Movements& movements;
    const Matrix4 matrix;
    const std::vector<Corner> corners;
    platform::GlContext context;
    EGLContext own;
    GLuint vertices = 0, input = 0;
    bench::PlainTarget target;
    PFNGLUNIFORMMATRIX4FVPROC setMatrix;
    PFNGLDRAWELEMENTSBASEVERTEXPROC drawElements;
    // Work space for one figure, which each call of Pose overwrites.
    AnimTransform transforms[Bones];
    float weights[Bones];
    Matrix4 bones[Bones], restInverses[Bones];
    std::vector<uint32_t> picture = std::vector<uint32_t>(Width * Height);
};

// Times one UpdateViewDistance for each of 10,000 objects whose places start 500 away from the
// viewer. It needs no graphics, so it runs before the device is made.
void MeasureStandingStill() {
    constexpr int Things = 10000;
    MemoryDatabase database;
    SetupData stone;
    stone.cylinders = {{{}, 1, 0.5f}};
    stone.box = stone.cylinders[0].GetBox();
    database.Put(FigureId, stone);
    PlainObjects objects;
    // Declared after the database and the container that the things are made with, so the things
    // are destroyed before both.
    std::vector<std::unique_ptr<WorldObject>> things;
    for (int i = 0; i < Things; i++) {
        things.push_back(WorldObject::CreateFromDID(&objects, FigureId, InstanceID::Null, false, false));
        things.back()->SetPosition(Position(1, Frame({static_cast<float>(i), 500, 0}, {})));
    }
    const Position viewer(1, Frame());
    int seen = 0;
    const double time = bench::Seconds([&] {
        for (const auto& each : things)
            seen += each->UpdateViewDistance(viewer);
    });
    // Seconds for all things become microseconds for one: a run of 1 ms gives 0.1.
    std::printf("a thing that stands still and is not seen: %.3f us a frame\n", time * 1e6 / Things);
    // If any thing was seen, the time is not that of the case named above.
    if (seen) std::exit(1);
}

}  // namespace

int main() {
    MeasureStandingStill();
    if (!RenderDriver::Create({}) || !RenderDevice::Create({.width = Width, .height = Height}, {})) return 1;
    // Kept because the plain crowd makes a context of its own current, and each run of the game's
    // side has to switch back.
    const EGLContext ours = eglGetCurrentContext();
    // Bones keep the length of the rest pose and stray sideways by 0.01 at most, so the tube keeps
    // its shape.
    const bench::Movements movements(Animations, Bones, Duration, {0.01f, 0, Step});
    {
        Crowd crowd(movements);
        PlainCrowd plain(movements, crowd.ToPicture());
        // Two counters that advance alike: after one unmeasured and 11 measured runs of 5 frames
        // both stand at 60, so Covered compares pictures of the same frame, 59.
        uint32_t number = 0, plainNumber = 0;
        const auto draw = [&] {
            eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, ours);
            for (uint32_t i = 0; i < Frames; i++)
                crowd.Draw(number++);
        };
        const auto drawPlain = [&] {
            for (uint32_t i = 0; i < Frames; i++)
                plain.Draw(plainNumber++);
        };
        bench::Compare("200 figures, 3 motions each, 5 frames", draw, drawPlain, 11);
        const auto a = static_cast<double>(crowd.Covered()), b = static_cast<double>(plain.Covered());
        // Only the number of covered pixels is compared, with 5 percent to spare: for 10,000 on
        // the plain side, 9,500 to 10,500 will do. Two empty pictures would agree, so none at all
        // is refused.
        if (a == 0 || std::abs(a - b) > 0.05 * b) {
            std::printf("the pictures differ: %.0f pixels, and %.0f\n", a, b);
            return 1;
        }
        // The last measured run was the plain one, so its context is still current, while the
        // game's resources are about to be released.
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, ours);
    }
    RenderDevice::ReleaseFrameResources();
    return 0;
}
