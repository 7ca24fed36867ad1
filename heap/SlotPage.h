#pragma once

// A page: 160 blocks of one size class behind a header.
//
// A slot is free in the page's bitmap, or it is out: in use, or at hand in the heap's stack. Only the thread that holds
// the heap touches the bitmap. Other threads release blocks by setting bits of `released`. A word of it is queued with
// the heap by whoever sets its first bit, and its slots stay out until the heap has collected them: so no page goes
// away while another thread still has to do with it.
//
// Slots are handed out in the order 31, 30 ... 0, 63, 62 ... 32, and so on. Bit n of the bitmaps stands for slot n ^
// 31, which makes the lowest set bit the next one.

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "heap/ChunkRange.h"
#include "heap/Prefix.h"

namespace heap {

constexpr unsigned BitOfSlot(unsigned slot) {
    return slot ^ 31;
}
constexpr unsigned SlotOfBit(unsigned bit) {
    return bit ^ 31;
}

struct ReleasedWord {
    std::atomic<uint64_t> bits;
    ReleasedWord* next;  // in the heap's queue
};

struct SlotPage {
    uint64_t free[3];
    SlotPage* next;  // among the class's pages with free slots
    SlotPage* previous;
    uint32_t out;  // slots that are not free
    uint32_t sizeClass;
    // Other threads write here, so it is a cache line of its own.
    ReleasedWord released[3];
    // Blocks begin 16 bytes into a line: most prefixes then share the line of their block's first bytes.
    std::byte padding[32];

    std::byte* Block(unsigned slot) {
        return reinterpret_cast<std::byte*>(this + 1) + slot * size_t{ClassStrides[sizeClass]};
    }
    static SlotPage* Of(std::byte* block, Prefix prefix) {
        return reinterpret_cast<SlotPage*>(block - prefix.Slot() * size_t{ClassStrides[prefix.SizeClass()]}) - 1;
    }
    static SlotPage* Of(ReleasedWord* word, unsigned& index) {
        index = reinterpret_cast<uintptr_t>(word) % 64 / sizeof(ReleasedWord);
        return reinterpret_cast<SlotPage*>(reinterpret_cast<std::byte*>(word - index) - offsetof(SlotPage, released));
    }
};
static_assert((ChunkRange::HeaderSize + offsetof(SlotPage, released)) % 64 == 0);
static_assert((ChunkRange::HeaderSize + sizeof(SlotPage)) % 64 == 16);

}  // namespace heap
