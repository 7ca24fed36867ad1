// The weather in a region whose two kinds of days come by their numbers.

#include <gtest/gtest.h>

#include "client/scene/land/LndData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/picture/TravelTunnel.h"
#include "client/scene/picture/Weather.h"
#include "client/scene/picture/WeatherSound.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/sky/SkdData.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "tests/client/sound/SoundStage.h"
#include "tests/support/MemoryDatabase.h"

namespace {

constexpr DataID Region = 0x0F000001, Landscape = 0x36000001, Schedule = 0x15000001;

// Puts a region with three days into a database in memory. Their fog ends at 100, 200 and 300, so
// that fog.end tells which of them is shown.
class WeatherTest : public testing::Test {
protected:
    WeatherTest() {
        LndData landscape;
        database.Put(Landscape, landscape);
        SkdData schedule;
        for (uint32_t i = 0; i < 3; i++) {
            DydData day;
            DayKeyframe& hour = day.keyframes.emplace_back();
            hour.fogEnd = 100 * static_cast<float>(i + 1);
            // Wind to the east, wind to the north, and rain. The last day asks for a rain of 1.5
            // to show that it is held to 1.
            hour.values = {static_cast<float>(i), 0, i == 2 ? 1.5f : 0.25f};
            database.Put(IdOf(i), day);
            // The first day alone has a weight, so it is the one that is due when nobody wishes.
            // The other two come by a wish only.
            schedule.days.push_back({IdOf(i), i == 0 ? 1.0f : 0.0f});
        }
        database.Put(Schedule, schedule);
        RgnData region;
        region.landscape = Landscape;
        region.blocksX = region.blocksY = 3;
        region.List(RegionList::SkySchedules) = {{0, Schedule}};
        database.Put(Region, region);
        // The records must be in the database by now, as the region is looked up there by its id.
        EXPECT_TRUE(RgnData::SetCurrent(Region));
        calendar->SetDayAndYearLength(1000, 10);
        GameTime::SetCurrent(calendar);
        calendar->Tick();
    }
    ~WeatherTest() override {
        // The calendar and the region are current for the whole program, and the next test would
        // find them if they stayed.
        GameTime::SetCurrent({});
        RgnData::ClearCurrent();
    }
    static DataID IdOf(uint32_t day) { return 0x1A000001 + day; }

    MemoryDatabase database;
    RefHandle<GameTime> calendar = MakeRef<GameTime>();
    Weather weather;
};

TEST_F(WeatherTest, WishesComeBeforeTheDayThatIsDue) {
    EXPECT_EQ(weather.Update(), Weather::Change::Enough);
    EXPECT_FLOAT_EQ(weather.fog.end, 100);
    EXPECT_EQ(weather.Update(), Weather::Change::None) << "no time has passed";
    EXPECT_FALSE(weather.Wind().IsEqual(Vector::Zero)) << "a day without wind has gusts";
    EXPECT_FLOAT_EQ(weather.Rain(), 0.25f);

    // The wish for once goes before the lasting one: the fog ends at 300, as on day 2, and not at
    // 200, as on day 1.
    weather.Wish({.once = 2, .always = 1});
    EXPECT_EQ(weather.Update(), Weather::Change::Enough);
    EXPECT_FLOAT_EQ(weather.fog.end, 300);
    EXPECT_FLOAT_EQ(weather.Rain(), 1) << "not harder than it can";
    EXPECT_TRUE(weather.Wind().IsEqual({2, 0, 0}));
    // There are days 0 to 2 only. A wish for another counts as none, and the day that is due comes
    // back with its fog at 100.
    weather.Wish({.always = 9});
    (void)weather.Update();
    EXPECT_FLOAT_EQ(weather.fog.end, 100) << "there is no such day";
}

TEST_F(WeatherTest, ASetClockIsFollowedAtOnce) {
    (void)weather.Update();
    (void)calendar->SetDayFraction(0.5f);
    // The clock jumps by half a day, and a single update must follow it, without leading slowly
    // over.
    EXPECT_EQ(weather.Update(), Weather::Change::Enough);
    EXPECT_NEAR(weather.Hour(), 0.5f, 0.01f);
    RgnData::ClearCurrent();
    // That the region is gone is told once; the update after it has nothing new to tell.
    EXPECT_EQ(weather.Update(), Weather::Change::Enough) << "without a region there is none";
    EXPECT_FALSE(weather.Day());
    EXPECT_EQ(weather.Update(), Weather::Change::None);
}

// As one hour leads over to the next.
TEST_F(SoundStage, RainIsHeardToGrowHoweverSlowlyItDoes) {
    // Each frame adds 1/8000 to the level. If a frame were compared only with the one before it,
    // the change would always seem too small and the rain would stay silent.
    constexpr int Frames = 8000;
    database.Map(single::RainSound, id_map::Singles, AddSound(1, 1, SifData::Loops));
    WeatherSound rain;
    for (int frame = 1; frame <= Frames; frame++) {
        rain.SetLevel(static_cast<float>(frame) / Frames);
        // The sound goes on in every fiftieth frame only, 160 times 0.02 s. So full rain is
        // reached after 3.2 s, and the half second measured below lies well behind that.
        if (frame % 50 == 0) Pass(0.02);
    }
    Pass(2);
    EXPECT_GT(Loudness(4.5, 5).left, 0.1);
}

TEST_F(SoundStage, ThunderIsMuffledIndoors) {
    for (uint32_t i = 0; i < 4; i++)
        database.Map(single::Thunder1 + i, id_map::Singles, AddSound(1 + i, 0.5f));
    WeatherSound storm;
    for (int second = 0; second < 200; second++) {
        storm.SetLevel(1, 0.5f);
        Pass(1);
    }
    std::istringstream notes(Contents("sound.wav.txt"));
    int count = 0;
    for (std::string line; std::getline(notes, line);) {
        float loudness = 0;
        // Only lines that tell of a sound's beginning match to the end. The starred fields are
        // read but not stored, so a full match counts as 1.
        if (std::sscanf(line.c_str(), "%*f begins %*u %*x %f dB", &loudness) != 1) continue;
        EXPECT_LE(loudness, -12.5f);
        count++;
    }
    // Without this the test would pass if it never thundered, as no line would then be checked.
    EXPECT_GE(count, 3);
}

TEST_F(SoundStage, AJourneyIsHeardUntilItsEnd) {
    database.Map(single::TunnelLasts, id_map::Singles, AddSound(1, 1, SifData::Loops));
    TravelTunnel tunnel;
    const auto travel = [&](int seconds) {
        for (int frame = 0; frame < 50 * seconds; frame++) {
            tunnel.Update();
            Pass(0.02);
        }
    };
    tunnel.Enter(true);
    travel(15);
    tunnel.Leave();
    travel(3);
    // He leaves after 15 s and the recording lasts 18. The first second measured lies before that,
    // the other begins two seconds after it, when the sound must have died away.
    EXPECT_GT(Loudness(14, 15).left, 0.1);
    EXPECT_LT(Loudness(17, 18).left, 1e-4);
}

}  // namespace
