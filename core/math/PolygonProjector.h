#pragma once

// A polygon on its way through a view: projected, then cut by one plane after the other (Polygon::ClipByPlane).

#include "core/math/Matrix4.h"
#include "core/math/Polygon.h"

class PolygonProjector {
public:
    const std::vector<Vector>& Points() const { return points; }
    const Plane& GetPlane() const { return plane; }

    // As it is.
    void Set(const Polygon& polygon);
    // By a matrix with perspective.
    void Project(const Polygon& polygon, const Matrix4& matrix);
    float Area() const;

private:
    friend class Polygon;

    std::vector<Vector> points;
    std::vector<Vector> scratch;  // keeps its room from cut to cut
    Plane plane;
};
