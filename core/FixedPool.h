#pragma once

// Equal-sized blocks, taken from chunks. Given back, a block is the next to be handed out; chunks go back to the system
// only with the pool.

#include <algorithm>
#include <cstddef>
#include <memory>
#include <vector>

class FixedPool {
public:
    // A pool may begin with a smaller chunk than it takes later; each is then twice the one before.
    FixedPool(size_t size, size_t blocksPerChunk, size_t blocksAtFirst = SIZE_MAX)
        : blockSize((std::max(size, sizeof(FreeBlock)) + alignof(FreeBlock) - 1) / alignof(FreeBlock) *
                    alignof(FreeBlock)),
          largestChunk(blocksPerChunk),
          nextChunk(std::min(blocksAtFirst, blocksPerChunk)) {}
    FixedPool(const FixedPool&) = delete;
    FixedPool& operator=(const FixedPool&) = delete;

    // Raw memory: the caller constructs in it, and destroys before it frees.
    void* Allocate() {
        if (firstFree) {
            FreeBlock* const block = firstFree;
            firstFree = block->next;
            return block;
        }
        if (fresh == freshEnd) Grow();
        std::byte* const block = fresh;
        fresh += blockSize;
        return block;
    }
    void Free(void* block) { firstFree = new (block) FreeBlock{firstFree}; }
    size_t Chunks() const { return chunks.size(); }

private:
    struct FreeBlock {
        FreeBlock* next;
    };

    void Grow() {
        chunks.push_back(std::make_unique_for_overwrite<std::byte[]>(blockSize * nextChunk));
        fresh = chunks.back().get();
        freshEnd = fresh + blockSize * nextChunk;
        nextChunk = std::min(nextChunk * 2, largestChunk);
    }

    const size_t blockSize;
    const size_t largestChunk;
    size_t nextChunk;
    FreeBlock* firstFree = nullptr;
    std::byte* fresh = nullptr;  // from here to freshEnd lie blocks that were never used
    std::byte* freshEnd = nullptr;
    std::vector<std::unique_ptr<std::byte[]>> chunks;
};
