#pragma once

// What somebody wants of a search for a way (PathCache.h), and what it found for him.
//
// A search can bring several results, each by a way of its own: to the goal, to the first node beyond a distance, to
// the one nearest to the goal, to the one farthest from it.
//
// Nodes belong to maps, and maps are there only while a search runs. So a finder keeps the ids of start and goal, and
// looks the nodes up at the beginning of each search.

#include <array>
#include <cfloat>
#include <cmath>

#include "client/physics/paths/Path.h"
#include "client/physics/paths/PathMap.h"
#include "core/HashTable.h"

class PathCache;

namespace path_kind {
constexpr uint32_t ToGoal = 0x1;
constexpr uint32_t BeyondLimit = 0x2;
constexpr uint32_t Nearest = 0x4;
constexpr uint32_t Farthest = 0x8;
}  // namespace path_kind

// As scripts know it.
enum class PathCode : int32_t { Ready = 0, Found = 1, GoalMissing = 2, StartMissing = 3, NothingFound = 100 };

// A node of a map as a search has reached it.
struct PathSearchNode {
    float f = 0;  // the next one to go on from has the least
    float g = 0;  // cost from the start
    float h = 0;  // guess of what is left
    const PathSearchNode* parent = nullptr;
    const PathMapNode* node = nullptr;
    const PathLink* link = nullptr;  // by which it was reached; null at the start
    uint32_t heapIndex = 0;          // 0 while it is not in the heap
    PathSearchNode* next = nullptr;  // in its bucket
};

using PathTable = PackableHashTable<uint32_t, Path>;

class PathFinder : public PackObj {
public:
    enum Filter : uint32_t { OnlyGuarded = 0x1, OnlyUnguarded = 0x2 };

    Position start, goal;
    uint32_t resultKinds = 0;  // path_kind
    uint32_t reserved = 0;
    uint32_t candidateFilter = 0;  // which nodes can be results
    uint32_t maxIterations = 300;
    float agentHeight = PathNodeData::NoLimit;
    float agentWidth = PathNodeData::NoLimit;

    // True when there is such a node. No goal is a goal, too.
    bool SetStartNode(uint32_t id);
    bool SetGoalNode(uint32_t id);
    bool SetStart(const Position& place);
    bool SetGoal(const Position& place);
    void SetAgentHeight(float metres) { agentHeight = ToSizeClass(metres); }
    void SetAgentWidth(float metres) { agentWidth = ToSizeClass(metres); }

    uint32_t StartId() const { return startId; }
    uint32_t GoalId() const { return goalId; }
    // By kind, until the next search.
    const PathTable& Results() const { return results; }

    // --- for the search ---
    virtual void Begin(PathCache& maps);
    virtual PathCode Validate() const = 0;
    virtual void InitStart(PathSearchNode& first) const = 0;
    // Notes the node where it is a result; true when the search is to end with it.
    virtual bool IsGoal(const PathSearchNode& reached) = 0;
    virtual bool AcceptLink(const PathMapNode& from, const PathLink& link, const PathMapNode& to) const = 0;
    virtual float LinkCost(const PathLink& link, const PathMapNode& to) const = 0;
    virtual float Heuristic(const PathMapNode& node) const = 0;
    virtual float ComputeF(const PathSearchNode& reached) const = 0;
    virtual bool IsRandomized() const = 0;
    void BuildResults();
    const PathMapNode* StartNode() const { return startNode; }

    bool Serialize(PackCursor& cursor) override;

protected:
    static float ToSizeClass(float metres);
    static constexpr size_t KindCount = 4;
    const PathSearchNode*& Candidate(uint32_t kind);

    uint32_t startId = 0, goalId = 0;
    const PathMapNode* startNode = nullptr;
    const PathMapNode* goalNode = nullptr;

private:
    std::array<const PathSearchNode*, KindCount> candidates{};  // by the kind's bit
    PathTable results{4};
};

class PathFinder_Normal final : public PathFinder {
public:
    float distanceLimit = FLT_MAX;  // for path_kind::BeyondLimit
    float costLimit = 300;
    uint32_t maxNodeClass = 1;
    uint32_t checkClearance = 1;
    uint32_t heedsGuards = 1;
    uint32_t restrictBlock = 0;
    uint32_t block = 0;      // the upper half of its cells' ids
    float randomFactor = 0;  // 0: the same way every time
    uint32_t inverted = 0;   // the longest way

    void Begin(PathCache& maps) override;
    PathCode Validate() const override;
    void InitStart(PathSearchNode& first) const override;
    bool IsGoal(const PathSearchNode& reached) override;
    bool AcceptLink(const PathMapNode& from, const PathLink& link, const PathMapNode& to) const override;
    float LinkCost(const PathLink& link, const PathMapNode& to) const override;
    float Heuristic(const PathMapNode& node) const override;
    float ComputeF(const PathSearchNode& reached) const override {
        const float sum = reached.g + reached.h;
        return inverted ? -sum : sum;
    }
    bool IsRandomized() const override { return randomFactor > 0 && std::isfinite(randomFactor); }

    bool Serialize(PackCursor& cursor) override;

private:
    float bestNear = FLT_MAX, bestFar = -FLT_MAX;
};
