/*
 * Places planes and cuts rays, segments and polygons with them; a point p lies on the plane when
 * normal.Dot(p) + d is 0. The ray functions build on RayDistance, while those that sort things to
 * a side ask WhichSide first, whose band around the plane counts as On. SplitPolygon is the
 * largest: Crossing finds where the outline changes sides, OutlinePoint the exact places, AddRange
 * copies the vertices between them and Weld tidies each part.
 */
#include "core/math/Plane.h"

#include "core/math/Position.h"
#include "core/math/VertexListPolygon.h"

// The normal is the horizontal direction from a to b turned a quarter to the left. For a = (0, 2,
// 0) and b = (3, 2, 0) it is (0, 1, 0) and d is -2. Points that lie above each other give no
// direction, so the plane then faces along y through a.
void Plane::SetVerticalThrough(const Vector& a, const Vector& b) {
    const Vector across{a.y - b.y, b.x - a.x, 0};
    const float length = across.HorizontalLength();
    if (length < SquaredTolerance) {
        normal = {0, 1, 0};
        d = -a.y;
    } else {
        normal = across / length;
        d = (normal.Dot(a) + normal.Dot(b)) * -0.5f;
    }
}

// Refuses rays that run nearly parallel and planes that lie behind the origin. The ray's length is
// not looked at, and `distance` may be written even when the answer is false.
bool Plane::RayDistance(const Ray& ray, float& distance) const {
    const float approach = ray.direction.Dot(normal);
    if (std::fabs(approach) < SquaredTolerance) return false;
    distance = -Distance(ray.origin) / approach;
    return distance >= 0;
}

bool Plane::IntersectRay(const Ray& ray, Vector& point) const {
    float distance;
    if (!RayDistance(ray, distance)) return false;
    point = ray.PointAt(distance);
    return true;
}

// `rest` is the share of the segment beyond the crossing: with a at distance 3 and b at -1,
// approach is -4, t is 0.75 and rest 0.25. Since approach covers the whole segment, a very short
// one also counts as parallel.
bool Plane::IntersectSegment(const Vector& a, const Vector& b, Vector& point, float& rest) const {
    const float approach = (b - a).Dot(normal);
    if (std::fabs(approach) < Tolerance) return false;
    const float t = (-d - a.Dot(normal)) / approach;
    if (t < 0 || t > 1) return false;
    point = a + (b - a) * t;
    rest = 1 - t;
    return true;
}

bool Plane::CrossingPoint(const Vector& a, const Vector& b, Vector& point) const {
    const PlaneSide sideA = WhichSide(a, 0.01f);
    const PlaneSide sideB = WhichSide(b, 0.01f);
    if (sideA == PlaneSide::On || sideB == PlaneSide::On || sideA == sideB) return false;
    const float distance = Distance(a);
    // The ends are on opposite sides here, so the two distances differ in sign and the divisor
    // cannot be 0.
    point = a + (b - a) * (distance / (distance - Distance(b)));
    return true;
}

// Narrows the span to its part in front of the plane. `start` and `end` are shares of the ray's
// length: for a length of 10 and a plane met at 4, a span that starts in front gets 0.4 as its
// end. A span without an end in front is refused, even if it lies in the plane.
bool Plane::ClipRaySpan(const Ray& ray, float& start, float& end) const {
    const PlaneSide startSide = WhichSide(ray.PointAt(start * ray.length));
    const PlaneSide endSide = WhichSide(ray.PointAt(end * ray.length));
    if (startSide != PlaneSide::Front && endSide != PlaneSide::Front) return false;
    if (startSide != PlaneSide::Behind && endSide != PlaneSide::Behind) return true;
    float distance;
    // One end is in front and the other behind by now; the one that is not in front moves to the
    // plane.
    if (RayDistance(ray, distance)) (startSide != PlaneSide::Front ? start : end) = distance / ray.length;
    return true;
}

void Plane::SplitRay(const Ray& ray, bool& hasFront, bool& hasBack, Ray& front, Ray& back) const {
    const Vector end = ray.GetEnd();
    const PlaneSide originSide = WhichSide(ray.origin);
    const PlaneSide endSide = WhichSide(end);
    const bool startsInFront = originSide == PlaneSide::Front;
    // An end that lies on the plane is no change of side, so such a ray stays whole.
    const bool changesSide =
        startsInFront ? endSide == PlaneSide::Behind : originSide == PlaneSide::Behind && endSide == PlaneSide::Front;
    Vector crossing;
    if (changesSide && IntersectRay(ray, crossing)) {
        hasFront = hasBack = true;
        (startsInFront ? front : back).SetFromPoints(ray.origin, crossing);
        (startsInFront ? back : front).SetFromPoints(crossing, end);
        return;
    }
    // An uncut ray goes to one side only, and the other output is not written. One that lies in
    // the plane counts as back.
    hasFront = startsInFront || (originSide == PlaneSide::On && endSide == PlaneSide::Front);
    hasBack = !hasFront;
    (hasFront ? front : back) = ray;
}

namespace {

// How the vertices of a polygon lie to a plane. From `exit` to the one before `entry` they are not behind it, from
// `entry` to the one before `exit` they are.
struct Crossing {
    static constexpr uint32_t None = UINT32_MAX;

    uint32_t exit = None;
    uint32_t entry = None;
    uint32_t inFront = 0;
    uint32_t behind = 0;

    // False when the plane is crossed more than twice.
    bool Walk(const Plane& plane, const VertexListPolygon& polygon) {
        // Starts from the last vertex, so that a change between it and the first is noticed at
        // index 0.
        bool wasBehind = plane.WhichSide(polygon.Previous(0)) == PlaneSide::Behind;
        for (uint32_t i = 0; i < polygon.Count(); i++) {
            const PlaneSide side = plane.WhichSide(polygon.vertices[i]);
            const bool isBehind = side == PlaneSide::Behind;
            inFront += side == PlaneSide::Front;
            behind += isBehind;
            if (isBehind != wasBehind) {
                uint32_t& crossing = isBehind ? entry : exit;
                // Changes of side alternate round a closed outline, so a second one of the same
                // kind means more than two crossings. For the same reason `exit` and `entry` are
                // either both set or both None.
                if (crossing != None) return false;
                crossing = i;
            }
            wasBehind = isBehind;
        }
        return true;
    }
};

// Adds the vertices from `first` up to the one before `end`, going round.
bool AddRange(VertexListPolygon& out, const VertexListPolygon& polygon, uint32_t first, uint32_t end) {
    bool added = true;
    uint32_t i = first;
    // Tests at the end, so `first` is added in any case; the two indices have to differ unless the
    // full round is wanted.
    do {
        added &= out.vertices.Add(polygon.vertices[i]);
        i = (i + 1) % polygon.Count();
    } while (i != end);
    return added;
}

void Weld(VertexListPolygon& part, float weldLength, bool isUpright) {
    // Without a weld length the edges stay, but a part that is too small is emptied all the same.
    if (weldLength > 0) part.RemoveShortEdges(weldLength, true, isUpright);
    if (part.IsSmallerThan(Tolerance)) part.vertices.Clear();
}

// Where the plane goes through the polygon's outline: at a vertex, or between two.
struct OutlinePoint {
    Vector place;
    bool isVertex;

    // Between the vertex before `index` and that one; `vertex` is the one of them that is not behind the plane.
    static bool Find(const Plane& plane, const VertexListPolygon& polygon, uint32_t index, const Vector& vertex,
                     OutlinePoint& out) {
        // A vertex on the plane is taken as it is, which spares the parts a near duplicate beside
        // it.
        out = {vertex, plane.WhichSide(vertex) == PlaneSide::On};
        if (out.isVertex) return true;
        return plane.IntersectRay(Ray::Between(polygon.Previous(index), polygon.vertices[index]), out.place);
    }
};

}  // namespace

// False when the polygon has fewer than 3 vertices, is crossed more than twice, or a part could
// not be completed. True does not promise two parts: one may be empty, and `cut` is written only
// for a real split.
bool Plane::SplitPolygon(const VertexListPolygon& polygon, VertexListPolygon& front, VertexListPolygon& back, Ray& cut,
                         float weldLength) const {
    front.vertices.Clear();
    back.vertices.Clear();
    Crossing sides;
    if (polygon.Count() < 3 || !sides.Walk(*this, polygon)) return false;
    const bool isUpright = weldLength > 0 && polygon.AreaXY() < Tolerance;
    // Nothing to cut: all vertices are on one side, or those that are not behind just touch the
    // plane. A polygon lying in the plane goes to `back`.
    if (sides.entry == Crossing::None || sides.inFront == 0) {
        VertexListPolygon& whole = sides.inFront ? front : back;
        const bool copied = whole.vertices.Assign(polygon.vertices);
        if (sides.entry == Crossing::None) Weld(whole, weldLength, isUpright);
        return copied;
    }

    OutlinePoint out, in;
    bool complete = OutlinePoint::Find(*this, polygon, sides.exit, polygon.vertices[sides.exit], out);
    complete &= OutlinePoint::Find(*this, polygon, sides.entry, polygon.Previous(sides.entry), in);
    const auto add = [&](VertexListPolygon& part, const Vector& vertex) { complete &= part.vertices.Add(vertex); };

    // Where the plane hardly enters, the larger part takes the whole polygon but for the corner beyond the plane.
    const bool onlyTouches = (in.place - out.place).LengthSquared() < Tolerance && sides.inFront != sides.behind;
    if (!onlyTouches) cut.SetFromPoints(out.place, in.place);
    // For the square (0, 0), (2, 0), (2, 2), (0, 2) and a plane at x = 1 facing -x, entry is 1 and
    // exit 3. The front becomes (1, 0), (1, 2), (0, 2), (0, 0), in the same direction of turning
    // as the polygon.
    if (!onlyTouches || sides.inFront > sides.behind) {
        // A crossing at a vertex is left out here because AddRange brings that vertex along.
        if (!onlyTouches && !in.isVertex) add(front, in.place);
        if (!out.isVertex) add(front, out.place);
        complete &= AddRange(front, polygon, sides.exit, sides.entry);
    }
    if (!onlyTouches || sides.behind > sides.inFront) {
        // The back range holds only vertices behind the plane, so both crossings must be added
        // even where they are vertices.
        add(back, out.place);
        if (!onlyTouches) add(back, in.place);
        complete &= AddRange(back, polygon, sides.entry, sides.exit);
    }
    Weld(front, weldLength, isUpright);
    Weld(back, weldLength, isUpright);
    return complete;
}

void Plane::GetFrame(Frame& frame) const {
    if (IsNearZero(normal.x) && IsNearZero(normal.y)) {
        frame.SetAxes({0, 0, 1}, {0, 1, 0});
    } else if (std::fabs(normal.z) > Tolerance) {
        // Swapping y and z with one sign changed gives a vector at right angles to the normal; it
        // cannot vanish, as normal.z is not near 0 here.
        frame.SetAxes(normal, Vector{0, normal.z, -normal.y}.Normalized());
    } else {
        // The small z is dropped so that the first axis is exactly perpendicular to the vertical
        // one.
        frame.SetAxes(normal.Horizontal().Normalized(), {0, 0, 1});
    }
}

void Plane::Transform(const Plane& plane, const Position& from, const Position& to) {
    // For a unit normal, -d along it is the point of the plane nearest the origin; it carries the
    // plane's position across.
    const Vector point = to.LocalToGlobal(from, plane.normal * -plane.d);
    SetFromNormalAndPoint(from.LocalToGlobalVec(plane.normal), point);
}

// The factors act on the normal, so the plane moves as points do when divided by them: x = 6 with
// a factor of 2 becomes x = 3. Dividing d by the same length keeps it matched to the unit normal.
void Plane::Scale(const Vector& factors) {
    const Vector scaled = normal.ScaledBy(factors);
    const float length = scaled.Length();
    if (length == 0) return;  // nothing is left that could face a way
    normal = scaled * (1 / length);
    d *= 1 / length;
}

// Puts the point on the plane straight above or below where it is; at an upright plane z stays.
void Plane::SolveZ(Vector& point) const {
    if (std::fabs(normal.z) > Tolerance) point.z = -(normal.x * point.x + normal.y * point.y + d) / normal.z;
}

PString Plane::ToString() const {
    PString text;
    text.Format("N = %s, d = %.3f\n", normal.ToString(), d);
    return text;
}
