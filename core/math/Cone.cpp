#include "core/math/Cone.h"

#include "core/math/Position.h"

bool Cone::ContainsDirection(const Vector& v) const {
    const Vector direction = v.LengthSquared() - 1 > Tolerance ? v.Normalized() : v;
    return direction.Dot(axis) > cosine;
}

bool Cone::IntersectsSphere(const Sphere& sphere) const {
    if (!Sphere{apex, length}.IntersectsSphere(sphere)) return false;
    const Vector way = sphere.center - apex;
    const float distance = way.Length();
    if (distance < Tolerance) return true;
    const Vector direction = way / distance;
    if (ContainsDirection(direction)) return true;
    if (sphere.radius < Tolerance) return false;
    if (length < Tolerance || distance <= sphere.radius) return true;

    // The sphere reaches as far aside as a line from the apex can touch it, or, where the cone ends before that, as far
    // as the two balls meet.
    const float touching = distance * distance - sphere.radius * sphere.radius;
    const double aside = touching <= length * length
                             ? ArcSine(sphere.radius / distance)
                             : ArcCosine((length * length + touching) / (2 * distance * length));
    return ArcCosine(direction.Dot(axis)) < aside + halfAngle;
}

bool Cone::IntersectsCylinder(const Cylinder& cylinder) const {
    if (!Sphere{apex, length}.IntersectsCylinder(cylinder)) return false;
    float fraction;
    if (cylinder.IntersectRay(Ray{apex, axis, length}, fraction)) return true;
    return cylinder.AnySphereAt(apex.z, apex.z + axis.z * length,
                                [&](const Sphere& sphere) { return IntersectsSphere(sphere); });
}

bool Cone::IntersectsBox(const BBox& box) const {
    if (!Sphere{apex, length}.IntersectsBox(box)) return false;
    float fraction;
    if (box.IntersectRay(Ray{apex, axis, length}, fraction)) return true;
    const Vector way = box.GetCenter() - apex;
    const float distance = way.Length();
    return ContainsDirection(way / distance) &&
           (distance <= length || box.ContainsPoint(apex + way * (length / distance)));
}

void Cone::GetBoundingBox(const Position& to, BBox& box, const Position& from) const {
    const Sphere ball{to.LocalToGlobal(from, apex), length};
    box.FromSpheres({&ball, 1});
}
