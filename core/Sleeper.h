#pragma once

// Lets one thread sleep until another has something for it. While nobody sleeps, Wake costs next to nothing, so it may
// follow every single thing that is handed over.

#include <atomic>
#include <cstdint>

class Sleeper {
public:
    // `hasWork` is asked once more before the sleep, so that nothing is missed that came meanwhile.
    template <class HasWork>
    void SleepUnless(HasWork&& hasWork) {
        asleep.exchange(1);
        if (!hasWork()) asleep.wait(1);
        asleep = 0;
    }
    // After the work was made visible.
    void Wake() {
        if (asleep.fetch_or(0) == 0) return;
        asleep = 0;
        asleep.notify_one();
    }

private:
    alignas(64) std::atomic<uint32_t> asleep = 0;
};
