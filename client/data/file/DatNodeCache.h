#pragma once

// The nodes of a directory that were used last, found by their block through a hash.
//
// A node that is not there takes the place of the one that was used longest ago. So a node stays where it is while
// fewer than Capacity others are asked for.

#include <array>
#include <cstdint>
#include <memory>

#include "client/data/file/DatBTreeNode.h"

class DatNodeCache {
public:
    static constexpr uint32_t Capacity = 100;

    DatNodeCache() { Clear(); }

    // Null when the node is not there.
    DatBTreeNode* Find(uint32_t block);
    // A place for a node that is not there yet; its contents are old.
    DatBTreeNode& Add(uint32_t block);
    void Remove(uint32_t block);
    void Clear();

private:
    static constexpr uint8_t None = 0xFF;

    // The place that names the block's node, or the end of its chain.
    uint8_t& PlaceOf(uint32_t block);

    std::unique_ptr<DatBTreeNode[]> nodes = std::make_unique<DatBTreeNode[]>(Capacity);
    std::array<uint32_t, Capacity> blocks;  // of the nodes, 0 where there is none
    std::array<uint64_t, Capacity> lastUse;
    std::array<uint8_t, Capacity> next;  // in the chain of the same hash
    std::array<uint8_t, 256> first;      // by hash
    uint64_t clock;
};
