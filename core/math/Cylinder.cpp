/*
 * Answers whether a point, another cylinder or a ray meets an upright cylinder, and scales it or
 * finds its bounds as seen from another block. The overlap tests treat height along z and squared
 * distance from the axis apart, so that they need no root. The ray test settles rays that start
 * over, under or in the cylinder first, and solves a quadratic just for those from beside it. It
 * measures along the ray's direction, which must have length 1 to compare with the ray's length.
 */
#include "core/math/Cylinder.h"

#include "core/math/Position.h"

// The section must stay a circle, so the radius takes the mean of the two horizontal factors: {2,
// 4, 3} makes a radius of 1 into 3.
void Cylinder::Scale(const Vector& factors) {
    base = base.ScaledBy(factors);
    height *= factors.z;
    radius *= (factors.x + factors.y) * 0.5f;
}

// All bounds are strict: a point on the surface is outside, whereas IntersectsCylinder counts
// touching.
bool Cylinder::ContainsPoint(const Vector& point) const {
    return base.z < point.z && point.z < Top() && radius * radius > (point - base).HorizontalLengthSquared();
}

bool Cylinder::IntersectsCylinder(const Cylinder& other) const {
    const float half = height * 0.5f, otherHalf = other.height * 0.5f;
    const float reach = radius + other.radius;
    return std::fabs(half) + std::fabs(otherHalf) >= std::fabs(other.base.z + otherHalf - (base.z + half)) &&
           reach * reach >= (other.base - base).HorizontalLengthSquared();
}

bool Cylinder::IntersectRay(const Ray& ray, float& fraction) const {
    // Set first, so that each way out without a hit leaves 1 behind.
    fraction = 1;
    const auto hitAt = [&](float distance) {
        fraction = distance / ray.length;
        return true;
    };
    const auto hitAtOnce = [&] {
        fraction = 0;
        return true;
    };
    const auto heightAt = [&](float distance) { return ray.origin.z + ray.direction.z * distance; };

    const Vector offset = ray.origin - base;
    const float radiusSquared = radius * radius;
    const float aside = offset.HorizontalLengthSquared();
    const float z = ray.origin.z, rise = ray.direction.z;
    const float bottom = base.z, top = Top();
    if (ray.length < Tolerance && radiusSquared >= aside && bottom <= z && z <= top) return hitAtOnce();
    // The ray comes no nearer to the axis than its length allows, which spares distant ones the
    // rest.
    const float reach = ray.length + radius;
    if (aside > reach * reach) return false;

    // Over, under or in the cylinder, only a cap can be in the way.
    if (aside < radiusSquared) {
        if (bottom <= z && z <= top) return hitAtOnce();
        const bool isBelow = z < bottom;
        // A level ray or one that moves away from the cap cannot reach it; this also keeps the
        // division below from a rise of 0.
        if (isBelow ? rise < Tolerance : rise > -Tolerance) return false;
        const float distance = ((isBelow ? bottom : top) - z) / rise;
        const Vector place = offset + ray.direction * distance;
        return distance < ray.length && place.HorizontalLengthSquared() < radiusSquared && hitAt(distance);
    }

    // From beside it, the ray enters and leaves the endless cylinder, and may pass a cap in between.
    const float speed = ray.direction.HorizontalLengthSquared();
    const float approach = offset.x * ray.direction.x + offset.y * ray.direction.y;
    if (speed < SquaredTolerance || approach >= 0) return false;
    // The half form of the quadratic, so there is no factor of 4. From 5 west of the axis, heading
    // east at radius 1: 25 - 1 * 24 = 1, and the ray enters at (5 - 1) / 1 = 4.
    const float discriminant = approach * approach - speed * (aside - radiusSquared);
    if (!(discriminant > Tolerance)) return false;
    const float root = std::sqrt(discriminant);
    const float enters = (-approach - root) / speed;
    if (enters > ray.length) return false;
    const float entryHeight = heightAt(enters);
    if (bottom <= entryHeight && entryHeight <= top) return hitAt(enters);
    if (std::fabs(rise) <= Tolerance) return false;
    // Having entered over or under the cylinder, the ray meets the cap if it has passed that
    // height before it leaves the side. The ray's own length is compared afterwards.
    const float exitHeight = heightAt((root - approach) / speed);
    const bool isBelow = entryHeight < bottom;
    if (isBelow ? exitHeight < bottom : exitHeight > top) return false;
    const float distance = ((isBelow ? bottom : top) - z) / rise;
    return distance < ray.length && hitAt(distance);
}

void Cylinder::ToBox(const Position& from, BBox& box, const Position& to) const {
    const Vector axis = from.LocalToGlobalVec({0, 0, height});
    if (!IsNearZero(axis.x) || !IsNearZero(axis.y)) return box.SetFromTransformedBox(GetBox(), from, to);
    // It still stands upright, or on its head.
    const Vector carried = to.LocalToGlobal(from, base);
    const Vector reach{radius, radius, 0};
    // Both ends are added to an empty box, so their order does not matter when axis.z is negative.
    box.Reset();
    for (const Vector& end : {carried, carried + Vector{0, 0, axis.z}})
        BBox{end - reach, end + reach}.AddTo(box);
}
