/*
 * Drives the clock with a fake time source and checks the texts made from calendar time. FakeTime
 * tests move time by hand with Pass and then read the clock. The clock is one for the whole
 * process, so a test begins with a new FakeTime or with Restart. Now follows the time at once,
 * while GameTime stands still until Update or AdvanceTo moves it.
 */
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "core/CalendarTime.h"
#include "core/GameClock.h"
#include "tests/core/FakeTime.h"

namespace {

TEST(GameClock, CountsOnWhenTheTicksWrap) {
    for (const bool withCounter : {false, true}) {
        // The ticks start 256 ms before their 32-bit wrap: the first step of 250 stays below it,
        // the second crosses it.
        FakeTime time(withCounter, 0xFFFFFF00);
        EXPECT_EQ(GameClock::Now(), 0);
        for (int i = 1; i <= 4; i++) {
            time.Pass(250);
            EXPECT_DOUBLE_EQ(GameClock::Now(), i * 0.25) << withCounter;
        }
    }
}

TEST(GameClock, DistrustsACounterThatDisagreesWithTheTicks) {
    constexpr int64_t Millisecond = FakeTime::PerSecond / 1000;
    const struct {
        const char* name;
        int64_t leap;
        double then, later;
    } cases[] = {
        {"a little ahead", 400 * Millisecond, 1.5005, 1.5015},
        {"far ahead", 600 * Millisecond, 1.101, 1.102},  // the ticks' time, rounded up
        {"back", -300 * Millisecond, 1.101, 1.102},
    };
    for (const auto& each : cases) {
        FakeTime time;
        time.counter += Millisecond / 2;
        time.Pass(1000);
        EXPECT_DOUBLE_EQ(GameClock::Now(), 1.0005);
        time.Pass(100);
        // The counter stands at 1.1005 s here and the ticks at 1.1 s. A leap of 0.4 s is believed
        // and gives 1.5005, one of 0.6 s is not. A negative leap still subtracts after the cast,
        // because unsigned sums wrap.
        time.counter += static_cast<uint64_t>(each.leap);
        EXPECT_DOUBLE_EQ(GameClock::Now(), each.then) << each.name;
        time.Pass(1);
        EXPECT_DOUBLE_EQ(GameClock::Now(), each.later) << each.name;
    }
}

TEST(GameClock, GameTimeFollowsTheServerAndNeverGoesBack) {
    FakeTime time;
    time.Pass(2000);
    GameClock::Update();
    EXPECT_DOUBLE_EQ(GameClock::GameTime(), 2);

    // A lead of 1e-10 s is too small to count and an earlier time is ignored, so the offset stays
    // 0.
    GameClock::AdvanceTo(2 + 1e-10);
    GameClock::AdvanceTo(1);
    EXPECT_EQ(GameClock::Offset(), 0);
    GameClock::AdvanceTo(2.5);
    EXPECT_EQ(GameClock::GameTime(), 2.5);

    time.Pass(1000);
    EXPECT_EQ(GameClock::GameTime(), 2.5);  // it stands until the next frame
    GameClock::Update();
    EXPECT_DOUBLE_EQ(GameClock::GameTime(), 3.5);
    EXPECT_DOUBLE_EQ(GameClock::LocalTime(), 3);
}

TEST(GameClock, ThreadsReadItTogether) {
    GameClock::Restart();
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; i++) {
        threads.emplace_back([] {
            double last = 0;
            for (int reading = 0; reading < 20'000; reading++) {
                const double now = GameClock::Now();
                EXPECT_GE(now, last);
                last = now;
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
}

TEST(CalendarTime, WritesTextsOfLocalTime) {
    FakeTime time;
    char year[5];
    EXPECT_EQ(FormatLocalTime(year, sizeof(year), "%Y"), 4u);
    EXPECT_STREQ(year, "2003");
    // Seven characters and a terminator do not fit into five, which gives 0.
    EXPECT_EQ(FormatLocalTime(year, sizeof(year), "%Y-%m"), 0u);
    EXPECT_EQ(LocalTimeText(), LocalTimeText(time.calendar));
    EXPECT_EQ(LocalTimeText().Length(), 25u);  // "Fri Mar  7 09:05:00 2003\n"
    EXPECT_TRUE(LocalTimeText().AsView().ends_with(" 2003\n"));
}

}  // namespace
