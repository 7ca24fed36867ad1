#pragma once

// The four bytes before every block in use: heap index from 1, size class (or LargeClass), slot, marker. Releasing a
// block wipes them, so that a second release finds no valid prefix.

#include <atomic>
#include <bit>
#include <cstddef>
#include <cstdint>

#include "heap/SizeClass.h"

namespace heap {

constexpr unsigned SlotCount = 160;  // of a page

struct Prefix {
    static constexpr unsigned LargeClass = 0xFF;
    static constexpr uint32_t Marker = 0xBB;

    uint32_t value;

    static Prefix Make(unsigned heapIndex, unsigned sizeClass, unsigned slot) {
        return {heapIndex | sizeClass << 8 | slot << 16 | Marker << 24};
    }
    static Prefix Of(std::byte* block) { return {At(block).load(std::memory_order_relaxed)}; }
    void Write(std::byte* block) const { At(block).store(value, std::memory_order_relaxed); }
    static void Wipe(std::byte* block) { At(block).store(0, std::memory_order_relaxed); }
    // False when another thread was faster.
    bool WipeOnce(std::byte* block) const { return At(block).exchange(0) == value; }

    unsigned SizeClass() const { return value >> 8 & 0xFF; }
    unsigned Slot() const { return value >> 16 & 0xFF; }
    // The size class of a small block of that heap; ClassCount or more when there is no such block.
    unsigned SmallClassIn(unsigned heapIndex) const {
        // Less its heap and the marker a prefix is slot and class, with zeros around them.
        const uint32_t rest = value - Make(heapIndex, 0, 0).value;
        return rest < SlotCount << 16 ? std::rotr(static_cast<uint16_t>(rest), 8) : ClassCount;
    }
    bool IsLargeOf(unsigned heapIndex) const { return value == Make(heapIndex, LargeClass, 0).value; }

private:
    // Two threads that release the same block both read it.
    static std::atomic<uint32_t>& At(std::byte* block) {
        return *reinterpret_cast<std::atomic<uint32_t>*>(block - PrefixSize);
    }
};

}  // namespace heap
