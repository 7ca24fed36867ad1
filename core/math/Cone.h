#pragma once

// The part of a ball around the apex that lies within an angle of an axis.

#include "core/math/Cylinder.h"

class Cone {
public:
    Cone() = default;
    // The axis has length 1.
    Cone(const Vector& tip, float reach, const Vector& way, float halfAngleRadians)
        : apex(tip), length(reach), axis(way), halfAngle(halfAngleRadians), cosine(Cosine(halfAngleRadians)) {}

    // A vector shorter than 1 is taken as it is, and so seldom lies within.
    bool ContainsDirection(const Vector& v) const;
    bool IntersectsSphere(const Sphere& sphere) const;
    bool IntersectsCylinder(const Cylinder& cylinder) const;
    bool IntersectsBox(const BBox& box) const;
    bool IntersectsRay(const Ray& ray) const;
    // The bounds of the ball, as they are seen from the block of `to`, for a cone in the axes of `from`.
    void GetBoundingBox(const Position& to, BBox& box, const Position& from) const;

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }

private:
    Vector apex;
    float length = 0;
    Vector axis;
    float halfAngle = 0;
    float cosine = 1;  // of the half angle
};
