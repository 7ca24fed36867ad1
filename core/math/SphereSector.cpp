/*
 * Tests directions, balls, cylinders and rays against a part of a spherical shell. Pitches are
 * compared by their sines, which for a direction of length 1 is simply z, and headings in degrees.
 * The ball test tries the cheap outer ball first and then the nearest edge of the sector; the ray
 * test cuts the ray at the bounding surfaces and asks about the middle of each piece.
 */
#include "core/math/SphereSector.h"

#include "core/math/Position.h"
#include "core/math/RayPieces.h"

bool SphereSector::ContainsHeading(float heading) const {
    if (headingMin == headingMax) return true;
    const bool afterMin = heading >= headingMin, beforeMax = heading <= headingMax;
    // A range through north needs only one of the two: from 350 to 10, 355 passes as after the
    // minimum, 5 as before the maximum, and 180 as neither.
    return headingMin < headingMax ? afterMin && beforeMax : afterMin || beforeMax;
}

float SphereSector::NearestHeading(float heading) const {
    if (ContainsHeading(heading)) return heading;
    const auto turn = [](float degrees) { return degrees < 0 ? degrees + 360 : degrees; };
    // Both gaps are measured around the circle. For 350 to 10, heading 300 is 50 short of the
    // minimum and 290 past the maximum, so 350 is nearer.
    return turn(headingMin - heading) < turn(heading - headingMax) ? headingMin : headingMax;
}

bool SphereSector::ContainsDirection(const Vector& v) const {
    return sineMin <= v.z && v.z <= sineMax && ContainsHeading(Heading::FromOffset(v).GetDegrees());
}

bool SphereSector::IntersectsSphere(const Sphere& sphere) const {
    if (!Sphere{center, outer}.IntersectsSphere(sphere)) return false;
    const Vector way = sphere.center - center;
    const float distance = way.Length();
    if (distance + sphere.radius < inner) return false;  // in the hollow
    const Vector direction = distance > Tolerance ? way / distance : way;
    if (ContainsDirection(direction)) return true;

    // The sphere is touched where the sector comes nearest to its direction, or not at all.
    const float heading = NearestHeading(Heading::FromOffset(direction).GetDegrees()) * RadiansPerDegree;
    // Pitch is held within its limits by the sine, and the cosine that belongs to it shortens the
    // horizontal part, so `nearest` keeps length 1: 0.6 goes with 0.8.
    const float sine = std::max(sineMin, std::min(direction.z, sineMax));
    const float cosine = std::sqrt(std::max(0.0f, 1 - sine * sine));
    const Vector nearest{Sine(heading) * cosine, Cosine(heading) * cosine, sine};
    float fraction;
    return sphere.IntersectRay(Ray{center + nearest * inner, nearest, outer - inner}, fraction);
}

bool SphereSector::IntersectsCylinder(const Cylinder& cylinder) const {
    return Sphere{center, outer}.IntersectsCylinder(cylinder) &&
           cylinder.AnySphereAt(center.z + outer * sineMin, center.z + outer * sineMax,
                                [&](const Sphere& sphere) { return IntersectsSphere(sphere); });
}

bool SphereSector::IntersectsRay(const Ray& ray) const {
    // Two ends, two cuts for each ball and cone and one for each plane make at most 12, all that
    // RayPieces has room for.
    RayPieces pieces(ray, center);
    for (const float radius : {inner, outer})
        pieces.CutByBall(radius);
    for (const float sine : {sineMin, sineMax})
        pieces.CutByCone({0, 0, 1}, sine);
    // The normal is at right angles to the heading. The plane also cuts on the opposite side,
    // which only adds a piece to ask about.
    for (const float heading : {headingMin, headingMax})
        pieces.CutByPlane({Cosine(heading * RadiansPerDegree), -Sine(heading * RadiansPerDegree), 0});
    return pieces.AnyWithin([&](const Vector& way) {
        const float distance = way.Length();
        return inner <= distance && distance <= outer && ContainsDirection(way.Normalized());
    });
}

void SphereSector::GetBoundingBox(const Position& to, BBox& box, const Position& from) const {
    const Sphere ball{to.LocalToGlobal(from, center), outer};
    box.FromSpheres({&ball, 1});
}
