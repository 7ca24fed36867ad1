/*
 * Checks what polygons go through when they are cut, measured and combined: splitting at a plane,
 * sections through a box, area, convexity and height, welding of short edges, hulls, intersection
 * of footprints and junctions along edges. Small helpers build the shapes, counterclockwise seen
 * from above, and Reversed turns them clockwise for the calls that take a winding. Most tests are
 * tables of shapes whose counts and areas can be worked out by hand. Many calls write into
 * polygons passed to them, so some tests reuse one object to show that old contents do not remain.
 */
#include <gtest/gtest.h>

#include "core/math/BBox.h"
#include "core/math/VertexListPolygon.h"
#include "tests/core/math/Near.h"

namespace {

VertexListPolygon Make(std::initializer_list<Vector> vertices) {
    VertexListPolygon polygon;
    for (const Vector& vertex : vertices)
        polygon.vertices.Add(vertex);
    return polygon;
}

VertexListPolygon Square(float x, float y, float size, float z = 0) {
    return Make({{x, y, z}, {x + size, y, z}, {x + size, y + size, z}, {x, y + size, z}});  // counterclockwise
}

VertexListPolygon Reversed(const VertexListPolygon& polygon) {
    VertexListPolygon reversed;
    // The count drops before the body runs, so an unsigned index works here and an empty polygon
    // gives an empty one.
    for (uint32_t i = polygon.Count(); i-- > 0;)
        reversed.vertices.Add(polygon.vertices[i]);
    return reversed;
}

// One split and what must come of it. A side that gets nothing has count and area 0, and a
// cutLength of -1 means that the ray for the cut was not written.
struct SplitCase {
    const char* what;
    VertexListPolygon polygon;
    Plane plane;
    bool works;
    uint32_t frontCount, backCount;
    float frontArea, backArea;
    float cutLength;
};

TEST(SplitPolygonTest, PartsPolygonsAtAPlane) {
    // A vertical plane through (x, y), whose front is the side that (nx, ny) points to. The normal
    // is brought to unit length, so the cases can give plain directions.
    const auto upright = [](float x, float y, float nx, float ny) {
        Plane plane;
        plane.SetFromNormalAndPoint(Vector{nx, ny, 0}.Normalized(), {x, y, 0});
        return plane;
    };
    const VertexListPolygon square = Square(0, 0, 2);
    // A U shape. The plane at y = 2 passes through both of its arms, which would leave three
    // pieces where only two can be returned, so the split is refused.
    const VertexListPolygon zigzag =
        Make({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {3, 3, 0}, {3, 1, 0}, {1, 1, 0}, {1, 3, 0}, {0, 3, 0}});
    // For the cut through one corner the plane is y = 2x: in front lies a triangle of 2 * 1 / 2 =
    // 1, behind it the other 3, and the cut is as long as the root of 5. A polygon that lies in
    // the plane goes to the back. The tiny corner, with legs of 0.005, is not returned as a part,
    // and the other side keeps four corners and loses about 0.005 of area.
    const SplitCase cases[] = {
        {"through the middle", square, upright(0.5f, 0, 1, 0), true, 4, 4, 3, 1, 2},
        {"through two corners", square, upright(0, 0, 1, -1), true, 3, 3, 2, 2, 2.828427f},
        {"through one corner", square, upright(0, 0, -2, 1), true, 3, 4, 1, 3, 2.236068f},
        {"all in front", square, upright(-1, 0, 1, 0), true, 4, 0, 4, 0, -1},
        {"all behind", square, upright(3, 0, 1, 0), true, 0, 4, 0, 4, -1},
        {"touched at an edge from behind", square, upright(2, 0, 1, 0), true, 0, 4, 0, 4, -1},
        {"touched at an edge from the front", square, upright(0, 0, 1, 0), true, 4, 0, 4, 0, -1},
        {"on the plane", square, {{0, 0, 1}, 0}, true, 0, 4, 0, 4, -1},
        {"a corner cut off that is next to nothing", square, upright(0.005f, 0, 1, 1), true, 4, 0, 3.995f, 0, -1},
        {"the same from the other side", square, upright(0.005f, 0, -1, -1), true, 0, 4, 0, 3.995f, -1},
        {"crossed four times", zigzag, upright(0, 2, 0, 1), false, 0, 0, 0, 0, -1},
        {"a line", Make({{0, 0, 0}, {1, 0, 0}}), upright(0.5f, 0, 1, 0), false, 0, 0, 0, 0, -1},
    };
    for (const SplitCase& each : cases) {
        // Wherever the list begins, the parts are the same.
        for (uint32_t first = 0; first < each.polygon.Count(); first++) {
            SCOPED_TRACE(each.what);
            // Both results begin with a square in them, so a split that fails or leaves a side
            // empty is seen to clear them.
            VertexListPolygon polygon, front = Square(7, 7, 7), back = front;
            for (uint32_t i = 0; i < each.polygon.Count(); i++)
                polygon.vertices.Add(each.polygon.vertices[(first + i) % each.polygon.Count()]);
            Ray cut;
            cut.length = -1;
            EXPECT_EQ(each.plane.SplitPolygon(polygon, front, back, cut, 0), each.works);
            EXPECT_EQ(front.Count(), each.frontCount);
            EXPECT_EQ(back.Count(), each.backCount);
            EXPECT_NEAR(front.VectorArea(), each.frontArea, 1e-3);
            EXPECT_NEAR(back.VectorArea(), each.backArea, 1e-3);
            EXPECT_NEAR(cut.length, each.cutLength, 1e-4);
            // Both keep the winding of the whole.
            for (const VertexListPolygon* part : {&front, &back})
                EXPECT_TRUE(part->Count() == 0 || part->IsConvex(false, 0, 0.01f));
        }
    }
}

TEST(SplitPolygonTest, WeldsShortEdges) {
    VertexListPolygon front, back;
    Ray cut;
    // The plane cuts off a corner with legs of 0.14, and the cut itself is 0.2 long. With no least
    // length that makes five and three corners. With 0.25 all edges of the triangle are too short
    // and it vanishes, while the cut shrinks to a single corner of the square.
    const Plane plane{{0.70710678f, 0.70710678f, 0}, -0.1f};
    EXPECT_TRUE(plane.SplitPolygon(Square(0, 0, 2), front, back, cut, 0));
    EXPECT_EQ(std::pair(front.Count(), back.Count()), std::pair(5u, 3u));
    EXPECT_TRUE(plane.SplitPolygon(Square(0, 0, 2), front, back, cut, 0.25f));
    EXPECT_EQ(std::pair(front.Count(), back.Count()), std::pair(4u, 0u));

    // Seen from above, the edges of a wall have no length.
    const VertexListPolygon wall = Make({{0, 0, 0}, {2, 0, 0}, {2, 0, 3}, {0, 0, 3}});
    // Lengths therefore have to be measured in space: were they taken from above, the upright
    // edges would be welded away. The wall is 3 high, so 1.5 and 0.5 of its width give 4.5 and
    // 1.5.
    EXPECT_TRUE((Plane{{1, 0, 0}, -0.5f}.SplitPolygon(wall, front, back, cut, 0.25f)));
    EXPECT_FLOAT_EQ(front.VectorArea(), 4.5f);
    EXPECT_FLOAT_EQ(back.VectorArea(), 1.5f);
}

TEST(PlaneSectionTest, IsWhereAPlaneCutsABox) {
    const BBox box{{0, 0, 0}, {2, 2, 2}};
    VertexListPolygon section;
    struct Case {
        Plane plane;
        float area;  // 0 without a section
    };
    // The slanted planes are x + z = 2, a rectangle of 2 by 2.83, and z = x + 1, one of 2 by 1.41.
    // A plane in a face of the box still gives that face. One that misses the box gives nothing,
    // and neither does a normal that is not of unit length.
    for (const auto& [plane, area] : {
             Case{{{0, 0, 1}, -1}, 4},
             Case{{{0, -1, 0}, 1}, 4},
             Case{{{0.70710678f, 0, 0.70710678f}, -1.41421356f}, 5.656854f},
             Case{{{-0.70710678f, 0, 0.70710678f}, -0.70710678f}, 2.828427f},
             Case{{{0, 0, 1}, 0}, 4},  // in a face
             Case{{{-1, 0, 0}, 2}, 4},
             Case{{{0, 0, 1}, -3}, 0},
             Case{{{0, 0, 2}, -1}, 0},
         }) {
        EXPECT_EQ(box.PlaneSection(plane, section), area > 0);
        if (area == 0) continue;
        EXPECT_NEAR(section.VectorArea(), area, 1e-4);
        // The corners have to run so that the section's own normal points the way of the plane's,
        // which is why some cases have negative normals.
        Plane own;
        EXPECT_TRUE(section.GetPlane(own));
        EXPECT_THAT(own.normal, Near(plane.normal));
    }
}

TEST(PolygonTest, KnowsItsAreaPlaneAndShape) {
    const VertexListPolygon square = Square(100, 100, 2, 5);
    for (const VertexListPolygon& each : {square, Reversed(square)}) {
        EXPECT_EQ(each.AreaXY(), 4);
        EXPECT_EQ(each.VectorArea(), 4);
    }
    // The first argument is the winding to test against: false for counterclockwise, true for
    // clockwise. The wrong one makes even a square fail.
    EXPECT_TRUE(square.IsConvex(false, 0.01f, 0.01f));
    EXPECT_FALSE(square.IsConvex(true, 0.01f, 0.01f));
    EXPECT_TRUE(Reversed(square).IsConvex(true, 0.01f, 0.01f));
    // These corners lie on one slanted line, so the polygon is almost 3 long and still has no area
    // to speak of.
    EXPECT_TRUE(Make({{190, 190, 3}, {191, 191, 4}, {191.7f, 191.7f, 4.7f}}).IsSmallerThan(Tolerance));

    const VertexListPolygon roof = Make({{0, 0, 0}, {2, 0, 2}, {2, 2, 2}, {0, 2, 0}});
    EXPECT_FLOAT_EQ(roof.VectorArea(), 5.656854f);
    // The height that goes in is ignored and replaced. On this roof z equals x, and the plane is
    // carried on beyond the edges: at x = 3 the height is 3, only marked as outside.
    Vector point{0.5f, 1, -7};
    bool isOutside;
    EXPECT_TRUE(roof.SolveHeightAt(point, isOutside, false));
    EXPECT_FLOAT_EQ(point.z, 0.5f);
    EXPECT_FALSE(isOutside);
    point.x = 3;
    EXPECT_TRUE(roof.SolveHeightAt(point, isOutside, false));
    EXPECT_FLOAT_EQ(point.z, 3);
    EXPECT_TRUE(isOutside);

    // Three corners almost in line, as cuts leave them, tell nothing about the slope.
    const auto onSlope = [](float x, float y) { return Vector{x, y, 100 + 0.3f * x + 0.2f * y}; };
    // The first corner lies just 0.004 off the line between its neighbours, so a normal taken
    // there would be mostly rounding. The right height is 100 + 0.9 + 3 = 103.9.
    const VertexListPolygon slope =
        Make({onSlope(10, -0.004f), onSlope(20, 0), onSlope(20, 20), onSlope(0, 20), onSlope(0, 0)});
    point = {3, 15, 0};
    EXPECT_TRUE(slope.SolveHeightAt(point, isOutside, false));
    EXPECT_NEAR(point.z, 103.9, 1e-3);

    // Not flat: half way between edges that lie as high on the mean, and on an edge as high as the edge.
    const VertexListPolygon saddle = Make({{0, 0, 0}, {2, 0, 4}, {2, 2, 0}, {0, 2, 4}});
    point = {1, 1, -7};
    EXPECT_TRUE(saddle.SolveHeightAt(point, isOutside, false));
    EXPECT_NEAR(point.z, 2, 1e-4);
    // This edge climbs from 0 to 4 over a length of 2, so a quarter of the way along it is at 1.
    point = {0.5f, 0, -7};
    EXPECT_TRUE(saddle.SolveHeightAt(point, isOutside, false));
    EXPECT_NEAR(point.z, 1, 2e-3);
}

TEST(PolygonTest, LosesShortEdges) {
    VertexListPolygon polygon = Make({{0, 0, 0}, {0.1f, 0, 0}, {2, 0, 0}, {2, 2, 0}});
    // The edge of 0.1 is replaced by its middle, not by one of its ends.
    polygon.RemoveShortEdges(0.2f, false);
    ASSERT_EQ(polygon.Count(), 3u);
    EXPECT_THAT(polygon.vertices[0], Near({0.05f, 0, 0}));
    // Now all edges are too short. With false two corners are left over, with true what is no
    // longer a polygon is emptied.
    polygon.RemoveShortEdges(9, false);
    EXPECT_EQ(polygon.Count(), 2u);
    polygon.RemoveShortEdges(9, true);
    EXPECT_EQ(polygon.Count(), 0u);
}

TEST(PolygonTest, BuildsTheHullOfPoints) {
    VertexListPolygon hull;
    // The four outer points span a square of 16. The inner four pull each side in by a triangle of
    // 2, so the star itself has 8, and none of them may appear in the hull.
    const VertexListPolygon star =
        Make({{0, 0, 0}, {2, 1, 0}, {4, 0, 0}, {3, 2, 0}, {4, 4, 0}, {2, 3, 0}, {0, 4, 0}, {1, 2, 0}});
    for (const bool winding : {false, true}) {
        EXPECT_TRUE(hull.BuildHull(star, 0.01f, winding, Tolerance));
        EXPECT_TRUE(hull.IsConvex(winding, 0.01f, 0.01f));
        EXPECT_EQ(hull.Count(), 4u);
        EXPECT_FLOAT_EQ(hull.AreaXY(), 16);
    }
    // Points in a row make a segment, and that grows along itself alone.
    EXPECT_TRUE(
        hull.BuildHull(Make({{1, 0, 0}, {2, 0, 0}, {5, 0, 0}, {3, 0, 0}, {-1, 0, 0}}), 0.01f, false, Tolerance));
    ASSERT_EQ(hull.Count(), 2u);
    EXPECT_EQ(hull.vertices[0].x, -1);
    EXPECT_EQ(hull.vertices[1].x, 5);

    // Clipping, unlike a hull, only takes away.
    VertexListPolygon clipped = star;
    EXPECT_TRUE(clipped.MakeConvex(0.01f, false, 0.001f));
    EXPECT_TRUE(clipped.IsConvex(false, 0.01f, 0.01f));
    EXPECT_LT(clipped.AreaXY(), star.AreaXY());
}

TEST(PolygonTest, IntersectsFootprints) {
    // The hull adds a triangle of 2 to the 12 of this L shape. Intersect works with that hull, so
    // against the full square the answer is 14, whichever comes first.
    const VertexListPolygon corner =
        Make({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {2, 2, 0}, {2, 4, 0}, {0, 4, 0}});  // its hull has area 14
    struct Case {
        VertexListPolygon first, second;
        float area;
    };
    const Case cases[] = {
        {Square(0, 0, 4), Square(2, 3, 4, 9), 2},
        {Square(0, 0, 4), Square(1, 1, 1), 1},
        {Square(1, 1, 1), Square(0, 0, 4), 1},
        {Square(0, 0, 4), Square(4, 0, 4), 0},
        {Square(0, 0, 4), Square(9, 9, 1), 0},
        {corner, Square(0, 0, 4), 14},
        {Square(0, 0, 4), corner, 14},
    };
    for (const auto& [first, second, area] : cases) {
        for (const bool winding : {false, true}) {
            // Both polygons must have the winding that is passed, so the clockwise round reverses
            // both.
            VertexListPolygon common;
            EXPECT_TRUE(winding ? common.Intersect(Reversed(first), Reversed(second), true, 0.008f)
                                : common.Intersect(first, second, false, 0.008f));
            EXPECT_NEAR(common.AreaXY(), area, 1e-2);
            // Heights come from the first polygon: the second one of the first case lies at 9 and
            // leaves no trace.
            for (const Vector& vertex : common.vertices)
                EXPECT_NEAR(vertex.z, 0, 1e-4);
        }
    }
    // Footprints that merely do not overlap succeed with an area of 0, but an empty polygon is a
    // failure.
    VertexListPolygon none;
    EXPECT_FALSE(none.Intersect({}, Square(0, 0, 1), false, 0.008f));
}

TEST(PolygonTest, TakesInTheHeightsAlongItsEdges) {
    VertexListPolygon polygon = Square(0, 0, 4);
    // Only the second point is taken in. It lies 0.1 beside the edge, within the reach of 0.2, and
    // 0.5 above it, more than the 0.4 asked for, and it is moved onto the edge at x = 4. The first
    // is a corner already, the third differs too little in height, and the last is too far away.
    const VertexListPolygon kerb = Make({{4, 0, 0}, {4.1f, 2, 0.5f}, {3.9f, 3, 0.2f}, {9, 1, 5}});
    EXPECT_TRUE(polygon.AddEdgeJunctions(kerb, 0.2f, 0.4f));
    ASSERT_EQ(polygon.Count(), 5u);
    EXPECT_THAT(polygon.vertices[2], Near({4, 2, 0.5f}));
}

}  // namespace
