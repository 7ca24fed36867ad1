#pragma once

// A time source that stands still, for tests and for tools whose pictures do not depend on the machine's speed. It is in
// force as long as it lives.

#include "platform/Clock.h"

namespace platform {

class StandingClock final : public TimeSource {
public:
    StandingClock() : earlier(SetTimeSource(this)) {}
    StandingClock(const StandingClock&) = delete;
    StandingClock& operator=(const StandingClock&) = delete;
    ~StandingClock() override { SetTimeSource(earlier); }

    uint32_t Ticks() override { return 0; }
    uint64_t Counter() override { return 0; }
    uint64_t CounterFrequency() override { return 1000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }

private:
    TimeSource* const earlier;
};

}  // namespace platform
