/*
 * Runs a finder's search over the maps and hands back its code. Run takes nodes from the heap,
 * lets the finder judge each, and spreads from it along the links; GoOnFrom adds new nodes or
 * improves known ones, which it finds through the buckets. The finder's candidates point into the
 * pool, so results are built before Clear gives its nodes up for the next search.
 */
#include "client/physics/paths/PathSearch.h"

#include <utility>

#include "client/physics/paths/PathCache.h"

PathCode PathSearch::Run(PathFinder& finder, PathCache& maps) {
    statistics = {};
    finder.Begin(maps);
    if (const PathCode code = finder.Validate(); code != PathCode::Ready) return code;
    PathSearchNode& first = Add(*finder.StartNode());
    finder.InitStart(first);
    open.Push(first);
    while (!open.IsEmpty()) {
        const PathSearchNode& reached = open.Pop();
        // With a maxIterations of 300 the 301st node ends the search before IsGoal sees it.
        if (++statistics.visited > finder.maxIterations || finder.IsGoal(reached)) break;
        GoOnFrom(reached, finder, maps);
    }
    finder.BuildResults();
    Clear();
    return finder.Results().IsEmpty() ? PathCode::NothingFound : PathCode::Found;
}

void PathSearch::GoOnFrom(const PathSearchNode& reached, PathFinder& finder, PathCache& maps) {
    const PathMapNode& from = *reached.node;
    const uint32_t cameFrom = reached.parent ? reached.parent->node->id : 0;
    statistics.examined += static_cast<uint32_t>(from.links.size());
    for (const PathLink& link : from.links) {
        const PathMapNode* const to = link.target ? link.target : maps.GetNode(link.targetId);
        if (!to || to->id == cameFrom) continue;
        if (!finder.AcceptLink(from, link, *to)) {
            statistics.rejected++;
            continue;
        }
        const float cost = reached.g + finder.LinkCost(link, *to);
        PathSearchNode* known = Find(to->id);
        // At equal cost the earlier way stays, which also keeps links of cost 0 from leading round
        // for ever.
        if (known && !(known->g > cost)) continue;
        const bool isNew = !known;
        if (isNew) {
            known = &Add(*to);
            known->h = finder.Heuristic(*to);
        }
        known->parent = &reached;
        known->link = &link;
        known->g = cost;
        known->f = finder.ComputeF(*known);
        isNew ? open.Push(*known) : open.Update(*known);
    }
}

PathSearchNode* PathSearch::Find(uint32_t nodeId) const {
    PathSearchNode* found = visited[nodeId % BucketCount];
    while (found && found->node->id != nodeId)
        found = found->next;
    return found;
}

PathSearchNode& PathSearch::Add(const PathMapNode& node) {
    // References have to outlast growth, since parents, buckets and the heap point at pool nodes;
    // a deque keeps them valid when it grows at the end.
    PathSearchNode& added = used < pool.size() ? pool[used] : pool.emplace_back();
    used++;
    PathSearchNode*& bucket = visited[node.id % BucketCount];
    added = {.node = &node, .next = bucket};
    return *(bucket = &added);
}

void PathSearch::Clear() {
    // Emptying just the buckets of used nodes is enough, and has to come before used is set to 0.
    for (size_t i = 0; i < used; i++)
        visited[pool[i].node->id % BucketCount] = nullptr;
    used = 0;
    open.Clear();
}

// --- the heap -------------------------------------------------------------------------------------------------------

void PathSearch::Heap::Push(PathSearchNode& node) {
    items.push_back(nullptr);
    SiftUp(items.size() - 1, node);
}

PathSearchNode& PathSearch::Heap::Pop() {
    PathSearchNode& top = *items[1];
    PathSearchNode& last = *items.back();
    items.pop_back();
    // When top was the only item, last is top itself and must not be put back.
    if (!IsEmpty()) SiftDown(1, last);
    top.heapIndex = 0;
    return top;
}

void PathSearch::Heap::Update(PathSearchNode& node) {
    const size_t place = node.heapIndex;
    if (place == 0) return Push(node);
    if (place > 1 && node.f < items[place / 2]->f) return SiftUp(place, node);
    SiftDown(place, node);
}

void PathSearch::Heap::SiftUp(size_t place, PathSearchNode& node) {
    for (; place > 1 && node.f < items[place / 2]->f; place /= 2)
        Put(place, *items[place / 2]);
    Put(place, node);
}

void PathSearch::Heap::SiftDown(size_t place, PathSearchNode& node) {
    for (size_t child; (child = 2 * place) < items.size(); place = child) {
        // The lesser child has to rise, or it would end up below its greater sibling.
        if (child + 1 < items.size() && items[child + 1]->f < items[child]->f) child++;
        if (!(items[child]->f < node.f)) break;
        Put(place, *items[child]);
    }
    Put(place, node);
}
