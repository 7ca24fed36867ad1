#pragma once

// The directory of a data file: a B-tree from a stored file's id to its chain of blocks.
//
// The nodes are chains of the same file. All leaves lie equally deep, and every node but the root is at least half
// full: an insertion splits the full nodes that it passes, a removal fills up the thin ones, by an entry of a neighbour
// or by joining both. Ids are compared unsigned; 0 is nobody's.
//
// The tree changes in steps, after each of which it is whole (DatBlockFile.h). A step that a dead program left with
// only its journal record is finished here, or undone if its data are lost: each step looks what was done already.
//
// Nothing is kept in memory that the file does not have. After a failure all of it is read again, and when the disk
// refuses even to restore the last whole state, the tree goes on as a reader of that state.

#include <optional>
#include <vector>

#include "client/data/file/DatBlockFile.h"
#include "client/data/file/DatNodeCache.h"
#include "client/data/file/DatRecentIdList.h"

class DatBTree {
public:
    using Bytes = std::span<const uint8_t>;

    DatBTree(DatFileHeader& ownersHeader, DatBlockFile& ownersBlocks) : header(ownersHeader), blocks(ownersBlocks) {}

    // An empty directory, in a new file.
    DatResult Create();
    DatResult Open(const DatJournalRecord& journal);
    void Shutdown();
    DatResult Flush() { return blocks.ClearJournal(); }

    // Null when there is no such file. The entry stays where it is until the next call; `holder` gets its node.
    const DatDirEntry* Lookup(uint32_t fileId, DatBTreeNode** holder = nullptr);

    // A file whose id is not in the tree yet.
    DatResult Insert(uint32_t fileId, Bytes bytes);
    // New contents for a file, whose entry Lookup has found in `node`.
    DatResult UpdateEntry(const DatBTreeNode& node, uint32_t fileId, Bytes bytes);
    // BadNode also when there is no such file.
    DatResult RemoveFile(uint32_t fileId);

    // Appends the ids of all files, node by node. False for an empty tree, or when some cannot be read.
    [[nodiscard]] bool CollectAll(std::vector<uint32_t>& ids);
    // The ids from `low` to `high`, both included, in no order. False when there are none, or some cannot be read.
    [[nodiscard]] bool CollectRange(std::vector<uint32_t>& ids, uint32_t low, uint32_t high);

    // Both do nothing where the header has no use for the order of use. EvictOldest removes the file that was used
    // longest ago.
    void TouchFile(uint32_t fileId);
    [[nodiscard]] bool EvictOldest();

    // The free blocks that a removal needs for its logs, and an insertion beside those for the file itself.
    uint32_t BlocksToRemove() const;
    uint32_t BlocksToInsert() const;

private:
    // Some damaged directories lead in rings. No whole one is so deep.
    static constexpr int DeepestLeaf = 16;

    struct Place {
        DatBTreeNode* node = nullptr;
        uint32_t index = 0;
    };
    struct Collection {
        std::vector<uint32_t>& ids;
        uint32_t low, high;
        uint32_t nodesLeft;
    };

    // Null when the node cannot be read or is none.
    DatBTreeNode* GetNode(uint32_t block);
    // For changes: null also when the child's ids are not where they belong. Much of a damaged directory can still be
    // read, but a change would make it worse.
    DatBTreeNode* GetChild(const DatBTreeNode& node, uint32_t index);
    DatResult WriteNode(DatBTreeNode& node) { return blocks.WriteChain(node.Stored(), node.chain); }
    void Start();
    // Reads everything again when an operation has failed.
    DatResult Settle(DatResult result);
    DatResult ReplayJournal(const DatJournalRecord& record);

    // The steps, each by its record.
    DatResult RunStep(const DatJournalRecord& record, Bytes bytes = {});
    DatResult Perform(const DatJournalRecord& record, Bytes bytes);
    DatResult InsertIntoLeaf(const DatJournalRecord& record, Bytes bytes);
    DatResult RemoveFromLeaf(const DatJournalRecord& record);
    DatResult ReplaceWithNeighbour(const DatJournalRecord& record);
    DatResult MergeChildren(const DatJournalRecord& record);
    DatResult PointAtNewChain(const DatJournalRecord& record, Bytes bytes);
    DatResult SplitChild(const DatJournalRecord& record);
    DatResult BorrowFromSibling(const DatJournalRecord& record);
    void ReleaseFile(const DatDirEntry& entry);

    DatResult InsertFile(uint32_t fileId, Bytes bytes);
    DatJournalRecord SplitRecord(const DatBTreeNode& parent, uint32_t index) const;
    DatResult GrowRoot();

    DatResult Remove(uint32_t fileId);
    DatResult RemoveInner(uint32_t fileId, Place place);
    // The id's entry, below `from`. Every node on the way to it can spare an entry then.
    DatResult FindForRemove(uint32_t fileId, DatBTreeNode& from, Place& out);
    DatResult Refill(const DatBTreeNode& parent, uint32_t index, const DatBTreeNode& child);
    DatResult Merge(const DatBTreeNode& parent, uint32_t separator);
    bool FindEdgeKey(const DatBTreeNode& from, bool isLargest, uint32_t& fileId);

    bool Collect(uint32_t block, int depth, Collection& out);

    DatFileHeader& header;
    DatBlockFile& blocks;
    DatBTreeNode root;
    DatNodeCache cache;
    std::optional<DatRecentIdList> recent;
    bool isReplaying = false;
};
