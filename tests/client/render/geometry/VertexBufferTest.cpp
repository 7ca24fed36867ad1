/*
 * Draws, changes and queries vertex and index buffers, and holds the results against an earlier
 * picture, a drawing without a cache, vertices moved by hand or numbers worked out beforehand.
 * Tests that draw call Create first; most then give Draw a lambda, which it wraps in a scene
 * before reading the back buffer. They share one unlit material that shows the vertices' own
 * colours, so a moved or recoloured vertex can be seen in the pixels.
 */
#include <gmock/gmock.h>

#include "client/render/geometry/DynamicBufferArray.h"
#include "tests/client/render/geometry/Scene.h"

namespace {

class VertexBufferTest : public SceneTest {
protected:
    // One unlit layer.
    void SetUp() override {
        SceneTest::SetUp();
        material.layers.emplace_back().stages.emplace_back().SetColor(platform::TextureOperation::SelectArgument2,
                                                                      platform::TextureArgument::Texture,
                                                                      platform::TextureArgument::Diffuse);
        material.layers[0].cullMode = platform::CullMode::None;
    }
    std::vector<uint32_t> Draw(const std::function<void()>& draw) {
        D3DRenderDevice& device = *RenderDevice::Get()->AsD3DDevice();
        BeginScene(device);
        draw();
        device.EndScene();
        return BackBuffer();
    }
    Material material;
};

TEST_F(VertexBufferTest, ShowsTheSameAfterALoss) {
    Create();
    for (const bool isStatic : {true, false}) {
        VertexBuffer vertices;
        IndexBuffer indices;
        FillSphere(vertices, indices, isStatic);
        // One cache serves all draws of a pass, across both losses and the change between them, so
        // anything stale in it would show.
        DrawCache cache;
        const auto draw = [&] { EXPECT_TRUE(vertices.DrawIndexed(indices, {.material = material, .cache = &cache})); };
        const std::vector<uint32_t> before = Draw(draw);
        EXPECT_EQ(Draw(draw), before);  // from where they were left
        ASSERT_TRUE(RenderDevice::RecoverLostDevice());
        EXPECT_EQ(Draw(draw), before) << isStatic;

        // A part that changes goes to its own place.
        auto* const some = reinterpret_cast<Vertex*>(vertices.LockVertices(60, 20));
        for (uint32_t i = 0; i < 20; i++)
            some[i].color = 0xFFFFFFFF;
        vertices.UnlockVertices(false);
        const std::vector<uint32_t> changed = Draw(draw);
        EXPECT_GT(CountDifferences(changed, before, 2), 100u);
        ASSERT_TRUE(RenderDevice::RecoverLostDevice());
        EXPECT_EQ(Draw(draw), changed) << isStatic;
    }
}

// A cache may go on to other indices, and to another shape.
TEST_F(VertexBufferTest, CachesKnowWhatTheyHold) {
    Create();
    VertexBuffer vertices, others;
    IndexBuffer indices, lower;
    FillSphere(others, indices, false);
    FillSphere(vertices, indices, false);
    // Vertex 90 lies in row 6 (90 / 13), the upper edge of the lower half, so moving it changes
    // what the lower triangles show.
    reinterpret_cast<Vertex*>(others.LockVertices(90, 1))->position = {2, 0, 2};
    others.UnlockVertices(true);
    vertices.UnlockVertices(true);
    // 864 indices halve into 432, six rings of squares at 72 each. The lower six are copied out
    // before SetCount cuts them off.
    const uint32_t half = indices.Count() / 2;
    lower.Init(half);
    for (uint32_t i = 0; i < half; i++)
        lower.SetIndex(i, indices.Index(half + i));
    ASSERT_TRUE(indices.SetCount(half));
    DrawCache cache;
    const auto draw = [&](VertexBuffer& shape, IndexBuffer& part, DrawCache* remembered) {
        return Draw([&] { EXPECT_TRUE(shape.DrawIndexed(part, {.material = material, .cache = remembered})); });
    };
    // Drawn without a cache, as the measure. Then one cache meets other indices and after that
    // another shape. The two halves must look different, or a stale cache would go unnoticed.
    const std::vector<uint32_t> wanted = draw(vertices, lower, nullptr), wantedOther = draw(others, lower, nullptr);
    EXPECT_NE(draw(vertices, indices, &cache), wanted);
    EXPECT_EQ(draw(vertices, lower, &cache), wanted);
    EXPECT_EQ(draw(others, lower, &cache), wantedOther);
}

// Each vertex stands where the sum of its bones puts it.
TEST_F(VertexBufferTest, VerticesFollowTheirBones) {
    Create();
    Matrix4 bones[3];
    bones[0].SetRotationZ(0.5f);
    bones[1].SetTranslation(0.3f, 0, -0.2f);
    bones[2].SetScale(0.5f, 1, 1.5f);
    for (const uint32_t influences : {1u, 3u}) {
        VertexBuffer plain, skinned;
        IndexBuffer indices;
        FillSphere(plain, indices);
        // The number of influences sits in the format from bit 16 up: 3 adds 0x30000.
        ASSERT_TRUE(skinned.Init(plain.Count(), Format | influences << 16));
        EXPECT_FALSE(skinned.IsStatic());
        uint8_t* to = skinned.LockVertices(0, plain.Count());
        auto* const moved = reinterpret_cast<Vertex*>(plain.LockVertices(0, plain.Count()));
        for (uint32_t i = 0; i < plain.Count(); i++, to += skinned.Layout().stride) {
            // Copied before the plain vertex is moved below: the skinned buffer keeps the place at
            // rest, the plain one gets the expected place.
            std::memcpy(to, &moved[i], sizeof(Vertex));
            Vector sum;
            for (uint32_t j = 0; j < influences; j++) {
                const auto bone = static_cast<uint8_t>((i + j) % 4);  // there is no fourth
                // Three influences weigh 0.25, 0.5 and about 0.583, some 1.333 in all: the
                // expected place is the bare sum, not divided by the total.
                const float weight =
                    influences == 1 ? 1 : 0.25f * static_cast<float>(j + 1) - 0.1667f * static_cast<float>(j == 2);
                to[skinned.Layout().extraBytes + j] = bone;
                std::memcpy(to + skinned.Layout().extraValues + 4 * j, &weight, 4);
                // Such a bone adds nothing: vertex 2 with three influences has bones 2, 3 and 0,
                // and only 2 and 0 move it.
                if (bone == 3) continue;
                const Matrix4& m = bones[bone];
                const Vector& p = moved[i].position;
                sum += (m.Row(0) * p.x + m.Row(1) * p.y + m.Row(2) * p.z + m.Row(3)) * weight;
            }
            moved[i].position = sum;
        }
        plain.UnlockVertices(true);
        skinned.UnlockVertices(true);

        // Has to come before the skinned draw, the ray and FindPlaces, none of which is handed the
        // bones.
        RenderDevice::Get()->SetCurrentDrawId({influences, bones, 3});
        const auto wanted = Draw([&] { EXPECT_TRUE(plain.DrawIndexed(indices, {.material = material})); });
        const auto found =
            Draw([&] { EXPECT_TRUE(skinned.DrawIndexed(indices, {.material = material, .updatesBounds = true})); });
        EXPECT_LT(CountDifferences(found, wanted, 2), 30u) << influences;
        EXPECT_NEAR(skinned.Bounds().max.z, plain.Bounds().max.z, 1e-4);
        RayHit hit, plainHit;
        const Ray ray = Ray::Between({0.1f, -5, 0.1f}, {0.1f, 5, 0.1f});
        EXPECT_TRUE(skinned.IntersectRay(ray, indices, true, hit) && plain.IntersectRay(ray, indices, true, plainHit));
        EXPECT_NEAR(hit.fraction, plainHit.fraction, 1e-5);
        std::vector<Vector> places;
        EXPECT_NEAR(skinned.FindPlaces(places).min.x, plain.Bounds().min.x, 1e-4);
    }
}

TEST_F(VertexBufferTest, RefusesWhatIsNotThere) {
    Create();
    VertexBuffer vertices;
    IndexBuffer indices;
    FillSphere(vertices, indices);
    const auto draw = [&](const GeometryDraw& how) {
        bool isDrawn = false;
        Draw([&] { isDrawn = vertices.DrawIndexed(indices, how); });
        return isDrawn;
    };
    // Indices run to 168, so a base of 1 reaches 169, one past the last vertex.
    EXPECT_FALSE(draw({.material = material, .baseVertex = 1}));
    EXPECT_TRUE(draw({.material = material}));
    // Comes after the good draw because it spoils the indices.
    indices.SetIndex(5, vertices.Count());
    EXPECT_FALSE(draw({.material = material}));
    // One triangle from vertex 167 needs 167 to 169, and the last is 168.
    EXPECT_FALSE(vertices.DrawRange(vertices.Count() - 2, 1, {.material = material}));
    EXPECT_TRUE(vertices.LockVertices(0, 1));
    EXPECT_FALSE(vertices.LockVertices(0, 1));
    EXPECT_FALSE(vertices.AddDirtyRange(vertices.Count(), 1));
}

// A ring that is too small for a frame leaves that frame out, and grows. What could never fit is left out alone.
TEST_F(VertexBufferTest, RingsGrowBehindTheFrame) {
    D3DRenderDevice& device = Create();
    // The background tells the frames apart: if one is left out, the front buffer does not show
    // its colour.
    const auto show = [&](uint32_t count, const RGBAColor& background) {
        VertexBuffer vertices;
        EXPECT_TRUE(vertices.Init(count, Format, false));
        device.Clear(RenderDevice::ClearTarget, background, 1);
        device.BeginScene();
        const bool isDrawn = vertices.DrawRange(0, count / 3, {.material = material});
        device.EndScene();
        device.Present();
        const bool isShown = (Pixels(*device.CaptureFrontBuffer())[0] & 0xFFFFFF) == (background.ToARGB() & 0xFFFFFF);
        return std::pair(isDrawn, isShown);
    };
    // The calls build on each other. At 36 bytes a vertex, 300 take 10,800 bytes and fit; 30,000
    // take 1,080,000, which costs one frame and fits the next; 90,000 take 3,240,000 and are
    // refused, yet their frame is shown.
    EXPECT_EQ(show(300, {1, 0, 0, 1}), std::pair(true, true));
    EXPECT_EQ(show(30000, {0, 1, 0, 1}), std::pair(false, false));
    EXPECT_EQ(show(30000, {0, 0, 1, 1}), std::pair(true, true));
    EXPECT_EQ(show(90000, {1, 1, 0, 1}), std::pair(false, true));
}

TEST_F(VertexBufferTest, PicksTheNearestTriangle) {
    VertexBuffer vertices;
    IndexBuffer indices;
    FillSphere(vertices, indices);
    RayHit hit;
    // The ray is 6 long and meets the wall near y = -1 after 2, hence 2 / 6. Flat facets lie a
    // little inside the true sphere, so 0.02 is allowed.
    const Ray fromOutside = Ray::Between({0.05f, -3, 0.05f}, {0.05f, 3, 0.05f});
    ASSERT_TRUE(vertices.IntersectRay(fromOutside, indices, false, hit));
    EXPECT_NEAR(hit.fraction, 2 / 6.0f, 0.02f);
    EXPECT_LT(hit.normal.y, -0.9f);
    // Meets the wall only from behind, which counts when the third argument is true.
    const Ray fromInside = Ray::Between({0.05f, 0, 0.05f}, {0.05f, 3, 0.05f});
    EXPECT_FALSE(vertices.IntersectRay(fromInside, indices, false, hit));
    EXPECT_TRUE(vertices.IntersectRay(fromInside, indices, true, hit));
    EXPECT_FALSE(vertices.IntersectRay(Ray::Between({5, 0, 0}, {5, 4, 0}), indices, true, hit));
    // A miss sets the fraction too: the ray is 4 long, and -1 / 4 is -0.25.
    EXPECT_FLOAT_EQ(hit.fraction, -0.25f);
}

TEST_F(VertexBufferTest, PartsOfMeshesKeepTheirIndices) {
    DynamicBufferArray parts, read;
    EXPECT_FALSE(parts.Resize(0));
    ASSERT_TRUE(parts.Resize(2));
    for (DynamicBuffer& each : parts.entries)
        ASSERT_TRUE(each.CreateIndexed(platform::Primitive::TriangleList, 9, &each == &parts.entries[0] ? 2 : 4, true));
    for (uint32_t i = 0; i < 9; i++)
        parts.entries[1].indices->SetIndex(i, 10 + i);
    std::vector<uint8_t> bytes(parts.GetPackSize());
    // 9 indices take 18 bytes as 2-byte values, padded to 20, even for the part that holds 4-byte
    // ones: 12 + 2 * 28 = 68.
    EXPECT_EQ(bytes.size(), 12u + 2 * (4 + 4 + 20));
    parts.Pack(bytes);
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.entries[1].indices->IndexSize(), 2u);
    EXPECT_EQ(read.entries[1].indices->MinIndex(), 10u);
    EXPECT_EQ(read.entries[1].indices->MaxIndex(), 18u);
    // One more than two bytes can hold, so the parts are refused rather than cut short.
    parts.entries[1].indices->SetIndex(3, 0x10000);
    PackCursor size;
    EXPECT_FALSE(parts.Serialize(size));
    // Cuts at 0, 3 and so on up to 63; at 66 only the two bytes of padding would be gone.
    for (size_t length = 0; length + 2 < bytes.size(); length += 3)  // the padding may be missing
        EXPECT_FALSE(read.UnPack(std::span(bytes).first(length)));
}

TEST_F(VertexBufferTest, LightsVerticesByTheSun) {
    VertexBuffer vertices;
    ASSERT_TRUE(vertices.Init(2, 0xD2));
    uint8_t* const vertex = vertices.LockVertices(0, 2);
    const VertexLayout& layout = vertices.Layout();
    for (uint32_t i = 0; i < 2; i++) {
        const Vector normal{0, 0, i ? -1.0f : 1.0f};
        const uint32_t color = 0xFF80FF00;
        std::memcpy(vertex + i * layout.stride + layout.normal, &normal, sizeof normal);
        std::memcpy(vertex + i * layout.stride + layout.specular, &color, 4);
    }
    vertices.UnlockVertices(false);
    // Takes the colour from the specular slot and writes the diffuse one. The first normal faces
    // the light with a product of 0.5: red 0x80 * (0.5 + 0.25) = 0x60, green 0xFF * 0.5 = 0x7F,
    // rounded down. The second faces away and gets the ambient alone: red 0x80 * 0.25 = 0x20. Blue
    // stays 0 because the colour has none.
    vertices.LightVertices({0, 0, -0.5f}, {1, 1, 1, 1}, {0.25f, 0, 1, 1});
    uint32_t lit[2];
    for (uint32_t i = 0; i < 2; i++)
        std::memcpy(&lit[i], vertices.Vertex(i) + layout.diffuse, 4);
    EXPECT_EQ(lit[0], 0xFF607F00u);
    EXPECT_EQ(lit[1], 0xFF200000u);
}

}  // namespace
