/*
 * Finds nodes through hash chains of byte indices and reuses the place with the smallest lastUse.
 * PlaceOf returns the link itself, so Add can hang a node on it and Remove can bypass one. The
 * clock starts at 1, which leaves 0 to empty places, and those are taken first.
 */
#include "client/data/file/DatNodeCache.h"

#include <algorithm>

void DatNodeCache::Clear() {
    blocks.fill(0);
    first.fill(None);
    next.fill(None);
    lastUse.fill(0);
    clock = 1;
}

uint8_t& DatNodeCache::PlaceOf(uint32_t block) {
    uint8_t* place = &first[block * 0x9E3779B9 >> 24];
    while (*place != None && blocks[*place] != block)
        place = &next[*place];
    return *place;
}

DatBTreeNode* DatNodeCache::Find(uint32_t block) {
    const uint8_t index = PlaceOf(block);
    if (index == None) return nullptr;
    lastUse[index] = clock++;
    return &nodes[index];
}

DatBTreeNode& DatNodeCache::Add(uint32_t block) {
    const auto oldest = static_cast<uint8_t>(std::min_element(lastUse.begin(), lastUse.end()) - lastUse.begin());
    // Must come before PlaceOf(block): unhooking changes links, and it leaves next[oldest] at
    // None, ready to end the new chain.
    if (blocks[oldest] != 0) Remove(blocks[oldest]);
    PlaceOf(block) = oldest;
    blocks[oldest] = block;
    lastUse[oldest] = clock++;
    return nodes[oldest];
}

void DatNodeCache::Remove(uint32_t block) {
    uint8_t& place = PlaceOf(block);
    const uint8_t index = place;
    if (index == None) return;
    place = next[index];
    next[index] = None;
    blocks[index] = 0;
    lastUse[index] = 0;
}
