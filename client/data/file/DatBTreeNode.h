#pragma once

// A node of the directory, as it is stored, and what is done to one alone.
//
// Entries ascend by file id, all distinct. A node with n entries that is no leaf has n + 1 children: child i leads to
// the ids below entry i, the last child to those above all entries. In a leaf every child is 0.

#include <span>

#include "client/data/file/DatFileLayout.h"

struct DatDirEntry {
    uint32_t fileId;
    uint32_t firstBlock;
    uint32_t length;
    uint32_t timeWritten;  // seconds since 1970
};

struct DatStoredNode {
    static constexpr uint32_t MostEntries = 61;
    static constexpr uint32_t LeastEntries = 30;  // of every node but the root

    uint32_t children[MostEntries + 1];
    uint32_t count;
    DatDirEntry entries[MostEntries];
};
static_assert(sizeof(DatStoredNode) == 1228);

class DatBTreeNode : public DatStoredNode {
public:
    static constexpr uint64_t EndOfIds = uint64_t{UINT32_MAX} + 1;

    DatChain chain;  // where the node is stored
    // Between these two lie its ids. Known of the root, and of others when they were asked for as somebody's children.
    uint64_t above = 0, below = EndOfIds;

    DatBTreeNode() : DatStoredNode{} {}

    // The chain's first block, by which the node is known; 0 for a node that is not stored yet.
    uint32_t Block() const { return chain.empty() ? 0 : chain.front(); }
    std::span<uint8_t> Stored() {
        return {reinterpret_cast<uint8_t*>(static_cast<DatStoredNode*>(this)), sizeof(DatStoredNode)};
    }
    // No entries and no children; the place stays.
    void Clear() { static_cast<DatStoredNode&>(*this) = {}; }
    bool IsLeaf() const { return children[0] == 0; }
    bool IsFull() const { return count == MostEntries; }
    // Whether it may lose an entry.
    bool HasSpare() const { return count > LeastEntries; }
    // False for bytes that no node has.
    bool IsSound() const;
    // Whether its ids ascend and lie where they are looked for.
    bool IsInOrder() const;

    // The index of the id's entry, or else of the entry before which it belongs and of the child that leads on to it.
    uint32_t Search(uint32_t fileId) const;
    bool HasAt(uint32_t index, uint32_t fileId) const { return index < count && entries[index].fileId == fileId; }

    // `right` is the child behind the new entry, and in a leaf 0.
    void InsertEntry(uint32_t index, const DatDirEntry& entry, uint32_t right);
    // Removes the child behind the entry too.
    void RemoveEntryAt(uint32_t index);
    // With the child in front.
    void PrependEntry(const DatDirEntry& entry, uint32_t left);
    void RemoveFirstEntry();
    void AppendEntry(const DatDirEntry& entry, uint32_t right) { InsertEntry(count, entry, right); }
    // Appends the other node's entries from `start` on, with the child in front of them and those behind.
    void AppendFrom(const DatBTreeNode& other, uint32_t start);
};
