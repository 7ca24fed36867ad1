#pragma once

// One heap's range of addresses, cut into chunks that lie side by side without a gap: a chunk is in use or free, and
// two free ones never touch. Free chunks hang in bins by size, eight bins to each doubling.
//
// Memory is committed as chunks reach further into the range. What is free for good goes back to the system; the
// addresses stay readable, as zeros.

#include <array>
#include <cstddef>
#include <cstdint>

namespace heap {

class ChunkRange {
public:
    static constexpr size_t Step = 64;        // sizes and places of chunks are multiples of it
    static constexpr size_t HeaderSize = 16;  // so memory begins 16 bytes behind a multiple of Step

    // The range of `size` bytes at `start`, whose first `taken` bytes the caller has put to use.
    void Open(std::byte* start, size_t taken, size_t size);
    bool IsOpen() const { return begin != nullptr; }

    void* Take(size_t size);  // null when there is no room
    void Give(void* memory);
    // To be called when nothing is taken: hands nearly all memory back to the system.
    void Rest();

private:
    struct Chunk {
        size_t size : 63;
        size_t isFree : 1;
        size_t previousSize;  // of the neighbour in front, 0 for the first chunk
        // Only in free chunks:
        Chunk* next;
        Chunk* previous;
        size_t written;  // how much of it may hold memory of the system, about
    };
    static constexpr size_t BinCount = 216;
    static size_t BinOf(size_t size);
    static Chunk* At(std::byte* place) { return reinterpret_cast<Chunk*>(place); }
    static std::byte* PlaceOf(Chunk* chunk) { return reinterpret_cast<std::byte*>(chunk); }
    Chunk* Behind(Chunk* chunk) const;  // null for the last
    Chunk* Find(size_t size) const;
    bool CommitUpTo(std::byte* place);
    void Insert(Chunk* chunk);
    void Remove(Chunk* chunk);
    void Resize(Chunk* chunk, size_t size);
    void Discard(Chunk* chunk);

    std::byte* begin = nullptr;
    std::byte* end = nullptr;
    std::byte* committed = nullptr;
    size_t inUse = 0;  // bytes
    std::array<Chunk*, BinCount> bins{};
    std::array<uint64_t, (BinCount + 63) / 64> filledBins{};
};

}  // namespace heap
