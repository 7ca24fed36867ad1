#pragma once

// Ticks that pass only when somebody says so, on whichever thread. To be made before the threads that read it, and
// to outlive them.

#include <atomic>

#include "platform/Clock.h"

struct SharedSeconds final : platform::TimeSource {
    SharedSeconds() { platform::SetTimeSource(this); }
    ~SharedSeconds() override { platform::SetTimeSource(nullptr); }
    uint32_t Ticks() override { return passed * 1000; }
    uint64_t Counter() override { return passed; }
    uint64_t CounterFrequency() override { return 1; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }

    std::atomic<uint32_t> passed = 0;
};
