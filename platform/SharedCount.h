#pragma once

// A count of owners that may live on several threads.
//
// While the process has only one thread, which is how makers and the client's start-up run, nothing can interfere and
// plain arithmetic does; an interlocked operation costs as much as twenty of those.

#include <atomic>
#include <cstdint>
#include <sys/single_threaded.h>

namespace platform {

class SharedCount {
public:
    constexpr explicit SharedCount(int32_t start) : count(start) {}

    void Add() {
        if (__libc_single_threaded) {
            count.store(count.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
        } else {
            count.fetch_add(1, std::memory_order_relaxed);
        }
    }
    // The owners that are left. Whoever gets 0 sees all that the others did.
    int32_t Release() {
        // A last owner shares the count with nobody.
        const int32_t owners = count.load(std::memory_order_acquire);
        if (owners == 1 || __libc_single_threaded) {
            count.store(owners - 1, std::memory_order_relaxed);
            return owners - 1;
        }
        return count.fetch_sub(1, std::memory_order_acq_rel) - 1;
    }
    int32_t Owners() const { return count.load(std::memory_order_acquire); }

private:
    std::atomic<int32_t> count;
};

}  // namespace platform
