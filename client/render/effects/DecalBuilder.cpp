/*
 * Clips each ground triangle against the six faces of the box and splits what is left into a fan
 * of triangles. The corners stay in the space of the box and the ground, and the texture
 * coordinates come from where a corner lies within the box. Nothing is kept between calls.
 */
#include "client/render/effects/DecalBuilder.h"

#include <algorithm>
#include <array>

#include "core/math/PolygonProjector.h"

std::vector<DecalVertex> decal_builder::Project(const DecalBox& box, std::span<const GroundTriangle> ground) {
    constexpr float steepest = 0.1f;  // a mark would be drawn out along what is steeper
    const Vector across = box.normal.Cross(box.direction);
    const std::pair<Vector, float> extents[] = {
        {box.direction, box.size.x}, {across, box.size.y}, {box.normal, box.size.z}};
    // Each axis gives two faces: for i = 0 the front points against the direction and the plane
    // lies half of size.x ahead of the center, for i = 1 both are reversed.
    std::array<Plane, 6> planes;  // with their fronts inside
    for (size_t i = 0; i < planes.size(); i++) {
        const auto& [axis, extent] = extents[i / 2];
        const Vector inwards = i % 2 ? axis : -axis;
        planes[i].SetFromNormalAndPoint(inwards, box.center - inwards * (extent / 2));
    }

    std::vector<DecalVertex> vertices;
    Polygon triangle;
    PolygonProjector piece;
    for (const GroundTriangle& each : ground) {
        triangle.SetCorners(Polygon::NoId, {each.corners, each.corners + 3});
        const Vector& normal = triangle.plane.normal;
        if (!(normal.Dot(box.normal) > steepest)) continue;
        piece.Set(triangle);
        // Each cut narrows the piece for the next plane, and the first plane that leaves nothing
        // ends the search.
        const bool isInside = std::ranges::all_of(planes, [&piece](const Plane& plane) {
            const PlaneCut cut = Polygon::ClipByPlane(piece, plane, false, 0);
            return cut == PlaneCut::Whole || cut == PlaneCut::Part;
        });
        if (!isInside) continue;
        // Half the size ahead along the direction gives u = 1, and half the size along `across`
        // gives v = 0.
        const auto vertexAt = [&](const Vector& place) {
            const Vector from = place - box.center;
            return DecalVertex{place, normal, from.Dot(box.direction) / box.size.x + 0.5f,
                               0.5f - from.Dot(across) / box.size.y};
        };
        const std::vector<Vector>& corners = piece.Points();
        // A fan around corner 0: four corners give 0, 1, 2 and 0, 2, 3.
        for (size_t i = 2; i < corners.size(); i++) {
            for (const size_t corner : {size_t{0}, i - 1, i})
                vertices.push_back(vertexAt(corners[corner]));
        }
    }
    return vertices;
}
