#pragma once

#include "core/math/BBox.h"

struct Sphere {
    Vector center;
    float radius = 0;

    bool IntersectsSphere(const Sphere& other) const {
        const float reach = radius + other.radius;
        return (center - other.center).LengthSquared() - reach * reach < Tolerance;
    }
    bool IntersectsBox(const BBox& box) const { return box.IntersectsSphere(*this); }
    bool IntersectsCylinder(const Cylinder& cylinder) const;
    // The part of the ray's length before the sphere: 0 from inside, 1 without a hit.
    bool IntersectRay(const Ray& ray, float& fraction) const;

    void AddSightRays(const SightQuery& query) const;

    bool Serialize(PackCursor& cursor) { return PackQuad(cursor, *this); }
};
