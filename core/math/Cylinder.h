#pragma once

// An upright cylinder, given by the centre of its bottom.

#include "core/math/Sphere.h"

struct Cylinder {
    Vector base;
    float height = 0;
    float radius = 0;

    float Top() const { return base.z + height; }
    BBox GetBox() const {
        return {{base.x - radius, base.y - radius, base.z}, {base.x + radius, base.y + radius, Top()}};
    }
    void Scale(const Vector& factors);

    bool ContainsPoint(const Vector& point) const;
    bool IntersectsCylinder(const Cylinder& other) const;
    bool IntersectsSphere(const Sphere& sphere) const { return sphere.IntersectsCylinder(*this); }
    bool IntersectsBox(const BBox& box) const { return box.IntersectsCylinder(*this); }
    // The part of the ray's length before the cylinder: 0 from inside, 1 without a hit.
    bool IntersectRay(const Ray& ray, float& fraction) const;

    // The bounds of a cylinder that stands in the axes of `from`, as they are seen from the block of `to`.
    void ToBox(const Position& from, BBox& box, const Position& to) const;

    // Whether one of the spheres that fill the cylinder between two heights passes a test. There are 11 at most.
    template <class Test>
    bool AnySphereAt(float from, float to, Test&& test) const;

    // The radius comes before the height.
    bool Serialize(PackCursor& cursor) {
        return base.Serialize(cursor) && PackUInt32(cursor, radius) && PackUInt32(cursor, height);
    }
};

template <class Test>
bool Cylinder::AnySphereAt(float from, float to, Test&& test) const {
    const auto clamp = [&](float z) { return std::max(base.z, std::min(z, Top())); };
    const float first = clamp(from), way = clamp(to) - first;
    const float size = std::max(radius, Tolerance);
    const int steps = way == 0 ? 0 : WholePart(std::ceil(std::fabs(way) / size), 1, 10);
    for (int i = 0; i <= steps; i++) {
        const float z = steps == 0 ? first : first + way * static_cast<float>(i) / static_cast<float>(steps);
        if (test(Sphere{{base.x, base.y, z}, size})) return true;
    }
    return false;
}
