/*
 * Checks shapes, planes, rays and view volumes in two ways: by cases worked out by hand, and by
 * random input held against sampled points. CheckRays and CheckSpheres take a shape together with
 * a callable that describes the same shape independently, then compare the shape's own answers
 * with it. Sampling cannot settle near misses, so these checks leave a band of doubt around the
 * surface. They also count the outcomes, since a run in which nearly everything missed would prove
 * little.
 */
#include <gtest/gtest.h>

#include "core/Random.h"
#include "core/math/Cone.h"
#include "core/math/Position.h"
#include "core/math/SightQuery.h"
#include "core/math/SphereSector.h"
#include "core/math/VertexListPolygon.h"
#include "tests/core/math/Near.h"

namespace {

// The result fills a cube, not a ball: its length can reach reach * sqrt(3), so callers that need
// a direction or a ball must normalize or discard.
Vector RandomVector(float reach) {
    return {RandomFloat(-reach, reach), RandomFloat(-reach, reach), RandomFloat(-reach, reach)};
}

TEST(RayTest, HasALengthAndADirection) {
    Ray ray;
    EXPECT_EQ(ray.length, 100000);
    // A delta this short counts as no movement: the length becomes 0 and the direction falls back
    // to +y, so it stays a unit vector.
    ray.SetFromDelta({1, 2, 3}, {0.0001f, 0, 0});
    EXPECT_EQ(ray.length, 0);
    EXPECT_EQ(ray.direction, (Vector{0, 1, 0}));
    // The delta is (0, 3, 4), so the length is 5.
    ray.SetFromPoints({1, 2, 3}, {1, 5, 7});
    EXPECT_EQ(ray.length, 5);
    EXPECT_THAT(ray.GetMidpoint(), Near({1, 3.5f, 5}));
}

// Rays against a shape: what they tell is held against points along the ray. `depth` is how deep a point lies in the
// shape.
template <class Shape, class Depth>
void CheckRays(const Shape& shape, Depth&& depth) {
    constexpr int Steps = 400;
    // A sample speaks against the reported result only when it lies at least this deep, so grazing
    // rays and rounding do not fail the test.
    constexpr float Doubt = 0.05f;
    int hits = 0;
    for (int i = 0; i < 1000; i++) {
        const Vector from = RandomVector(6);
        Vector to = RandomVector(6);
        // Level and upright rays have direction components of exactly zero, where code that
        // divides by them needs a path of its own.
        if (i % 4 == 1) to.z = from.z;                 // level
        if (i % 4 == 2) to.x = from.x, to.y = from.y;  // upright
        const Ray ray = Ray::Between(from, to);
        // Starts outside the valid range, so the check below also proves that a miss writes the
        // fraction, as 1.
        float fraction = -1;
        const bool hit = shape.IntersectRay(ray, fraction);
        hits += hit;
        ASSERT_TRUE(hit ? 0 <= fraction && fraction < 1 + 1e-5f : fraction == 1);
        for (int step = 0; step <= Steps; step++) {
            const float part = static_cast<float>(step) / Steps;
            // Behind the hit the ray may well run through the shape, so only samples before it
            // count. A ray that starts deep inside must therefore report 0.
            const bool isPast = hit && part >= fraction;
            ASSERT_TRUE(isPast || depth(ray.PointAt(part * ray.length)) < Doubt) << "missed at " << part;
        }
        // The reported point must lie on or in the shape, up to rounding. Together with the
        // samples before it, this pins the hit to the first contact.
        ASSERT_TRUE(!hit || depth(ray.PointAt(fraction * ray.length)) > -1e-3f) << "nothing there";
    }
    EXPECT_GT(hits, 50);
}

TEST(ShapeTest, RaysMeetShapesWhereTheyBegin) {
    const BBox box{{-1, -2, -3}, {2, 3, 1}};
    // Depth is the distance to the nearest of the six faces and turns negative as soon as the
    // point is beyond one of them.
    CheckRays(box, [&](const Vector& p) {
        const Vector low = p - box.min, high = box.max - p;
        return std::min({low.x, low.y, low.z, high.x, high.y, high.z});
    });
    const Sphere sphere{{1, 0, -1}, 2};
    CheckRays(sphere, [&](const Vector& p) { return sphere.radius - (p - sphere.center).Length(); });
    // The arguments are base, height and radius, so this one is 2 high and 3 in radius.
    const Cylinder cylinder{{1, 0, -1}, 2, 3};
    CheckRays(cylinder, [&](const Vector& p) {
        return std::min(
            {cylinder.radius - (p - cylinder.base).HorizontalLength(), p.z - cylinder.base.z, cylinder.Top() - p.z});
    });
}

TEST(ShapeTest, RaysAlongAFaceMeetTheBox) {
    const BBox box{{0, 0, 0}, {1, 1, 1}};
    float fraction;
    // The ray runs along the edge x = 0, z = 1 without moving in x or z. Faces belong to the box,
    // so it enters at y = 0, halfway between -1 and 1.
    EXPECT_TRUE(box.IntersectRay(Ray::Between({0, -1, 1}, {0, 1, 1}), fraction));
    EXPECT_FLOAT_EQ(fraction, 0.5f);
    EXPECT_FALSE(box.IntersectRay(Ray::Between({-0.01f, -1, 1}, {-0.01f, 1, 1}), fraction));
    // Aims at the box but ends 0.01 short of it, so the length of the ray counts.
    EXPECT_FALSE(box.IntersectRay(Ray::Between({0.5f, -1, 0.5f}, {0.5f, -0.01f, 0.5f}), fraction));
    // A ray without length is a point; on the corner it still hits, at 0.
    EXPECT_TRUE(box.IntersectRay(Ray::Between({1, 1, 1}, {1, 1, 1}), fraction));
    EXPECT_EQ(fraction, 0);
}

TEST(ShapeTest, TouchOneAnother) {
    const Cylinder post{{0, 0, 0}, 2, 1};
    struct Case {
        Vector center;
        bool sphere, box, cylinder;  // whether one of half size 1 there touches the post
    };
    // The post is 2 high with radius 1. At (1.5, 1.5) the distance from the axis is 2.12, too far
    // for round shapes, while the box's corner at (0.5, 0.5) is inside. At (1.9, 0, 2.9) the
    // sphere is 1.27 from the rim, yet the box and the cylinder reach down to 1.9.
    for (const auto& [center, sphere, box, cylinder] : {
             Case{{1.9f, 0, 1}, true, true, true},
             Case{{1.5f, 1.5f, 1}, false, true, false},
             Case{{1.9f, 0, 2.9f}, false, true, true},
             Case{{0, 0, 2.9f}, true, true, true},
             Case{{0, 0, 4.1f}, false, false, false},
             Case{{0, 0, -2.1f}, false, false, false},
         }) {
        const Vector half{1, 1, 1};
        EXPECT_EQ(post.IntersectsSphere({center, 1}), sphere) << center.x << " " << center.z;
        EXPECT_EQ(post.IntersectsBox({center - half, center + half}), box) << center.x << " " << center.z;
        // A cylinder is placed by its base, so it is lowered by 1 to be centred like the others.
        EXPECT_EQ(post.IntersectsCylinder({center - Vector{0, 0, 1}, 2, 1}), cylinder) << center.x << " " << center.z;
    }
    // The base plane itself does not belong to the cylinder; a point just above it does.
    EXPECT_FALSE(post.ContainsPoint({0, 0, 0}));
    EXPECT_TRUE(post.ContainsPoint({0, 0, 0.1f}));

    const BBox box{{0, 0, 0}, {2, 2, 2}};
    EXPECT_TRUE(box.ContainsPoint({2, 0, 2}));
    // Touching in the single point (2, 1, 1) counts. Near the edge below, the distance is 0.8 *
    // sqrt(2) = 1.13, more than the radius.
    EXPECT_TRUE(box.IntersectsSphere({{3, 1, 1}, 1}));
    EXPECT_FALSE(box.IntersectsSphere({{2.8f, 2.8f, 1}, 1}));
    // Boxes that share only a face overlap at margin 0; a positive margin asks for more than
    // contact.
    EXPECT_TRUE(box.Overlaps({{2, 0, 0}, {3, 1, 1}}, 0));
    EXPECT_FALSE(box.Overlaps({{2, 0, 0}, {3, 1, 1}}, 0.1f));
}

TEST(BBoxTest, GrowsTurnsAndShowsItsFaces) {
    const Sphere spheres[] = {{{0, 0, 0}, 1}, {{3, 0, 0}, 2}};
    BBox box;
    box.FromSpheres(spheres);
    EXPECT_EQ(box.min, (Vector{-1, -2, -2}));
    EXPECT_EQ(box.max, (Vector{5, 2, 2}));
    // Half of the longest side, 6 / 2, and not half of the diagonal, which would be 4.12.
    EXPECT_EQ(box.GetRadius(), 3);
    // No spheres leave the box as it was.
    box.FromSpheres({});
    EXPECT_EQ(box.GetCenter(), (Vector{2, 0, 0}));
    // The normals point outward. The largest half side is 3, so 3.1 along a normal from the centre
    // is past any face.
    for (int face = 0; face < 6; face++) {
        const Plane plane = box.GetFacePlane(face);
        EXPECT_EQ(plane.WhichSide(box.GetCenter()), PlaneSide::Behind);
        EXPECT_EQ(plane.WhichSide(box.GetCenter() + plane.normal * 3.1f), PlaneSide::Front);
    }
    box.Scale({0.5f, 1, 2});
    // Scaling keeps the centre: in x the half side shrinks from 3 to 1.5 around 2, which puts the
    // minimum at 0.5.
    EXPECT_EQ(box.min, (Vector{0.5f, -2, -4}));

    // A cylinder that leans, to whichever side, is wider than one that stands.
    const Position here;
    for (const float lean : {0.0f, 1.5707964f, -1.5707964f, 3.1415927f}) {
        Position from;
        from.frame.Rotate({0, lean, 0});
        Cylinder{{0, 0, 0}, 10, 1}.ToBox(from, box, here);
        const bool isUpright = std::fabs(std::sin(lean)) < 0.1f;
        EXPECT_THAT(box.max - box.min, Near(isUpright ? Vector{2, 2, 10} : Vector{10, 2, 2}, 1e-3f)) << lean;
    }
}

TEST(BBoxTest, EmptyAddsAndMeetsNothing) {
    const BBox empty, point{{1, 1, 1}, {1, 1, 1}}, all{{-9, -9, -9}, {9, 9, 9}};
    // turned starts out full, so it can end empty only if the transform overwrites it.
    BBox box = point, turned = all;
    empty.AddTo(box);
    EXPECT_EQ(box.min, box.max);
    turned.SetFromTransformedBox(empty, Position(), Position());
    EXPECT_TRUE(turned.IsEmpty());

    float fraction;
    VertexListPolygon section;
    // A box of a single point has no volume but is not empty: it meets whatever holds (1, 1, 1),
    // while the empty box meets nothing.
    for (const BBox& each : {empty, point}) {
        const bool meets = !each.IsEmpty();
        EXPECT_EQ(each.Overlaps(all, 0) && all.Overlaps(each, 0), meets);
        EXPECT_EQ(each.IntersectsSphere({{0, 0, 0}, 9}), meets);
        EXPECT_EQ(each.IntersectsCylinder({{0, 0, 0}, 9, 9}), meets);
        EXPECT_EQ(each.IntersectRay(Ray::Between({0, 0, 0}, {2, 2, 2}), fraction), meets);
        // The plane z = 1 goes through the point, but one point makes no polygon.
        EXPECT_FALSE(each.PlaneSection({{0, 0, 1}, -1}, section));
    }
}

TEST(PlaneTest, CutsRaysAndSegments) {
    // A point is on the plane where normal * point + d is 0, so d = -2 puts this floor at z = 2.
    const Plane floor{{0, 0, 1}, -2};
    EXPECT_EQ(floor.ToString(), "N = (0.000, 0.000, 1.000), d = -2.000\n");
    const Ray down = Ray::Between({0, 0, 5}, {0, 0, 0});
    Vector point;
    float rest = 0, start = 0, end = 1;
    EXPECT_TRUE(floor.IntersectRay(Ray::Between({0, 0, 5}, {0, 0, 4}), point));  // whatever its length
    EXPECT_FALSE(floor.IntersectRay(Ray::Between({0, 0, 5}, {0, 0, 6}), point));
    EXPECT_FALSE(floor.IntersectRay(Ray::Between({0, 0, 5}, {9, 0, 5}), point));
    // z falls from 5 to 0 and reaches 2 after 0.6 of the way, at x = 3. rest is the part still
    // ahead, 0.4.
    EXPECT_TRUE(floor.IntersectSegment({0, 0, 5}, {5, 0, 0}, point, rest));
    EXPECT_THAT(point, Near({3, 0, 2}));
    EXPECT_FLOAT_EQ(rest, 0.4f);
    EXPECT_FALSE(floor.IntersectSegment({0, 0, 5}, {0, 0, 3}, point, rest));
    EXPECT_TRUE(floor.CrossingPoint({0, 0, 3}, {0, 0, -3}, point));
    // The end is only 0.005 below the plane, too little to count as a crossing.
    EXPECT_FALSE(floor.CrossingPoint({0, 0, 3}, {0, 0, 1.995f}, point));

    // The span is cut to the part in front of the plane, 0 to 0.6. The span from 0.7 to 1 lies
    // wholly behind it, so nothing is left.
    EXPECT_TRUE(floor.ClipRaySpan(down, start, end));
    EXPECT_EQ(start, 0);
    EXPECT_FLOAT_EQ(end, 0.6f);
    start = 0.7f, end = 1;
    EXPECT_FALSE(floor.ClipRaySpan(down, start, end));

    struct Case {
        float from, to;
        bool front, back;
    };
    // An end that just touches the plane makes no second part, and a ray lying in the plane counts
    // as behind. For 5 to 0 the parts measure 3 and 2, which add up to the whole.
    for (const auto& [from, to, front, back] :
         {Case{5, 0, true, true}, {0, 5, true, true}, {5, 2, true, false}, {2, 2, false, true}, {1, 2, false, true}}) {
        bool hasFront, hasBack;
        Ray above, below;
        floor.SplitRay(Ray::Between({0, 0, from}, {0, 0, to}), hasFront, hasBack, above, below);
        EXPECT_EQ(std::pair(hasFront, hasBack), std::pair(front, back)) << from << " " << to;
        const float whole = std::fabs(from - to);
        EXPECT_FLOAT_EQ((front ? above.length : 0) + (back ? below.length : 0), whole);
        EXPECT_TRUE(!front || std::min(above.origin.z, above.GetEnd().z) >= 2);
    }
}

TEST(PlaneTest, TurnsWithFramesAndSolvesHeights) {
    for (const Vector& normal : {Vector{0, 0, 1}, {0.6f, 0, 0.8f}, {0, -1, 0}}) {
        Frame frame;
        Plane{normal, 0}.GetFrame(frame);
        EXPECT_THAT(frame.GetUp(), Near(normal));
        EXPECT_NEAR(frame.GetRight().Length(), 1, 1e-5);
    }
    Plane slope;
    slope.SetFromNormalAndPoint({0.6f, 0, 0.8f}, {0, 0, 5});
    Vector point{4, 7, 0};
    // The plane is 0.6x + 0.8z = 4, so x = 4 gives z = 1.6 / 0.8 = 2. The y of the point has no
    // influence.
    slope.SolveZ(point);
    EXPECT_FLOAT_EQ(point.z, 2);

    Position from, to;
    from.frame = Frame({10, 0, 0}, {});
    from.SetHeading(Heading(90));
    Plane carried;
    // Heading 90 turns +y into +x. The plane's point (0, 5, 0) lands at (15, 0, 0), so d becomes
    // -15.
    carried.Transform({{0, 1, 0}, -5}, from, to);
    EXPECT_THAT(carried.normal, Near({1, 0, 0}));
    EXPECT_NEAR(carried.d, -15, 1e-4);

    slope.Scale({2, 1, 1});  // x is counted in halves now
    EXPECT_NEAR(slope.Distance({2, 0, 2}), 0, 1e-5);
    EXPECT_TRUE(slope.IsValid());
    Plane wall{{1, 0, 0}, 1};
    // This scale wipes out the whole normal, leaving no length to divide by, and the plane must
    // still be valid.
    wall.Scale({0, 1, 1});
    EXPECT_TRUE(wall.IsValid());
}

TEST(SightTest, SendsAFanOfRays) {
    const Position target, viewer(0, Frame({1, 1, 10}, {}));
    const auto count = [&](const auto& shape, int level) {
        DynArray<Ray> rays;
        shape.AddSightRays({target, viewer, level, rays});
        for (const Ray& ray : rays)
            EXPECT_EQ(ray.origin, viewer.frame.origin);
        return rays.Count();
    };
    const Sphere ball{{4, 1, 2}, 1}, around{{1, 1, 9}, 2};
    // The viewer is within the last sphere, 1 from its centre with radius 2, so a single ray is
    // enough at any level. The same holds for the room below.
    EXPECT_THAT((std::array{count(ball, 1), count(ball, 2), count(ball, 3), count(ball, 4), count(around, 4)}),
                testing::ElementsAre(1, 5, 9, 17, 1));
    // From above: the centre, four corners, four edges, one face.
    const BBox box{{0, 0, 0}, {2, 2, 2}}, room{{0, 0, 0}, {2, 2, 20}};
    EXPECT_THAT((std::array{count(box, 1), count(box, 2), count(box, 3), count(room, 2)}),
                testing::ElementsAre(1, 5, 10, 1));
    // From beside and above: three faces, all corners but one.
    const BBox aside{{3, 4, 0}, {5, 6, 2}};
    // Level 2 sends the centre and seven corners. Level 3 adds the nine edges of the visible faces
    // and the three faces.
    EXPECT_THAT((std::array{count(aside, 2), count(aside, 3)}), testing::ElementsAre(8, 8 + 9 + 3));

    DynArray<Ray> rays;
    box.AddSightRays({target, viewer, 3, rays});
    // The order is fixed as well: corners follow the first ray and faces come last.
    EXPECT_THAT(rays.Last().GetEnd(), Near({1, 1, 2}));
    EXPECT_THAT(rays[1].GetEnd(), Near({0, 0, 2}));
}

// Whether a shape touches a sphere, found out from points in the sphere. What the points cannot decide is left out.
template <class Shape, class Contains>
void CheckSpheres(const Shape& shape, Contains&& contains) {
    int touching = 0, apart = 0;
    for (int i = 0; i < 400; i++) {
        const Sphere sphere{RandomVector(8), RandomFloat(0.2f, 4)};
        bool within = false, near = false;
        for (int j = 0; j < 400; j++) {
            const Vector offset = RandomVector(1);
            // Drops the corners of the cube, so the remaining offsets fill the unit ball.
            if (offset.Length() > 1) continue;
            within |= contains(sphere.center + offset * sphere.radius, 0.0f);
            // Both sphere and shape are widened by 1 here. If even then no point is shared, they
            // are taken as apart.
            near |= contains(sphere.center + offset * (sphere.radius + 1), 1.0f);
        }
        // A shared point proves contact. A sphere that is near without one stays undecided and
        // counts for neither side.
        if (within) {
            ASSERT_TRUE(shape.IntersectsSphere(sphere)) << sphere.center.ToString().Text() << " " << sphere.radius;
            touching++;
        } else if (!near) {
            ASSERT_FALSE(shape.IntersectsSphere(sphere)) << sphere.center.ToString().Text() << " " << sphere.radius;
            apart++;
        }
    }
    EXPECT_GT(std::min(touching, apart), 30);
}

TEST(ConeTest, TouchesWhatReachesIntoIt) {
    const Cone cone({1, 0, 0}, 6, {0, 1, 0}, 0.5f);
    // The second term is the signed distance from the flank, positive outside, for a half angle of
    // 0.5; reach widens both flank and length.
    CheckSpheres(cone, [](const Vector& point, float reach) {
        const Vector way = point - Vector{1, 0, 0};
        const float aside = Vector{way.x, 0, way.z}.Length();
        return way.Length() <= 6 + reach && aside * std::cos(0.5f) - way.y * std::sin(0.5f) <= reach;
    });
    EXPECT_TRUE(cone.IntersectsSphere({{1, 0, 0}, 0.1f}));  // on the apex
    // The sphere swallows the whole cone, so comparing surfaces alone would miss it.
    EXPECT_TRUE(cone.IntersectsSphere({{1, 3, 0}, 50}));    // all around it
    EXPECT_TRUE(cone.ContainsDirection({0, 5, 0}));
    EXPECT_FALSE(cone.ContainsDirection({0, 0.5f, 0}));  // shorter than 1

    EXPECT_TRUE(cone.IntersectsBox({{0.9f, 2.9f, -0.1f}, {1.1f, 3.1f, 0.1f}}));
    EXPECT_TRUE(cone.IntersectsBox({{0.9f, 0.4f, -0.1f}, {1.1f, 0.6f, 0.1f}}));  // right before the apex
    EXPECT_TRUE(cone.IntersectsBox({{0, 3, -1}, {20, 4, 1}}));                   // a wall across the axis
    EXPECT_FALSE(cone.IntersectsBox({{3, 1, -1}, {4, 2, 1}}));
    // An upright cylinder of radius 0 is a line, and it still meets the cone.
    EXPECT_TRUE(cone.IntersectsCylinder({{1, 3, -9}, 20, 0}));
    EXPECT_TRUE(cone.IntersectsCylinder({{1.5f, 5, 0.2f}, 5, 0.1f}));
    EXPECT_FALSE(cone.IntersectsCylinder({{1, -2, -1}, 2, 1}));
    EXPECT_FALSE(cone.IntersectsCylinder({{1, 3, 2.5f}, 2, 0.5f}));
}

// Held against points of the boxes: in the cone, and well outside of it.
TEST(ConeTest, MeetsBoxesWithItsFlankToo) {
    constexpr int Steps = 10;
    int hits = 0, misses = 0;
    for (int i = 0; i < 400; i++) {
        const Vector apex = RandomVector(3), axis = RandomVector(1).Normalized(), corner = RandomVector(6);
        const BBox box{corner, corner + Vector{RandomFloat(0, 5), RandomFloat(0, 5), RandomFloat(0, 5)}};
        // Half angles beyond 1.57 give cones wider than a half space, which a test made for narrow
        // ones would get wrong.
        const float length = RandomFloat(1, 6), halfAngle = RandomFloat(0.1f, 2.5f);
        bool isInside = false, isNear = false;
        for (int step = 0; step < Steps * Steps * Steps; step++) {
            const Vector part{static_cast<float>(step % Steps), static_cast<float>(step / Steps % Steps),
                              static_cast<float>(step / Steps / Steps)};
            // Dividing by Steps - 1 makes the parts run from 0 to 1 inclusive, so corners and
            // faces are sampled too.
            const Vector way = corner + (box.max - corner).ScaledBy(part / (Steps - 1)) - apex;
            const double angle = ArcCosine(way.Normalized().Dot(axis));
            // Samples are at most 5 / 9 apart on each axis, so every point of a box has one within
            // 0.49. A box that meets the cone thus has a sample inside this margin.
            const float doubt = 0.5f;
            isInside |= way.Length() < length - 1e-3f && angle < halfAngle - 1e-3f;
            isNear |= way.Length() < length + doubt &&
                      (way.Length() < 2 || angle * way.Length() < halfAngle * way.Length() + doubt);
        }
        const bool meets = Cone(apex, length, axis, halfAngle).IntersectsBox(box);
        // The two errors are judged apart: a reported hit needs a sample near the cone, a reported
        // miss must have none inside.
        EXPECT_TRUE(meets ? isNear : !isInside) << i;
        (meets ? hits : misses)++;
    }
    EXPECT_GT(std::min(hits, misses), 50);
}

TEST(SphereSectorTest, ReachesFromHeadingToHeading) {
    const auto contains = [](float from, float to, float heading) {
        return SphereSector({}, 0, 1, from, to, -1, 1).ContainsDirection(VectorFromAngles(1, heading, 10));
    };
    // The sector runs from the first heading up to the second, through 0 if need be: 300 to 60
    // covers 120 degrees, 60 to 300 the other 240. Equal headings mean the full circle.
    EXPECT_TRUE(contains(300, 60, 0));
    EXPECT_FALSE(contains(300, 60, 180));
    EXPECT_TRUE(contains(60, 300, 180));
    EXPECT_FALSE(contains(60, 300, 0));
    EXPECT_TRUE(contains(20, 20, 200));

    const SphereSector sector({0, 0, 0}, 2, 6, 350, 60, -0.2f, 0.7f);
    struct Case {
        Sphere sphere;
        bool touches;
    };
    // Heading 0 is +y and 90 is +x. (4, 0, 0) is 30 degrees past the edge at 60, so 4 * sin(30) =
    // 2 away: radius 1 misses and 2.5 touches. Around (0, 1, 0) a sphere needs a radius of 1 to
    // leave the hollow.
    for (const auto& [sphere, touches] : {
             Case{{{1, 4, 1}, 0.1f}, true}, Case{{{0, 1, 0}, 0.5f}, false},  // in the hollow
             Case{{{0, 1, 0}, 1.5f}, true}, Case{{{0, 0, 0}, 3}, true}, Case{{{0, 7, 0}, 0.5f}, false},
             Case{{{-2, 4, 0}, 0.5f}, false},                                 // left of 350 degrees
             Case{{{-2, 4, 0}, 2}, true}, Case{{{4, 0, 0}, 1}, false},        // right of 60
             Case{{{4, 0, 0}, 2.5f}, true}, Case{{{0, 3, -2}, 0.5f}, false},  // below
             Case{{{0, 0, -4}, 1}, false},                                    // straight down
         }) {
        EXPECT_EQ(sector.IntersectsSphere(sphere), touches) << sphere.center.ToString().Text() << sphere.radius;
    }
    EXPECT_TRUE(sector.IntersectsCylinder({{0, 4, -9}, 18, 0}));
    EXPECT_FALSE(sector.IntersectsCylinder({{0, -4, -9}, 18, 1}));

    BBox box;
    const Position from(0, Frame({10, 0, 0}, {}));
    sector.GetBoundingBox(Position(), box, from);
    // The box holds the whole ball of the outer radius, not just the sector: 10 + 6 in x and 6 in
    // the others.
    EXPECT_EQ(box.max, (Vector{16, 6, 6}));
}

}  // namespace
