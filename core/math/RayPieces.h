#pragma once

// The pieces into which the faces of a shape cut a ray. Each lies wholly within the shape or wholly outside, so its
// middle tells.

#include <algorithm>

#include "core/math/Ray.h"

class RayPieces {
public:
    // The ray as it is seen from the shape's centre.
    RayPieces(const Ray& ray, const Vector& center)
        : start(ray.origin - center), way(ray.direction), length(ray.length) {
        cuts[count++] = 0;
        cuts[count++] = length;
    }

    // A ball around the centre.
    void CutByBall(double radius) { Cut(1, 2 * start.Dot(way), start.LengthSquared() - radius * radius); }
    // All that is seen from the centre at an angle to an axis, by its cosine; and at the opposite one.
    void CutByCone(const Vector& axis, double cosine) {
        const double squared = cosine * cosine, from = start.Dot(axis), along = way.Dot(axis);
        Cut(along * along - squared, 2 * (from * along - squared * start.Dot(way)),
            from * from - squared * start.LengthSquared());
    }
    // A plane through the centre.
    void CutByPlane(const Vector& normal) { Cut(0, way.Dot(normal), start.Dot(normal)); }

    // `holds` is asked about points from the centre.
    template <class Holds>
    bool AnyWithin(Holds&& holds) {
        std::sort(cuts, cuts + count);
        for (int i = 0; i + 1 < count; i++) {
            if (holds(start + way * static_cast<float>((cuts[i] + cuts[i + 1]) / 2))) return true;
        }
        return false;
    }

private:
    // Where a t^2 + b t + c is 0.
    void Cut(double a, double b, double c) {
        const double discriminant = b * b - 4 * a * c;
        if (a == 0) return Add(-c / b);
        if (discriminant < 0) return;
        const double root = std::sqrt(discriminant);
        Add((-b - root) / (2 * a));
        Add((-b + root) / (2 * a));
    }
    void Add(double cut) {
        if (cut > 0 && cut < length) cuts[count++] = cut;
    }

    const Vector start;
    const Vector way;
    const double length;
    double cuts[12];  // those of two balls, two cones and two planes, and both ends
    int count = 0;
};
