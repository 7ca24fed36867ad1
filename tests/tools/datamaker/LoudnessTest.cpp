/*
 * Measures computed sine tones, whose loudness can be worked out beforehand, and compares the
 * whole and the highest loudness with it, down to a sound without samples.
 */
#include <gtest/gtest.h>

#include "tools/datamaker/kinds/sound/Loudness.h"

namespace {

// The standard's own check, and what follows from it.
TEST(Loudness, IsThatOfTheStandard) {
    constexpr uint32_t Rate = 48000;
    const auto tone = [](float pitch, float level, float seconds) {
        std::vector<float> samples(static_cast<size_t>(seconds * Rate));
        // Counting anew each second keeps the angle small enough for a float. It leaves no jump,
        // as the pitches used are whole numbers and end each second on a full turn.
        for (size_t i = 0; i < samples.size(); i++)
            samples[i] = level * std::sin(6.2831853f * pitch * static_cast<float>(i % Rate) / Rate);
        return samples;
    };
    EXPECT_NEAR(Loudness(tone(997, 1, 3), 1, Rate).Whole(), -3.01f, 0.1f);
    EXPECT_NEAR(Loudness(tone(997, 0.1f, 3), 1, Rate).Whole(), -23.01f, 0.1f);
    EXPECT_LT(Loudness(tone(30, 1, 3), 1, Rate).Whole(), -9);

    std::vector<float> knock = tone(997, 1, 0.1f);
    // A quarter of the power is 6.02 dB less: -3.01 - 6.02 = -9.03. The silence added below must
    // not change it, since the highest value looks at the loudest stretch alone.
    EXPECT_NEAR(Loudness(knock, 1, Rate).Highest(), -9.03f, 0.1f);  // a quarter of the time that ears add up
    knock.resize(10 * Rate);
    EXPECT_NEAR(Loudness(knock, 1, Rate).Highest(), -9.03f, 0.1f);
    EXPECT_EQ(Loudness({}, 1, Rate).Whole(), Loudness::Silence);
}

}  // namespace
