// What others see of somebody who walks, runs, jumps and swims by chance, outdoors and in houses.

#include "tests/platform/Sandbox.h"
#include "tools/show/objects/Stroll.h"

namespace {

using StrollTest = Sandbox;

TEST_F(StrollTest, OthersSeeNobodyLeapWhoDoesNot) {
    constexpr double Frames[] = {1.0 / 60, 1.0 / 20, 1.0 / 144, 1.0 / 10}, Seconds = 12;
    SetVariable("PROJECT_DAT", SAMPLE_DATA);
    Stroll stroll;
    ASSERT_TRUE(stroll.Open());
    uint32_t seed = 0;
    for (const Stroll::Start& start : Stroll::Starts) {
        const double frame = Frames[seed % 4], otherFrame = Frames[seed / 4 % 4];
        const Stroll::Sight sight = stroll.Watch(start, seed++, Seconds, frame, otherFrame);
        EXPECT_EQ(sight.leaps, 0) << sight.longest << " m, " << sight.when << " s after he left " << start.name;
        EXPECT_LT(sight.aside, 3) << sight.strayed << " s after he left " << start.name;
        EXPECT_LT(sight.apart, 0.1f) << "he left " << start.name;
    }
}

}  // namespace
