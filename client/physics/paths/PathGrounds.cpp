#include "client/physics/paths/PathGrounds.h"

#include <algorithm>

#include "client/physics/paths/PackedPaths.h"
#include "core/PackFields.h"

float PathGround::DistanceTo(const Vector& point) const {
    float beside = 0;
    for (int i = 0; i < 4; i++) {
        const Vector side = (corners[(i + 1) % 4] - corners[i]).Horizontal().Normalized();
        beside = std::max(beside, side.Cross({0, 0, 1}).Dot(point - corners[i]));
    }
    return beside + std::max({0.0f, lowest - point.z, point.z - highest});
}

uint32_t PathGrounds::NodeAt(const Vector& point) const {
    uint32_t nearest = 0;
    float least = 1;  // metre
    for (const PathGround& ground : grounds) {
        const float distance = ground.DistanceTo(point);
        if (distance >= least) continue;
        least = distance;
        nearest = ground.nodeId;
    }
    return nearest;
}

bool PathGround::Serialize(PackCursor& cursor) {
    using packed_paths::PackCoordinate;
    if (!PackUInt32(cursor, nodeId) || !PackCoordinate(cursor, lowest) || !PackCoordinate(cursor, highest))
        return false;
    for (Vector& corner : corners) {
        if (!PackCoordinate(cursor, corner.x) || !PackCoordinate(cursor, corner.y)) return false;
        if (cursor.IsUnPacking()) corner.z = (lowest + highest) / 2;
    }
    return true;
}

bool PathGrounds::Serialize(PackCursor& cursor) {
    constexpr uint32_t GroundSize = 24;
    auto count = static_cast<uint32_t>(grounds.size());
    return PackUInt32(cursor, id) && PackCount(cursor, count, GroundSize) && PackElements(cursor, grounds, count);
}
