#pragma once

// The search itself: from the start on, it always goes on from the node with the least f, to all that its links lead
// to. What f is, and which links count, the finder says.
//
// Nodes of the search come from a pool, which stays. Those that wait lie in a heap that knows their places in it, so
// that a better way to one of them is taken over where it lies.

#include <array>
#include <deque>
#include <vector>

#include "client/physics/paths/PathFinder.h"

class PathSearch {
public:
    struct Statistics {
        uint32_t visited = 0;                 // nodes
        uint32_t examined = 0, rejected = 0;  // links
    };

    PathCode Run(PathFinder& finder, PathCache& maps);
    const Statistics& Last() const { return statistics; }

private:
    // With the least f in front; places are counted from 1.
    class Heap {
    public:
        bool IsEmpty() const { return items.size() == 1; }
        void Push(PathSearchNode& node);
        PathSearchNode& Pop();
        // After a change of its f. One that is not there any more comes back.
        void Update(PathSearchNode& node);
        void Clear() { items.resize(1); }

    private:
        void Put(size_t place, PathSearchNode& node) {
            items[place] = &node;
            node.heapIndex = static_cast<uint32_t>(place);
        }
        void SiftUp(size_t place, PathSearchNode& node);
        void SiftDown(size_t place, PathSearchNode& node);

        std::vector<PathSearchNode*> items{nullptr};
    };

    static constexpr uint32_t BucketCount = 1531;

    void GoOnFrom(const PathSearchNode& reached, PathFinder& finder, PathCache& maps);
    PathSearchNode* Find(uint32_t nodeId) const;
    PathSearchNode& Add(const PathMapNode& node);
    void Clear();

    Heap open;
    std::deque<PathSearchNode> pool;
    size_t used = 0;
    std::array<PathSearchNode*, BucketCount> visited{};  // by the node's id
    Statistics statistics;
};
