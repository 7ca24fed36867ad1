// What of a mesh throws shadows, and the volumes that come of it.

#include <map>

#include "client/render/frame/RenderFrame.h"
#include "client/render/meshes/PartArray.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "tests/client/render/geometry/Scene.h"

namespace {

// Each triangle has corners of its own, in batches of two.
struct Shape {
    // The corners are copied as they are, which works because a vertex with nothing but a position
    // is just one Vector.
    explicit Shape(std::vector<std::array<Vector, 3>> triangles) {
        vertices = VertexArray::Create(true);
        EXPECT_TRUE(vertices->Init(static_cast<uint32_t>(triangles.size() * 3), platform::VertexPosition));
        std::memcpy(vertices->LockVertices(0, vertices->Count()), triangles.data(), vertices->Count() * sizeof(Vector));
        vertices->UnlockVertices(true);
        // Rounded up: the 11 triangles of an open cube need 6 batches, the last of them with 33 -
        // 30 = 3 indices.
        EXPECT_TRUE(level.Resize(static_cast<uint32_t>((triangles.size() + 1) / 2)));
        for (uint32_t i = 0; i < triangles.size() * 3; i++) {
            DynamicBuffer& batch = level.entries[i / 6];
            if (i % 6 == 0) {
                EXPECT_TRUE(batch.CreateIndexed(platform::Primitive::TriangleList,
                                                std::min(6u, static_cast<uint32_t>(triangles.size() * 3) - i), 2,
                                                true));
            }
            // The index counts through all corners, and only the place within the batch starts
            // again.
            batch.indices->SetIndex(i % 6, i);
        }
    }
    RefHandle<VertexArray> vertices;
    DynamicBufferArray level;
};

std::vector<std::array<Vector, 3>> Cube() {
    // The three bits of the number choose the signs of x, y and z: corner 5 is (1, -1, 1).
    const auto corner = [](int i) { return Vector{i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f}; };
    // Two triangles for each side. The last two are the bottom, so taking away the last triangle
    // opens it by half.
    constexpr int indices[] = {0, 1, 4, 1, 5, 4, 1, 3, 5, 3, 7, 5, 3, 2, 7, 2, 6, 7,
                               2, 0, 6, 0, 4, 6, 4, 5, 6, 5, 7, 6, 0, 2, 1, 1, 2, 3};
    std::vector<std::array<Vector, 3>> triangles;
    for (int i = 0; i < 36; i += 3)
        triangles.push_back({corner(indices[i]), corner(indices[i + 1]), corner(indices[i + 2])});
    return triangles;
}

TEST(ShadowShapeTest, CornersAreWeldedToTheFirstThatIsNear) {
    // The third is near the second, which is near the first: it gets a place of its own, which the last one meets too.
    const float near = 0.00015f;
    const Shape row(
        {{{{0, 0, 0}, {near, 0, 0}, {2 * near, 0, 0}}}, {{{2.9f * near, 0, 0}, {near, near, -near}, {0, 0.001f, 0}}}});
    const ShadowShape shape(*row.vertices, row.level);
    // Vertex 1 goes to vertex 0. Vertex 2 is 0.0003 away from that and becomes a corner. Vertex 3
    // is 0.9 * near from vertex 2 and joins it, and vertex 5 is too far from all.
    EXPECT_EQ(shape.Corners(), (std::vector<uint32_t>{0, 2, 5}));
    const auto corners = [&](size_t triangle) { return std::to_array(shape.Triangles()[triangle].corners); };
    EXPECT_EQ(corners(0), (std::array<uint32_t, 3>{0, 0, 1}));
    // Vertex 4 differs by one near in each coordinate from vertex 0 and from vertex 2 as well; the
    // first of them gets it.
    EXPECT_EQ(corners(1), (std::array<uint32_t, 3>{1, 0, 2}));
}

TEST(ShadowShapeTest, VolumesAreClosed) {
    std::vector<std::array<Vector, 3>> triangles = Cube();
    // The closed cube has to come first, since the triangle that is taken away does not return.
    for (const bool isOpen : {false, true}) {
        if (isOpen) triangles.pop_back();
        const Shape cube(triangles);
        const ShadowShape shape(*cube.vertices, cube.level);
        EXPECT_EQ(shape.Corners().size(), 8u);
        // The 12 edges of a cube and a diagonal on each of its 6 sides. Without one triangle there
        // are still 18, because each of its edges belongs to a neighbour, too.
        EXPECT_EQ(shape.Edges().size(), 18u);
        for (const Vector& light : {Vector{0, 0, -1}, Vector{0.6f, 0.48f, -0.64f}, Vector{0, 0, 1}}) {
            ShadowVolumes::Volume volume;
            shape.BuildVolume(*cube.vertices, light, false, volume);
            ASSERT_FALSE(volume.indices.empty());
            // Along each edge, as many triangles run one way as the other.
            std::map<std::array<int, 6>, int> ways;
            // Compares by position in whole hundredths, not by index, so different vertices in the
            // same place count as one end.
            const auto place = [&](size_t i) {
                const Vector& v = volume.vertices.at(volume.indices[i]);
                return std::array{static_cast<int>(std::lround(v.x * 100)), static_cast<int>(std::lround(v.y * 100)),
                                  static_cast<int>(std::lround(v.z * 100))};
            };
            for (size_t i = 0; i < volume.indices.size(); i++) {
                // The next corner of the triangle; from the third one it goes back to the first.
                const auto from = place(i), to = place(i % 3 == 2 ? i - 2 : i + 1);
                // The smaller end comes first in the key, so both directions meet in the same
                // count, one adding and the other taking away.
                const bool isForward = from < to;
                const auto& [a, b] = isForward ? std::tie(from, to) : std::tie(to, from);
                ways[{a[0], a[1], a[2], b[0], b[1], b[2]}] += isForward ? 1 : -1;
            }
            EXPECT_TRUE(std::ranges::all_of(ways, [](const auto& each) { return each.second == 0; })) << light.z;
        }
    }
    ShadowVolumes::Volume down;
    const Shape cube(Cube());
    ShadowShape(*cube.vertices, cube.level).BuildVolume(*cube.vertices, {0, 0.1f, -1}, false, down);
    EXPECT_EQ(down.vertices.size(), 8u * 2) << "each corner once where the shadow begins and once where it ends";
    // Eight lit triangles, at both ends, are 8 * 2 * 3 = 48 indices. Their outline has 6 edges
    // with two triangles each, 36 more, which makes 84.
    EXPECT_EQ(down.indices.size(), (8u + 6) * 6)
        << "of the top, one side, and those that the light passes along, and around them";
    const Shape flat(std::vector{std::array<Vector, 3>{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}}});
    ShadowVolumes::Volume none;
    ShadowShape(*flat.vertices, flat.level).BuildVolume(*flat.vertices, {0, 0, -1}, false, none);
    // A single triangle gets no volume, though the cube with one missing does.
    EXPECT_TRUE(none.indices.empty());
    // There are only vertices 0 to 2, and one index too high empties the whole shape.
    flat.level.entries[0].indices->SetIndex(1, 7);
    EXPECT_TRUE(ShadowShape(*flat.vertices, flat.level).IsEmpty()) << "an index leads nowhere";
}

TEST(ShadowShapeTest, OutlinesEndWhatIsSeen) {
    const auto outline = [](const std::vector<std::array<Vector, 3>>& triangles, const Vector& eye) {
        const Shape shape(triangles);
        Matrix4 placement;
        // Lifts the cube to heights between 9 and 11, and the eyes below are given in that space.
        placement.SetTranslation(0, 0, 10);
        std::vector<OutlineEdge> edges;
        ShadowShape(*shape.vertices, shape.level).FindOutline(*shape.vertices, placement, eye, edges);
        return edges;
    };
    const std::vector<OutlineEdge> front = outline(Cube(), {0.5f, -9, 10.5f});
    // The eye is before the cube and within its width and height, so it sees one side alone. The
    // diagonal is no outline, because the triangles at both sides of it are seen.
    EXPECT_EQ(front.size(), 4u);
    for (const OutlineEdge& each : front) {
        EXPECT_NEAR(each.normal.y, -1, 1e-5);
        EXPECT_GE(std::min(each.from.z, each.to.z), 9) << "where it was placed";
    }
    EXPECT_EQ(outline(Cube(), {-9, -9, -9}).size(), 6u) << "three sides are seen from a corner";
    // Edges with only one triangle do not count, so two loose triangles have no outline even when
    // seen from above.
    EXPECT_TRUE(
        outline({{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}}, {{{5, 0, 0}, {6, 0, 0}, {5, 1, 0}}}}, {0, 0, 99}).empty());
}

class PartShadowTest : public SceneTest {};

TEST_F(PartShadowTest, PartsDarkenTheFloorWhereverTheEyeIs) {
    // The preferences must be there before an option can be chosen, and the choice is made before
    // the device and the frame exist.
    Preferences::Create();
    ChoiceOption(OptionNamed("DynamicObjectShadows")).Select(2);
    Create();
    {
        RenderFrame frame;
        VertexBuffer floor;
        IndexBuffer corners;
        FillQuadIndices(corners);
        ASSERT_TRUE(frame.Init() && FillQuad(floor, {-20, 20}, {20, -20}, 1, 1));
        Material white;
        white.layers.push_back(MakeScreenLayer({}, false));
        // The wall writes its depth because stencil volumes are compared with the depth that is
        // already in the picture.
        white.layers[0].depthCompare = platform::Compare::LessEqual;
        white.layers[0].writesDepth = 1;

        PartArray cube;
        const Shape shape(Cube());
        cube.vertices = CreateVertexBuffer();
        ASSERT_TRUE(cube.vertices->Init(36, platform::VertexPosition));
        // The shape keeps its corners in a plain array; the part needs them in a buffer of the
        // device.
        std::memcpy(cube.vertices->LockVertices(0, 36), shape.vertices->Vertex(0), 36 * sizeof(Vector));
        cube.vertices->UnlockVertices(true);
        cube.data->levels = MakeRef<DegradeLevels>();
        cube.data->levels->SetCount(1);
        ASSERT_TRUE(cube.data->levels->levels[0].Resize(1));
        DynamicBuffer& batch = cube.data->levels->levels[0].entries[0];
        ASSERT_TRUE(batch.CreateIndexed(platform::Primitive::TriangleList, 36, 2, true));
        for (uint32_t i = 0; i < 36; i++)
            batch.indices->SetIndex(i, i);

        // A wall ten metres away, lit from behind the eye, and something between.
        const auto darkAt = [&](const Vector& eye, uint32_t x) {
            frame.lights.SetSunLight({0, 1, 0}, {1, 1, 1, 1}, 1, {1, 1, 1, 1}, {0.5f, 0.5f, 0.5f, 1});
            frame.lights.SetupObjectLights(*RenderDevice::Get(), 0, {}, 1, {});
            frame.BeginFrame(RenderFrame::ClearAll);
            frame.SetCameraPosition(Position(0, Frame(eye, {})));
            Matrix4 place;
            place.SetTranslation(0, 10, 0);
            frame.SetWorldMatrix(place);
            EXPECT_TRUE(floor.DrawIndexed(corners, {.material = white}));
            // The cube reaches from y = 1 to 3, and its shadow goes on from there to the wall at
            // 10.
            place.SetTranslation(0, 2, 0);
            EXPECT_TRUE(cube.AddShadow(frame, place, {}));
            frame.shadows.DrawStencilShadows(frame);
            EXPECT_TRUE(frame.EndFrame());
            return (BackBuffer()[Height / 2 * Width + x] & 255) < 200;
        };
        // From 4 and 8 the eye is inside the volume, where counting only the faces in front of it
        // would miss those already behind. The column at the edge must stay bright from each
        // place.
        for (const float forward : {-3.0f, 4.0f, 8.0f}) {  // before the cube, and within its shadow
            EXPECT_TRUE(darkAt({0, forward, 0}, Width / 2)) << forward;
            EXPECT_FALSE(darkAt({0, forward, 0}, 1)) << forward;
        }
    }
    // Only after the block, when the frame is gone. The preferences are destroyed last, as they
    // were made first.
    RenderDevice::ReleaseFrameResources();
    Preferences::Destroy();
}

}  // namespace
