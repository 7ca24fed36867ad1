/*
 * Lends blocks of bytes to SmartBuffers and takes them back for reuse. The first Get registers
 * Take and Give as the buffers' source. The lock covers the table alone; the heap is called
 * outside it, so other threads do not spin meanwhile.
 */
#include "talkclient/StoragePool.h"

#include <algorithm>
#include <utility>

#include "online/CriticalSection.h"
#include "online/SmartBuffer.h"

namespace online {

// It stays until the process ends, as some buffer may come back late.
StoragePool& StoragePool::Get() {
    static StoragePool& pool = *[] {
        static constexpr ByteSource Pooled{[](uint32_t& capacity) { return Get().Take(capacity); },
                                           [](std::byte* bytes, uint32_t capacity) { Get().Give(bytes, capacity); }};
        SmartBufferStorage::SetSource(Pooled);
        return new StoragePool;
    }();
    return pool;
}

std::byte* StoragePool::Take(uint32_t& capacity) {
    {
        const Guard guard(lock);
        for (uint32_t i = count; i-- > 0;) {
            if (blocks[i].capacity < capacity) continue;
            // The last block fills the gap: with three held and the first taken, the third moves
            // there and two remain.
            const Block taken = std::exchange(blocks[i], blocks[--count]);
            capacity = taken.capacity;
            return taken.bytes;
        }
    }
    return static_cast<std::byte*>(OrvelleAllocArray(capacity));
}

void StoragePool::Give(std::byte* bytes, uint32_t capacity) {
    Block rest{bytes, capacity};
    if (capacity <= LargestBlock) {
        const Guard guard(lock);
        if (count < MostBlocks) {
            blocks[count++] = rest;
            return;
        }
        // All eight places are in use here. If the smallest has 64 bytes, a block of 256 takes its
        // place and the 64 is freed; another block of 64 is freed itself.
        Block& smallest = *std::ranges::min_element(blocks, {}, &Block::capacity);
        if (smallest.capacity < capacity) std::swap(smallest, rest);
    }
    OrvelleFreeArray(rest.bytes);
}

}  // namespace online
