#pragma once

// Hands items from one thread to another, in their order. A ring of fixed size takes them without a lock; what finds it
// full waits in an overflow list.
//
// Whatever is in the ring is older than what is in the list. Only the producer puts items into the ring and only the
// consumer takes them out; both use the list, under the lock.

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>

#include "online/CriticalSection.h"
#include "online/Memory.h"

namespace online {

template <class T>
class RingQueue {
public:
    // One of the slots always stays free.
    explicit RingQueue(uint32_t wantedSlots)
        : slots(static_cast<T*>(OrvelleAllocArray(wantedSlots * sizeof(T)))), slotCount(slots ? wantedSlots : 0) {
        std::uninitialized_value_construct_n(slots, slotCount);
    }
    RingQueue(const RingQueue&) = delete;
    RingQueue& operator=(const RingQueue&) = delete;
    ~RingQueue() {
        std::destroy_n(slots, slotCount);
        OrvelleFreeArray(slots);
        while (first)
            delete std::exchange(first, first->next);
    }

    // For the one producer. False when there is no memory.
    bool Push(T item) {
        if (overflowCount != 0) {
            Guard lock(section);
            while (first && PushIntoRing(first->item))
                RemoveFirst();
            if (first) return AddLast(std::move(item));
        }
        if (PushIntoRing(item)) return true;
        Guard lock(section);
        return AddLast(std::move(item));
    }

    // For the one consumer. False when there is nothing.
    bool Pop(T& out) {
        if (PopFromRing(out)) return true;
        if (overflowCount == 0) return false;
        Guard lock(section);
        // The producer may have moved items from the list into the ring meanwhile.
        if (PopFromRing(out)) return true;
        if (!first) return false;
        out = std::move(first->item);
        RemoveFirst();
        return true;
    }

    uint32_t OverflowCount() const { return overflowCount; }

private:
    struct Waiting : SharedHeapObject {
        explicit Waiting(T item) : item(std::move(item)) {}
        T item;
        Waiting* next = nullptr;
    };

    uint32_t After(uint32_t index) const { return index + 1 == slotCount ? 0 : index + 1; }
    // Takes the item only when there is room.
    bool PushIntoRing(T& item) {
        const uint32_t at = writeIndex.load(std::memory_order_relaxed);
        if (slotCount == 0 || After(at) == readIndex.load(std::memory_order_acquire)) return false;
        slots[at] = std::move(item);
        writeIndex.store(After(at), std::memory_order_release);
        return true;
    }
    bool PopFromRing(T& out) {
        const uint32_t at = readIndex.load(std::memory_order_relaxed);
        if (at == writeIndex.load(std::memory_order_acquire)) return false;
        out = std::move(slots[at]);
        readIndex.store(After(at), std::memory_order_release);
        return true;
    }
    bool AddLast(T item) {
        auto* added = new Waiting(std::move(item));
        if (!added) return false;
        (first ? last->next : first) = added;
        last = added;
        overflowCount++;
        return true;
    }
    void RemoveFirst() {
        delete std::exchange(first, first->next);
        overflowCount--;
    }

    T* const slots;
    const uint32_t slotCount;
    std::atomic<uint32_t> writeIndex = 0;
    std::atomic<uint32_t> readIndex = 0;

    CriticalSection section;
    Waiting* first = nullptr;
    Waiting* last = nullptr;
    std::atomic<uint32_t> overflowCount = 0;
};

}  // namespace online
