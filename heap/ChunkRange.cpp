/*
 * Hands out and takes back memory from one range, with the bookkeeping in a header at the front of
 * each chunk. Take finds a free chunk through the bins, commits what it needs and splits off the
 * rest; Give joins the chunk with free neighbours and puts it back. The bin follows from the size,
 * so a chunk must leave its bin before its size changes and enter one after.
 */
#include "heap/ChunkRange.h"

#include <algorithm>
#include <bit>

#include "platform/Memory.h"

namespace heap {

constexpr size_t CommitStep = 1 << 20;
// A free chunk goes back to the system when more was written in it than is in use in the whole range, and than this. So
// callers who take and release at the same rate do not have the system empty and fill the same pages again and again.
constexpr size_t KeptAnyway = 8 << 20;
// The limit for Rest, far lower because nothing is in use then.
constexpr size_t KeptAtRest = 64 << 10;

static constexpr size_t RoundUp(size_t value, size_t step) {
    return (value + step - 1) / step * step;
}

// The first step must hold the taken bytes and the first header. If it cannot be committed, the
// range stays closed and Take finds nothing.
void ChunkRange::Open(std::byte* start, size_t taken, size_t size) {
    if (!platform::CommitMemory(start, CommitStep)) return;
    committed = start + CommitStep;
    begin = start + RoundUp(taken, Step);
    end = start + size;
    Chunk* all = At(begin);
    // The first chunk's previousSize and written are not set, so they must read as 0 in the new
    // memory.
    all->size = end - begin;
    Insert(all);
}

// Up to 15 steps each size has its own bin. Above that the three bits below the highest choose
// among eight: 6400 bytes are 100 steps, doubling 6, so bin 16 + 16 + 4 = 36, which holds 96 to
// 103 steps. The 216 bins suffice for chunks below 32 GiB.
size_t ChunkRange::BinOf(size_t size) {
    const size_t steps = size / Step;
    if (steps < 16) return steps;
    const size_t doubling = std::bit_width(steps) - 1;
    return 16 + (doubling - 4) * 8 + (steps >> (doubling - 3)) % 8;
}

ChunkRange::Chunk* ChunkRange::Behind(Chunk* chunk) const {
    std::byte* place = PlaceOf(chunk) + chunk->size;
    return place == end ? nullptr : At(place);
}

// The first chunk of the size's own bin when that happens to fit, else one of the next filled bin, where all fit. Only
// when there is none the own bin is searched.
ChunkRange::Chunk* ChunkRange::Find(size_t size) const {
    const size_t own = BinOf(size);
    Chunk* chunk = bins[own];
    if (chunk && chunk->size >= size) return chunk;
    // The first round shifts away the bins up to `own`; later ones start at a multiple of 64 and
    // see whole words.
    for (size_t bin = own + 1; bin < BinCount; bin = (bin / 64 + 1) * 64) {
        const uint64_t filled = filledBins[bin / 64] >> bin % 64;
        if (filled) return bins[bin + std::countr_zero(filled)];
    }
    while (chunk && chunk->size < size)
        chunk = chunk->next;
    return chunk;
}

bool ChunkRange::CommitUpTo(std::byte* place) {
    if (place <= committed) return true;
    const size_t size = std::min(RoundUp(place - committed, CommitStep), static_cast<size_t>(end - committed));
    if (!platform::CommitMemory(committed, size)) return false;
    committed += size;
    return true;
}

void* ChunkRange::Take(size_t size) {
    // Also keeps the sum below from overflowing. 48 bytes need one step with the header, 49 need
    // two.
    if (size > static_cast<size_t>(end - begin)) return nullptr;
    const size_t wanted = RoundUp(size + HeaderSize, Step);
    Chunk* chunk = Find(wanted);
    if (!chunk) return nullptr;
    const size_t left = chunk->size - wanted;
    // The rest's header is written below, so it needs memory too. Committing before Remove leaves
    // the chunk in its bin on failure.
    if (!CommitUpTo(PlaceOf(chunk) + wanted + (left ? sizeof(Chunk) : 0))) return nullptr;

    Remove(chunk);
    inUse += wanted;
    if (left) {
        Chunk* rest = At(PlaceOf(chunk) + wanted);
        // Counts the written bytes as lying at the front.
        rest->written = chunk->written > wanted ? chunk->written - wanted : 0;
        Resize(chunk, wanted);
        Resize(rest, left);
        Insert(rest);
    }
    return PlaceOf(chunk) + HeaderSize;
}

// As free chunks never touch, one look to either side is enough. Each neighbour leaves its bin
// before its size changes.
void ChunkRange::Give(void* memory) {
    Chunk* chunk = At(static_cast<std::byte*>(memory) - HeaderSize);
    platform::AllowMemory(memory, chunk->size - HeaderSize);
    inUse -= chunk->size;
    chunk->written = chunk->size;
    const auto join = [this](Chunk* front, Chunk* back) {
        front->written += back->written;
        Resize(front, front->size + back->size);
        return front;
    };
    if (Chunk* behind = Behind(chunk); behind && behind->isFree) {
        Remove(behind);
        join(chunk, behind);
    }
    if (chunk->previousSize) {
        Chunk* before = At(PlaceOf(chunk) - chunk->previousSize);
        if (before->isFree) {
            Remove(before);
            chunk = join(before, chunk);
        }
    }
    // With 10 MiB written, the chunk is discarded at 9 MiB in use and kept at 12.
    if (chunk->written > std::max(inUse, KeptAnyway)) Discard(chunk);
    Insert(chunk);
}

// With everything given back, one free chunk fills the range from `begin`.
void ChunkRange::Rest() {
    if (At(begin)->written > KeptAtRest) Discard(At(begin));
}

void ChunkRange::Discard(Chunk* chunk) {
    using platform::MemoryPage;
    // Spares the header, which stays in use, and covers whole pages up to the committed end.
    const uintptr_t first = RoundUp(reinterpret_cast<uintptr_t>(chunk + 1), MemoryPage);
    const auto last =
        reinterpret_cast<uintptr_t>(std::min(PlaceOf(chunk) + chunk->size, committed)) / MemoryPage * MemoryPage;
    if (first < last) platform::DiscardMemory(reinterpret_cast<void*>(first), last - first);
    chunk->written = 0;
}

void ChunkRange::Resize(Chunk* chunk, size_t size) {
    chunk->size = size;
    // Keeps the size that Give uses to step back to the chunk in front.
    if (Chunk* behind = Behind(chunk)) behind->previousSize = size;
}

void ChunkRange::Insert(Chunk* chunk) {
    const size_t bin = BinOf(chunk->size);
    chunk->isFree = true;
    chunk->previous = nullptr;
    chunk->next = bins[bin];
    if (chunk->next) chunk->next->previous = chunk;
    bins[bin] = chunk;
    filledBins[bin / 64] |= uint64_t{1} << bin % 64;
}

void ChunkRange::Remove(Chunk* chunk) {
    const size_t bin = BinOf(chunk->size);
    chunk->isFree = false;
    if (chunk->next) chunk->next->previous = chunk->previous;
    (chunk->previous ? chunk->previous->next : bins[bin]) = chunk->next;
    // Find takes the head of a bin whose bit is set without a test, so an emptied bin must lose
    // its bit.
    if (!bins[bin]) filledBins[bin / 64] &= ~(uint64_t{1} << bin % 64);
}

}  // namespace heap
