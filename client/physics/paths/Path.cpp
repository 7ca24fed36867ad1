/*
 * Turns a found path into positions to walk through, into text and into packed data. ToPositions
 * pairs nodes and waypoints by index, so waypoint i must be the crossing that leaves node i; four
 * nodes go with three waypoints.
 */
#include "client/physics/paths/Path.h"

#include "client/physics/paths/PathCache.h"
#include "core/PackFields.h"

void Path::ToPositions(std::vector<Position>& out) const {
    const size_t first = out.size();
    const uint32_t nodeAtEnd = PathCache::NodeIdAtPosition(end);
    for (size_t i = 0; i < nodes.size(); i++) {
        CellOrigin place;
        if (!PathCache::GetNodePlacement(nodes[i], place)) continue;
        if (i < waypoints.size()) {
            place.origin = waypoints[i].GetMidpoint();
        } else if (nodes[i] == nodeAtEnd) {
            // The exact end replaces the node's own place, cell included, if the path stops at the
            // node that holds it.
            place = {end.cellId, end.frame.origin};
        }
        Position& position = out.emplace_back(place.ToPosition());
        if (LandDefs::IsOutdoor(position.cellId)) (void)position.AdjustToOutside();
    }
    for (size_t i = first; i + 1 < out.size(); i++)
        out[i].SetHeading(out[i].HeadingTo(out[i + 1]));
    // The last one has no next to turn to and takes the heading before it.
    if (out.size() > first + 1) out.back().SetHeading(out[out.size() - 2].frame.GetHeading());
}

void Path::Describe(PString& text) const {
    text.AppendFormat("path: nodes: %lu dist: %f\nnode list:\n", nodes.size(), distance);
    for (const uint32_t node : nodes)
        text.AppendFormat(" 0x%08X\n", node);
}

bool Path::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, start, end, distance, endNode, id, nodes, waypoints)) return false;
    if (cursor.IsUnPacking()) startNode = nodes.empty() ? 0 : nodes.front();
    return true;
}
