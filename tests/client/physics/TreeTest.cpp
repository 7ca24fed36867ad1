// Trees of polygons: how they are made and packed, and what they answer, against the polygons themselves.

#include <gtest/gtest.h>
#include <random>

#include "client/physics/TreeMaker.h"
#include "core/math/VertexArray.h"

namespace {

// A set of polygons over shared vertices, and the tree made from or read against them. Packed
// trees name polygons by number, so what Packed writes can only be read back while the same
// polygons are in place. The vertices come first and so are destroyed last.
struct Mesh {
    RefHandle<VertexArray> vertices = VertexArray::Create(true);
    PolygonArray polygons;
    BSPTree tree;
    PString problem;

    // Copies the places as raw bytes, so a vertex of this format has to be laid out exactly like a
    // Vector. On a refused outline the reason is left in problem.
    bool MakeSurfaces(const std::vector<Vector>& places, const std::vector<PolygonOutline>& outlines) {
        if (!vertices->Init(static_cast<uint32_t>(places.size()), 2)) return false;
        std::memcpy(vertices->LockVertices(0, vertices->Count()), places.data(), places.size() * sizeof(Vector));
        vertices->UnlockVertices(true);
        return MakePolygons(outlines, *vertices, polygons, problem);
    }
    // Serializes twice with the same code: first with a cursor that has no bytes and only counts,
    // then into a buffer of just that size. The kind is Surface even for a tree of a room.
    std::vector<uint8_t> Packed() {
        PackCursor measure;
        (void)tree.Serialize(measure, BSPTree::Kind::Surface, polygons);
        std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
        PackCursor pack = PackCursor::ToPack(bytes);
        (void)tree.Serialize(pack, BSPTree::Kind::Surface, polygons);
        return bytes;
    }
    // Replaces the tree by what the bytes say. The polygons are not read; they must already be
    // there for the numbers in the leaves to be checked against.
    bool Read(std::span<const uint8_t> bytes, BSPTree::Kind kind = BSPTree::Kind::Surface) {
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        return tree.Serialize(cursor, kind, polygons);
    }
};

// Needs a below b on each axis. Corners 0 to 3 go counterclockwise round the bottom, 4 to 7 lie
// above them, and each face is wound so that it looks outward. Reversing the faces therefore turns
// a solid block into a room.
void AddBox(std::vector<Vector>& places, std::vector<PolygonOutline>& outlines, const Vector& a, const Vector& b) {
    // Taken before the corners are added. After the four of the floor, the first block starts at
    // 4, so its face {0, 1, 5, 4} becomes {4, 5, 9, 8}.
    const auto first = static_cast<uint16_t>(places.size());
    for (const float z : {a.z, b.z})
        places.insert(places.end(), {{a.x, a.y, z}, {b.x, a.y, z}, {b.x, b.y, z}, {a.x, b.y, z}});
    for (const PolygonOutline& face : std::vector<PolygonOutline>{
             {3, 2, 1, 0}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}}) {
        outlines.push_back(face);
        for (uint16_t& vertex : outlines.back())
            vertex = static_cast<uint16_t>(vertex + first);
    }
}

// Blocks that overlap, on a floor with nothing below it.
Mesh MakeBlocks(int count) {
    // A fixed seed, so that a failure comes back in the next run. Braces evaluate from left to
    // right, which also fixes which number goes to which axis.
    std::mt19937 numbers(1);
    const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(numbers); };
    std::vector<Vector> places{{-12, -12, 0}, {12, -12, 0}, {12, 12, 0}, {-12, 12, 0}};
    std::vector<PolygonOutline> outlines{{0, 1, 2, 3}};
    for (int i = 0; i < count; i++) {
        const Vector corner{between(-10, 8), between(-10, 8), between(0, 4)};
        AddBox(places, outlines, corner, corner + Vector{between(0.5f, 2), between(0.5f, 2), between(0.5f, 2)});
    }
    Mesh mesh;
    // EXPECT and not ASSERT, since ASSERT cannot be used in a function that returns a value.
    EXPECT_TRUE(mesh.MakeSurfaces(places, outlines) && MakeSurfaceTree(mesh.polygons, mesh.tree));
    return mesh;
}

TEST(TreeTest, OutlinesAreCutIntoConvexPolygons) {
    // A ring: a square that is cut open up to its hole. And a sheet that is bent.
    const std::vector<Vector> places{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {1, 1, 0}, {1, 3, 0},
                                     {3, 3, 0}, {3, 1, 0}, {0, 0, 9}, {1, 0, 9}, {1, 1, 8}, {0, 1, 9}};
    // The third outline runs along one edge and back. It encloses nothing, and must not make the
    // other two fail.
    Mesh mesh;
    ASSERT_TRUE(mesh.MakeSurfaces(places, {{0, 1, 2, 3, 0, 4, 5, 6, 7, 4}, {8, 9, 10, 11}, {0, 1, 0}}))
        << mesh.problem.Text();
    float area = 0;
    for (uint32_t i = 0; i < mesh.polygons.Count(); i++) {
        const Polygon& polygon = mesh.polygons[i];
        EXPECT_EQ(polygon.id, static_cast<int16_t>(i));
        // The mean of the corners, which lies inside any convex polygon. It is still growing while
        // the area is summed, but by the third corner a piece of the sheet is already above 5: 26
        // / 3 for a triangle.
        Vector middle;
        for (uint32_t j = 0; j < polygon.Count(); j++) {
            middle += polygon.GetVertex(j) / static_cast<float>(polygon.Count());
            EXPECT_LT(std::fabs(polygon.plane.Distance(polygon.GetVertex(j))), 0.01f);
            EXPECT_TRUE(polygon.PointInside(polygon.GetVertex(j)));
            // Adds a fan of triangles from the first corner. The sign is kept, so a piece wound
            // the wrong way would lower the sum.
            if (j > 1 && middle.z < 5)
                area += (polygon.GetVertex(j - 1) - polygon.GetVertex(0))
                            .Cross(polygon.GetVertex(j) - polygon.GetVertex(0))
                            .z /
                        2;
        }
        EXPECT_TRUE(polygon.PointInside(middle));
        EXPECT_FALSE(polygon.PointInside({2, 2, 0}) && middle.z < 5) << "the hole is filled";
    }
    // The square of 16 less the hole of 4. Overlapping or lost pieces would change it.
    EXPECT_NEAR(area, 12, 1e-4f);
    // Four pieces are enough for the ring and two for the bent sheet.
    EXPECT_LE(mesh.polygons.Count(), 6u);

    EXPECT_FALSE(mesh.MakeSurfaces(places, {{0, 1, 99}}));
    // The edges from (0, 0) to (3, 3) and from (3, 0) to (0, 2) meet at (1.2, 1.2).
    EXPECT_FALSE(mesh.MakeSurfaces({{0, 0, 0}, {3, 3, 0}, {3, 0, 0}, {0, 2, 0}}, {{0, 1, 2, 3}}));
    EXPECT_TRUE(mesh.problem.AsView().find("crosses itself") != std::string_view::npos);
    // A star turns the same way at each corner but goes round twice, so looking at the turns alone
    // would take it for convex.
    EXPECT_FALSE(mesh.MakeSurfaces({{10, 0, 0}, {3, 9, 0}, {-8, 6, 0}, {-8, -6, 0}, {3, -9, 0}}, {{0, 2, 4, 1, 3}}))
        << "a star in one line";

    PolygonArray nowhere;
    ASSERT_TRUE(nowhere.SetCount(1));
    nowhere[0].SetCorners(0, {{0, 0, 0}, {1, 0, 0}, {NAN, 1, 0}});
    EXPECT_FALSE(MakeSurfaceTree(nowhere, mesh.tree)) << "nobody could read it";
}

TEST(TreeTest, AnswersAsItsPolygonsDo) {
    const Mesh mesh = MakeBlocks(60);
    std::mt19937 numbers(2);
    const auto place = [&] {
        const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(numbers); };
        return Vector{between(-11, 11), between(-11, 11), between(0.2f, 7)};
    };
    int rays = 0, wrong = 0, solid = 0;
    for (int i = 0; i < 20000; i++) {
        // Radii run from 5 to 55 cm and start again after 5000 spheres.
        const Sphere sphere{place(), 0.05f + 0.0001f * static_cast<float>(i % 5000)};
        bool isTouched = false;
        for (const Polygon& polygon : mesh.polygons)
            isTouched |= polygon.SphereTouches(sphere);
        // With false, a sphere deep inside a block that meets none of its faces does not count as
        // touching.
        ASSERT_EQ(mesh.tree.TouchesSolid(sphere, false), isTouched) << i;
        const bool isInside = mesh.tree.ContainsPoint(sphere.center);
        solid += isInside;

        // What a ray meets right at its ends, or within 10 cm of an edge, it may miss.
        const Ray ray = Ray::Between(sphere.center, place());
        // 1 stands for the end of the ray, so it is also the answer when nothing is met.
        float nearest = 1, fraction;
        for (const Polygon& polygon : mesh.polygons) {
            if (polygon.RayHit(ray, fraction)) nearest = std::min(nearest, fraction);
        }
        Vector normal;
        const bool isHit = mesh.tree.RayTest(ray, fraction, normal);
        // The earlier of the two answers, so that doubt is judged at the place where they may
        // differ.
        const Vector end = ray.PointAt(ray.length * std::min(nearest, fraction));
        const bool isDoubtful = std::any_of(mesh.polygons.begin(), mesh.polygons.end(), [&](const Polygon& polygon) {
            return polygon.SphereTouches({ray.origin, 0.1f}) || polygon.SphereTouches({ray.GetEnd(), 0.1f}) ||
                   (polygon.SphereTouches({end, 0.3f}) && !polygon.PointInside(end));
        });
        if (isDoubtful) continue;
        // Polygons only know their faces. A ray that starts in a solid is stopped at once,
        // whatever face it would meet later.
        if (isInside) nearest = 0;
        rays++;
        // The fraction counts on a miss too and has to be 1 then. The difference is turned into
        // metres, so 1 cm is allowed however long the ray is.
        wrong += isHit != (nearest < 1) || std::fabs(fraction - nearest) * ray.length > 0.01f;
        wrong += isHit && !isInside && normal.Dot(ray.direction) >= 0;
    }
    // Without enough solid places and undoubted rays the comparison would prove little.
    EXPECT_GT(solid, 500);
    EXPECT_GT(rays, 5000);
    EXPECT_LT(wrong, rays / 200) << "only a ray that runs along a plane, all of it, may take the wrong side";
}

// Neither from close to a wall nor along the edge where it meets the next one.
TEST(TreeTest, NothingIsSeenThroughTheWallsOfARoom) {
    Mesh mesh;
    std::vector<Vector> places;
    std::vector<PolygonOutline> outlines;
    AddBox(places, outlines, {0, 0, 0}, {4, 3, 2});
    for (PolygonOutline& face : outlines)
        std::reverse(face.begin(), face.end());
    ASSERT_TRUE(mesh.MakeSurfaces(places, outlines) && MakeSurfaceTree(mesh.polygons, mesh.tree));
    std::mt19937 numbers(4);
    const auto within = [&](float size) { return std::uniform_real_distribution(0.01f, size - 0.01f)(numbers); };
    for (int i = 0; i < 3000; i++) {
        const Vector from{within(4), within(3), within(2)};
        Vector to{within(4), within(3), within(2)};
        // Puts every second target on an edge where two walls meet: for i = 1, y and z become 0
        // and x stays.
        if (i % 2) to[i % 3] = to[(i + 1) % 3] = 0;
        // The room's diagonal is about 5.4 m, so a ray of 20 m from inside has to meet a wall.
        const Ray ray{from, (to - from).Normalized(), 20};
        float fraction;
        Vector normal;
        ASSERT_TRUE(mesh.tree.RayTest(ray, fraction, normal)) << i;
        const Vector end = ray.PointAt(20 * fraction);
        const BBox room{{-0.01f, -0.01f, -0.01f}, {4.01f, 3.01f, 2.01f}};
        ASSERT_TRUE(room.ContainsPoint(end)) << i;
        ASSERT_LT(normal.Dot(ray.direction), 0) << i;
    }
}

TEST(TreeTest, DamagedBytesAreRefusedOrHarmless) {
    Mesh mesh = MakeBlocks(4);
    const std::vector<uint8_t> sound = mesh.Packed();
    ASSERT_TRUE(mesh.Read(sound));
    EXPECT_EQ(mesh.Packed(), sound);
    // Steps of 5 also cut in the middle of a four-byte value.
    for (size_t length = 0; length < sound.size(); length += 5)
        EXPECT_FALSE(mesh.Read(std::span(sound).first(length))) << length;
    // A failed read leaves no half of a tree, nor the one that was there before.
    EXPECT_TRUE(mesh.tree.IsEmpty());

    std::mt19937 numbers(3);
    for (int i = 0; i < 3000; i++) {
        std::vector<uint8_t> bytes = sound;
        bytes[numbers() % bytes.size()] = static_cast<uint8_t>(numbers());
        // A changed byte may still make a readable tree, with a plane moved for instance. Its
        // answers are not checked, only that the questions come to an end.
        if (!mesh.Read(bytes)) continue;
        float fraction;
        Vector normal;
        (void)mesh.tree.RayTest(Ray::Between({-9, -9, 9}, {9, 9, -1}), fraction, normal);
        (void)mesh.tree.TouchesSolid({{0, 0, 1}, 5}, true);
    }
    // Planes in a row without an end.
    std::vector<uint8_t> chain;
    for (int i = 0; i < 2000; i++) {
        const uint8_t node[20] = {0x2D, 0x2D, 0x50, 0x42, 0, 0, 0x80, 0x3F};
        chain.insert(chain.end(), std::begin(node), std::end(node));
    }
    EXPECT_FALSE(mesh.Read(chain, BSPTree::Kind::Cell));
}

TEST(TreeTest, PacksALeafWithPadding) {
    Mesh mesh;
    ASSERT_TRUE(mesh.MakeSurfaces({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}));
    std::vector<uint8_t> leaf{0x46, 0x41, 0x45, 0x4C, 1, 0, 0, 0};  // solid
    leaf.resize(leaf.size() + 16);                                  // its bounds
    // The number takes two bytes after the count's four, and the zeros fill up to a multiple of
    // four. The number thus stands at bytes 28 and 29 of 32.
    leaf.insert(leaf.end(), {1, 0, 0, 0, 0, 0, 0, 0});              // one polygon, number 0, and two zeros
    ASSERT_TRUE(mesh.Read(leaf));
    // The tree is one solid leaf without planes, so any point is inside, however far from the
    // triangle.
    EXPECT_TRUE(mesh.tree.ContainsPoint({5, 5, 5}));
    EXPECT_EQ(mesh.Packed(), leaf);
    leaf[28] = 1;  // a polygon that is not there
    EXPECT_FALSE(mesh.Read(leaf));
}

TEST(TreeTest, ARoomIsWhatLiesWithinItsPlanes) {
    Mesh mesh;
    std::vector<Vector> places;
    std::vector<PolygonOutline> outlines;
    AddBox(places, outlines, {0, 0, 0}, {4, 3, 2});
    for (PolygonOutline& face : outlines)
        std::reverse(face.begin(), face.end());
    ASSERT_TRUE(mesh.MakeSurfaces(places, outlines) && MakeCellTree(mesh.polygons, mesh.tree));
    DynArray<Plane> planes;
    EXPECT_TRUE(mesh.tree.GatherPlanes(planes));
    EXPECT_EQ(planes.Count(), 6u);
    const std::vector<uint8_t> bytes = mesh.Packed();
    EXPECT_EQ(bytes.size(), 6 * 20u) << "a tag and a plane each";
    ASSERT_TRUE(mesh.Read(bytes, BSPTree::Kind::Cell));
    EXPECT_TRUE(mesh.tree.ContainsPoint({3.9f, 0.1f, 1}));
    EXPECT_FALSE(mesh.tree.ContainsPoint({4.1f, 0.1f, 1}));
    // ClipRayInterval narrows the interval it is given, so it starts as the whole ray. From x = -4
    // to 12 the ray is 16 long: it enters at 4 / 16 and leaves at 8 / 16.
    float start = 0, end = 1;
    EXPECT_TRUE(mesh.tree.ClipRayInterval(Ray::Between({-4, 1, 1}, {12, 1, 1}), start, end));
    EXPECT_NEAR(start, 0.25f, 1e-4f);
    EXPECT_NEAR(end, 0.5f, 1e-4f);
    // The interval is still 0.25 to 0.5, where x lies within the room. Only the wall at y = 3 can
    // refuse this ray.
    EXPECT_FALSE(mesh.tree.ClipRayInterval(Ray::Between({-4, 9, 1}, {12, 9, 1}), start, end));
}

}  // namespace
