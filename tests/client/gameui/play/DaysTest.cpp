// The weather of the game is that of its calendar, whatever the screens before it show.

#include <gtest/gtest.h>

#include "client/scene/picture/WorldScene.h"
#include "client/scene/sky/GameTime.h"
#include "core/GameClock.h"
#include "core/document/PFileParser.h"
#include "platform/Process.h"
#include "tools/show/app/PlayStage.h"

class DaysTest : public testing::Test, protected PlayStage {
protected:
    void SetUp() override {
        platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
        ASSERT_TRUE(Open({640, 480}, language::English, 1));
        RunFrame();  // the first screen
        ASSERT_TRUE(Enter());
    }
    Weather& TheWeather() { return dynamic_cast<WorldScene&>(World().Scene()).weather; }
    void Pass(double seconds) {
        GameClock::AdvanceTo(GameClock::GameTime() + seconds);
        RunFrame(false);
    }
};

TEST_F(DaysTest, SomeOfAYearAreRainy) {
    int rainy = 0;
    const int days = GameTime::Current()->DaysPerYear();
    for (int i = 0; i < days; i++) {
        Pass(GameTime::Current()->DayLength());
        rainy += TheWeather().Rain() > 0;
    }
    EXPECT_GT(rainy, 0);
    EXPECT_LT(rainy, days / 4);
}

// The server counts on when a year ends, and tells the hour again and again.
TEST_F(DaysTest, TheServersDayIsThePlayers) {
    PFileNode told;
    ASSERT_TRUE(PFileParser().ParseString(
        told, "0x10066 [ function [ 0x007F0050 ] arguments [ said [ 39800 part [ 0.25 ] part [ 1 ] ] 0x01F0 ] ]"));
    for (int i = 0; i < 2; i++) {
        ASSERT_TRUE(Say(told));
        Pass(0.1);
        EXPECT_EQ(GameTime::Current()->DayNumber(), 39800u);
        EXPECT_NEAR(GameTime::Current()->DayFraction(), 0.25, 0.001);
    }
}

// One thunder of four is near, and there is one at least every minute.
TEST_F(DaysTest, NearThunderIsSeenToo) {
    constexpr int32_t Rain = 2;  // a kind of day
    constexpr int Most = 6000;
    constexpr double LessThanAFlash = 0.2;
    TheWeather().Wish({.always = Rain});
    int frames = 0;
    while (World().Camera().Effects().color.a == 0 && frames++ < Most)
        Pass(LessThanAFlash);
    EXPECT_LT(frames, Most);
}
