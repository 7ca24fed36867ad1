#pragma once

// A lock for very short sections: one word, 0 when free. Who waits reads the word and gives up the processor now and
// then.

#include <atomic>
#include <cstdint>

#include "platform/Thread.h"

namespace online {

class SpinLock {
public:
    void Lock() {
        constexpr uint32_t SpinsPerYield = 512;
        while (word.exchange(1, std::memory_order_acquire) != 0) {
            for (uint32_t spins = 1; word.load(std::memory_order_relaxed) != 0; spins++) {
                if (spins % SpinsPerYield == 0) platform::YieldThread();
            }
        }
    }
    void Unlock() { word.store(0, std::memory_order_release); }

private:
    std::atomic<uint32_t> word = 0;
};

}  // namespace online
