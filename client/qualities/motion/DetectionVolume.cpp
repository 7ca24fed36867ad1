/*
 * Holds one shape of several kinds and answers whether a sphere, cylinder or segment touches it.
 * Setting a shape discards the position, so the position has to be given afterwards. Each test
 * first carries its argument from the caller's axes into those of the volume, and std::visit then
 * picks the test that suits the stored shape. An empty volume and a point touch nothing.
 */
#include "client/qualities/motion/DetectionVolume.h"

#include <utility>

#include "core/PackFields.h"

namespace {

// One of less than no length, which scripts can send, meets nothing.
bool HasLength(const Ray& ray) {
    return ray.length >= 0;
}

// Joins several lambdas into one callable for std::visit. A lambda that names its type wins over
// an equally good generic one, so the `auto` cases take only what is left.
template <class... Tests>
struct Overloaded : Tests... {
    using Tests::operator()...;
};

// Both ways, and the way between their origins, lie in a plane or nearly so, and their nearest points nearly meet.
bool RaysTouch(const Ray& a, const Ray& b) {
    // Finds the nearest points of the two lines and then holds them to the lengths. Take `a` from
    // (0,0,0) along x with length 10, and `b` from (3,-2,0) along y with length 5: `same` is 0,
    // `alongA` -3 and `alongB` 2, so `onA` is 3 and `onB` 2. Both points are (3,0,0), and the rays
    // touch.
    const Vector between = a.origin - b.origin;
    const float same = a.direction.Dot(b.direction), alongA = a.direction.Dot(between),
                alongB = b.direction.Dot(between);
    const float slant = 1 - same * same;
    // For nearly parallel rays the divisor comes close to 0, so the search starts at the origin of
    // `a` instead.
    float onA = slant > Tolerance ? (same * alongB - alongA) / slant : 0;
    onA = std::clamp(onA, 0.0f, a.length);
    const float onB = std::clamp(onA * same + alongB, 0.0f, b.length);
    // `onB` may have been clamped, so the nearest place on `a` is computed again from it.
    onA = std::clamp(onB * same - alongA, 0.0f, a.length);
    return (a.PointAt(onA) - b.PointAt(onB)).Length() < Tolerance;
}

// By number, from `Index` on.
template <size_t Index = 0>
bool MakeShape(DetectionVolume::Shape& shape, uint32_t kind) {
    // Turns a runtime number into a compile-time index by trying each in turn: 5 makes an empty
    // SphereSector. Past the last index it returns false and leaves the shape untouched.
    if constexpr (Index < std::variant_size_v<DetectionVolume::Shape>) {
        if (Index != kind) return MakeShape<Index + 1>(shape, kind);
        shape.emplace<Index>();
        return true;
    } else {
        return false;
    }
}

float WithinCircle(float degrees) {
    // Rounding down, not towards zero, brings negative headings into the circle too: -90 gives -90
    // + 360 = 270, and 450 gives 90.
    return degrees - std::floor(degrees / 360) * 360;
}

}  // namespace

void DetectionVolume::SetShape(const Shape& newShape) {
    shape = newShape;
    position = Position();
}

void DetectionVolume::SetArc(const Vector& center, float radius1, float radius2, float heading1, float heading2,
                             float pitch1, float pitch2) {
    // Sorted first, then limited: radii 5 and -2 become 0 and 5, pitches 100 and -30 become -30
    // and 90 degrees, which are then turned into radians.
    const auto [inner, outer] = std::minmax(radius1, radius2);
    const auto [low, high] = std::minmax(pitch1, pitch2);
    const auto pitch = [](float degrees) { return std::clamp(degrees, -90.0f, 90.0f) * RadiansPerDegree; };
    SetShape(SphereSector(center, std::max(inner, 0.0f), std::max(outer, 0.0f), WithinCircle(heading1),
                          WithinCircle(heading2), pitch(low), pitch(high)));
}

void DetectionVolume::SetCylinder(const Vector& center, float radius, float above, float below) {
    // The base lies at the bottom: with a center at z 10, 3 above and 2 below, it is at z 8 and
    // the height is 5.
    SetShape(Cylinder{{center.x, center.y, center.z - below}, below + above, radius});
}

void DetectionVolume::SetBox(float north, float south, float east, float west, float up, float down) {
    BBox box;
    box.AddPoint({east, north, up});
    // The reaches are distances, hence the signs: 5 to the north and 3 to the south span y from -3
    // to 5.
    box.AddPoint({-west, -south, -down});
    SetShape(box);
}

bool DetectionVolume::GetBounds(BBox& box) const {
    if (position.cellId == 0) return false;
    return std::visit(Overloaded{
                          [&](const Cone& cone) { return cone.GetBoundingBox(position, box, position), true; },
                          [&](const SphereSector& arc) { return arc.GetBoundingBox(position, box, position), true; },
                          [&](const BBox& own) { return box.SetFromTransformedBox(own, position, position), true; },
                          [&](const Cylinder& cylinder) { return cylinder.ToBox(position, box, position), true; },
                          [&](const Sphere& sphere) {
                              // The sphere's center is moved out of the volume's axes by hand, as
                              // FromSpheres is given no position. The radius stays the same.
                              const Sphere ball{position.frame.LocalToGlobal(sphere.center), sphere.radius};
                              return box.FromSpheres({&ball, 1}), true;
                          },
                          [](const auto&) { return false; },  // lines and points have none
                      },
                      shape);
}

bool DetectionVolume::TestSphere(const Position& place, Sphere sphere, const Vector& scale) const {
    // Scaling comes before the change of axes, while the center is still relative to `place`. A
    // scale of 2 turns center (1,0,0) and radius 0.5 into (2,0,0) and 1; an uneven scale is
    // ignored.
    if (NearlyEqual(scale.x, scale.y) && NearlyEqual(scale.x, scale.z))
        sphere = {sphere.center * scale.x, sphere.radius * scale.x};
    sphere.center = position.LocalToLocal(place, sphere.center);
    float fraction;
    return std::visit(Overloaded{
                          [](std::monostate) { return false; },
                          [](Point) { return false; },
                          [&](const Ray& ray) { return HasLength(ray) && sphere.IntersectRay(ray, fraction); },
                          [&](const auto& own) { return own.IntersectsSphere(sphere); },
                      },
                      shape);
}

bool DetectionVolume::TestCylinder(const Position& place, const Cylinder& cylinder) const {
    Cylinder here = cylinder;
    // Only the base is carried over; height and radius stay as given.
    here.base = position.LocalToLocal(place, cylinder.base);
    float fraction;
    return std::visit(Overloaded{
                          [](std::monostate) { return false; },
                          [](Point) { return false; },
                          [&](const Ray& ray) { return HasLength(ray) && here.IntersectRay(ray, fraction); },
                          [&](const auto& own) { return own.IntersectsCylinder(here); },
                      },
                      shape);
}

bool DetectionVolume::TestSegment(const Position& place, const Ray& segment) const {
    // Must be asked before the ray is rebuilt from its ends, since that would lose the sign of the
    // length.
    if (!HasLength(segment)) return false;
    const Ray here =
        Ray::Between(position.LocalToLocal(place, segment.origin), position.LocalToLocal(place, segment.GetEnd()));
    float fraction;
    return std::visit(Overloaded{
                          [](std::monostate) { return false; },
                          [](Point) { return false; },
                          [&](const Ray& ray) { return HasLength(ray) && RaysTouch(ray, here); },
                          [&](const Cone& cone) { return cone.IntersectsRay(here); },
                          [&](const SphereSector& arc) { return arc.IntersectsRay(here); },
                          [&](const auto& own) { return own.IntersectRay(here, fraction); },
                      },
                      shape);
}

bool DetectionVolume::Serialize(PackCursor& cursor) {
    uint32_t kind = Kind();
    if (!PackFields(cursor, position, kind)) return false;
    // An unknown kind, such as 9, leaves an empty volume and is no failure: the empty case below
    // reads nothing more and returns true.
    if (cursor.IsUnPacking() && !MakeShape(shape, kind)) shape = std::monostate();
    return std::visit(Overloaded{
                          [](std::monostate) { return true; },
                          [](Point) { return false; },
                          [&](auto& own) { return own.Serialize(cursor); },
                      },
                      shape);
}
