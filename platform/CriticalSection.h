#pragma once

// A lock that its holder may enter again, and that knows its holder. For std::lock_guard as well.

#include <atomic>
#include <cstdint>
#include <mutex>

#include "platform/Thread.h"

namespace platform {

class CriticalSection {
public:
    // Answers the calling thread's id.
    uint32_t Enter() {
        mutex.lock();
        const uint32_t thread = CurrentThreadId();
        owner.store(thread, std::memory_order_relaxed);
        count.store(Count() + 1, std::memory_order_relaxed);
        return thread;
    }
    void Leave() {
        const uint32_t left = Count() - 1;
        count.store(left, std::memory_order_relaxed);
        if (left == 0) owner.store(0, std::memory_order_relaxed);
        mutex.unlock();
    }
    void lock() { Enter(); }
    void unlock() { Leave(); }

    // The holder's thread id, and how often it is inside; 0 when nobody is.
    uint32_t Owner() const { return owner.load(std::memory_order_relaxed); }
    uint32_t Count() const { return count.load(std::memory_order_relaxed); }

private:
    std::recursive_mutex mutex;
    std::atomic<uint32_t> owner = 0;
    std::atomic<uint32_t> count = 0;
};

}  // namespace platform
