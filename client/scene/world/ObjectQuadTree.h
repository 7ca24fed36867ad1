#pragma once

// The objects that stand on a land block, so that whole groups of them are out of view at once. A node has a quarter of
// its parent's square. What lies across a middle line of a node stays in it.
//
// The entries of a node stand in a row, its own before those of its children.

#include <vector>

#include "client/scene/world/DrawList.h"
#include "core/math/BBox.h"

class ObjectQuadTree {
public:
    void Clear();
    // The box is in the coordinates of the block.
    void AddEntry(IDrawnObject& object, const BBox& box) { entries.push_back({&object, box}); }
    // For the block of that cell. A node with a side of `leafSize`, or with a single object, is not divided.
    void Build(uint32_t cellId, float leafSize);

    // Around all objects.
    BBox Bounds() const { return nodes.empty() ? BBox() : nodes[0].box; }
    size_t NodeCount() const { return nodes.size(); }

    // False when nothing of it is seen.
    bool MarkVisible(const ViewedFrom& view);
    // What was marked for this view, as far as it can be drawn.
    void CollectVisible(DrawList& list, const ViewedFrom& view, float fade) const;

private:
    struct Entry {
        IDrawnObject* object;
        BBox box;
    };
    struct Node {
        BBox box;                       // around all that is below
        uint32_t first = 0, count = 0;  // of its own entries
        uint32_t children[4] = {};      // bit 0: in the east, bit 1: in the north; 0: none
        uint32_t frameNumber = 0;       // of the last view that had it
    };
    uint32_t Partition(uint32_t first, uint32_t count, const Vector& center, float size);
    bool MarkVisible(Node& node, const ViewedFrom& view, const Vector& offset, bool isWhole);

    std::vector<Entry> entries;
    std::vector<Node> nodes;  // the root first
    float minLeafSize = 0;
    uint32_t blockCell = 0;
};
