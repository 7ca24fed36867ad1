#pragma once

// Looks a whole data file over: every block must be in exactly one chain or in the free list, and the directory in
// order. It reads the bytes by itself, with nothing of the code that writes them, and believes none of them.

#include <span>
#include <string>
#include <vector>

#include "client/data/file/DatBTreeNode.h"
#include "client/data/file/DatFileLayout.h"

class DatFileCheck {
public:
    explicit DatFileCheck(std::span<const uint8_t> fileContents);

    // Empty for a sound file. The first hundred, when there are more.
    const std::vector<std::string>& Faults() const { return faults; }
    uint32_t FileCount() const { return fileCount; }

private:
    // The ids that a node may hold, both included.
    struct Range {
        uint64_t low, high;
    };

    template <class... Arguments>
    void Report(const char* format, const Arguments&... arguments);
    bool CheckHeader();
    void CheckFreeList();
    void CheckRecentPages();
    void CheckNode(uint32_t block, uint32_t depth, Range range);
    void CheckEntry(const DatDirEntry& entry, Range range);

    uint32_t Link(uint32_t block) const;
    // Marks a block as seen. Reports and answers false when there is none, or when something else has it.
    bool Claim(uint32_t block, const char* owner);
    // The payload of a chain that is as long as it should be; else reports it and answers false.
    bool ReadChain(uint32_t first, uint32_t length, const char* owner, std::vector<uint8_t>* payload = nullptr);

    std::span<const uint8_t> contents;
    DatFileHeader header;
    std::vector<bool> isClaimed;  // by the block's number
    std::vector<std::string> faults;
    uint32_t fileCount = 0;
    uint32_t leafDepth = 0;  // 0 before the first leaf
};
