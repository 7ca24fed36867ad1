#include <gtest/gtest.h>
#include <thread>

#include "online/CalendarTime.h"
#include "online/HighResClock.h"
#include "platform/Clock.h"

using namespace online;

namespace {

// A machine whose tick is about to wrap, with a counter of ten thousand steps a second.
class HighResClockTest : public testing::Test, platform::TimeSource {
protected:
    void SetUp() override { platform::SetTimeSource(this); }
    void TearDown() override { platform::SetTimeSource(nullptr); }

    uint32_t Ticks() override { return ticks; }
    uint64_t Counter() override { return counter; }
    uint64_t CounterFrequency() override { return frequency; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }

    void Pass(uint32_t milliseconds) {
        ticks += milliseconds;
        counter += milliseconds * 10;
    }

    uint32_t ticks = 0xFFFFFFFF - 5000;
    uint64_t counter = 123;
    uint64_t frequency = 10'000;
    HighResClock clock;
};

TEST_F(HighResClockTest, GoesOnWhenTheTickWraps) {
    EXPECT_EQ(clock.Read(true), 0);
    clock.Calibrate();
    double expected = 0;
    for (int i = 0; i < 20; i++) {
        Pass(9500);
        expected += 9.5;
        ASSERT_NEAR(clock.Read(true), expected, 1e-6);
    }
    counter += 3;
    EXPECT_NEAR(clock.Read(false), expected + 0.0003, 1e-6);
    counter -= 5000;
    EXPECT_NEAR(clock.Read(true), expected + 0.0003, 1e-6);
}

TEST_F(HighResClockTest, DistrustsACounterThatRunsAhead) {
    clock.Calibrate();
    Pass(1000);
    EXPECT_NEAR(clock.Read(true), 1, 1e-6);
    Pass(1000);
    counter += 4999;
    EXPECT_NEAR(clock.Read(true), 2.4999, 1e-6);  // less than half a second ahead
    Pass(1000);
    counter += 1;
    EXPECT_NEAR(clock.Read(true), 3, 1e-6);
    Pass(1000);
    counter -= 5000;  // sound again, but out of use
    ticks += 7;
    EXPECT_NEAR(clock.Read(true), 4.007, 1e-6);
}

TEST_F(HighResClockTest, CountsTicksWithoutACounter) {
    frequency = 0;
    clock.Calibrate();
    Pass(12'345);
    EXPECT_NEAR(clock.Read(true), 12.345, 1e-6);
}

TEST(GlobalClockTest, PublishesTimeThatOnlyGrows) {
    StartGlobalClock();
    StartGlobalClock();
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++) {
        threads.emplace_back([] {
            double last = 0;
            for (int reading = 0; reading < 2000; reading++) {
                const double now = GetGlobalClock().Read(reading % 2);
                EXPECT_GE(now, last);
                last = now;
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    PublishGlobalTime();
    EXPECT_GT(CurrentTime(), 0);
    EXPECT_LE(CurrentRawTime(), GlobalNow());
}

TEST(CalendarTimeTest, TellsAMomentInTwoWays) {
    constexpr int64_t Moment = 1'000'000'000;
    const platform::LocalTime fields = LocalTimeFields(Moment);
    const PSString text = LocalTimeText(Moment);
    EXPECT_EQ(text.Length(), 25u);
    EXPECT_EQ(text, PSString::Format("Sun Sep %2d %02d:%02d:%02d 2001\n", fields.day, fields.hour, fields.minute,
                                     fields.second));
    EXPECT_EQ(fields.year, 101);
    EXPECT_EQ(fields.month, 8);
    EXPECT_EQ(LocalTimeFields().year, LocalTimeFields(CurrentUnixTime()).year);
}

}  // namespace
