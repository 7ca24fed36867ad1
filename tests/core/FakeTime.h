/*
 * Takes the place of the platform's time source and gives the earlier one back at the end, so
 * objects whose lives overlap must go in reverse order.
 */
#pragma once

// Clocks that a test turns by hand. The game clock runs on them, from 0, as long as the object lives.

#include "core/GameClock.h"
#include "platform/Clock.h"

struct FakeTime final : platform::TimeSource {
    static constexpr uint64_t PerSecond = 10'000'000;

    // The last member's initializer registers the object, when the values it may be asked for are
    // already set. Without a counter the frequency is 0.
    explicit FakeTime(bool withCounter = true, uint32_t firstTick = 0)
        : ticks(firstTick), frequency(withCounter ? PerSecond : 0), earlier(platform::SetTimeSource(this)) {
        GameClock::Restart();
    }
    ~FakeTime() override {
        platform::SetTimeSource(earlier);
        GameClock::Restart();
    }

    void Pass(uint32_t milliseconds) {
        ticks += milliseconds;
        // A millisecond is 10,000 counts, so ticks and counter move together.
        counter += milliseconds * (PerSecond / 1000);
    }

    uint32_t Ticks() override { return ticks; }
    uint64_t Counter() override { return counter; }
    uint64_t CounterFrequency() override { return frequency; }
    void Sleep(uint32_t milliseconds) override { Pass(milliseconds); }
    int64_t CalendarSeconds() override { return calendar; }

    uint32_t ticks;
    uint64_t counter = 123'456'789;
    uint64_t frequency;
    int64_t calendar = 1'047'027'900;

private:
    platform::TimeSource* earlier;
};
