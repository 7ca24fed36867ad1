#include "core/math/Cone.h"

#include "core/math/Position.h"
#include "core/math/RayPieces.h"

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

// Of all directions from the apex in which a part of the box lies within the cone's length, the one nearest to the axis
// decides. Unless it is the axis itself, it leads to a point on an edge, or to one of a face at the cone's full length.
bool Cone::IntersectsBox(const BBox& box) const {
    if (!Sphere{apex, length}.IntersectsBox(box)) return false;
    float fraction;
    if (box.IntersectRay(Ray{apex, axis, length}, fraction)) return true;

    const Vector low = box.min - apex, high = box.max - apex;
    const auto contains = [&](const Vector& way) { return ContainsDirection(way.Normalized()); };
    for (int up = 0; up < 3; up++) {
        const int across = (up + 1) % 3, along = (up + 2) % 3;
        // The faces at both ends of this axis, which cut circles out of the cone's ball.
        for (const float height : {low[up], high[up]}) {
            const float squaredRadius = length * length - height * height;
            Vector aside = axis;
            aside[up] = 0;
            if (squaredRadius < 0) continue;
            if (aside.IsNearZero()) aside[across] = 1;
            Vector way = aside.Normalized() * std::sqrt(squaredRadius);
            way[up] = height;
            const bool isOnFace = low[across] <= way[across] && way[across] <= high[across] &&
                                  low[along] <= way[along] && way[along] <= high[along];
            if (isOnFace && contains(way)) return true;
        }
        // The four edges that run along this axis.
        for (int edge = 0; edge < 4; edge++) {
            Vector way;
            way[across] = (edge & 1 ? high : low)[across];
            way[along] = (edge & 2 ? high : low)[along];
            const float squaredAside = way.LengthSquared();
            if (squaredAside > length * length) continue;
            const float reach = std::sqrt(length * length - squaredAside);
            const float from = std::max(low[up], -reach), to = std::min(high[up], reach);
            if (from > to) continue;
            const float nearest = axis[up] * squaredAside / way.Dot(axis);
            for (const float height : {from, to, std::max(from, std::min(nearest, to))}) {
                way[up] = height;
                if (contains(way)) return true;
            }
        }
    }
    return false;
}

bool Cone::IntersectsRay(const Ray& ray) const {
    RayPieces pieces(ray, apex);
    pieces.CutByBall(length);
    pieces.CutByCone(axis, cosine);
    return pieces.AnyWithin(
        [&](const Vector& way) { return way.Length() <= length && ContainsDirection(way.Normalized()); });
}

void Cone::GetBoundingBox(const Position& to, BBox& box, const Position& from) const {
    const Sphere ball{to.LocalToGlobal(from, apex), length};
    box.FromSpheres({&ball, 1});
}
