#pragma once

// A box that stands along the axes. An empty one has its corners the wrong way round, so that any point makes it grow;
// it adds nothing to others and meets nothing. A single point is not empty.

#include <algorithm>
#include <cfloat>
#include <span>

#include "core/math/Float4.h"
#include "core/math/Plane.h"

struct Cylinder;
struct SightQuery;
struct Sphere;

struct BBox {
    Vector min{FLT_MAX, FLT_MAX, FLT_MAX};
    Vector max{-FLT_MAX, -FLT_MAX, -FLT_MAX};

    bool IsEmpty() const { return min.x > max.x || min.y > max.y || min.z > max.z; }
    void Reset() { *this = BBox(); }
    void AddPoint(const Vector& point) {
        min = {std::min(min.x, point.x), std::min(min.y, point.y), std::min(min.z, point.z)};
        max = {std::max(max.x, point.x), std::max(max.y, point.y), std::max(max.z, point.z)};
    }
    void AddTo(BBox& other) const {
        if (IsEmpty()) return;
        other.AddPoint(min);
        other.AddPoint(max);
    }
    // Reset first. No array, no change.
    void FromCylinders(std::span<const Cylinder> cylinders);
    void FromSpheres(std::span<const Sphere> spheres);
    // The bounds of a box that stands in the axes of `from`, as they are seen from the block of `to`.
    void SetFromTransformedBox(const BBox& box, const Position& from, const Position& to);
    // About the centre.
    void Scale(const Vector& factors);
    // About the origin. A factor below 0 turns it round.
    BBox ScaledBy(const Vector& factors) const {
        BBox scaled;
        if (IsEmpty()) return scaled;
        scaled.AddPoint(min.ScaledBy(factors));
        scaled.AddPoint(max.ScaledBy(factors));
        return scaled;
    }

    Vector GetCenter() const { return (min + max) * 0.5f; }
    Vector GetHalfSize() const { return (max - min) * 0.5f; }
    // Half of the longest side.
    float GetRadius() const;
    // Bit 0 of the index chooses x, bit 1 z, bit 2 y; 1 is the max.
    Vector GetCorner(int index) const {
        return {index & 1 ? max.x : min.x, index & 4 ? max.y : min.y, index & 2 ? max.z : min.z};
    }
    void GetCorners(Vector (&corners)[8]) const;
    // Outward: -x, x, -y, y, z, -z.
    Plane GetFacePlane(int index) const;

    // The edge belongs to the box.
    bool ContainsPoint(const Vector& point) const;
    Vector ClampPoint(const Vector& point) const;
    bool Overlaps(const BBox& other, float tolerance) const;
    bool IntersectsSphere(const Sphere& sphere) const;
    bool IntersectsCylinder(const Cylinder& cylinder) const;
    // The part of the ray's length before the box: 0 from inside, 1 without a hit.
    bool IntersectRay(const Ray& ray, float& fraction) const;
    // The polygon in which the plane cuts the box, seen from the plane's front.
    bool PlaneSection(const Plane& plane, VertexListPolygon& polygon) const;

    void AddSightRays(const SightQuery& query) const;

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
};

inline bool BBox::IntersectRay(const Ray& ray, float& fraction) const {
    // Along an axis that the ray does not follow, the ways to both faces are infinite, or no number right on a face.
    // The order of the operands lets neither out.
    const Float4 origin = ToFloat4(ray.origin);
    const Float4 perUnit = 1 / ToFloat4(ray.direction, 1);
    const Float4 toMin = (ToFloat4(min) - origin) * perUnit;
    const Float4 toMax = (ToFloat4(max, ray.length) - origin) * perUnit;
    const Float4 start = {};
    const Float4 end = start + ray.length;
    const float enters = Largest(Smaller(Larger(toMin, start), Larger(toMax, start)));
    const float leaves = Smallest(Larger(Smaller(toMin, end), Smaller(toMax, end)));
    const bool hit = enters <= leaves && !IsEmpty();
    fraction = !hit ? 1 : enters > 0 ? enters / ray.length : 0;
    return hit;
}
