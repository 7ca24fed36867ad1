/*
 * Keeps the nodes, links and grounds of a map, and turns them into packed form and back. Reading
 * checks the counts, fills the tables and then joins links to the nodes they name, so that a
 * search can follow pointers within the map. A position becomes a node by way of its cell's
 * grounds. Polygons are kept beside all this; Serialize leaves them out.
 */
#include "client/physics/paths/PathMap.h"

#include <algorithm>
#include <cmath>

#include "client/physics/paths/PackedPaths.h"
#include "core/PackFields.h"

using namespace packed_paths;

static const DataClass pathMap(PathMap::Type, NewDataObject<PathMap>);

// --- nodes and links ------------------------------------------------------------------------------------------------

bool PathNodeData::Serialize(PackCursor& cursor) {
    constexpr uint32_t FlagA = 0x1000, Narrow = 0x2000, Guarded = 0x4000;
    // The class lies in bits 0 to 3, the clearances from bits 4 and 8, the flags from bit 12 on. A
    // class above 15 loses its upper bits: 17 is written as 1.
    auto word =
        static_cast<uint16_t>((nodeClass & HighestClass) | (flagA ? FlagA : 0) | (isGuarded ? Guarded : 0) |
                              (isNarrow ? Narrow : 0) | ClearanceCode(clearance) << 4 | ClearanceCode(clearance2) << 8);
    if (!PackUInt16(cursor, word)) return false;
    if (!cursor.IsUnPacking()) return true;
    nodeClass = word & HighestClass;
    if (word & FlagA) flagA = 1;
    if (word & Guarded) isGuarded = 1;
    if (word & Narrow) isNarrow = 1;
    clearance = ClearanceOf(word >> 4u);
    clearance2 = ClearanceOf(word >> 8u);
    return true;
}

Ray PathLink::PortalRay(float width) const {
    const float enough = width - Tolerance;
    const Vector middle = (portalBegin + portalEnd) * 0.5f;
    // From a side with too little room towards one with enough.
    const auto between = [width](const Vector& narrow, float narrowWidth, const Vector& wide, float wideWidth) {
        // Room is taken to change evenly: for a width of 2 between a side with 1 and one with 3,
        // (2 - 1) / (3 - 1) puts the point halfway.
        return narrow + (wide - narrow) * ((width - narrowWidth) / (wideWidth - narrowWidth));
    };
    if (width == PathNodeData::NoLimit || (widthStart >= enough && widthMid >= enough && widthEnd >= enough))
        return Ray::Between(portalBegin, portalEnd);
    // An end is moved only when it is narrower than the middle, so the two widths whose difference
    // divides are not equal.
    if (widthMid >= width) {
        return Ray::Between(widthStart < enough ? between(portalBegin, widthStart, middle, widthMid) : portalBegin,
                            widthEnd < enough ? between(portalEnd, widthEnd, middle, widthMid) : portalEnd);
    }
    // Here the middle is too narrow, so just one half can be given; with room at both ends the
    // start's half wins.
    if (widthStart >= width) return Ray::Between(portalBegin, between(middle, widthMid, portalBegin, widthStart));
    if (widthEnd >= width) return Ray::Between(between(middle, widthMid, portalEnd, widthEnd), portalEnd);
    return Ray::Between(portalBegin, portalEnd);
}

bool PathLink::Serialize(PackCursor& cursor) {
    uint32_t widths = ClearanceCode(widthStart) | ClearanceCode(widthMid) << 4 | ClearanceCode(widthEnd) << 8 |
                      ClearanceCode(height) << 12;
    if (!PackFields(cursor, targetId, cost, widths) || !PackPlace(cursor, portalBegin) || !PackPlace(cursor, portalEnd))
        return false;
    cursor.Align();
    if (!cursor.IsUnPacking()) return true;
    widthStart = ClearanceOf(widths);
    widthMid = ClearanceOf(widths >> 4);
    widthEnd = ClearanceOf(widths >> 8);
    widthMax = std::max({widthStart, widthMid, widthEnd});
    height = ClearanceOf(widths >> 12);
    return std::isfinite(cost) && cost >= 0;  // a search would run in circles
}

bool PathMapNode::Serialize(PackCursor& cursor) {
    constexpr uint32_t LinkSize = 24;
    auto count = static_cast<uint32_t>(links.size());
    if (!PackFields(cursor, id, location.cellId) || !PackPlace(cursor, location.origin) || !data.Serialize(cursor))
        return false;
    cursor.Align();
    return PackCount(cursor, count, LinkSize) && PackElements(cursor, links, count);
}

// --- the map --------------------------------------------------------------------------------------------------------

bool PathMap::AddNode(PathMapNode node) {
    const uint32_t id = node.id;
    return nodes.Insert(id, std::move(node));
}

// Sets each target anew, so it can run again after more nodes were added. A link into another map
// gets null, and the search then asks the cache for its targetId.
void PathMap::ResolveLinks() {
    for (auto& entry : nodes) {
        for (PathLink& link : entry.value.links)
            link.target = FindNode(link.targetId);
    }
}

uint32_t PathMap::GetLinkCount() const {
    size_t count = 0;
    for (const auto& entry : nodes)
        count += entry.value.links.size();
    return static_cast<uint32_t>(count);
}

// Null comes of three things: the cell has no grounds, all of them are too far away, or the ground
// names a node that this map lacks.
const PathMapNode* PathMap::NodeAtPosition(const Position& place) const {
    const PathGrounds* const grounds = GroundsOfCell(place.cellId);
    const uint32_t id = grounds ? grounds->NodeAt(place.frame.origin) : 0;
    return id ? FindNode(id) : nullptr;
}

void PathMap::Reset() {
    headerWord = 0;
    nodes.Clear();
    cellGrounds.Clear();
    groundsByCell.Clear();
    polygons.Clear();
}

bool PathMap::Serialize(PackCursor& cursor) {
    uint32_t nodeCount = nodes.Count(), pairCount = groundsByCell.Count(), groundsCount = cellGrounds.Count();
    if (!DataObject::Serialize(cursor) || !PackFields(cursor, headerWord, nodeCount, pairCount, groundsCount))
        return false;
    if (cursor.IsUnPacking()) return ReadContents(cursor, nodeCount, pairCount, groundsCount);
    for (auto& entry : nodes) {
        if (!entry.value.Serialize(cursor)) return false;
    }
    for (auto& entry : groundsByCell) {
        if (!PackFields(cursor, entry.key, entry.value)) return false;
    }
    for (auto& entry : cellGrounds) {
        if (!entry.value.Serialize(cursor)) return false;
    }
    return true;
}

bool PathMap::ReadContents(PackCursor& cursor, uint32_t nodeCount, uint32_t pairCount, uint32_t groundsCount) {
    constexpr int64_t SmallestNode = 20, Pair = 8, SmallestGrounds = 8;
    // Refuses counts that the rest of the data cannot hold, before anything is read for them. The
    // sum is done in 64 bits: in 32, 214748365 nodes of 20 bytes would wrap to 4.
    if (nodeCount * SmallestNode + pairCount * Pair + groundsCount * SmallestGrounds > cursor.Remaining()) return false;
    for (; nodeCount > 0; nodeCount--) {
        PathMapNode node;
        // An id that comes twice fails the whole reading; what was inserted before stays in the
        // tables.
        if (!node.Serialize(cursor) || !AddNode(std::move(node))) return false;
    }
    for (; pairCount > 0; pairCount--) {
        uint32_t cellId = 0, groundsId = 0;
        if (!PackFields(cursor, cellId, groundsId) || !SetGroundsOfCell(cellId, groundsId)) return false;
    }
    for (; groundsCount > 0; groundsCount--) {
        PathGrounds grounds;
        if (!grounds.Serialize(cursor) || !AddGrounds(std::move(grounds))) return false;
    }
    // Only now, since a link may name a node that is read after its own.
    ResolveLinks();
    return true;
}

void PathMap::Dump(PString& text) const {
    text.AppendFormat("PathMap:: id: 0x%08X\n", GetID());
    text.AppendFormat("  [nodes: %lu, links: %lu]\n", nodes.Count(), GetLinkCount());
    for (const auto& entry : nodes) {
        const std::vector<PathLink>& links = entry.value.links;
        // Two links give "id: 0x00010002 [ 0x00010003 (1.5), 0x00010004 (2.0) ]", none give "[]".
        text.AppendFormat("id: 0x%08X [", entry.key);
        for (const PathLink& link : links)
            text.AppendFormat(" 0x%08X (%.1f)%s", link.targetId, link.cost, &link == &links.back() ? " " : ",");
        text.Append("]\n");
    }
}

// --- outlines -------------------------------------------------------------------------------------------------------

bool PathMap::AddPolygon(uint32_t id, Polygon polygon) {
    return id != 0 && polygons.Insert(id, std::move(polygon));
}

bool PathMap::PolygonMatches(uint32_t id, const Polygon& points) const {
    constexpr float Near = 0.05f;
    // The sum of both offsets, not the straight distance: 0.03 and 0.03 make 0.06, which is too
    // far. Heights do not count.
    const auto distance = [](const Vector& a, const Vector& b) { return std::fabs(a.x - b.x) + std::fabs(a.y - b.y); };
    const Polygon* const polygon = FindPolygon(id);
    if (!polygon || points.empty() || polygon->size() != points.size()) return false;
    // The point nearest to the polygon's first corner shows where the points begin. For a polygon
    // A B C D and points C D A B it is at 2, and the corners are compared with points 2, 3, 0, 1.
    const auto first =
        std::ranges::min_element(points, {}, [&](const Vector& point) { return distance(point, polygon->front()); });
    const auto offset = static_cast<size_t>(first - points.begin());
    for (size_t i = 0; i < points.size(); i++) {
        if (!(distance((*polygon)[i], points[(offset + i) % points.size()]) < Near)) return false;
    }
    return true;
}
