#pragma once

// Which thread holds which heap.
//
// A thread moves into the lowest vacant heap when it first takes a block, and out when it ends. Blocks that it leaves
// in use keep its heap orphaned until they are released, or until a thread that finds nothing vacant takes the heap
// over with them. A thread that has no block in use can lose its heap to such a thread, and moves in anew when it next
// takes a block. So only threads that have blocks in use count towards the limit.

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "heap/OrvelleHeap.h"

namespace heap {

// What a thread has of the heap that it holds.
struct HeapHolder {
    // Where no block lies in a range: the place of the heap of a thread that holds none.
    static constexpr uintptr_t Nowhere = uintptr_t{1} << 63;
    std::atomic<uintptr_t> place = Nowhere;

    // Blocks taken and not released, in steps of OperationsPerCollect, and below them the operations since the heap
    // last collected. The operation with which those would run over is the one that collects.
    //
    // A block that is taken is counted before the thread looks for its heap, one that is released when the thread has
    // done with the heap. While it has none in use it is therefore not at work in the heap either, and another thread
    // may take the heap from it.
    static constexpr uint64_t OperationsPerCollect = 128;
    static constexpr uint64_t Take = OperationsPerCollect + 1;
    static constexpr uint64_t Release = 1 - OperationsPerCollect;
    static constexpr bool IsCollectDue(uint64_t count) { return count % OperationsPerCollect == 0; }
    std::atomic<uint64_t> count = 0;

    // Null when the thread holds none.
    OrvelleHeap* Heap() const {
        const uintptr_t at = place.load(std::memory_order_relaxed);
        return at == Nowhere ? nullptr : reinterpret_cast<OrvelleHeap*>(at);
    }
};

// The calling thread's. Initial-exec: no call is needed to find it.
[[gnu::tls_model("initial-exec")]] extern constinit thread_local HeapHolder thisHolder;

// Finds the calling thread a heap, with the block that it is taking counted. Null when all are in use.
OrvelleHeap* MoveIn();

// The heap in whose range the block lies; null for foreign memory.
OrvelleHeap* HeapOf(const std::byte* block);

}  // namespace heap
