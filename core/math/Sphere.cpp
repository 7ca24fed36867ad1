/*
 * Tests a ball against a cylinder and a ray, and lays out the rays by which a viewer looks for it.
 * The tests compare squared distances where they can; only a ray that may hit needs a root.
 */
#include "core/math/Sphere.h"

#include "core/math/Cylinder.h"
#include "core/math/SightQuery.h"

bool Sphere::IntersectsCylinder(const Cylinder& cylinder) const {
    const float top = cylinder.Top();
    // The point on the cylinder's axis nearest in height to the centre, held between base and top.
    const Vector nearest{cylinder.base.x, cylinder.base.y, top >= center.z ? std::max(cylinder.base.z, center.z) : top};
    const float reach = radius + cylinder.radius;
    return reach * reach > (center - nearest).LengthSquared();
}

bool Sphere::IntersectRay(const Ray& ray, float& fraction) const {
    fraction = 0;
    const Vector offset = ray.origin - center;
    const float beyond = offset.LengthSquared() - radius * radius;
    if (beyond < 0) return true;

    fraction = 1;
    const float approach = offset.Dot(ray.direction);
    const float discriminant = approach * approach - beyond;
    const float reach = radius + ray.length;
    if (approach >= 0 || discriminant <= 0 || offset.LengthSquared() >= reach * reach) return false;
    // The nearer root of the quadratic for the distance along the ray. From 10 metres away
    // straight at a radius of 2, approach is -10 and the discriminant 4, so the hit is at 8; with
    // a length of 16 the fraction is 0.5.
    const float part = (-approach - std::sqrt(discriminant)) / ray.length;
    if (!(part < 1)) return false;
    fraction = std::max(part, 0.0f);
    return true;
}

void Sphere::AddSightRays(const SightQuery& query) const {
    const Vector eye = query.viewer.frame.origin;
    const Vector middle = query.viewer.LocalToGlobal(query.target, center);
    const auto addRay = [&](const Vector& to) { (void)query.rays.Add(Ray::Between(eye, to)); };
    const Vector way = middle - eye;
    // From within the ball, one ray of no length is enough.
    if (radius * radius > way.LengthSquared()) return addRay(eye);
    addRay(middle);
    if (query.level <= 1 || way.LengthSquared() < Tolerance) return;

    const Vector ahead = way.Normalized();
    const bool isUpright = std::fabs(ahead.x) <= Tolerance && std::fabs(ahead.y) <= Tolerance;
    // Looking straight up or down, the horizontal perpendicular would vanish, so one in the plane
    // of x and z is taken.
    const Vector aside = isUpright ? Vector{-ahead.z, 0, ahead.x} : Vector{-ahead.y, ahead.x, 0};
    const Vector side = aside.Normalized() * radius;
    const Vector up = ahead.Cross(side);

    const auto addPair = [&](const Vector& offset) {
        addRay(middle + offset);
        addRay(middle - offset);
    };
    const auto addStraight = [&](float part) {
        addPair(side * part);
        addPair(up * part);
    };
    const auto addDiagonal = [&](float part) {
        addPair((side + up) * part);
        addPair((side - up) * part);
    };
    // Levels 1 to 4 give 1, 5, 9 and 17 rays. A diagonal is 1.41 radii long, so 0.7 of it ends
    // just inside the rim.
    addStraight(1);
    if (query.level >= 3) addDiagonal(0.7f);
    if (query.level >= 4) {
        addStraight(0.5f);
        addDiagonal(0.35f);
    }
}
