#pragma once

// Finds ways over the path maps. A search loads the map of each block that it comes to, and lets all of them go at its
// end; the data layer keeps what was used lately.

#include <vector>

#include "client/physics/paths/PathSearch.h"

class PathCache {
public:
    // The finder has the results.
    PathCode FindPath(PathFinder& finder);
    const PathSearch::Statistics& LastSearch() const { return search.Last(); }

    // --- for the search ---
    // Null when there is no such node, or no map of its block.
    const PathMapNode* GetNode(uint32_t id) {
        const PathMap* const map = LoadMap(PathMap::IdForCell(id));
        return map ? map->FindNode(id) : nullptr;
    }

    // --- questions without a search ---
    static bool HasNode(uint32_t id);
    // 0 where nobody walks.
    static uint32_t NodeIdAtPosition(const Position& place);
    // False when there is no such node.
    static bool GetNodeData(uint32_t id, PathNodeData& out);
    static bool GetNodePlacement(uint32_t id, CellOrigin& out);
    // The map of a block, as a text.
    static bool DumpMap(uint32_t cellId, PString& text);

private:
    const PathMap* LoadMap(DataID id);

    struct Loaded {
        DataID id;
        RefHandle<PathMap> map;  // null when there is none, which is not asked again
    };
    std::vector<Loaded> maps;
    PathSearch search;
};
