/*
 * Tells which node's ground a point belongs to, and packs the grounds. Each outline measures its
 * own distance to the point, and the nearest within reach gives the node id. The same code writes
 * and reads; a count tells how many corners or grounds follow.
 */
#include "client/physics/paths/PathGrounds.h"

#include <algorithm>
#include <cfloat>

#include "client/physics/paths/PackedPaths.h"
#include "core/PackFields.h"

using packed_paths::PackCoordinate;

float PathGround::DistanceTo(const Vector& point) const {
    float nearest = FLT_MAX;
    bool isInside = corners.size() > 2;
    for (size_t i = 0; i < corners.size(); i++) {
        const Vector side = (corners[(i + 1) % corners.size()] - corners[i]).Horizontal();
        const Vector offset = (point - corners[i]).Horizontal();
        // Strictly greater: a point right on a side counts as outside, but is 0 away from it all
        // the same.
        isInside = isInside && side.x * offset.y - side.y * offset.x > 0;
        // The lower bound on the squared length keeps two equal corners from dividing by zero.
        const float along = std::clamp(offset.Dot(side) / std::max(side.LengthSquared(), SquaredTolerance), 0.0f, 1.0f);
        nearest = std::min(nearest, (offset - side * along).LengthSquared());
    }
    // Without corners nearest stays FLT_MAX, so such a ground is out of reach. Inside the outline,
    // 1 m above highest gives 2, which NodeAt refuses.
    return (isInside ? 0 : std::sqrt(nearest)) + 2 * std::max({0.0f, lowest - point.z, point.z - highest});
}

uint32_t PathGrounds::NodeAt(const Vector& point) const {
    uint32_t nearest = 0;
    float least = 2;  // metres
    for (const PathGround& ground : grounds) {
        const float distance = ground.DistanceTo(point);
        if (distance >= least) continue;
        least = distance;
        nearest = ground.nodeId;
    }
    return nearest;
}

bool PathGround::Serialize(PackCursor& cursor) {
    constexpr uint32_t CornerSize = 4;
    auto count = static_cast<uint32_t>(corners.size());
    if (!PackUInt32(cursor, nodeId) || !PackCoordinate(cursor, lowest) || !PackCoordinate(cursor, highest) ||
        !PackCount(cursor, count, CornerSize))
        return false;
    if (cursor.IsUnPacking()) corners.assign(count, {0, 0, (lowest + highest) / 2});
    return std::ranges::all_of(
        corners, [&](Vector& corner) { return PackCoordinate(cursor, corner.x) && PackCoordinate(cursor, corner.y); });
}

bool PathGrounds::Serialize(PackCursor& cursor) {
    constexpr uint32_t GroundSize = 12;
    auto count = static_cast<uint32_t>(grounds.size());
    return PackUInt32(cursor, id) && PackCount(cursor, count, GroundSize) && PackElements(cursor, grounds, count);
}
