// The light of a day, what stands in its sky, and which day it is.

#include <gtest/gtest.h>

#include "client/scene/sky/DydData.h"
#include "client/scene/sky/SkdData.h"

namespace {

// The fog's end is a thousand times the hour's time, so a blended fog tells directly which time it
// was made for: 0.375 must give 375.
DayKeyframe Hour(float time, float heading, float intensity) {
    DayKeyframe hour;
    hour.time = time;
    hour.sunHeading = heading;
    hour.sunPitch = 30;
    hour.sunIntensity = intensity;
    hour.fogEnd = time * 1000;
    return hour;
}

TEST(DayTest, BlendsFromHourToHourAndOverMidnight) {
    DydData day;
    LightRecord light;
    Vector rays;
    day.GetLight(0.3f, light, rays);
    EXPECT_EQ(light.ambientIntensity, 0.7f);

    // The first two headings lie on both sides of 0, so halfway between 350 and 10 must be 0 and
    // not 180.
    day.keyframes = {Hour(0.25f, 350, 1), Hour(0.5f, 10, 2), Hour(0.75f, 90, 3)};
    const struct {
        float time, intensity, heading;
    } cases[] = {{0.25f, 1, 350}, {0.375f, 1.5f, 0}, {0.5f, 2, 10}, {0.75f, 3, 90}, {0, 2, 40}, {0.9f, 2.4f, 60}};
    // The last two cases run over midnight, from 0.75 to 0.25, which is half a day. At 0.9 that is
    // 0.15 / 0.5 = 0.3 of the way: the intensity is 3 - 0.6 = 2.4, and the heading goes the short
    // way from 90 down towards -10, to 60.
    for (const auto& each : cases) {
        day.GetLight(each.time, light, rays);
        EXPECT_NEAR(light.sunIntensity, each.intensity, 1e-5f) << each.time;
        EXPECT_TRUE(rays.IsEqual(-VectorFromAngles(1, each.heading, 30))) << each.time << rays.ToString().Text();
    }
    FogRecord fog;
    fog.value4 = 7;
    day.GetFog(0.375f, fog);
    EXPECT_EQ(std::pair(fog.end, fog.value4), std::pair(375.0f, 7.0f));
}

TEST(DayTest, ShowsThingsWhileTheirTimeIs) {
    DydData day;
    SkyObjectEntry moon;
    moon.key = 5;
    moon.visual = 0x04000001;
    // It starts later than it ends, so it is seen over midnight, for 0.4 of a day. At 0.1 three
    // quarters of that are over: 300 + 0.75 * 120 = 390, which is 30.
    moon.start = 0.8f;
    moon.end = 0.2f;
    moon.headingStart = 300;
    moon.headingEnd = 60;
    day.skyObjects = {moon};
    std::vector<SkyObjectState> states;
    const struct {
        float time;
        bool isSeen;
        float angle;
    } cases[] = {{0.9f, true, 330}, {0.1f, true, 30}, {0.8f, false, 30}, {0.5f, false, 30}};
    // The states are carried from case to case. An object that is not seen keeps its last heading,
    // so the order of the cases matters.
    for (const auto& each : cases) {
        day.ComputeSkyObjects(each.time, states);
        EXPECT_EQ(states[0].visual != 0, each.isSeen) << each.time;
        EXPECT_NEAR(states[0].heading, each.angle, 1e-3f) << each.time;
    }

    // The hours' items have the key of the moon: they replace its visual, turn it by 10 and blend
    // its colour.
    day.keyframes = {Hour(0, 0, 1), Hour(0.5f, 0, 1)};
    for (DayKeyframe& hour : day.keyframes)
        hour.items = {{5, 0x04000002, 10, 0, RGBAColor{1, 1, 1, hour.time}}};
    // The same states are filled three times, since the turn of 10 must not add up: 30 + 10 stays
    // 40.
    for (int i = 0; i < 3; i++)
        day.ComputeSkyObjects(0.1f, states);
    EXPECT_EQ(states[0].visual, 0x04000002u);
    EXPECT_NEAR(states[0].heading, 40, 1e-3f);
    EXPECT_NEAR(states[0].color.a, 0.1f, 1e-3f);
}

TEST(DayTest, IsTheSameDayForEverybody) {
    SkdData schedule;
    EXPECT_EQ(schedule.ChooseDayDescription(0), 0u);
    schedule.days = {{1, 1817}, {2, 65536 - 1817}};
    std::vector<uint8_t> bytes(schedule.GetPackSize());
    schedule.Pack(bytes);
    SkdData read;
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.ChooseDayDescription(0), 2u);  // day 0 draws 1817, which is not below itself
    // With one more in the first weight, the same draw of 1817 falls to the first day.
    read.days[0].weight = 1818;
    EXPECT_EQ(read.ChooseDayDescription(0), 1u);
    EXPECT_EQ(read.UpdateInterval(), 5);
}

TEST(DayTest, ProfilesPackWeightsOnlyWhereTheyCount) {
    LightingProfile profile;
    const auto pack = [&] {
        std::vector<uint8_t> bytes(200);
        PackCursor cursor = PackCursor::ToPack(bytes);
        profile.Serialize(cursor);
        bytes.resize(static_cast<size_t>(cursor.Position()));
        return bytes;
    };
    EXPECT_EQ(pack().size(), 44u);
    profile.slots[0] = {BlendMode::Weighted, 0.25f, 0.75f};
    // These weights are not packed, since the mode is not Weighted. The 8 bytes over the 44 are
    // the two floats of slot 0.
    profile.slots[6] = {BlendMode::Smaller, 9, 9};
    profile.fog.end = 50;
    std::vector<uint8_t> bytes = pack();
    EXPECT_EQ(bytes.size(), 52u);

    LightingProfile read;
    read.fog.start = 3;
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    EXPECT_TRUE(read.Serialize(cursor));
    EXPECT_EQ(read.slots[0].profileWeight, 0.75f);
    EXPECT_EQ(read.slots[6].mode, BlendMode::Product);
    EXPECT_EQ(std::pair(read.fog.start, read.fog.end), std::pair(0.0f, 50.0f));
    // Cut short behind the fog's end.
    cursor = PackCursor::ToUnPack(std::span(bytes).first(9));
    // The slots still hold what was read before, so this also shows that a short record puts them
    // back to Sky.
    EXPECT_TRUE(read.Serialize(cursor));
    EXPECT_EQ(read.fog.end, 50);
    EXPECT_EQ(read.slots[0].mode, BlendMode::Sky);
}

}  // namespace
