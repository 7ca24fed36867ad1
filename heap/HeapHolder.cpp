#include "heap/HeapHolder.h"

#include <mutex>
#include <new>

#include "platform/ThreadExit.h"

namespace heap {

[[gnu::tls_model("initial-exec")]] constinit thread_local HeapHolder thisHolder;

using State = OrvelleHeap::State;

static std::atomic<uintptr_t> arena = HeapHolder::Nowhere;  // the ranges of all heaps, side by side
// Guards what follows, and every holder's `place`.
static std::mutex moving;
static HeapHolder* holders[HeapCount];  // null where no living thread holds the heap
static unsigned builtHeaps;             // heaps come to be in their order, when they are first needed

static OrvelleHeap* HeapAt(unsigned index) {
    return reinterpret_cast<OrvelleHeap*>(arena + index * RangeSize);
}

OrvelleHeap* HeapOf(const std::byte* block) {
    const size_t place = reinterpret_cast<uintptr_t>(block) - arena.load(std::memory_order_relaxed);
    return place < HeapCount * RangeSize ? HeapAt(place / RangeSize) : nullptr;
}

static bool ReserveArena() {
    if (arena != HeapHolder::Nowhere) return true;
    void* start = platform::ReserveMemory(HeapCount * RangeSize);
    if (start) arena = reinterpret_cast<uintptr_t>(start);
    return start != nullptr;
}

static bool BuildHeap() {
    constexpr size_t pages = (sizeof(OrvelleHeap) + platform::MemoryPage - 1) / platform::MemoryPage;
    OrvelleHeap* heap = HeapAt(builtHeaps);
    if (!platform::CommitMemory(heap, pages * platform::MemoryPage)) return false;
    new (heap) OrvelleHeap(builtHeaps + 1);
    if (!heap->IsReady()) return false;
    builtHeaps++;
    return true;
}

static uint32_t BlocksInUse(const HeapHolder& holder, const OrvelleHeap& heap) {
    return static_cast<uint32_t>(holder.count / HeapHolder::OperationsPerCollect) - heap.collected;
}

// Takes the heap from a thread that has no block in use. Should that thread be taking one at this moment, then it
// either finds itself without a heap, or its count shows and it gets the heap back.
static bool Evict(unsigned index) {
    HeapHolder* holder = holders[index];
    OrvelleHeap* heap = HeapAt(index);
    if (!holder || BlocksInUse(*holder, *heap) != 0) return false;
    holder->place = HeapHolder::Nowhere;
    if (platform::FenceAllThreads() && BlocksInUse(*holder, *heap) == 0) {
        heap->collected = 0;
        return true;
    }
    holder->place = reinterpret_cast<uintptr_t>(heap);
    return false;
}

static bool FindHeap(unsigned& index) {
    const auto findBuilt = [&index](auto take) {
        for (index = 0; index < builtHeaps; index++) {
            if (take(index)) return true;
        }
        return false;
    };
    const auto takeVacant = [](unsigned each) { return HeapAt(each)->TakeOver(State::Vacant); };
    const auto takeOrphaned = [](unsigned each) { return HeapAt(each)->TakeOver(State::Orphaned); };

    // An orphaned heap before a new one: its pages have room, and are in use anyhow.
    if (findBuilt(takeVacant) || findBuilt(takeOrphaned)) return true;
    if (builtHeaps < HeapCount && BuildHeap()) return takeVacant(index);
    return findBuilt(Evict);
}

static void MoveOut() {
    OrvelleHeap* heap;
    {
        std::lock_guard lock(moving);
        heap = thisHolder.Heap();
        if (!heap) return;
        thisHolder.place = HeapHolder::Nowhere;
        for (HeapHolder*& holder : holders) {
            if (holder == &thisHolder) holder = nullptr;
        }
    }
    heap->collected = -BlocksInUse(thisHolder, *heap);
    heap->Leave();
}

OrvelleHeap* MoveIn() {
    static const platform::ThreadExitHook exitHook(MoveOut);
    std::lock_guard lock(moving);
    if (OrvelleHeap* heap = thisHolder.Heap()) return heap;  // another thread had only asked for it
    unsigned index;
    if (!ReserveArena() || !exitHook.Arm() || !FindHeap(index)) return nullptr;
    holders[index] = &thisHolder;
    thisHolder.count = HeapHolder::Take;
    thisHolder.place = reinterpret_cast<uintptr_t>(HeapAt(index));
    return HeapAt(index);
}

}  // namespace heap
