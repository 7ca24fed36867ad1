/*
 * Hands out the nodes of path maps in two ways. During a search, LoadMap holds the maps it fetched
 * in `maps`, so node pointers stay good until FindPath clears them. The static questions hold a
 * map for one answer and copy out what they need.
 */
#include "client/physics/paths/PathCache.h"

#include "client/data/FetchData.h"

PathCode PathCache::FindPath(PathFinder& finder) {
    const PathCode code = search.Run(finder, *this);
    maps.clear();
    return code;
}

const PathMap* PathCache::LoadMap(DataID id) {
    for (const Loaded& each : maps) {
        if (each.id == id) return each.map.Get();
    }
    // A null handle is kept too, so a block without a map is fetched once in a search. The pointer
    // returned is to the map, not to the entry, and survives growth of the vector.
    return maps.emplace_back(Loaded{id, FetchData<PathMap>(id)}).map.Get();
}

// Calls `use` with the node while its map is there.
template <class Use>
static bool WithNode(uint32_t id, Use use) {
    const auto map = id ? FetchData<PathMap>(PathMap::IdForCell(id)) : RefHandle<PathMap>();
    const PathMapNode* const node = map ? map->FindNode(id) : nullptr;
    if (node) use(*node);
    return node != nullptr;
}

bool PathCache::HasNode(uint32_t id) {
    return WithNode(id, [](const PathMapNode&) {});
}

uint32_t PathCache::NodeIdAtPosition(const Position& place) {
    const auto map = place.cellId ? FetchData<PathMap>(PathMap::IdForCell(place.cellId)) : RefHandle<PathMap>();
    const PathMapNode* const node = map ? map->NodeAtPosition(place) : nullptr;
    return node ? node->id : 0;
}

bool PathCache::GetNodeData(uint32_t id, PathNodeData& out) {
    return WithNode(id, [&out](const PathMapNode& node) { out = node.data; });
}

bool PathCache::GetNodePlacement(uint32_t id, CellOrigin& out) {
    return WithNode(id, [&out](const PathMapNode& node) { out = node.location; });
}

bool PathCache::DumpMap(uint32_t cellId, PString& text) {
    const auto map = FetchData<PathMap>(PathMap::IdForCell(cellId));
    if (map) map->Dump(text);
    return map.Get() != nullptr;
}
