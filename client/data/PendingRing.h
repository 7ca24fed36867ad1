#pragma once

// Hands pointers from one thread to another, in order and without a lock while there is room. What does not fit waits
// in an overflow list, which a lock guards. One thread pushes, one pops.

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>

template <class T>
class PendingRing {
public:
    explicit PendingRing(uint32_t room) : items(std::make_unique<T*[]>(room)), capacity(room) {}

    void Push(T* item) {
        if (overflowCount.load(std::memory_order_relaxed) == 0 && PushToRing(item)) return;
        const std::lock_guard guard(lock);
        // Older items go first, and under the lock: the popping thread must not overtake them.
        while (!overflow.empty() && PushToRing(overflow.front()))
            overflow.pop_front();
        if (!overflow.empty() || !PushToRing(item)) overflow.push_back(item);
        overflowCount = static_cast<uint32_t>(overflow.size());
    }

    // Null when there is none.
    T* Pop() {
        if (T* item = PopFromRing()) return item;
        if (overflowCount.load(std::memory_order_acquire) == 0) return nullptr;
        const std::lock_guard guard(lock);
        if (T* item = PopFromRing()) return item;
        if (overflow.empty()) return nullptr;
        T* const item = overflow.front();
        overflow.pop_front();
        overflowCount = static_cast<uint32_t>(overflow.size());
        return item;
    }

    // For the popping thread.
    bool HasItems() const {
        return readIndex.load(std::memory_order_relaxed) != writeIndex.load() || overflowCount.load() != 0;
    }

private:
    bool PushToRing(T* item) {
        const uint32_t at = writeIndex.load(std::memory_order_relaxed);
        const uint32_t next = at + 1 == capacity ? 0 : at + 1;
        if (next == lastSeenRead && next == (lastSeenRead = readIndex.load(std::memory_order_acquire))) return false;
        items[at] = item;
        writeIndex.store(next, std::memory_order_release);
        return true;
    }

    T* PopFromRing() {
        const uint32_t at = readIndex.load(std::memory_order_relaxed);
        if (at == lastSeenWrite && at == (lastSeenWrite = writeIndex.load(std::memory_order_acquire))) return nullptr;
        T* const item = items[at];
        readIndex.store(at + 1 == capacity ? 0 : at + 1, std::memory_order_release);
        return item;
    }

    const std::unique_ptr<T*[]> items;
    const uint32_t capacity;
    // Each side keeps to a cache line of its own, and looks at the other's only when it has caught up with it.
    alignas(64) std::atomic<uint32_t> writeIndex = 0;
    uint32_t lastSeenRead = 0;
    alignas(64) std::atomic<uint32_t> readIndex = 0;
    uint32_t lastSeenWrite = 0;
    alignas(64) std::atomic<uint32_t> overflowCount = 0;
    std::mutex lock;
    std::deque<T*> overflow;
};
