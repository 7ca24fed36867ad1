#pragma once

// A flat, convex piece of a mesh's surface: corners from the mesh's vertices, counterclockwise as seen from the front,
// where the normal points. It is what bodies touch and what doorways are made of.
//
// A polygon keeps the places of its corners beside their ids, so it needs its vertices only while it is read.

#include <vector>

#include "core/DynArray.h"
#include "core/math/Sphere.h"

class PolygonProjector;
class VertexArray;

// What a plane leaves of a polygon: all of it, nothing, nothing although it may lie on the plane, or a part.
enum class PlaneCut { Whole = 0, Nothing = 1, Behind = 2, Part = 3 };

class Polygon {
public:
    static constexpr int16_t NoId = -1;

    Plane plane;
    int16_t id = NoId;
    uint32_t word = 0;  // carried along; nobody here reads it

    // The plane follows. False, and nothing changes, when a vertex is not there.
    [[nodiscard]] bool SetVertices(int16_t newId, std::vector<uint16_t> ids, const VertexArray& vertices);
    // For polygons that belong to no mesh.
    void SetCorners(int16_t newId, std::vector<Vector> places);

    uint32_t Count() const { return static_cast<uint32_t>(corners.size()); }
    const std::vector<uint16_t>& VertexIds() const { return vertexIds; }
    const std::vector<Vector>& Corners() const { return corners; }
    // The zero vector past the last corner.
    const Vector& GetVertex(uint32_t index) const { return index < Count() ? corners[index] : Vector::Zero; }
    // Without an area the normal is zero, and nothing touches the polygon.
    void ComputePlane();

    // The outline, for points on the plane.
    bool PointInside(const Vector& point) const;
    // Seen from above; `winding` as in VertexListPolygon: clear for polygons that face up.
    bool PointInside2D(const Vector& point, bool winding) const;
    // A rough test for footprints on the land: along an edge, the radius counts in parts of the edge's length.
    bool CircleTouches2D(const Vector& point, bool winding, float radius) const;

    // Nearer than the radius by more than the tolerance. `contact` is the centre as it lies on the plane.
    bool SphereIntersect(const Sphere& sphere, Vector& contact) const;
    bool SphereTouches(const Sphere& sphere) const {
        Vector contact;
        return SphereIntersect(sphere, contact);
    }
    // A polygon that is touched is told in `touched`, but it hits only who moves towards its front.
    bool HitByMovingSphere(const Sphere& sphere, const Vector& movement, const Polygon*& touched) const {
        if (!SphereTouches(sphere)) return false;
        touched = this;
        return plane.normal.Dot(movement) < 0;
    }
    bool WalkableTouches(const Sphere& sphere, const Vector& up, float slopeLimit) const {
        return plane.normal.Dot(up) > slopeLimit && SphereTouches(sphere);
    }
    // From the place of the polygon that is nearest to a point towards that point: the normal, for who is in front of
    // the polygon, and past an edge or a corner another direction.
    Vector DirectionTo(const Vector& point) const;
    // Whether a sphere that is carried along a direction comes down on the polygon; the other with half of its radius.
    bool SphereOverAlong(const Sphere& sphere, const Vector& direction) const {
        return CircleOverAlong(sphere.center, direction, sphere.radius * sphere.radius);
    }
    bool SphereOverAlongHalf(const Sphere& sphere, const Vector& direction) const {
        return CircleOverAlong(sphere.center, direction, sphere.radius * sphere.radius * 0.25f);
    }
    // Carries the point to the plane and answers which edge it lies beyond, by a normal that points back inside.
    bool FindCrossedEdge(const Vector& point, const Vector& direction, Vector& normal) const;
    // The part of its way after which a sphere touches the plane; 1 when it does so at the start.
    float PlaneContactFraction(float radius, const Vector& start, const Vector& movement) const;
    // Takes a sphere that came down too far back along its way, until it lies on the plane. The way is `part` of a
    // longer one, of which `remaining` is left. False, and nothing changes, from behind, and when the sphere would come
    // out farther before the beginning than a half.
    bool SettleSphere(Sphere& sphere, const Vector& movement, float part, float& remaining) const;
    // Moves both centres along the normal, until the first lies `radius` in front of the plane, or, where polygons may
    // be met from behind, on the side where it is.
    void PushSpheresOut(Vector& first, Vector& second, float radius, bool keepsSide) const {
        const float distance = plane.Distance(first);
        const Vector push = plane.normal * ((keepsSide && distance <= 0 ? -radius : radius) - distance);
        first += push;
        second += push;
    }
    // The part of the ray's length before the polygon, from either side; 1 without a hit.
    bool RayHit(const Ray& ray, float& fraction) const;

    // Keeps the part in front of a plane. What has no corner there is left as it was, and the answer is Nothing; with
    // `keepOnPlane` that is the answer for a polygon on the plane alone, and Behind for others.
    static PlaneCut ClipByPlane(PolygonProjector& polygon, const Plane& plane, bool keepOnPlane, float tolerance);

    // Id, count and the ids of the vertices, which are looked up in the array when they are read.
    bool Serialize(PackCursor& cursor, const VertexArray& vertices);

private:
    // From the nearest place of an edge to a point.
    static Vector FromEdge(const Vector& start, const Vector& end, const Vector& point);
    // For a point on the plane: inside, or nearer to the outline than the root of `radiusSquared`.
    bool CircleTouches(const Vector& point, float radiusSquared) const;
    bool CircleOverAlong(const Vector& center, const Vector& direction, float radiusSquared) const;

    std::vector<Vector> corners;
    std::vector<uint16_t> vertexIds;
};

class PolygonArray : public DynArray<Polygon> {
public:
    bool Serialize(PackCursor& cursor, const VertexArray& vertices);
};
