/*
 * Walks the whole file from its header and marks each block it reaches; the constructor does all
 * the work, and afterwards only the results are left to read. The free list, the recent pages and
 * then the directory from its root claim blocks in one shared table. A block that two of them lead
 * to is therefore charged to the later one, and what nobody claimed is reported at the end.
 */
#include "client/data/file/DatFileCheck.h"

#include <algorithm>
#include <cstring>

#include "platform/Format.h"

namespace {

constexpr size_t MostFaults = 100;
constexpr uint32_t DeepestLeaf = 16;
constexpr uint32_t LeastPage = 16;  // of the list of recent ids

}  // namespace

DatFileCheck::DatFileCheck(std::span<const uint8_t> fileContents) : contents(fileContents) {
    if (!CheckHeader()) return;
    isClaimed.resize(header.BlockCount());
    CheckFreeList();
    if (header.keepsRecent && header.blockSize >= LeastPage) CheckRecentPages();
    CheckNode(header.rootBlock, 1, {1, UINT32_MAX});
    for (size_t i = 0; i < isClaimed.size(); i++) {
        if (!isClaimed[i]) Report("block %u is neither free nor in a chain", DatFirstBlock + i * header.blockSize);
    }
}

template <class... Arguments>
void DatFileCheck::Report(const char* format, const Arguments&... arguments) {
    if (faults.size() < MostFaults) faults.push_back(platform::Format(format, arguments...));
}

bool DatFileCheck::CheckHeader() {
    if (contents.size() < DatFirstBlock) return Report("the file has only %u bytes", contents.size()), false;
    std::memcpy(&header, &contents[DatHeaderOffset], sizeof(header));
    if (header.magic != DatFileHeader::Magic) return Report("this is no data file"), false;
    const uint32_t blockBytes = header.fileSize - DatFirstBlock;
    // The order counts: a block size of 0 never reaches the division, and a file size below
    // DatFirstBlock, for which blockBytes has wrapped around, is refused before blockBytes is
    // used. With blocks of 1000, 10240 bytes leave 240 over and are refused.
    if (header.blockSize <= DatLinkSize || header.fileSize < DatFirstBlock || blockBytes % header.blockSize != 0) {
        return Report("%u bytes cannot be blocks of %u", header.fileSize, header.blockSize), false;
    }
    if (header.fileSize > contents.size()) {
        return Report("of %u bytes there are only %u", header.fileSize, contents.size()), false;
    }
    const auto journal = contents.subspan(DatJournalOffset, sizeof(DatJournalRecord));
    if (std::any_of(journal.begin(), journal.end(), [](uint8_t byte) { return byte != 0; })) {
        Report("a change was not finished");
    }
    return true;
}

uint32_t DatFileCheck::Link(uint32_t block) const {
    uint32_t link;
    std::memcpy(&link, &contents[block], sizeof(link));
    return link;
}

// Link and the payload reads test no bounds themselves, so a block must be claimed before it is
// read. A second claim fails, which also ends a walk that runs in a circle.
bool DatFileCheck::Claim(uint32_t block, const char* owner) {
    const uint32_t number = (block - DatFirstBlock) / header.blockSize;
    if (block < DatFirstBlock || block >= header.fileSize || (block - DatFirstBlock) % header.blockSize != 0) {
        return Report("%s leads to %u, where no block begins", owner, block), false;
    }
    if (isClaimed[number]) return Report("%s leads to block %u, which something else has", owner, block), false;
    return isClaimed[number] = true;
}

void DatFileCheck::CheckFreeList() {
    uint32_t count = 0, last = 0;
    // A free link is the next block's offset with FreeMark set, and the last block has the mark
    // alone. A missing mark is reported, but the walk goes on.
    for (uint32_t block = header.freeHead; count < header.freeCount; count++) {
        if (!Claim(block, "the free list")) return;
        if (!(Link(block) & FreeMark)) Report("free block %u has no mark", block);
        last = block;
        block = Link(block) & ~FreeMark;
    }
    if (count == 0) return;
    if (last != header.freeTail) Report("the free list ends at %u and not at %u", last, header.freeTail);
    if (Link(last) != FreeMark) Report("the free list leads on behind its end");
}

void DatFileCheck::CheckRecentPages() {
    constexpr uint32_t OlderPage = 8;  // in a page
    for (uint32_t page = header.recentHead; page != 0 && Claim(page, "the list of recent ids");) {
        std::memcpy(&page, &contents[page + OlderPage], sizeof(page));
    }
}

bool DatFileCheck::ReadChain(uint32_t first, uint32_t length, const char* owner, std::vector<uint8_t>* payload) {
    uint32_t block = first;
    // A chain that ends early has link 0, which Claim refuses as a place where no block begins.
    // The payload is taken in whole blocks, so it may be longer than `length`.
    for (uint32_t left = header.BlocksFor(length); left > 0; left--) {
        if (!Claim(block, owner)) return false;
        const auto bytes = contents.subspan(block, header.blockSize).subspan(DatLinkSize);
        if (payload) payload->insert(payload->end(), bytes.begin(), bytes.end());
        block = Link(block);
    }
    if (block != 0) Report("%s goes on behind its end", owner);
    return block == 0;
}

void DatFileCheck::CheckNode(uint32_t block, uint32_t depth, Range range) {
    std::vector<uint8_t> payload;
    const std::string name = platform::Format("node %u", block);
    if (depth > DeepestLeaf) return Report("%s lies too deep", name);
    if (!ReadChain(block, sizeof(DatStoredNode), name.c_str(), &payload)) return;
    DatStoredNode node;
    std::memcpy(&node, payload.data(), sizeof(node));

    const bool isLeaf = node.children[0] == 0, isRoot = depth == 1;
    // A root that is a leaf may be empty, any other root needs one entry, and all other nodes need
    // LeastEntries.
    const uint32_t least = isRoot ? !isLeaf : DatStoredNode::LeastEntries;
    // This one returns, unlike the fault below, since the loop would read past the node's entries.
    if (node.count > DatStoredNode::MostEntries) return Report("%s claims %u entries", name, node.count);
    if (node.count < least) Report("%s has only %u entries", name, node.count);
    if (isLeaf && leafDepth == 0) leafDepth = depth;
    if (isLeaf && leafDepth != depth) Report("leaf %u lies %u deep and not %u", block, depth, leafDepth);

    // Child i holds the ids between entries i - 1 and i. In the range 1 to 100, entries 10 and 20
    // give the children 1 to 9, 11 to 19 and 21 to 100. The bounds have 64 bits because range.high
    // + 1 does not fit into 32 when high is UINT32_MAX.
    for (uint32_t i = 0; i <= node.count; i++) {
        const uint64_t end = i < node.count ? node.entries[i].fileId : range.high + 1;
        if (!isLeaf) CheckNode(node.children[i], depth + 1, {range.low, end - 1});
        if (i == node.count) break;
        CheckEntry(node.entries[i], range);
        range.low = end + 1;
    }
}

void DatFileCheck::CheckEntry(const DatDirEntry& entry, Range range) {
    fileCount++;
    const std::string name = platform::Format("file %08x", entry.fileId);
    if (entry.fileId < range.low || entry.fileId > range.high) Report("%s is out of order", name);
    if (entry.length == 0) Report("%s is empty", name);
    // A chain of impossible length is not followed, so its blocks may turn up as unclaimed too.
    if (entry.length <= header.fileSize) {
        ReadChain(entry.firstBlock, entry.length, name.c_str());
    } else {
        Report("%s claims %u bytes", name, entry.length);
    }
}
