/*
 * Counts each operation in the calling thread's holder and tries the stack at hand. What that
 * cannot serve, and each operation with which a collecting falls due, goes to the slow functions.
 */
#include "heap/THeap.h"

#include "heap/HeapHolder.h"

using heap::HeapHolder;
using heap::OrvelleHeap;
using heap::thisHolder;

[[gnu::noinline]] static void* TakeSlowly(size_t size) {
    OrvelleHeap* own = thisHolder.Heap();
    if (!own) own = heap::MoveIn();
    void* block = nullptr;
    if (own) {
        if (HeapHolder::IsCollectDue(thisHolder.count)) {
            own->Collect();
            // Three blocks and 127 operations are 511. This taking makes 640, which reads as five
            // blocks; less 128 it is four blocks and no operations.
            thisHolder.count -= HeapHolder::OperationsPerCollect;
        }
        block = own->Take(size);
    }
    if (!block) thisHolder.count -= HeapHolder::OperationsPerCollect;
    return block;
}

[[gnu::noinline]] static void ReleaseSlowly(std::byte* block) {
    OrvelleHeap* owner = heap::HeapOf(block);
    if (!owner) return;
    // This thread's count stays: the block is not one of its own heap's.
    if (owner != thisHolder.Heap()) return owner->ReleaseFromOutside(block);
    // A thread that releases what is no block may have none in use, and its heap be another's at any moment.
    if (!owner->Release(block)) return;
    // THeapFree has stored nothing on this path. The new count waits until the heap is done with,
    // since at no blocks another thread may take the heap.
    uint64_t count = thisHolder.count + HeapHolder::Release;
    if (HeapHolder::IsCollectDue(count)) {
        owner->Collect();
        count -= HeapHolder::OperationsPerCollect;
    }
    thisHolder.count = count;
}

void* THeapAlloc(size_t size) {
    const uint64_t count = thisHolder.count.load(std::memory_order_relaxed) + HeapHolder::Take;
    thisHolder.count.store(count, std::memory_order_relaxed);
    // FenceAllThreads makes this order hold for the processor too.
    std::atomic_signal_fence(std::memory_order_seq_cst);
    const uintptr_t place = thisHolder.place.load(std::memory_order_relaxed);
    if (size <= heap::LargestSmall && place < HeapHolder::Nowhere && !HeapHolder::IsCollectDue(count)) {
        if (void* block = reinterpret_cast<OrvelleHeap*>(place)->TakeAtHand(size)) return block;
    }
    return TakeSlowly(size);
}

void THeapFree(void* memory) {
    auto* block = static_cast<std::byte*>(memory);
    // Without a heap this is Nowhere, from which even a null block is farther than RangeSize: Owns
    // fails and nothing is dereferenced.
    auto* own = reinterpret_cast<OrvelleHeap*>(thisHolder.place.load(std::memory_order_relaxed));
    const uint64_t count = thisHolder.count.load(std::memory_order_relaxed) + HeapHolder::Release;
    if (own->Owns(block) && !HeapHolder::IsCollectDue(count) && own->ReleaseAtHand(block)) {
        thisHolder.count.store(count, std::memory_order_release);
    } else {
        ReleaseSlowly(block);
    }
}

// The same entries under the names by which arrays come and go.
[[gnu::alias("THeapAlloc")]] void* THeapAllocArray(size_t size);
[[gnu::alias("THeapFree")]] void THeapFreeArray(void* block);
