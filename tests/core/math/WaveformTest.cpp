/*
 * Checks waveforms as functions of time, their upper limit, and their text form. Evaluation is
 * compared with sums worked out by hand; text is written to a node tree and read back, or parsed
 * from a string.
 */
#include <gtest/gtest.h>

#include "core/document/PFileNode.h"
#include "core/document/PFileParser.h"
#include "core/math/Waveform.h"

namespace {

using Kind = Waveform::Kind;

TEST(WaveformTest, FollowsTime) {
    Waveform growing(2);
    growing.baseVelocity = 3;
    growing.amplitude = 100;
    // Phase is counted in half turns: the sine case is 1 + 2 * sin(0.5 * pi) = 3. Speed adds 2 * 3
    // and 0.5 * pi and ignores the amplitude. A frame loop takes the amplitude as its number of
    // frames: 2 * 0.75 = 1.5 is frame 1, and 2 * 2 = 4 wraps to frame 0.
    const struct {
        const char* name;
        Waveform wave;
        double time, wanted;
    } cases[] = {
        {"none", Waveform(5), 7, 5},
        {"none with a velocity", growing, 2, 8},
        {"speed", {Kind::Speed, 1, 9, 0.5f, 2}, 3, 1 + 6 + 1.570796},
        {"sine", {Kind::Sine, 1, 2, 0.5f, 0}, 0, 3},
        {"square at the crossing", {Kind::Square, 1, 1, 0, 1}, 0, 2},
        {"square below", {Kind::Square, 1, 1, 0, 1}, 4, 0},
        {"bounce", {Kind::Bounce, 0, 2, -0.5f, 0}, 0, 2},
        {"second frame", {Kind::FrameLoop, 1, 4, 0.25f, 2}, 0.75, 1 + 0.785398},
        {"first frame again", {Kind::FrameLoop, 1, 4, 0.25f, 2}, 2, 1},
        {"no frames", {Kind::FrameLoop, 1, 0.9f, 0.25f, 2}, 0.75, 1},
        {"unknown", {static_cast<Kind>(77), 4, 4, 4, 4}, 3, 4},
    };
    for (const auto& each : cases)
        EXPECT_NEAR(each.wave.Evaluate(each.time), each.wanted, 1e-5) << each.name;

    const Waveform wander(Kind::Fractal, 0, 1, 0.3f, 1);
    EXPECT_EQ(wander.Evaluate(12.5), wander.Evaluate(12.5));
    EXPECT_NE(wander.Evaluate(12.5), wander.Evaluate(1000, 12.5));
}

TEST(WaveformTest, KnowsItsLimit) {
    Waveform wave(Kind::Sine, 1, 2, 0, 1);
    float most = 0;
    EXPECT_TRUE(wave.GetMaxValue(most));
    EXPECT_EQ(most, 3);
    // A growing amplitude has no upper limit, nor has a steady speed.
    wave.amplitudeVelocity = 0.5f;
    EXPECT_FALSE(wave.GetMaxValue(most));
    EXPECT_FALSE(Waveform(Kind::Speed, 0, 1, 0, 1).GetMaxValue(most));
}

TEST(WaveformTest, TextsKeepEverything) {
    // Kind 1 gets a base alone; the others carry velocities, so the text has to keep those too.
    for (int32_t kind = 1; kind <= 9; kind++) {
        Waveform wave(static_cast<Kind>(kind), 1.5f, 2, -3, 0.25f);
        if (kind == 1)
            wave = Waveform(1.5f);
        else
            wave.roughnessVelocity = wave.phaseVelocity = 0.5f;
        PFileNode parent;
        wave.WriteText(parent);
        Waveform read;
        EXPECT_TRUE(read.ParseText(*parent.GetChild(0)));
        EXPECT_TRUE(read.IsEqual(wave)) << wave.TypeName();
    }

    PFileNode document;
    PFileParser parser;
    ASSERT_TRUE(parser.ParseString(document, "sine [ 1 2 ] None [ 4 5 ] Sine [ 1 x 3 ]"));
    Waveform wave;
    EXPECT_TRUE(wave.ParseText(*document.GetChild(0)));
    // Numbers left out become phase 0 and frequency 1, and the name may be in lower case.
    EXPECT_TRUE(wave.IsEqual({Kind::Sine, 1, 2, 0, 1}));
    EXPECT_FALSE(wave.ParseText(*document.GetChild(1)));
    // The parse fails, yet the values read so far stay in the wave.
    EXPECT_TRUE(wave.IsEqual({Kind::None, 4, 5, 0, 1}));
    EXPECT_FALSE(wave.ParseText(*document.GetChild(2)));
    EXPECT_EQ(wave.base, 1);
}

}  // namespace
