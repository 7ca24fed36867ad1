#pragma once

// A growable array: 8 elements at the first add, then twice as many whenever it is full. It never shrinks before
// Destroy. Every slot of the capacity holds a constructed element. What needs memory answers false when there is none,
// and leaves the array as it was.

#include <algorithm>
#include <cstdint>
#include <memory>
#include <new>
#include <utility>

#include "platform/Require.h"

template <class T>
class DynArray {
public:
    using value_type = T;
    using const_iterator = const T*;

    DynArray() = default;
    DynArray(const DynArray& other) { (void)Assign(other); }
    DynArray(DynArray&& other) noexcept { Swap(other); }
    DynArray& operator=(const DynArray& other) { return (void)Assign(other), *this; }
    DynArray& operator=(DynArray&& other) noexcept { return Swap(other), *this; }

    uint32_t Count() const { return count; }
    uint32_t Capacity() const { return capacity; }
    bool IsEmpty() const { return count == 0; }
    T* Data() { return data.get(); }
    const T* Data() const { return data.get(); }
    T& operator[](uint32_t index) {
        platform::Require(index < count, "an index lies behind the end of its array");
        return data[index];
    }
    const T& operator[](uint32_t index) const { return const_cast<DynArray&>(*this)[index]; }
    T& Last() { return (*this)[count - 1]; }
    T* begin() { return data.get(); }
    T* end() { return data.get() + count; }
    const T* begin() const { return data.get(); }
    const T* end() const { return data.get() + count; }

    // Room for at least `wanted` elements; false also for fewer than there are.
    bool Reserve(uint32_t wanted) {
        if (wanted < count) return false;
        if (wanted <= capacity) return true;
        std::unique_ptr<T[]> larger(new (std::nothrow) T[wanted]);
        if (!larger) return false;
        std::move(begin(), end(), larger.get());
        data = std::move(larger);
        capacity = wanted;
        return true;
    }

    bool Add(T value) {
        if (!Grow()) return false;
        data[count++] = std::move(value);
        return true;
    }

    // False when an equal element is there already.
    bool AddUnique(T value) { return std::find(begin(), end(), value) == end() && Add(std::move(value)); }

    bool InsertAt(T value, uint32_t index) {
        if (index > count || !Grow()) return false;
        std::move_backward(begin() + index, end(), end() + 1);
        data[index] = std::move(value);
        count++;
        return true;
    }

    // Raises the count, never lowers it. The new elements are fresh ones.
    bool SetCount(uint32_t wanted) {
        if (!Reserve(wanted)) return false;
        for (; count < wanted; count++)
            data[count] = T();
        return true;
    }

    bool Assign(const DynArray& other) {
        if (this == &other) return true;
        if (capacity < other.capacity) {
            count = 0;
            if (!Reserve(other.capacity)) return false;
        }
        std::copy(other.begin(), other.end(), begin());
        count = other.count;
        return true;
    }

    // The last element takes the place of the removed one: the order is not kept.
    bool RemoveValue(const T& value) {
        T* found = std::find(begin(), end(), value);
        if (found == end()) return false;
        RemoveAtUnordered(static_cast<uint32_t>(found - begin()));
        return true;
    }
    void RemoveAtUnordered(uint32_t index) {
        T last = std::move(data[--count]);
        if (index != count) data[index] = std::move(last);
        data[count] = T();
    }
    // Keeps the order.
    void RemoveAt(uint32_t index) {
        std::move(begin() + index + 1, end(), begin() + index);
        data[--count] = T();
    }

    // No elements, but the storage stays.
    void Clear() {
        while (count)
            data[--count] = T();
    }
    void Destroy() {
        data.reset();
        capacity = count = 0;
    }

    void Swap(DynArray& other) {
        std::swap(data, other.data);
        std::swap(capacity, other.capacity);
        std::swap(count, other.count);
    }

private:
    bool Grow() {
        if (count < capacity) return true;
        if (capacity > UINT32_MAX / 2) return false;
        return Reserve(capacity ? capacity * 2 : 8);
    }

    std::unique_ptr<T[]> data;
    uint32_t capacity = 0;
    uint32_t count = 0;
};

// The order of records that begin with their id.
template <class Record>
bool CompareFirstWord(const Record& a, const Record& b) {
    return *reinterpret_cast<const uint32_t*>(&a) < *reinterpret_cast<const uint32_t*>(&b);
}
