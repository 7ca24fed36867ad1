#pragma once

// A time source that stands still until it is told how much time has passed, for tests and for tools whose pictures do
// not depend on the machine's speed. It is in force as long as it lives.

#include <cmath>

#include "platform/Clock.h"

namespace platform {

class StandingClock final : public TimeSource {
public:
    StandingClock() : earlier(SetTimeSource(this)) {}
    StandingClock(const StandingClock&) = delete;
    StandingClock& operator=(const StandingClock&) = delete;
    ~StandingClock() override { SetTimeSource(earlier); }

    void Pass(double seconds) { nanoseconds += static_cast<uint64_t>(std::llround(seconds * 1e9)); }

    uint32_t Ticks() override { return static_cast<uint32_t>(nanoseconds / 1'000'000); }
    uint64_t Counter() override { return nanoseconds; }
    uint64_t CounterFrequency() override { return 1'000'000'000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }

private:
    TimeSource* const earlier;
    uint64_t nanoseconds = 0;
};

}  // namespace platform
