/*
 * Holds what a search is asked for, steers it and turns its outcome into paths. Setters keep ids;
 * Begin looks up their nodes and empties the candidates, and has to come before Validate,
 * Heuristic and IsGoal, which read them. IsGoal notes one candidate for each kind of result while
 * nodes are reached, and BuildResults walks back from these to the start. Node pointers belong to
 * the maps of the search, so results carry ids and places instead.
 */
#include "client/physics/paths/PathFinder.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "client/physics/paths/PathCache.h"
#include "core/PackFields.h"
#include "core/Random.h"

// --- what is asked for ----------------------------------------------------------------------------------------------

bool PathFinder::SetStartNode(uint32_t id) {
    // The id is kept even if no such node exists, and `start`, which is copied into each result,
    // stays as it was.
    startId = id;
    return PathCache::HasNode(id);
}

bool PathFinder::SetGoalNode(uint32_t id) {
    goalId = id;
    // 0 stands for no goal and is accepted; Validate refuses it only if a path to the goal is
    // wanted.
    return id == 0 || PathCache::HasNode(id);
}

bool PathFinder::SetStart(const Position& place) {
    start = place;
    startId = PathCache::NodeIdAtPosition(place);
    return startId != 0;
}

bool PathFinder::SetGoal(const Position& place) {
    goal = place;
    goalId = PathCache::NodeIdAtPosition(place);
    return goalId != 0;
}

// A little less than a whole number, which maps tell as enough.
float PathFinder::ToSizeClass(float metres) {
    // For example, 1.3 becomes 0.9, 2.5 becomes 2.9, and 7 is held at 4.9. A size of 1.9 thus fits
    // room told as 2, even if that number is slightly off.
    return std::clamp(std::floor(metres + 0.5f), 1.0f, 5.0f) - 0.1f;
}

void PathFinder::Begin(PathCache& maps) {
    startNode = startId ? maps.GetNode(startId) : nullptr;
    goalNode = goalId ? maps.GetNode(goalId) : nullptr;
    candidates = {};
}

const PathSearchNode*& PathFinder::Candidate(uint32_t kind) {
    // The kind must be a single bit: 4 gives index 2, the same numbering as in BuildResults.
    return candidates[static_cast<size_t>(std::countr_zero(kind))];
}

void PathFinder::BuildResults() {
    results.Clear();
    for (size_t i = 0; i < KindCount; i++) {
        const uint32_t kind = 1u << i;
        if (!candidates[i] || !(resultKinds & kind)) continue;
        Path path;
        path.start = start;
        path.end = goal;
        path.distance = candidates[i]->g;
        for (const PathSearchNode* reached = candidates[i]; reached; reached = reached->parent) {
            path.nodes.push_back(reached->node->id);
            // A node reached by no link adds no portal, which leaves the start without one.
            if (reached->link) path.waypoints.push_back(reached->link->PortalRay(agentWidth));
        }
        std::ranges::reverse(path.nodes);
        std::ranges::reverse(path.waypoints);
        path.startNode = path.nodes.front();
        path.endNode = path.nodes.back();
        results.Set(kind, std::move(path));
    }
    // Nobody has them after the search.
    candidates = {};
    startNode = goalNode = nullptr;
}

bool PathFinder::Serialize(PackCursor& cursor) {
    return PackFields(cursor, start, startId, goalId, agentHeight, agentWidth, resultKinds, reserved, candidateFilter,
                      maxIterations, results);
}

// --- the ordinary finder --------------------------------------------------------------------------------------------

void PathFinder_Normal::Begin(PathCache& maps) {
    // The first node that passes the filters beats both of these limits, so each search starts
    // afresh.
    PathFinder::Begin(maps);
    bestNear = FLT_MAX;
    bestFar = -FLT_MAX;
}

PathCode PathFinder_Normal::Validate() const {
    if (!startNode) return PathCode::StartMissing;
    return resultKinds & path_kind::ToGoal && !goalNode ? PathCode::GoalMissing : PathCode::Ready;
}

void PathFinder_Normal::InitStart(PathSearchNode& first) const {
    first.h = Heuristic(*first.node);
    first.f = ComputeF(first);
}

bool PathFinder_Normal::IsGoal(const PathSearchNode& reached) {
    // This comes before any candidate is noted, so a node past the cost limit becomes no result.
    if (reached.g > costLimit) return true;
    const bool isGuarded = reached.node->data.isGuarded != 0;
    if ((candidateFilter & OnlyGuarded && !isGuarded) || (candidateFilter & OnlyUnguarded && isGuarded)) return false;
    if (resultKinds & path_kind::Nearest && reached.h < bestNear) {
        bestNear = reached.h;
        Candidate(path_kind::Nearest) = &reached;
    }
    if (resultKinds & path_kind::Farthest && reached.h > bestFar) {
        bestFar = reached.h;
        Candidate(path_kind::Farthest) = &reached;
    }
    const auto endsWith = [&](uint32_t kind, bool isReached) {
        if (!(resultKinds & kind) || !isReached) return false;
        Candidate(kind) = &reached;
        return true;
    };
    // The order matters: a goal past the distance limit is noted as BeyondLimit alone if that kind
    // is wanted.
    return endsWith(path_kind::BeyondLimit, reached.g > distanceLimit) ||
           endsWith(path_kind::ToGoal, reached.node->id == goalId);
}

bool PathFinder_Normal::AcceptLink(const PathMapNode& from, const PathLink& link, const PathMapNode& to) const {
    constexpr float Any = PathNodeData::NoLimit;
    const auto exceeds = [](float size, float room) { return size != Any && room != Any && size > room; };
    if (maxNodeClass < to.data.nodeClass) return false;
    // Only the step from unguarded to guarded is refused; whoever starts among guards may move on.
    if (heedsGuards && !from.data.isGuarded && to.data.isGuarded) return false;
    // From a narrow node no size is checked, so that somebody who stands in one can get out.
    if (checkClearance && !from.data.isNarrow) {
        if (to.data.isNarrow || exceeds(agentHeight, to.data.clearance) || exceeds(agentWidth, link.widthMax) ||
            exceeds(agentHeight, link.height))
            return false;
    }
    return !restrictBlock || to.location.cellId >> LandDefs::BlockShift == block;
}

float PathFinder_Normal::LinkCost(const PathLink& link, const PathMapNode& to) const {
    // Both factors multiply: a link of cost 10 to a guarded, narrow node costs 40, or 2.5 when
    // inverted.
    const float factor = inverted ? 0.5f : 2.0f;
    float cost = link.cost;
    if (to.data.isGuarded) cost *= factor;
    if (to.data.isNarrow) cost *= factor;
    return IsRandomized() ? cost * RandomFloat(0, randomFactor) : cost;
}

float PathFinder_Normal::Heuristic(const PathMapNode& node) const {
    // Without a goal the estimate is 0 everywhere unless randomized, and Nearest and Farthest then
    // both keep the first node that passes.
    if (!goalNode) return IsRandomized() ? RandomFloat(0, randomFactor) : 0;
    const CellOrigin &from = node.location, &to = goalNode->location;
    // Origins count from their own block, so the offset between blocks is added before they are
    // compared.
    const float distance = (to.origin + LandDefs::BlockOffset(from.cellId, to.cellId) - from.origin).Length();
    return IsRandomized() ? distance * RandomFloat(0, randomFactor) : distance;
}

bool PathFinder_Normal::Serialize(PackCursor& cursor) {
    return PathFinder::Serialize(cursor) &&
           PackFields(cursor, bestNear, bestFar, distanceLimit, costLimit, maxNodeClass, checkClearance, heedsGuards,
                      restrictBlock, block, randomFactor, inverted);
}
