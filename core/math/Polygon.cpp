/*
 * Derives a polygon's plane from its corners and tests points, circles, spheres and rays against
 * it. SetVertices and SetCorners both end in ComputePlane, because the 3D tests read the stored
 * plane and would go wrong if it lagged behind the corners. The sphere tests first carry the
 * centre onto the plane and then compare that place with the outline, edge by edge.
 * PolygonProjector works on its own copy of the corners, which ClipByPlane cuts down in place, one
 * plane per call.
 */
#include "core/math/Polygon.h"

#include "core/PackFields.h"
#include "core/math/PolygonProjector.h"
#include "core/math/VertexArray.h"

namespace {

// Adds up the cross products of a fan of triangles around the first corner, so large triangles
// count for more than slivers. d is averaged over the corners, which spreads the error when they
// are not quite flat. A square of side 2 at height 3, counterclockwise from above, has the normal
// (0, 0, 1), a sum of 12 and d = -3.
Plane PlaneOf(const std::vector<Vector>& corners) {
    Plane plane;
    for (size_t i = 2; i < corners.size(); i++)
        plane.normal += (corners[i - 1] - corners[0]).Cross(corners[i] - corners[0]);
    plane.normal = plane.normal.Normalized();
    float sum = 0;
    for (const Vector& corner : corners)
        sum += plane.normal.Dot(corner);
    plane.d = corners.empty() ? 0 : -sum / static_cast<float>(corners.size());
    return plane;
}

}  // namespace

bool Polygon::SetVertices(int16_t newId, std::vector<uint16_t> ids, const VertexArray& vertices) {
    std::vector<Vector> places;
    places.reserve(ids.size());
    for (const uint16_t vertex : ids) {
        if (vertex >= vertices.Count()) return false;
        places.push_back(vertices.Position(vertex));
    }
    SetCorners(newId, std::move(places));
    // SetCorners clears the ids, so they can only be stored after it.
    vertexIds = std::move(ids);
    return true;
}

void Polygon::SetCorners(int16_t newId, std::vector<Vector> places) {
    id = newId;
    corners = std::move(places);
    vertexIds.clear();
    ComputePlane();
}

void Polygon::ComputePlane() {
    plane = PlaneOf(corners);
}

bool Polygon::PointInside(const Vector& point) const {
    const Vector* previous = corners.empty() ? nullptr : &corners.back();
    for (const Vector& corner : corners) {
        // With counterclockwise corners, the normal crossed with an edge points inside. A point on
        // the edge gives 0 and counts as inside, and so does any point when the normal is zero or
        // there are no corners.
        if (plane.normal.Cross(corner - *previous).Dot(point - *previous) < 0) return false;
        previous = &corner;
    }
    return true;
}

bool Polygon::PointInside2D(const Vector& point, bool winding) const {
    for (uint32_t i = Count(); i-- > 0;) {
        // Edge i ends at corner i; edge 0 starts at the last corner and closes the outline.
        const Vector& start = corners[(i ? i : Count()) - 1];
        const Vector edge = corners[i] - start, offset = point - start;
        // Positive to the right of the edge, and as large as the distance times the edge's length:
        // an edge (2, 0) and an offset (1, -1) give 2, at a distance of 1.
        const float right = offset.x * edge.y - offset.y * edge.x;
        if (winding ? right < -Tolerance : right > Tolerance) return false;
    }
    return true;
}

bool Polygon::CircleTouches2D(const Vector& point, bool winding, float radius) const {
    // Seen from above, an upright polygon is only a line.
    if (plane.normal.z == 0) return false;
    bool isOutside = false;
    for (uint32_t i = Count(); i-- > 0;) {
        const Vector& start = corners[(i ? i : Count()) - 1];
        const Vector edge = corners[i] - start, offset = point - start;
        if ((point - corners[i]).LengthSquared() <= radius * radius) return true;
        const float right = offset.x * edge.y - offset.y * edge.x;
        const float outside = winding ? -right : right;
        if (outside > radius) return false;
        if (outside <= 0) continue;
        const float along = offset.x * edge.x + offset.y * edge.y;
        // The point's foot falls between the ends of the edge, so the edge itself is near enough.
        // Otherwise only a corner could be, and the loop goes on with the point marked as outside.
        if (0 <= along && along <= edge.HorizontalLengthSquared()) return true;
        isOutside = true;
    }
    return !isOutside;
}

Vector Polygon::FromEdge(const Vector& start, const Vector& end, const Vector& point) {
    const Vector edge = end - start, offset = point - start;
    const float along = offset.Dot(edge), length = edge.LengthSquared();
    // Clamps the foot of the point to the two ends. An edge without length has along = 0 and takes
    // the first branch, so there is no division by zero. For an edge (4, 0, 0) and an offset (1,
    // 2, 0), along is 4 of 16, and the answer is (0, 2, 0).
    return along <= 0 ? offset : along >= length ? offset - edge : offset - edge * (along / length);
}

bool Polygon::CircleTouches(const Vector& point, float radiusSquared) const {
    bool isInside = true;
    const Vector* previous = corners.empty() ? nullptr : &corners.back();
    for (const Vector& corner : corners) {
        // Only edges that the point lies beyond are measured, since the nearest place of a convex
        // outline is on one of them.
        if (plane.normal.Cross(corner - *previous).Dot(point - *previous) < 0) {
            isInside = false;
            if (FromEdge(*previous, corner, point).LengthSquared() <= radiusSquared) return true;
        }
        previous = &corner;
    }
    return isInside;
}

Vector Polygon::DirectionTo(const Vector& point) const {
    if (PointInside(point)) return plane.normal;
    // Longer than any real way, so the first edge replaces it. Without corners PointInside has
    // already answered true, so back() has a corner to return.
    Vector nearest{FLT_MAX, 0, 0};
    const Vector* previous = &corners.back();
    for (const Vector& corner : corners) {
        const Vector way = FromEdge(*previous, corner, point);
        if (way.Length() < nearest.Length()) nearest = way;
        previous = &corner;
    }
    return nearest.Normalized();
}

bool Polygon::SphereIntersect(const Sphere& sphere, Vector& contact) const {
    const float distance = plane.Distance(sphere.center);
    const float reach = sphere.radius - Tolerance;
    // Written as a negation so that a distance that is not a number fails too. A zero normal must
    // stop here, because PointInside would accept any point.
    if (!(std::fabs(distance) <= reach) || plane.normal == Vector::Zero) return false;
    contact = sphere.center - plane.normal * distance;
    // The plane cuts the sphere in a circle: with a reach of 5 and a distance of 3, its squared
    // radius is 25 - 9 = 16. The contact is already written, even when this answers false.
    return CircleTouches(contact, reach * reach - distance * distance);
}

bool Polygon::CircleOverAlong(const Vector& center, const Vector& direction, float radiusSquared) const {
    const float approach = plane.normal.Dot(direction);
    if (std::fabs(approach) < Tolerance) return false;
    // Slides the centre along the direction, forwards or backwards, until its distance is 0. At a
    // distance of 6 and an approach of -2 that is 3 times the direction.
    return CircleTouches(center - direction * (plane.Distance(center) / approach), radiusSquared);
}

bool Polygon::FindCrossedEdge(const Vector& point, const Vector& direction, Vector& normal) const {
    const float approach = plane.normal.Dot(direction);
    if (std::fabs(approach) < Tolerance) return false;
    const Vector place = point - direction * (plane.Distance(point) / approach);
    for (uint32_t i = Count(); i-- > 0;) {
        const Vector& start = corners[(i ? i : Count()) - 1];
        const Vector inward = plane.normal.Cross(corners[i] - start);
        // Edges are tried from the last to the first, so beyond a corner, where two edges are
        // crossed, the one tried first gives the normal.
        if (inward.Dot(place - start) >= 0) continue;
        normal = inward.Normalized();
        return true;
    }
    return false;
}

float Polygon::PlaneContactFraction(float radius, const Vector& start, const Vector& movement) const {
    const float distance = plane.Distance(start);
    if (radius > std::fabs(distance)) return 1;
    const float approach = plane.normal.Dot(movement);
    // Solves distance + approach * t = radius, or -radius from behind. A distance of 5, a radius
    // of 1 and an approach of -8 give 0.5. The answer is not clamped: it is negative when the
    // sphere moves away, and above 1 when the way is too short.
    return approach == 0 ? 0 : ((distance > 0 ? radius : -radius) - distance) / approach;
}

bool Polygon::SettleSphere(Sphere& sphere, const Vector& movement, float part, float& remaining) const {
    const float approach = plane.normal.Dot(movement);
    if (!(approach < 0)) return false;
    // Distance 0.5, radius 1 and approach -2 give 0.25: a quarter of the movement is undone, and
    // the distance is 1 again.
    const float back = (plane.Distance(sphere.center) - sphere.radius) / approach;
    const float left = remaining - part * back;
    if (!(left < remaining && left >= -0.5f)) return false;
    remaining = left;
    sphere.center -= movement * back;
    return true;
}

bool Polygon::RayHit(const Ray& ray, float& fraction) const {
    fraction = 1;
    Vector place;
    float rest;
    if (!plane.IntersectSegment(ray.origin, ray.GetEnd(), place, rest) || !PointInside(place)) return false;
    fraction = 1 - rest;
    return true;
}

PlaneCut Polygon::ClipByPlane(PolygonProjector& polygon, const Plane& plane, bool keepOnPlane, float tolerance) {
    bool hasFront = false, hasBack = false;
    for (const Vector& point : polygon.points) {
        const PlaneSide side = plane.WhichSide(point, tolerance);
        hasFront |= side == PlaneSide::Front;
        hasBack |= side == PlaneSide::Behind;
    }
    // Also answers for a polygon without points, so back() below has one to return.
    if (!hasFront) return keepOnPlane && hasBack ? PlaneCut::Behind : PlaneCut::Nothing;
    if (!hasBack) return PlaneCut::Whole;

    polygon.scratch.clear();
    Vector previous = polygon.points.back();
    PlaneSide previousSide = plane.WhichSide(previous, tolerance);
    for (const Vector& point : polygon.points) {
        const PlaneSide side = plane.WhichSide(point, tolerance);
        // A new corner is needed only where an edge goes straight from one side to the other. A
        // corner on the plane is kept as it is and already marks the cut.
        if (side != previousSide && side != PlaneSide::On && previousSide != PlaneSide::On) {
            const float before = plane.Distance(previous);
            // Distances of 3 before and -1 after put the cut at 3 / (3 + 1), three quarters of the
            // way.
            polygon.scratch.push_back(previous + (point - previous) * (before / (before - plane.Distance(point))));
        }
        if (side != PlaneSide::Behind) polygon.scratch.push_back(point);
        previous = point;
        previousSide = side;
    }
    polygon.points.swap(polygon.scratch);
    return PlaneCut::Part;
}

bool Polygon::Serialize(PackCursor& cursor, const VertexArray& vertices) {
    auto count = static_cast<uint16_t>(vertexIds.size());
    int16_t packedId = id;
    std::vector<uint16_t> ids;
    if (!PackFields(cursor, packedId, count)) return false;
    // Ids are read into a local list, so the polygon changes only once SetVertices has found all
    // of them.
    if (!PackElements(cursor, cursor.IsUnPacking() ? ids : vertexIds, count)) return false;
    cursor.Align();
    return !cursor.IsUnPacking() || SetVertices(packedId, std::move(ids), vertices);
}

bool PolygonArray::Serialize(PackCursor& cursor, const VertexArray& vertices) {
    uint32_t count = Count();
    if (!PackCount(cursor, count, 4)) return false;
    if (cursor.IsUnPacking()) Clear();
    for (uint32_t i = 0; i < count; i++) {
        // Each polygon is added empty and then read in its place. After a failure the array keeps
        // those added so far.
        if (cursor.IsUnPacking() && !Add(Polygon())) return false;
        if (!(*this)[i].Serialize(cursor, vertices)) return false;
    }
    return true;
}

void PolygonProjector::Set(const Polygon& polygon) {
    points.assign(polygon.Corners().begin(), polygon.Corners().end());
    plane = polygon.plane;
}

void PolygonProjector::Project(const Polygon& polygon, const Matrix4& matrix) {
    points.clear();
    for (const Vector& corner : polygon.Corners()) {
        const float w = matrix.m[3] * corner.x + matrix.m[7] * corner.y + matrix.m[11] * corner.z + matrix.m[15];
        points.push_back(matrix.Move(corner) / w);
    }
    // Perspective moves the corners unevenly, so the plane is worked out anew from the projected
    // ones.
    plane = PlaneOf(points);
}

// Half the length of the summed cross products; over a closed outline the distance from the origin
// cancels out. The square (0, 0), (2, 0), (2, 2), (0, 2) sums to 8 and has the area 4.
float PolygonProjector::Area() const {
    Vector sum;
    const Vector* previous = points.empty() ? nullptr : &points.back();
    for (const Vector& point : points) {
        sum += previous->Cross(point);
        previous = &point;
    }
    return sum.Length() * 0.5f;
}
