#pragma once

// What stands before the characters of a text: table pointer, owners, length, capacity, hash.
//
// The character at length - 1 is the ending zero, and capacity exceeds length - 1. A buffer with one owner may be
// changed in place; every change forgets the hash.
//
// Empty texts share a buffer with room for its zero alone. That tells it from all others, in whichever library it lies,
// and nobody counts its owners: all threads would write to that one place.

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "online/Memory.h"
#include "platform/SharedCount.h"

namespace online {

template <class Char>
class PSRefBuffer {
public:
    static constexpr int32_t UnknownHash = -1;
    static constexpr uint32_t SmallestCapacity = 16;
    static constexpr size_t LongestText = 0x3FFFFFFF;

    // The buffer of the empty texts.
    constexpr PSRefBuffer() : PSRefBuffer(1, 1) {}
    constexpr PSRefBuffer(int32_t length, uint32_t capacity) : length(length), capacity(capacity) {}
    virtual ~PSRefBuffer() = default;

    // For a text of so many characters, all but the ending zero yet to be written. Null when there is no memory.
    static PSRefBuffer* Make(size_t characters) {
        if (characters > LongestText) return nullptr;
        uint32_t capacity = SmallestCapacity;
        while (capacity <= characters)
            capacity *= 2;
        auto* buffer = new (capacity) PSRefBuffer(static_cast<int32_t>(characters) + 1, capacity);
        if (buffer) buffer->Characters()[0] = buffer->Characters()[characters] = 0;
        return buffer;
    }
    // The object itself frees its memory, so whoever owns it last need not have made it.
    static void operator delete(void* buffer) { OrvelleFreeArray(buffer); }

    static PSRefBuffer* Of(const Char* characters) {
        return reinterpret_cast<PSRefBuffer*>(const_cast<Char*>(characters)) - 1;
    }
    Char* Characters() { return reinterpret_cast<Char*>(this + 1); }

    bool IsCounted() const { return capacity > 1; }
    void AddOwner() {
        if (IsCounted()) owners.Add();
    }
    void Release() {
        if (IsCounted() && owners.Release() == 0) delete this;
    }

    platform::SharedCount owners{1};
    int32_t length;  // with the ending zero
    uint32_t capacity;
    std::atomic<int32_t> hash = UnknownHash;  // written by whoever needs it first, also in a shared text

private:
    static void* operator new(size_t size, uint32_t capacity) noexcept {
        return OrvelleAllocArray(size + capacity * sizeof(Char));
    }
    static void operator delete(void* buffer, uint32_t) { OrvelleFreeArray(buffer); }
};
static_assert(sizeof(PSRefBuffer<char>) == 24);

}  // namespace online
