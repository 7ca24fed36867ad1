/*
 * Checks how a calendar turns the seconds of the game's clock into years, days, seasons and
 * periods, and that it keeps its place when its rate or hour is changed. MoveTo sets the clock,
 * which the calendars share, and Tick lets a calendar catch up with it. ComputeCalendarAt needs
 * nothing but a time, so it serves as the measure for what Tick arrives at step by step. The last
 * test goes through the static functions, which work on one current calendar; it is emptied at the
 * end so that it does not reach into other tests.
 */
#include <cmath>
#include <gtest/gtest.h>

#include "client/data/text/StringInfo.h"
#include "client/scene/sky/GameTime.h"
#include "tests/core/FakeTime.h"
#include "tests/support/MemoryDatabase.h"

namespace {

class GameTimeTest : public testing::Test {
protected:
    static void MoveTo(double seconds) { GameClock::AdvanceTo(seconds); }

    FakeTime time;
    GameTime calendar;
};

TEST_F(GameTimeTest, CountsYearsDaysSeasonsAndPeriods) {
    MoveTo(150000);
    calendar.Tick();  // the default: a day a year
    EXPECT_EQ(calendar.Now().year, 1);
    EXPECT_EQ(calendar.Now().day, 0);
    EXPECT_EQ(calendar.DayFraction(), 0.5f);

    GameTime other;
    other.SetDayAndYearLength(1000, 10);
    other.firstYear = 400;
    other.zeroOffset = 10000;
    other.seasons = {{11, 0}, {12, 3}, {13, 7}};
    other.periods = {{0, 0, 21}, {0.25f, 0, 22}, {0.5f, 0, 23}, {0.75f, 0, 24}};
    // A year has 10 * 1000 seconds and the offset is just one year, so time 0 begins year 401. At
    // 4600 it is day 4, in the season that starts on day 3, and 0.6 of the day is in the period
    // from 0.5. Just before 0 it is the last day of year 400.
    const struct {
        double time;
        int32_t year, day, season, period;
    } cases[] = {{0, 401, 0, 0, 0},    {4600, 401, 4, 1, 2},  {4800, 401, 4, 1, 3},
                 {9999, 401, 9, 2, 3}, {10000, 402, 0, 0, 0}, {-0.001, 400, 9, 2, 3}};
    for (const auto& each : cases) {
        const GameTime::Date date = other.ComputeCalendarAt(each.time);
        EXPECT_EQ(std::tuple(date.year, date.day, date.season, date.period),
                  std::tuple(each.year, each.day, each.season, each.period))
            << each.time;
    }
    // Frame by frame it comes to the same as from one look.
    for (double at = 150000; at < 171000; at += 37) {
        MoveTo(at);
        other.Tick();
        const GameTime::Date date = other.ComputeCalendarAt(at);
        // Year, day and period are put into one number. They cannot mix, as days and periods stay
        // below 10.
        ASSERT_EQ(other.Now().year * 1000 + other.Now().day * 10 + other.Now().period,
                  date.year * 1000 + date.day * 10 + date.period)
            << at;
    }

    StringInfo day, hour;
    other.FormatDateTime(day, hour, other.ComputeCalendarAt(4500));
    EXPECT_EQ(day.VariableCount(), 4u);
    GameTime bare;
    bare.FormatDateTime(day, hour, {});  // has no seasons or periods
}

TEST_F(GameTimeTest, GoesOnFromWhereItIsWhenItsRateOrHourChanges) {
    calendar.SetDayAndYearLength(1000, 10);
    MoveTo(7750);
    calendar.Tick();
    EXPECT_FALSE(calendar.SetRate(0.0002));
    for (const double rate : {2.0, 0.5, 30.0}) {
        ASSERT_TRUE(calendar.SetRate(rate));
        // The clock stands still here, so a new rate must change neither day nor hour.
        EXPECT_EQ(calendar.DayNumber(), 7u) << rate;
        EXPECT_NEAR(calendar.DayFraction(), 0.75f, 1e-3f) << rate;
    }
    ASSERT_TRUE(calendar.SetRate(1));
    calendar.SetDayFraction(0.5f);
    EXPECT_TRUE(calendar.isTimeSet);
    EXPECT_NEAR(calendar.DayFraction(), 0.5f, 1e-3f);
    // Whole days in the fraction move the calendar by as many days: -2.75 goes back three days, to
    // a quarter past the day's start. The cast to unsigned wraps, and so the sum subtracts.
    for (const float day : {-3.0f, 0.0f, 4.0f, -1.0f}) {
        const uint32_t before = calendar.DayNumber();
        calendar.SetDayFraction(0.25f + day);
        EXPECT_EQ(calendar.DayNumber(), before + static_cast<uint32_t>(static_cast<int32_t>(day)));
        EXPECT_NEAR(calendar.DayFraction(), 0.25f, 1e-3f);
    }
    const GameTime::Date before = calendar.Now();
    for (const float bad : {INFINITY, -INFINITY, NAN, 1e30f}) {
        EXPECT_FALSE(calendar.SetDayFraction(bad)) << bad;
        EXPECT_FALSE(calendar.SetRate(bad)) << bad;
        // A look at the same time again would show whether a refused value had spoiled the
        // reckoning underneath.
        MoveTo(7750);
        calendar.Tick();
        EXPECT_EQ(calendar.Now(), before) << bad;
    }
}

TEST_F(GameTimeTest, LoadsWhatHasDays) {
    MemoryDatabase database;
    GameTime stored;
    stored.SetDayAndYearLength(600, 12);
    stored.seasons = {{1, 0}, {2, 5}};
    database.Put(0x35000001, stored);
    stored.SetDayAndYearLength(600, 0);
    database.Put(0x35000002, stored);
    stored.SetDayAndYearLength(0, 12);
    database.Put(0x35000003, stored);

    StringInfo date, hour;
    EXPECT_FALSE(GameTime::FormatTime(date, hour));
    EXPECT_EQ(GameTime::GetRate(), 1);
    ASSERT_TRUE(GameTime::LoadCurrent(0x35000001));
    // No id, a year without days, a day without length, and a record that is not there. Each
    // leaves the calendar that was loaded before.
    for (const DataID bad : {0u, 0x35000002u, 0x35000003u, 0x35000004u})
        EXPECT_FALSE(GameTime::LoadCurrent(bad));
    EXPECT_EQ(GameTime::Current()->DaysPerYear(), 12);
    EXPECT_EQ(GameTime::Current()->seasons[1].startDay, 5);
    EXPECT_TRUE(GameTime::FormatTimeAt(date, hour, 5000));
    GameTime::SetCurrent({});
}

}  // namespace
