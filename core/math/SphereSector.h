#pragma once

// The shell between two balls around one centre, as far as it lies between two compass headings and between two
// pitches.

#include "core/math/Cylinder.h"

class SphereSector {
public:
    SphereSector() = default;
    // Headings in degrees, clockwise from min to max, and through north when max is smaller; equal ones are a full
    // circle. Pitches in radians, up from the horizontal.
    SphereSector(const Vector& middle, float innerRadius, float outerRadius, float headingFrom, float headingTo,
                 float pitchFrom, float pitchTo)
        : center(middle),
          inner(innerRadius),
          outer(outerRadius),
          headingMin(headingFrom),
          headingMax(headingTo),
          pitchMin(pitchFrom),
          pitchMax(pitchTo),
          sineMin(Sine(pitchFrom)),
          sineMax(Sine(pitchTo)) {}

    // Of length 1.
    bool ContainsDirection(const Vector& v) const;
    bool IntersectsSphere(const Sphere& sphere) const;
    bool IntersectsCylinder(const Cylinder& cylinder) const;
    // Asks the outer ball alone.
    bool IntersectsBox(const BBox& box) const { return Sphere{center, outer}.IntersectsBox(box); }
    bool IntersectsRay(const Ray& ray) const;
    // The bounds of the outer ball, as they are seen from the block of `to`, for a sector in the axes of `from`.
    void GetBoundingBox(const Position& to, BBox& box, const Position& from) const;

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }

private:
    bool ContainsHeading(float heading) const;
    float NearestHeading(float heading) const;

    Vector center;
    float inner = 0, outer = 0;
    float headingMin = 0, headingMax = 0;
    [[maybe_unused]] float pitchMin = 0, pitchMax = 0;  // stored, as the fields lie
    float sineMin = 0, sineMax = 0;                     // of the pitches
};
