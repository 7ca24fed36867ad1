#pragma once

// A lock that its holder may enter again, and that knows its holder. For std::lock_guard as well.

#include <atomic>
#include <cstdint>
#include <mutex>

#include "platform/Thread.h"

class CriticalSection {
public:
    void Enter() {
        mutex.lock();
        owner.store(platform::CurrentThreadId(), std::memory_order_relaxed);
        depth++;
    }
    void Leave() {
        if (--depth == 0) owner.store(0, std::memory_order_relaxed);
        mutex.unlock();
    }
    void lock() { Enter(); }
    void unlock() { Leave(); }

    // The holder's thread id; 0 when nobody is inside.
    uint32_t Owner() const { return owner.load(std::memory_order_relaxed); }

private:
    std::recursive_mutex mutex;
    std::atomic<uint32_t> owner = 0;
    uint32_t depth = 0;
};
