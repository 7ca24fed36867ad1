/*
 * Loads and saves the mesh of a room and finds where a ray meets its drawn triangles. PostLoad
 * cuts the first level into small clusters with bounds, which IntersectDrawn then searches. The
 * clusters point into the index buffers of that level without owning them, so they must be rebuilt
 * or cleared whenever the levels change.
 */
#include "client/render/meshes/CellMesh.h"

#include <algorithm>

static const DataClass cellMesh(CellMesh::Type, NewDataObject<CellMesh>);

bool CellMesh::Serialize(PackCursor& cursor) {
    if (!Mesh::Serialize(cursor) || (!cursor.IsUnPacking() && inside.IsEmpty())) return false;
    return inside.Serialize(cursor, BSPTree::Kind::Cell, {}) && portals.Serialize(cursor, *vertices) &&
           PackUInt32(cursor, lastWord);
}

bool CellMesh::PostLoad() {
    constexpr uint32_t Most = 3 * 16;  // indices
    constexpr Vector Margin{Tolerance, Tolerance, Tolerance};
    clusters.clear();
    if (!data->levels || data->levels->levels.empty()) return Mesh::PostLoad();
    for (const DynamicBuffer& batch : data->levels->levels[0].entries) {
        // 108 indices, or 36 triangles, make clusters of 48, 48 and 12.
        for (uint32_t first = 0; batch.indices && first < batch.indices->Count(); first += Most) {
            Cluster& made =
                clusters.emplace_back(batch.indices.get(), first, std::min(batch.indices->Count() - first, Most));
            for (uint32_t i = first; i < first + made.count; i++) {
                const uint32_t vertex = batch.indices->Index(i);
                if (vertex >= vertices->Count()) continue;
                // The margin gives a flat wall a box with some depth, so that rounding does not
                // make a ray miss it.
                made.bounds.AddPoint(vertices->Position(vertex) - Margin);
                made.bounds.AddPoint(vertices->Position(vertex) + Margin);
            }
        }
    }
    return Mesh::PostLoad();
}

bool CellMesh::IntersectDrawn(const Ray& ray, RayHit& out) const {
    bool isHit = false;
    for (const Cluster& each : clusters) {
        RayHit hit;
        // The box is tested first: with a hit at 0.4, a box entered at 0.6 is passed over. One
        // entered at 0.3 is searched, but its triangle at 0.5 is dropped by the last test.
        if (!each.bounds.IntersectRay(ray, hit.fraction) || (isHit && hit.fraction >= out.fraction) ||
            !vertices->IntersectRay(ray, *each.indices, false, hit, each.first, each.count) ||
            (isHit && hit.fraction >= out.fraction)) {
            continue;
        }
        out = hit;
        isHit = true;
    }
    return isHit;
}

void CellMesh::Reset() {
    clusters.clear();
    Mesh::Reset();
    inside.Destroy();
    portals.Destroy();
    lastWord = 0;
}
