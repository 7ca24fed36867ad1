/*
 * Sorts the boxes of objects into a quadtree and collects those in view. Entries are added first;
 * Build then reorders them in place so that each node owns a row of them, and an entry added later
 * is in no node until the next Build. For each view MarkVisible has to come before CollectVisible,
 * which takes the nodes that bear the view's frame number.
 */
#include "client/scene/world/ObjectQuadTree.h"

#include <algorithm>

namespace {

constexpr int Own = -1;

// The child that a box belongs to. One that touches a middle line from the east or north belongs to the other side.
int QuadrantOf(const BBox& box, const Vector& center) {
    const auto lies = [](float min, float max, float middle) { return min < middle && middle < max; };
    if (lies(box.min.x, box.max.x, center.x) || lies(box.min.y, box.max.y, center.y)) return Own;
    // With the centre at (10, 10), a box from (12, 3) to (15, 4) gives 1 | 0 = 1, east and south.
    // One with x from 10 to 14 does not lie across the line, but 10 > 10 fails, so it counts as
    // west.
    return (box.min.x > center.x ? 1 : 0) | (box.min.y > center.y ? 2 : 0);
}

}  // namespace

void ObjectQuadTree::Clear() {
    entries.clear();
    nodes.clear();
}

void ObjectQuadTree::Build(uint32_t cellId, float leafSize) {
    blockCell = cellId;
    minLeafSize = leafSize;
    nodes.clear();
    BBox bounds;
    for (const Entry& entry : entries)
        entry.box.AddTo(bounds);
    if (bounds.IsEmpty()) return;
    const Vector extent = bounds.max - bounds.min;
    // The larger side makes a square: 60 by 40 becomes 60, with the centre 30 from the lower
    // corner on both axes. Height plays no part in the division.
    const float size = std::max(extent.x, extent.y);
    (void)Partition(0, static_cast<uint32_t>(entries.size()), bounds.min + Vector{size, size, 0} * 0.5f, size);
}

uint32_t ObjectQuadTree::Partition(uint32_t first, uint32_t count, const Vector& center, float size) {
    // A node takes its place before its children, so the root is number 0 and 0 can mean no child.
    // It is filled in a local copy, because the nodes may move in memory while the recursion adds
    // more.
    const auto index = static_cast<uint32_t>(nodes.size());
    nodes.emplace_back();
    Node node;
    node.first = first;
    node.count = count;
    const auto begin = entries.begin() + first, end = begin + count;
    for (auto entry = begin; entry != end; ++entry)
        entry->box.AddTo(node.box);

    // An infinite size would stay infinite when halved, and the recursion would not reach the leaf
    // size. With a leaf size of 16, squares of 64 and 32 may be divided, and one of 16 is not.
    if (size > minLeafSize && std::isfinite(size) && count >= 2) {
        const auto quadrant = [&](const Entry& entry) { return QuadrantOf(entry.box, center); };
        std::ranges::stable_sort(begin, end, {}, quadrant);
        auto next = std::find_if(begin, end, [&](const Entry& entry) { return quadrant(entry) != Own; });
        // Own is -1 and sorts to the front. The box was taken before this cut, so it still covers
        // the children's entries.
        node.count = static_cast<uint32_t>(next - begin);
        while (next != end) {
            const int child = quadrant(*next);
            const auto past = std::find_if(next, end, [&](const Entry& entry) { return quadrant(entry) != child; });
            const float quarter = size / 4;
            // In a square of 64 around (32, 32), child 1 has its middle at (32 + 16, 32 - 16) =
            // (48, 16) and a side of 32.
            const Vector middle = center + Vector{child & 1 ? quarter : -quarter, child & 2 ? quarter : -quarter, 0};
            node.children[child] = Partition(static_cast<uint32_t>(next - entries.begin()),
                                             static_cast<uint32_t>(past - next), middle, size / 2);
            next = past;
        }
    }
    nodes[index] = node;
    return index;
}

bool ObjectQuadTree::MarkVisible(const ViewedFrom& view) {
    return !nodes.empty() && MarkVisible(nodes[0], view, LandDefs::BlockOffset(view.viewer.cellId, blockCell), false);
}

bool ObjectQuadTree::MarkVisible(Node& node, const ViewedFrom& view, const Vector& offset, bool isWhole) {
    if (!isWhole) {
        const ViewFrustum::Seen seen = view.frustum.ContainsPoints({node.box.min + offset, node.box.max + offset});
        if (seen == ViewFrustum::Seen::Nothing) return false;
        // Below a box that is wholly in view, nodes are marked without a test of their own.
        isWhole = seen == ViewFrustum::Seen::Whole;
    }
    node.frameNumber = view.frameNumber;
    for (const uint32_t child : node.children) {
        if (child) (void)MarkVisible(nodes[child], view, offset, isWhole);
    }
    return true;
}

void ObjectQuadTree::CollectVisible(DrawList& list, const ViewedFrom& view, float fade) const {
    for (const Node& node : nodes) {
        if (node.frameNumber != view.frameNumber) continue;
        for (uint32_t i = node.first; i < node.first + node.count; i++) {
            IDrawnObject& object = *entries[i].object;
            if (object.UpdateViewDistance(view.viewer))
                list.objects.push_back({blockCell, &object, object.GetViewDistance(), false, fade});
        }
    }
}
