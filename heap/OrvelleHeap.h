#pragma once

// The heap of one thread: small blocks from pages of equal slots, large ones each from a chunk of the heap's own range
// of addresses, at whose start the heap itself lies. The thread that holds it takes and releases blocks without a lock
// and without an atomic exchange. Other threads leave what they release in queues, and the holder collects it.
//
// Between the caller and the pages each class has a stack of blocks at hand, so that the pages' bitmaps come in only
// now and then and the block that was released last, which the processor still has in its cache, is the next to be
// taken.

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "heap/ChunkRange.h"
#include "heap/Prefix.h"
#include "heap/SlotPage.h"
#include "platform/Memory.h"

namespace heap {

constexpr unsigned HeapCount = 59;
constexpr size_t RangeSize = size_t{1} << 32;

class OrvelleHeap {
public:
    explicit OrvelleHeap(unsigned index);  // from 1
    bool IsReady() const { return range.IsOpen(); }

    // For the thread that holds the heap.

    void* Take(size_t size);  // null when there is no memory
    // The same for sizes up to LargestSmall; null when no such block is at hand.
    void* TakeAtHand(size_t size) {
        BlockClass& of = classes[ClassOf(size)];
        Entry* last = of.top;
        if (*last == 0) return nullptr;
        of.top = last - 1;
        void* block = HandOut(*last);
        platform::AllowMemory(block, size);
        return block;
    }
    bool Owns(const std::byte* block) const { return PlaceOf(block) < RangeSize; }
    // False when the block has no valid prefix.
    bool Release(std::byte* block);
    // False also when there is no room at hand.
    bool ReleaseAtHand(std::byte* block) {
        const Prefix prefix = Prefix::Of(block);
        const unsigned sizeClass = prefix.SmallClassIn(index);
        if (sizeClass >= ClassCount) return false;
        BlockClass& of = classes[sizeClass];
        Entry* last = of.top;
        if (IsFull(last)) return false;
        of.top = last + 1;
        last[1] = MakeEntry(block, prefix);
        Retire(block, prefix);
        return true;
    }
    void Collect();

    // For other threads.

    void ReleaseFromOutside(std::byte* block);

    // A heap is held by a thread, or vacant, or orphaned: then its thread has ended and left blocks in use.
    enum class State : uint32_t { Vacant, Held, Orphaned };
    // Makes the caller the holder if the heap is in this state.
    bool TakeOver(State from) { return state.compare_exchange_strong(from, State::Held); }
    // Ends holding it. `collected` must then be the negative number of blocks in use.
    void Leave();

    // Blocks that the holder has collected, less those that were in use when it took the heap over.
    std::atomic<uint32_t> collected = 0;

private:
    // A block at hand: its place in the range, a multiple of 16 below 2^32, and the prefix that it bears while in use.
    using Entry = uint64_t;
    size_t PlaceOf(const std::byte* block) const { return block - reinterpret_cast<const std::byte*>(this); }
    Entry MakeEntry(const std::byte* block, Prefix prefix) const { return PlaceOf(block) << 28 | prefix.value; }
    std::byte* BlockOf(Entry entry) {
        // The shift leaves the upper half of the marker in the place's lowest bits.
        return reinterpret_cast<std::byte*>(this) + (entry >> 28) - (Prefix::Marker >> 4);
    }

    // Entries grow upwards from a 0 that ends them. A stack is aligned to its size, so the address of its last entry
    // tells whether there is room for another.
    static constexpr size_t StackRoom = 63;
    struct alignas(512) BlockStack {
        Entry entries[StackRoom + 1]{};
    };
    static bool IsFull(const Entry* last) { return reinterpret_cast<uintptr_t>(last + 1) % sizeof(BlockStack) == 0; }

    struct BlockClass {
        Entry* top;      // of the stack
        SlotPage* open;  // the pages with free slots
    };

    // In the 16 bytes before a block that is too large for the classes.
    struct LargeBlock {
        LargeBlock* next;  // in the queue
        uint32_t unused;
        uint32_t prefix;
    };

    void* HandOut(Entry entry) {
        std::byte* block = BlockOf(entry);
        Prefix{static_cast<uint32_t>(entry)}.Write(block);
        return block;
    }
    // A released block is nobody's, up to the eight bytes at its end that hold the next one's prefix.
    static void Retire(std::byte* block, Prefix prefix) {
        Prefix::Wipe(block);
        platform::ForbidMemory(block, ClassStrides[prefix.SizeClass()] - 8);
    }
    void* TakeFromNewPage(unsigned sizeClass);
    void* TakeLarge(size_t size);
    void Refill(BlockClass& of);
    void Flush(BlockClass& of, size_t count);
    void Free(SlotPage* page, unsigned word, uint64_t bits);
    void List(SlotPage* page);
    void Unlist(SlotPage* page);

    BlockClass classes[ClassCount];
    BlockStack stacks[ClassCount];
    ChunkRange range;
    const unsigned index;

    // Other threads write here, at a distance from what the holder uses.
    alignas(128) std::atomic<State> state = State::Vacant;
    std::atomic<ReleasedWord*> releasedWords = nullptr;
    std::atomic<LargeBlock*> releasedLarge = nullptr;
};

}  // namespace heap
