#pragma once

// Bytes that buffers have given back, kept for the next ones. Datagrams come and go many times a second, and two or
// three blocks serve them all.
//
// There are at most eight blocks; a larger one drives out the smallest. All threads share the pool.

#include <array>
#include <cstddef>
#include <cstdint>

#include "online/SpinLock.h"

namespace online {

class StoragePool {
public:
    static constexpr uint32_t MostBlocks = 8;
    static constexpr uint32_t LargestBlock = 0x1FFFFF;

    // The pool of all buffers of this library, from its first call on.
    static StoragePool& Get();

    // A block of the pool or of the heap. `capacity` is what it must have and then has. Null when there is no memory.
    std::byte* Take(uint32_t& capacity);
    void Give(std::byte* bytes, uint32_t capacity);

private:
    struct Block {
        std::byte* bytes;
        uint32_t capacity;
    };

    SpinLock lock;  // guards what follows
    std::array<Block, MostBlocks> blocks{};
    uint32_t count = 0;
};

}  // namespace online
