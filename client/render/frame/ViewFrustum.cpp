/*
 * Holds planes whose normals point into the visible space, and tests boxes and polygons against
 * them. The planes come either from a camera's angles or, for a doorway, from the eye and the
 * edges of a polygon. Both ways add the near plane last, and PolygonVisible relies on that order
 * to leave it out.
 */
#include "client/render/frame/ViewFrustum.h"

#include <cmath>
#include <numbers>

void ViewFrustum::BuildFromCamera(const Matrix4& newCamera, float horizontalView, float verticalView,
                                  float nearDistance) {
    // Half of each angle lies on either side of the middle: 90 degrees give 45, about 0.785 in
    // radians.
    constexpr float halfDegree = std::numbers::pi_v<float> / 360;
    const float h = horizontalView * halfDegree, v = verticalView * halfDegree;
    camera = newCamera;
    planes.clear();
    const auto toWorld = [this](float x, float y, float z) {
        return camera.Row(0) * x + camera.Row(1) * y + camera.Row(2) * z;
    };
    // At 45 degrees the normal is (0.71, 0.71, 0), right and forward, so it bounds the left side;
    // the next one mirrors it.
    AddPlane(toWorld(std::cos(h), std::sin(h), 0), Eye());
    AddPlane(toWorld(-std::cos(h), std::sin(h), 0), Eye());
    AddPlane(toWorld(0, std::sin(v), std::cos(v)), Eye());
    AddPlane(toWorld(0, std::sin(v), -std::cos(v)), Eye());
    AddPlane(camera.Row(1), Eye() + camera.Row(1) * nearDistance);
}

ViewFrustum::Seen ViewFrustum::ContainsPoints(const BBox& box) const {
    bool isWhole = true;
    for (const Plane& plane : planes) {
        const Vector& n = plane.normal;
        const Vector farthest{n.x > 0 ? box.max.x : box.min.x, n.y > 0 ? box.max.y : box.min.y,
                              n.z > 0 ? box.max.z : box.min.z};
        // The opposite corner: with a box from 0 to 4 and 4 as the farthest, 0 + 4 - 4 gives 0. If
        // even the farthest corner is behind a plane, the whole box is; if the nearest is in
        // front, so is all of it.
        const Vector nearest = box.min + box.max - farthest;
        if (plane.Distance(farthest) < -Tolerance) return Seen::Nothing;
        isWhole &= plane.Distance(nearest) >= 0;
    }
    return isWhole ? Seen::Whole : Seen::Part;
}

bool ViewFrustum::ClipToVantor(const ViewFrustum& frustum, const Polygon& polygon, float nearDistance) {
    // One place is kept for the near plane, so 31 corners are the most.
    if (polygon.Count() >= MostPlanes) return false;
    // Eye() reads this matrix, so it must be set before the planes are made.
    camera = frustum.camera;
    planes.clear();
    const std::vector<Vector>& corners = polygon.Corners();
    // The order of the corners makes the normals point in or out depending on the side the eye is
    // on; this turns them inwards.
    const float inwards = polygon.plane.Distance(Eye()) > 0 ? -1 : 1;  // from either side
    for (size_t i = 0; i < corners.size(); i++) {
        const Vector side = corners[i] - Eye(), nextSide = corners[(i + 1) % corners.size()] - Eye();
        AddPlane(side.Cross(nextSide).Normalized() * inwards, Eye());
    }
    AddPlane(camera.Row(1), Eye() + camera.Row(1) * nearDistance);
    return true;
}

bool ViewFrustum::PolygonVisible(const Polygon& polygon, PolygonProjector& clipped, bool usesNearPlane) const {
    constexpr float within = 0.01f;
    clipped.Set(polygon);
    // Who stands in a doorway sees through it.
    if (std::abs(polygon.plane.Distance(Eye())) < within) return true;
    // Leaves out the last plane, the near one; without planes nothing is taken off, as the count
    // would wrap around.
    const size_t count = planes.size() - (!usesNearPlane && !planes.empty());
    for (size_t i = 0; i < count; i++) {
        // The cuts follow one another on the same polygon, so it is out of sight as soon as one
        // leaves nothing.
        const PlaneCut cut = Polygon::ClipByPlane(clipped, planes[i], false, within);
        if (cut == PlaneCut::Nothing || cut == PlaneCut::Behind) return false;
    }
    return true;
}
