/*
 * Checks, searches and edits one node in memory, keeping entries and children in step; the edits
 * don't test for room, so the caller must.
 */
#include "client/data/file/DatBTreeNode.h"

#include <algorithm>

bool DatBTreeNode::IsSound() const {
    // Has to come first, since count bounds the scan of children.
    if (count > MostEntries) return false;
    return IsLeaf() || std::find(children, children + count + 1, 0u) == children + count + 1;
}

bool DatBTreeNode::IsInOrder() const {
    // In 64 bits `below` can be 2^32, so id 0xFFFFFFFF still passes; with `above` at 0, id 0
    // fails.
    uint64_t last = above;
    for (uint32_t i = 0; i < count; last = entries[i++].fileId) {
        if (entries[i].fileId <= last) return false;
    }
    return last < below;
}

uint32_t DatBTreeNode::Search(uint32_t fileId) const {
    const DatDirEntry* const found = std::lower_bound(
        entries, entries + count, fileId, [](const DatDirEntry& entry, uint32_t id) { return entry.fileId < id; });
    return static_cast<uint32_t>(found - entries);
}

void DatBTreeNode::InsertEntry(uint32_t index, const DatDirEntry& entry, uint32_t right) {
    std::move_backward(entries + index, entries + count, entries + count + 1);
    std::move_backward(children + index + 1, children + count + 1, children + count + 2);
    entries[index] = entry;
    children[index + 1] = right;
    count++;
}

void DatBTreeNode::RemoveEntryAt(uint32_t index) {
    std::move(entries + index + 1, entries + count, entries + index);
    std::move(children + index + 2, children + count + 1, children + index + 1);
    count--;
}

void DatBTreeNode::PrependEntry(const DatDirEntry& entry, uint32_t left) {
    const uint32_t first = children[0];
    // The old first child lands behind the new entry, at children[1].
    InsertEntry(0, entry, first);
    children[0] = left;
}

void DatBTreeNode::RemoveFirstEntry() {
    // RemoveEntryAt drops children[1], so that child is saved to the front beforehand.
    children[0] = children[1];
    RemoveEntryAt(0);
}

void DatBTreeNode::AppendFrom(const DatBTreeNode& other, uint32_t start) {
    // Replaces the child behind the last entry. With 61 entries in `other` and `start` 31, entries
    // 31 to 60 and children 31 to 61 are copied.
    children[count] = other.children[start];
    for (uint32_t i = start; i < other.count; i++)
        AppendEntry(other.entries[i], other.children[i + 1]);
}
