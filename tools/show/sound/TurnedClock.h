/*
 * Puts itself in the place of the platform's clock for as long as it lives. Sleep does not wait
 * but moves the time on at once, by milliseconds, and GameClock is restarted under it.
 */
#pragma once

#include "core/GameClock.h"
#include "platform/Clock.h"

// Time passes when it is told to.
struct TurnedClock final : platform::TimeSource {
    TurnedClock() {
        platform::SetTimeSource(this);
        GameClock::Restart();
    }
    ~TurnedClock() override { platform::SetTimeSource(nullptr); }
    uint32_t Ticks() override { return ticks; }
    uint64_t Counter() override { return ticks; }
    uint64_t CounterFrequency() override { return 1000; }
    void Sleep(uint32_t milliseconds) override { ticks += milliseconds; }
    int64_t CalendarSeconds() override { return 0; }

    uint32_t ticks = 1;
};
