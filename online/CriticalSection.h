#pragma once

// A lock that its holder can take again, and that tells who holds it.

#include <atomic>
#include <cstdint>
#include <mutex>

#include "platform/Thread.h"

namespace online {

class CriticalSection {
public:
    // Answers the calling thread's id.
    uint32_t Lock() {
        mutex.lock();
        const uint32_t thread = platform::CurrentThreadId();
        owner = thread;
        count++;
        return thread;
    }
    void Unlock() {
        if (--count == 0) owner = 0;
        mutex.unlock();
    }

    uint32_t Owner() const { return owner; }  // 0 for none
    uint32_t Count() const { return count; }

private:
    std::recursive_mutex mutex;
    std::atomic<uint32_t> owner = 0;
    std::atomic<uint32_t> count = 0;
};

// Holds a SpinLock or a CriticalSection as long as it lives.
template <class Lock>
class Guard {
public:
    explicit Guard(Lock& lock) : lock(lock) { lock.Lock(); }
    Guard(const Guard&) = delete;
    Guard& operator=(const Guard&) = delete;
    ~Guard() { lock.Unlock(); }

private:
    Lock& lock;
};

}  // namespace online
