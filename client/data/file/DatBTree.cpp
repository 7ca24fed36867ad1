/*
 * Keeps the directory of a data file as a B-tree that leads from a file id to its first block,
 * length and time. Create or Open comes first; the root is then held apart from the cache of other
 * nodes. A change is cut into steps, each described by a journal record and run between BeginStep
 * and CommitStep. Perform also serves to replay a record, so the steps compare the nodes with the
 * record to see what is already done. Insert, UpdateEntry and RemoveFile pass their result through
 * Settle, which reloads the tree after a failure.
 */
#include "client/data/file/DatBTree.h"

#include <algorithm>

#include "core/CalendarTime.h"

namespace {

constexpr uint32_t Least = DatStoredNode::LeastEntries;
constexpr uint32_t NodeSize = sizeof(DatStoredNode);

// Behind the last entry stands what an earlier one left.
uint32_t EntryIdAt(const DatBTreeNode& node, uint32_t index) {
    // The index may equal the count, because the last child has no entry to its right. What stands
    // there means nothing, but Refill records it and BorrowFromSibling compares it with the same
    // slot.
    return index < DatStoredNode::MostEntries ? node.entries[index].fileId : 0;
}

}  // namespace

// Makes a tree of one empty root. The step is committed as Blocks, for which a replay has nothing
// to do.
DatResult DatBTree::Create() {
    Start();
    blocks.BeginStep();
    DatResult result = blocks.TakeChain(NodeSize, root.chain);
    if (result == DatResult::Ok) result = WriteNode(root);
    header.rootBlock = root.Block();
    return result == DatResult::Ok ? blocks.CommitStep({DatStep::Blocks}) : result;
}

DatResult DatBTree::Open(const DatJournalRecord& journal) {
    Start();
    const DatBTreeNode* const stored = GetNode(header.rootBlock);
    if (!stored) return DatResult::BadNode;
    root = *stored;
    // The root lives in its own member. A second copy in the cache would go stale with the first
    // change to the root.
    cache.Remove(root.Block());
    return journal.kind == DatStep::None ? DatResult::Ok : ReplayJournal(journal);
}

void DatBTree::Start() {
    Shutdown();
    if (header.keepsRecent) recent.emplace(header, blocks);
}

void DatBTree::Shutdown() {
    root = {};
    cache.Clear();
    recent.reset();
}

// A failed step leaves nodes and header half changed in memory, so everything is loaded again and
// the journal replayed. If that fails as well, the file is made read-only and loaded once more.
// The caller gets the first failure even when the restoring succeeds.
DatResult DatBTree::Settle(DatResult result) {
    if (result == DatResult::Ok) return result;
    const auto restore = [this] {
        DatJournalRecord journal;
        const DatResult reloaded = blocks.Reload(journal);
        return reloaded == DatResult::Ok ? Open(journal) : reloaded;
    };
    if (restore() != DatResult::Ok && blocks.MakeReadOnly() == DatResult::Ok) (void)restore();
    return result;
}

// While isReplaying is set, GetChild accepts children whose ids are out of order, and chains are
// freed with that flag.
DatResult DatBTree::ReplayJournal(const DatJournalRecord& record) {
    isReplaying = true;
    const DatResult result = RunStep(record);
    isReplaying = false;
    return result;
}

DatBTreeNode* DatBTree::GetNode(uint32_t block) {
    // A root that has just been emptied must not answer for block 0.
    if (block == root.Block() && block != 0) return &root;
    if (DatBTreeNode* known = cache.Find(block)) return known;
    // The place in the cache is taken before the read and given back when the node is bad;
    // otherwise the next Find would hand out the damaged node.
    DatBTreeNode& node = cache.Add(block);
    if (!blocks.ReadChain(node.Stored(), block, &node.chain) || !node.IsSound()) {
        cache.Remove(block);
        return nullptr;
    }
    // Some writers leave what was there before behind the first 0.
    if (node.IsLeaf()) std::ranges::fill(node.children, 0);
    // The widest bounds, since a block number alone does not tell the parent. GetChild narrows
    // them.
    node.above = 0;
    node.below = DatBTreeNode::EndOfIds;
    return &node;
}

// A step that was cut short may have left ids where they were.
DatBTreeNode* DatBTree::GetChild(const DatBTreeNode& node, uint32_t index) {
    // With entries 10 and 20, child 1 gets the bounds 10 and 20, while child 0 takes its lower
    // bound from the parent and child 2 its upper one. An index past the count gives null, and so
    // does a child that leads back to the root.
    DatBTreeNode* const child = index <= node.count ? GetNode(node.children[index]) : nullptr;
    if (!child || child == &root) return nullptr;
    child->above = index > 0 ? node.entries[index - 1].fileId : node.above;
    child->below = index < node.count ? node.entries[index].fileId : node.below;
    return isReplaying || child->IsInOrder() ? child : nullptr;
}

// Goes down by block numbers without the order check of GetChild; the limit on depth ends a walk
// through nodes that form a ring. The entry lies in the root or in a cached node, so it should be
// copied before other nodes are loaded.
const DatDirEntry* DatBTree::Lookup(uint32_t fileId, DatBTreeNode** holder) {
    if (fileId == 0) return nullptr;
    DatBTreeNode* node = &root;
    for (int depth = 0; node && depth < DeepestLeaf; depth++) {
        const uint32_t index = node->Search(fileId);
        if (node->HasAt(index, fileId)) {
            if (holder) *holder = node;
            return &node->entries[index];
        }
        if (node->IsLeaf()) return nullptr;
        node = GetNode(node->children[index]);
    }
    return nullptr;
}

// Nothing is committed after a failure, and the nodes already changed in memory stay changed.
// Whoever starts a step must therefore let the result reach Settle.
DatResult DatBTree::RunStep(const DatJournalRecord& record, Bytes bytes) {
    blocks.BeginStep();
    const DatResult result = Perform(record, bytes);
    return result == DatResult::Ok ? blocks.CommitStep(record) : result;
}

// The values of a record count from 1: in the record that InsertFile builds, record[1] is the file
// id, record[4] the head of the free blocks and record[7] the count of the leaf.
DatResult DatBTree::Perform(const DatJournalRecord& record, Bytes bytes) {
    switch (record.kind) {
        case DatStep::None:
        case DatStep::Blocks: return DatResult::Ok;
        case DatStep::Add:
            // Its writer wants nothing undone, but the list's first blocks may have lost their marks.
            return record[4] == header.freeHead ? blocks.ReturnChain(record[4]) : DatResult::Ok;
        case DatStep::Insert: return InsertIntoLeaf(record, bytes);
        case DatStep::RemoveFromLeaf: return RemoveFromLeaf(record);
        case DatStep::Replace: return ReplaceWithNeighbour(record);
        case DatStep::Merge: return MergeChildren(record);
        case DatStep::Update: return PointAtNewChain(record, bytes);
        case DatStep::Split: return SplitChild(record);
        case DatStep::Borrow: return BorrowFromSibling(record);
        default: return DatResult::WriteFailed;
    }
}

DatResult DatBTree::InsertIntoLeaf(const DatJournalRecord& record, Bytes bytes) {
    const uint32_t fileId = record[1], chain = record[4];
    DatBTreeNode* const leaf = GetNode(record[6]);
    if (!leaf) return DatResult::BadNode;
    if (!leaf->IsLeaf()) return DatResult::NotInUse;
    // The record holds the count from before the step. If it says 5 and the leaf has 6, the entry
    // was written and nothing is left to do.
    if (leaf->count != record[7]) return DatResult::Ok;
    // The contents are not in the journal, so an insertion that did not reach the leaf cannot be
    // finished. Its blocks go back instead.
    if (isReplaying) return blocks.ReturnChain(chain);

    const DatResult result = blocks.AllocateChain(record, bytes, chain);
    if (result != DatResult::Ok) return result;
    const auto now = static_cast<uint32_t>(TimeNowSeconds());
    leaf->InsertEntry(leaf->Search(fileId), {fileId, chain, static_cast<uint32_t>(bytes.size()), now}, 0);
    const DatResult listed = recent ? recent->Add(fileId) : DatResult::Ok;
    return listed == DatResult::Ok ? WriteNode(*leaf) : listed;
}

// The new contents go into fresh blocks before the old ones are given up.
DatResult DatBTree::PointAtNewChain(const DatJournalRecord& record, Bytes bytes) {
    const uint32_t fileId = record[1], index = record[3], oldChain = record[6], newChain = record[7];
    DatBTreeNode* const node = GetNode(record[2]);
    if (!node || !node->HasAt(index, fileId)) return DatResult::BadNode;
    DatDirEntry& entry = node->entries[index];
    // The entry tells how far the step came. If it does not name the new chain, the old contents
    // still count and the new blocks go back; if it does, only the old chain remains to be freed,
    // and its length is no longer known.
    if (isReplaying && entry.firstBlock != newChain) return blocks.ReturnChain(newChain);
    if (isReplaying) return blocks.FreeChain(oldChain, DatBlockFile::AnyLength, true);

    DatResult result = blocks.AllocateChain(record, bytes, newChain);
    if (result != DatResult::Ok) return result;
    // A copy, because entry refers into the node and is overwritten next, while the old chain is
    // still to be freed.
    const DatDirEntry old = entry;
    entry = {fileId, newChain, static_cast<uint32_t>(bytes.size()), static_cast<uint32_t>(TimeNowSeconds())};
    result = WriteNode(*node);
    ReleaseFile(old);
    TouchFile(fileId);
    return result;
}

// A damaged chain stays where it is: better blocks that nobody has than blocks that two have.
void DatBTree::ReleaseFile(const DatDirEntry& entry) {
    (void)blocks.FreeChain(entry.firstBlock, entry.length, isReplaying);
}

DatResult DatBTree::RemoveFromLeaf(const DatJournalRecord& record) {
    const uint32_t fileId = record[1], index = record[3];
    DatBTreeNode* const leaf = GetNode(record[2]);
    if (!leaf || !leaf->IsLeaf()) return DatResult::BadNode;
    // The entry is gone already when a finished removal is replayed.
    if (!leaf->HasAt(index, fileId)) return DatResult::Ok;
    ReleaseFile(leaf->entries[index]);
    if (recent) recent->Remove(fileId);
    leaf->RemoveEntryAt(index);
    return WriteNode(*leaf);
}

DatResult DatBTree::ReplaceWithNeighbour(const DatJournalRecord& record) {
    const uint32_t fileId = record[1], otherId = record[2], index = record[5], leafIndex = record[6];
    DatBTreeNode* const node = GetNode(record[3]);
    DatBTreeNode* const leaf = GetNode(record[4]);
    if (!node || !leaf || !leaf->IsLeaf()) return DatResult::BadNode;
    // The node is written before the leaf, so between the two writes the neighbour stands in both
    // places and never in none. If the leaf no longer has it, both writes are done; if only the
    // node has changed, the leaf alone is left to do.
    if (!leaf->HasAt(leafIndex, otherId)) return DatResult::Ok;
    DatResult result = DatResult::Ok;
    if (node->HasAt(index, fileId)) {
        ReleaseFile(node->entries[index]);
        if (recent) recent->Remove(fileId);
        node->entries[index] = leaf->entries[leafIndex];
        result = WriteNode(*node);
    }
    leaf->RemoveEntryAt(leafIndex);
    return result == DatResult::Ok ? WriteNode(*leaf) : result;
}

DatResult DatBTree::MergeChildren(const DatJournalRecord& record) {
    // The parent was the root, and its only child has taken its place.
    if (root.Block() == record[2]) return blocks.FreeChain(record[1], NodeSize, isReplaying);
    const uint32_t rightBlock = record[3], separator = record[4];
    DatBTreeNode* const parent = GetNode(record[1]);
    DatBTreeNode* const left = GetNode(record[2]);
    if (!parent || !left) return DatResult::BadNode;
    // The parent loses its separator last, so a changed count means that the merge is complete.
    if (parent->count != record[5]) return DatResult::Ok;
    if (separator >= parent->count) return DatResult::BadNode;

    DatResult result = DatResult::Ok;
    // A full left node counts as one that has already taken in the separator and the right node,
    // and is not filled twice.
    if (!left->IsFull()) {
        const DatBTreeNode* const right = GetNode(rightBlock);
        if (!right || right == left || right->IsLeaf() != left->IsLeaf() ||
            left->count + 1 + right->count > DatStoredNode::MostEntries) {
            return DatResult::BadNode;
        }
        left->AppendEntry(parent->entries[separator], 0);
        left->AppendFrom(*right, 0);
        result = WriteNode(*left);
    }
    if (result == DatResult::Ok) result = blocks.FreeChain(rightBlock, NodeSize, isReplaying);
    if (result != DatResult::Ok) return result;
    cache.Remove(rightBlock);
    parent->RemoveEntryAt(separator);
    // A root that has lost its last entry is not written, since its only child replaces it below.
    if (parent != &root || root.count > 0) return WriteNode(*parent);

    // The tree loses a level.
    result = blocks.FreeChain(root.Block(), NodeSize, isReplaying);
    root = *left;
    // As a child, the node was bounded above by the separator. As the root it must admit all ids.
    root.below = DatBTreeNode::EndOfIds;
    header.rootBlock = root.Block();
    // Only after the copy, because left points into the cache.
    cache.Remove(root.Block());
    return result;
}

// If Least were 2, a full child with 10, 20, 30, 40 and 50 would give 40 and 50 to the new right
// node and 30 to the parent, and keep 10 and 20. The child is cut last: until the parent knows the
// right node, the upper entries can be reached only through the child.
DatResult DatBTree::SplitChild(const DatJournalRecord& record) {
    const uint32_t index = record[3], rightBlock = record[4];
    DatBTreeNode* const parent = GetNode(record[1]);
    DatBTreeNode* const child = parent ? GetChild(*parent, index) : nullptr;
    if (!child) return DatResult::BadNode;
    DatResult result = DatResult::Ok;
    if (parent->count == record[2]) {
        if (!child->IsFull() || parent->IsFull()) return DatResult::BadNode;
        // The record names the first free block. If that is still the head of the free blocks, the
        // right node has not been taken yet; otherwise a replay finds it already there.
        const bool isNew = rightBlock == header.freeHead;
        DatBTreeNode* const right = isNew ? &cache.Add(rightBlock) : GetNode(rightBlock);
        if (!right) return DatResult::BadNode;
        if (isNew) result = blocks.TakeChain(NodeSize, right->chain);
        right->Clear();
        right->AppendFrom(*child, Least + 1);
        if (result == DatResult::Ok) result = WriteNode(*right);
        parent->InsertEntry(index, child->entries[Least], rightBlock);
        if (result == DatResult::Ok) result = WriteNode(*parent);
    }
    // Also reached when the parent already had the new entry; then at most the cutting of the
    // child is left.
    if (result != DatResult::Ok || child->count == Least) return result;
    child->count = Least;
    return WriteNode(*child);
}

// Turns one entry through the parent, which keeps the order. With 10, 20, 30 in the left sibling,
// separator 40 and 50 in the child, 30 becomes the separator and the child holds 40 and 50. The
// sibling's outermost subtree moves along with the entry.
DatResult DatBTree::BorrowFromSibling(const DatJournalRecord& record) {
    const uint32_t index = record[3];
    const bool isLeft = record[6] != 0;
    DatBTreeNode* const parent = GetNode(record[1]);
    DatBTreeNode* const child = parent ? GetChild(*parent, index) : nullptr;
    // For index 0 the left index wraps round to the largest number, which GetChild refuses.
    DatBTreeNode* const sibling = parent ? GetChild(*parent, isLeft ? index - 1 : index + 1) : nullptr;
    if (!child || !sibling || sibling->count == 0 || child->IsFull() || child->IsLeaf() != sibling->IsLeaf()) {
        return DatResult::BadNode;
    }
    if (sibling->count != record[5]) return DatResult::Ok;

    const uint32_t last = sibling->count - 1;
    // Copied before the removal, which shifts or drops them.
    const DatDirEntry moved = sibling->entries[isLeft ? last : 0];
    const uint32_t movedChild = sibling->children[isLeft ? last + 1 : 0];
    if (isLeft) {
        sibling->RemoveEntryAt(last);
    } else {
        sibling->RemoveFirstEntry();
    }
    DatResult result = WriteNode(*sibling);
    if (EntryIdAt(*parent, index) == record[2]) {
        DatDirEntry& separator = parent->entries[isLeft ? index - 1 : index];
        if (child->count == record[4]) {
            if (isLeft) {
                child->PrependEntry(separator, movedChild);
            } else {
                child->AppendEntry(separator, movedChild);
            }
            if (result == DatResult::Ok) result = WriteNode(*child);
        }
        separator = moved;
        if (result == DatResult::Ok) result = WriteNode(*parent);
    }
    return result;
}

DatResult DatBTree::Insert(uint32_t fileId, Bytes bytes) {
    return Settle(InsertFile(fileId, bytes));
}

// Splits each full node before going down into it, so that a parent always has room for the entry
// that comes up, and the leaf for the new one. That is also why a full root is dealt with first.
// It does not look whether the id is there already; an existing file goes through UpdateEntry.
DatResult DatBTree::InsertFile(uint32_t fileId, Bytes bytes) {
    if (!root.IsInOrder()) return DatResult::BadNode;
    DatResult result = root.IsFull() ? GrowRoot() : DatResult::Ok;
    DatBTreeNode* node = &root;
    for (int moves = 0; result == DatResult::Ok && !node->IsLeaf(); moves++) {
        const uint32_t index = node->Search(fileId);
        DatBTreeNode* const child = GetChild(*node, index);
        // A level costs at most two moves, one to split and one to go down. More of them mean a
        // damaged tree.
        if (!child || moves > 2 * DeepestLeaf) return DatResult::BadNode;
        if (child->IsFull()) {
            result = RunStep(SplitRecord(*node, index));  // and look again: an entry came up
        } else {
            node = child;
        }
    }
    if (result == DatResult::Ok && recent) result = recent->MakeRoom(fileId);
    if (result != DatResult::Ok) return result;
    const auto length = static_cast<uint32_t>(bytes.size());
    // The record is built only now, because the splits take blocks and an earlier freeHead would
    // name the wrong chain.
    return RunStep({DatStep::Insert, {fileId, 0, 0, header.freeHead, length, node->Block(), node->count}}, bytes);
}

DatJournalRecord DatBTree::SplitRecord(const DatBTreeNode& parent, uint32_t index) const {
    return {DatStep::Split, {parent.Block(), parent.count, index, header.freeHead, header.freeCount}};
}

// The tree gains a level: a new root above the old one, which is split in the same step.
DatResult DatBTree::GrowRoot() {
    blocks.BeginStep();
    const uint32_t oldBlock = root.Block();
    // The old root becomes an ordinary node in the cache, where GetChild must find it when
    // SplitChild asks for child 0.
    cache.Add(oldBlock) = std::exchange(root, {});
    root.children[0] = oldBlock;
    DatResult result = blocks.TakeChain(NodeSize, root.chain);
    if (result != DatResult::Ok) return result;
    header.rootBlock = root.Block();
    // Made after TakeChain, since the right node takes the next free block. SplitChild is called
    // directly because RunStep would begin a second step.
    const DatJournalRecord record = SplitRecord(root, 0);
    result = SplitChild(record);
    return result == DatResult::Ok ? blocks.CommitStep(record) : result;
}

// The node must be the one that holds the id, as Lookup gives it by its holder. PointAtNewChain
// checks that before it changes anything.
DatResult DatBTree::UpdateEntry(const DatBTreeNode& node, uint32_t fileId, Bytes bytes) {
    const uint32_t index = node.Search(fileId);
    const uint32_t oldChain = node.entries[index].firstBlock;
    return Settle(RunStep({DatStep::Update, {fileId, node.Block(), index, 0, 0, oldChain, header.freeHead}}, bytes));
}

DatResult DatBTree::RemoveFile(uint32_t fileId) {
    return Settle(Remove(fileId));
}

// An entry in a leaf is simply taken out. One in an inner node is replaced by a neighbour from a
// leaf if a child beside it has an entry to spare; otherwise both children merge around it and the
// search goes on one level lower.
DatResult DatBTree::Remove(uint32_t fileId) {
    DatBTreeNode* from = &root;
    if (!root.IsInOrder()) return DatResult::BadNode;
    for (int moves = 0; moves < DeepestLeaf; moves++) {
        Place place;
        DatResult result = FindForRemove(fileId, *from, place);
        if (result != DatResult::Ok) return result;
        from = place.node;
        if (from->IsLeaf()) return RunStep({DatStep::RemoveFromLeaf, {fileId, from->Block(), place.index}});

        const DatBTreeNode* const left = GetChild(*from, place.index);
        const DatBTreeNode* const right = GetChild(*from, place.index + 1);
        if (!left || !right) return DatResult::BadNode;
        if (left->HasSpare() || right->HasSpare()) return RemoveInner(fileId, place);
        // If the root vanishes in this merge, from still holds, because the merged node is copied
        // into the same root member.
        result = Merge(*from, place.index);  // the entry goes down with it
        if (result != DatResult::Ok) return result;
    }
    return DatResult::BadNode;
}

// The largest id below the entry, or else the smallest above it, takes its place.
DatResult DatBTree::RemoveInner(uint32_t fileId, Place place) {
    const DatBTreeNode& node = *place.node;
    DatBTreeNode* side = GetChild(node, place.index);
    const bool isLeft = side->HasSpare();
    if (!isLeft) side = GetChild(node, place.index + 1);
    uint32_t otherId;
    if (!FindEdgeKey(*side, isLeft, otherId)) return DatResult::BadNode;
    Place leaf;
    // The search refills nodes on its way to the leaf. As side has an entry to spare, a merge
    // below it does not reach the node above, and place.index stays right.
    const DatResult result = FindForRemove(otherId, *side, leaf);
    if (result != DatResult::Ok) return result;
    return RunStep({DatStep::Replace, {fileId, otherId, node.Block(), leaf.node->Block(), place.index, leaf.index}});
}

bool DatBTree::FindEdgeKey(const DatBTreeNode& from, bool isLargest, uint32_t& fileId) {
    const DatBTreeNode* node = &from;
    for (int depth = 0; node && node->count > 0 && depth < DeepestLeaf; depth++) {
        if (node->IsLeaf()) {
            fileId = node->entries[isLargest ? node->count - 1 : 0].fileId;
            return true;
        }
        node = GetChild(*node, isLargest ? node->count : 0);
    }
    return false;
}

// Goes down only into children that have an entry to spare, refilling the others first, so that
// the leaf can lose an entry. An id that is not in the tree ends in BadNode, just as damage does.
DatResult DatBTree::FindForRemove(uint32_t fileId, DatBTreeNode& from, Place& out) {
    DatBTreeNode* node = &from;
    for (int moves = 0; moves < 2 * DeepestLeaf; moves++) {
        const uint32_t index = node->Search(fileId);
        out = {node, index};
        if (node->HasAt(index, fileId)) return DatResult::Ok;
        DatBTreeNode* const child = node->IsLeaf() ? nullptr : GetChild(*node, index);
        if (!child) return DatResult::BadNode;
        // A node without entries has no second child to borrow from or merge with, so the walk
        // just goes on.
        if (child->HasSpare() || node->count == 0) {
            node = child;
            continue;
        }
        const DatResult result = Refill(*node, index, *child);  // and look again: entries have moved
        if (result != DatResult::Ok) return result;
    }
    return DatResult::BadNode;
}

DatResult DatBTree::Refill(const DatBTreeNode& parent, uint32_t index, const DatBTreeNode& child) {
    for (const bool isLeft : {true, false}) {
        if (index == (isLeft ? 0 : parent.count)) continue;
        const DatBTreeNode* const sibling = GetChild(parent, isLeft ? index - 1 : index + 1);
        if (!sibling) return DatResult::BadNode;
        if (sibling->HasSpare()) {
            return RunStep({DatStep::Borrow,
                            {parent.Block(), EntryIdAt(parent, index), index, child.count, sibling->count, isLeft}});
        }
    }
    // The separator to the right of the child, or to the left for the last child. With 3 entries,
    // child 1 merges with child 2 around entry 1, and child 3 with child 2 around entry 2.
    return Merge(parent, index < parent.count ? index : index - 1);
}

DatResult DatBTree::Merge(const DatBTreeNode& parent, uint32_t separator) {
    return RunStep(
        {DatStep::Merge,
         {parent.Block(), parent.children[separator], parent.children[separator + 1], separator, parent.count}});
}

bool DatBTree::CollectAll(std::vector<uint32_t>& ids) {
    return CollectRange(ids, 0, UINT32_MAX);
}

bool DatBTree::CollectRange(std::vector<uint32_t>& ids, uint32_t low, uint32_t high) {
    ids.clear();
    // A node takes at least one block, so a walk over more nodes than the file has blocks is going
    // in circles.
    Collection collection{ids, low, high, header.BlockCount()};
    // A range without files is answered with false, like a failure.
    return low <= high && Collect(root.Block(), 0, collection) && !ids.empty();
}

bool DatBTree::Collect(uint32_t block, int depth, Collection& out) {
    const DatBTreeNode* node = GetNode(block);
    if (!node || depth == DeepestLeaf || out.nodesLeft-- == 0) return false;
    // With entries 10, 20, 30 and a range from 15 to 25, the walk starts with the child below 20,
    // takes 20, visits the child below 30 and stops at 30. The ids come out in ascending order.
    for (uint32_t index = node->Search(out.low); index <= node->count; index++) {
        if (!node->IsLeaf()) {
            if (!Collect(node->children[index], depth + 1, out)) return false;
            node = GetNode(block);  // those below may have taken its place
            if (!node) return false;
        }
        if (index == node->count || node->entries[index].fileId > out.high) break;
        out.ids.push_back(node->entries[index].fileId);
    }
    return true;
}

void DatBTree::TouchFile(uint32_t fileId) {
    if (recent) recent->Touch(fileId);
}

// Ids on the list of recent files that are no longer in the tree are dropped until one can be
// removed. False when the list is used up or is not kept.
bool DatBTree::EvictOldest() {
    for (uint32_t fileId; recent && Settle(recent->PopOldest(fileId)) == DatResult::Ok && fileId != 0;) {
        if (Lookup(fileId)) return RemoveFile(fileId) == DatResult::Ok;
    }
    return false;
}

// At most three nodes change in a step, and each of their blocks is an item of its own at worst.
uint32_t DatBTree::BlocksToRemove() const {
    constexpr uint32_t Nodes = 3, ItemSize = 12, Rest = 256;
    // In bytes, and then rounded to blocks: a node of 1700 bytes in two blocks would give 3 *
    // (1700 + 2 * 12) + 256 = 5428.
    return header.BlocksFor(Nodes * (NodeSize + header.BlocksFor(NodeSize) * ItemSize) + Rest);
}

// A tree of the largest file has five levels, and may gain one.
uint32_t DatBTree::BlocksToInsert() const {
    constexpr uint32_t MostSplits = 6;
    // Each split takes the blocks of one new node, and the allowance for a step is added. The
    // contents of the file itself are not counted.
    return MostSplits * header.BlocksFor(NodeSize) + BlocksToRemove();
}
