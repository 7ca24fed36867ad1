/*
 * Tests polygons against spheres, points, rays and planes, mostly with the one square from Table,
 * and then the packing of polygon arrays. The square reaches from -1 to 1 in x and y at z = 1, so
 * the expected numbers can be worked out by hand. Polygons that are packed refer to a VertexArray
 * by index, and both writing and reading need that array.
 */
#include <gtest/gtest.h>

#include "core/math/PolygonProjector.h"
#include "core/math/VertexArray.h"
#include "tests/core/math/Near.h"

namespace {

// Two metres a side, facing up, at a height of 1.
Polygon Table() {
    Polygon polygon;
    polygon.SetCorners(0, {{-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}});
    return polygon;
}

TEST(ConvexPolygonTest, SpheresTouchTheFaceItsEdgesAndItsCorners) {
    const struct {
        Vector center;
        bool touches;
    } cases[] = {
        {{0, 0, 1.4f}, true},         {{0, 0, 0.6f}, true},      // from both sides
        {{0, 0, 1.5f}, false},        {{0, 0, 1.4999f}, false},  // it rests on it
        {{1.3f, 0, 1.3f}, true},      {{1.4f, 0, 1.4f}, false},  // beside an edge
        {{1.25f, 1.25f, 1.2f}, true}, {{1.35f, 1.35f, 1.2f}, false},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Table().SphereTouches({each.center, 0.5f}), each.touches) << each.center.ToString().Text();

    const Polygon* touched = nullptr;
    const Polygon table = Table();
    // The sphere overlaps the table in both calls, so touched is set even when the result is
    // false; the direction of the movement decides the result.
    EXPECT_FALSE(table.HitByMovingSphere({{0, 0, 1.4f}, 0.5f}, {0, 0, 0.1f}, touched)) << "who leaves is not stopped";
    EXPECT_EQ(touched, &table);
    EXPECT_TRUE(table.HitByMovingSphere({{0, 0, 1.4f}, 0.5f}, {0, 0, -0.1f}, touched));
    EXPECT_EQ(table.DirectionTo({0.5f, 0, 3}), (Vector{0, 0, 1}));
    // The nearest point is (1, 0, 1) on the edge, and from there it is (1, 0, 1) to the given
    // point, shortened to length 1.
    EXPECT_THAT(table.DirectionTo({2, 0, 2}), Near({0.70711f, 0, 0.70711f}));
}

TEST(ConvexPolygonTest, SettlesWhatCameDownTooFar) {
    const Polygon table = Table();
    Sphere sphere{{0, 0, 1.2f}, 0.5f};
    float remaining = 1;
    // The sphere is given where its move has ended: it came from z = 1.8 and should have stopped
    // at 1.5. It is put back there, and 0.3 of the 0.6 is left over, half of the move.
    ASSERT_TRUE(table.SettleSphere(sphere, {0, 0, -0.6f}, 1, remaining));
    EXPECT_THAT(sphere.center, Near({0, 0, 1.5f}));
    EXPECT_NEAR(remaining, 0.5f, 1e-5f);
    // It began far below: there was never a way down to the table.
    sphere.center.z = 0.8f;
    // The move began at z = 0.9, already too low to rest on the table. Moving up is refused as
    // well, and neither call may change the sphere.
    EXPECT_FALSE(table.SettleSphere(sphere, {0, 0, -0.1f}, 1, remaining));
    EXPECT_FALSE(table.SettleSphere(sphere, {0, 0, 0.5f}, 1, remaining));
    EXPECT_EQ(sphere.center.z, 0.8f);

    // With radius 0.5 the sphere reaches back to x = 0.9, over the table; with half of it only to
    // 1.15, past the edge at 1.
    EXPECT_TRUE(table.SphereOverAlong({{1.4f, 0, 3}, 0.5f}, {0, 0, 1}));
    EXPECT_FALSE(table.SphereOverAlongHalf({{1.4f, 0, 3}, 0.5f}, {0, 0, 1}));
    Vector inward;
    EXPECT_FALSE(table.FindCrossedEdge({0.9f, 0, 2}, {0, 0, 1}, inward));
    ASSERT_TRUE(table.FindCrossedEdge({1.1f, 0, 2}, {0, 0, 1}, inward));
    // The vector points from the crossed edge back into the polygon.
    EXPECT_THAT(inward, Near({-1, 0, 0}));
}

TEST(ConvexPolygonTest, IsFoundFromAboveAndByRays) {
    const Polygon table = Table();
    EXPECT_TRUE(table.PointInside2D({1.00005f, 0, 9}, false)) << "an edge is a little wide";
    EXPECT_FALSE(table.PointInside2D({1.01f, 0, 9}, false));
    EXPECT_FALSE(table.PointInside2D({0, 0, 9}, true)) << "clockwise it would be inside out";
    // The results fit a distance multiplied by the edge's length: 0.3 * 2 = 0.6 is within 0.7, but
    // 0.5 * 2 = 1 is not.
    EXPECT_TRUE(table.CircleTouches2D({1.3f, 0, 1}, false, 0.7f));
    EXPECT_FALSE(table.CircleTouches2D({1.5f, 0, 1}, false, 0.7f)) << "the edge is two metres long";

    float fraction;
    EXPECT_TRUE(table.RayHit(Ray::Between({0, 0, 3}, {0, 0, -1}), fraction));
    // The ray is 4 long and meets the table after 2. A miss sets the fraction to 1.
    EXPECT_NEAR(fraction, 0.5f, 1e-5f);
    EXPECT_FALSE(table.RayHit(Ray::Between({2, 0, 3}, {2, 0, -1}), fraction));
    EXPECT_EQ(fraction, 1);
}

// A point's side is the sign of normal * point + distance, and the positive side is kept. With (1,
// 0, 0) and -1 two corners lie on the plane and two behind it, so keepOnPlane decides between
// Nothing and Behind. A polygon that is not cut in part keeps its four corners.
TEST(ConvexPolygonTest, IsCutByPlanes) {
    const struct {
        const char* name;
        Plane plane;
        bool keepOnPlane;
        PlaneCut cut;
        size_t corners;
    } cases[] = {
        {"in front", {{1, 0, 0}, 1}, false, PlaneCut::Whole, 4},
        {"behind", {{1, 0, 0}, -1}, false, PlaneCut::Nothing, 4},
        {"behind, and who keeps the plane", {{1, 0, 0}, -1}, true, PlaneCut::Behind, 4},
        {"on the plane", {{0, 0, 1}, -1}, true, PlaneCut::Nothing, 4},
        {"through two edges", {{1, 0, 0}, 0.5f}, false, PlaneCut::Part, 4},
        {"a corner off", {{-0.70710678f, -0.70710678f, 0}, 0.70710678f}, false, PlaneCut::Part, 5},
        {"from corner to corner", {{0.70710678f, 0.70710678f, 0}, 0}, false, PlaneCut::Part, 3},
    };
    for (const auto& each : cases) {
        PolygonProjector polygon;
        polygon.Set(Table());
        EXPECT_EQ(Polygon::ClipByPlane(polygon, each.plane, each.keepOnPlane, 0.01f), each.cut) << each.name;
        EXPECT_EQ(polygon.Points().size(), each.corners) << each.name;
    }
    // Half as large at twice the distance.
    Matrix4 perspective;
    perspective.m[11] = 1;
    perspective.m[15] = 1;
    PolygonProjector polygon;
    polygon.Project(Table(), perspective);
    // The divisor is z + 1 = 2 at the table's height, so the sides shrink from 2 to 1 and the area
    // from 4 to 1.
    EXPECT_NEAR(polygon.Area(), 1, 1e-5f);
}

TEST(ConvexPolygonTest, ReadsOnlyVerticesThatAreThere) {
    const RefHandle<VertexArray> vertices = VertexArray::Create(true);
    ASSERT_TRUE(vertices->Init(3, 2));
    const Vector places[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    std::memcpy(vertices->LockVertices(0, 3), places, sizeof(places));
    vertices->UnlockVertices(true);
    PolygonArray sent, received;
    ASSERT_TRUE(sent.SetCount(1));
    ASSERT_TRUE(sent[0].SetVertices(7, {0, 1, 2}, *vertices));
    // Index 3 is one past the three vertices.
    EXPECT_FALSE(sent[0].SetVertices(8, {0, 1, 3}, *vertices));

    // A cursor made without a buffer just counts, which gives the size for the second, real pass.
    PackCursor measure;
    ASSERT_TRUE(sent.Serialize(measure, *vertices));
    std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
    PackCursor pack = PackCursor::ToPack(bytes);
    ASSERT_TRUE(sent.Serialize(pack, *vertices));
    // In order: the number of polygons in four bytes, the id in two, the number of corners in
    // four, then two bytes for each index. The indices come out as 1, 2, 0, the same ring begun at
    // another corner. The plane is not packed, so the reader has to work it out from the vertices.
    EXPECT_EQ(bytes, (std::vector<uint8_t>{1, 0, 0, 0, 7, 0, 3, 0, 0, 0, 1, 0, 2, 0, 0, 0}));
    const auto read = [&] {
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        return received.Serialize(cursor, *vertices);
    };
    ASSERT_TRUE(read());
    EXPECT_EQ(received[0].id, 7);
    EXPECT_EQ(received[0].plane.normal, (Vector{0, 0, 1}));
    // The damage adds up, but each new one stands before the last in the bytes and is met first:
    // an index, then the corner count, which becomes 65283, then the polygon count.
    bytes[12] = 3;  // a vertex too far
    EXPECT_FALSE(read());
    bytes[7] = 0xFF;  // corners that the bytes cannot hold
    EXPECT_FALSE(read());
    bytes[3] = 0xFF;  // polygons
    EXPECT_FALSE(read());
}

}  // namespace
