#pragma once

// The planes that bound what can be seen: from a camera, or through a doorway. What is inside lies in front of all of
// them. The last one stands before the eye, where seeing begins.

#include <span>
#include <vector>

#include "core/math/BBox.h"
#include "core/math/Matrix4.h"
#include "core/math/PolygonProjector.h"

class ViewFrustum {
public:
    static constexpr uint32_t MostPlanes = 32;

    enum class Seen { Nothing = 0, Part = 1, Whole = 2 };

    // The rows of the matrix are right, forward and up, and where the eye is. Angles are in degrees.
    void BuildFromCamera(const Matrix4& camera, float horizontalView, float verticalView, float nearDistance);
    Seen ContainsPoints(const BBox& box) const;
    // Becomes what can be seen through the polygon by the eye of `frustum`. False, and nothing changes, for one with
    // too many corners.
    [[nodiscard]] bool ClipToVantor(const ViewFrustum& frustum, const Polygon& polygon, float nearDistance);
    // `clipped` is the part that is left.
    bool PolygonVisible(const Polygon& polygon, PolygonProjector& clipped, bool usesNearPlane) const;

    std::span<const Plane> Planes() const { return planes; }
    Vector Eye() const { return camera.Row(3); }

private:
    void AddPlane(const Vector& normal, const Vector& point) {
        planes.emplace_back().SetFromNormalAndPoint(normal, point);
    }

    Matrix4 camera;
    std::vector<Plane> planes;
};
