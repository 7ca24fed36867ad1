/*
 * Holds its elements in one block from the Orvelle allocator, of which only the first `count`
 * slots contain live objects. Insertions go through Reserve, which may move everything to a new
 * block, so pointers and references to elements don't outlast a growth. Indexing checks no bounds.
 */
#pragma once

// An array that grows by rule: 8 elements, then powers of two, then steps of 16384.

#include <algorithm>
#include <bit>
#include <cstdint>
#include <memory>
#include <new>
#include <utility>

#include "online/Memory.h"

namespace online {

template <class T>
class GrowArray {
public:
    // 9 elements get room for 16, 16384 for just that many, and 16385 for 32768.
    static constexpr uint32_t CapacityFor(uint32_t count) {
        constexpr uint32_t Smallest = 8, Step = 16384;
        if (count <= Smallest) return Smallest;
        return count <= Step ? std::bit_ceil(count) : (count + Step - 1) / Step * Step;
    }

    GrowArray() = default;
    GrowArray(GrowArray&& other) noexcept { Swap(other); }
    // The other array receives the old elements and frees them when it ends.
    GrowArray& operator=(GrowArray&& other) noexcept {
        Swap(other);
        return *this;
    }
    ~GrowArray() {
        Clear();
        OrvelleFreeArray(elements);
    }

    // All that make the array longer answer false, and leave it as it was, when there is no memory.
    [[nodiscard]] bool Reserve(uint32_t wanted) {
        constexpr uint32_t Most = 0x7FFFFFFF / sizeof(T);
        if (wanted <= capacity) return true;
        if (wanted > Most) return false;
        const uint32_t newCapacity = CapacityFor(wanted);
        auto* moved = static_cast<T*>(OrvelleAllocArray(newCapacity * sizeof(T)));
        if (!moved) return false;
        std::uninitialized_move_n(elements, count, moved);
        // Moved-from objects still need their destructors before the raw block is freed.
        std::destroy_n(elements, count);
        OrvelleFreeArray(elements);
        elements = moved;
        capacity = newCapacity;
        return true;
    }
    bool Add(T element) { return Insert(count, std::move(element)); }
    // Taking the element by value lets a caller insert one of the array's own elements: the copy
    // exists before Reserve moves the block.
    bool Insert(uint32_t index, T element) {
        if (index > count || !Reserve(count + 1)) return false;
        new (elements + count) T(std::move(element));
        // The new element is built in the raw slot at the end and then rotated into place: x
        // inserted at 1 turns a, b, c, x into a, x, b, c.
        std::rotate(elements + index, elements + count, elements + count + 1);
        count++;
        return true;
    }
    void RemoveAt(uint32_t index) {
        if (index >= count) return;
        std::move(elements + index + 1, elements + count, elements + index);
        // After the shift the last slot holds a moved-from object, which is destroyed here.
        std::destroy_at(elements + --count);
    }
    // Keeps the block and its capacity for reuse.
    void Clear() { std::destroy_n(elements, std::exchange(count, 0)); }

    uint32_t Count() const { return count; }
    uint32_t Capacity() const { return capacity; }
    T& operator[](uint32_t index) { return elements[index]; }
    const T& operator[](uint32_t index) const { return elements[index]; }
    T* begin() { return elements; }
    T* end() { return elements + count; }
    const T* begin() const { return elements; }
    const T* end() const { return elements + count; }

private:
    void Swap(GrowArray& other) {
        std::swap(elements, other.elements);
        std::swap(capacity, other.capacity);
        std::swap(count, other.count);
    }

    T* elements = nullptr;
    uint32_t capacity = 0;
    uint32_t count = 0;
};

}  // namespace online
