#include <gtest/gtest.h>

#include "platform/Clock.h"

using namespace platform;

namespace {

class FixedSource final : public TimeSource {
public:
    uint32_t Ticks() override { return ticks; }
    uint64_t Counter() override { return 0; }
    uint64_t CounterFrequency() override { return 0; }
    void Sleep(uint32_t milliseconds) override { ticks += milliseconds; }
    int64_t CalendarSeconds() override { return 1; }

private:
    uint32_t ticks = 0xFFFFFFFF;
};

TEST(ClockTest, CanBeReplaced) {
    const uint64_t before = Counter();
    FixedSource fixed;
    EXPECT_EQ(SetTimeSource(&fixed), nullptr);
    Sleep(3);
    EXPECT_EQ(Ticks(), 2u);
    EXPECT_EQ(CounterFrequency(), 0u);
    EXPECT_EQ(SetTimeSource(nullptr), &fixed);
    EXPECT_GE(Counter(), before);
    EXPECT_GT(CalendarSeconds(), 1'700'000'000);
}

TEST(ClockTest, LocalTimeThatDoesNotFitIsEmpty) {
    char text[5] = "old";
    EXPECT_EQ(FormatLocalTime(text, sizeof(text), "%Y", 86400 * 400), 4u);
    EXPECT_STREQ(text, "1971");
    EXPECT_EQ(FormatLocalTime(text, sizeof(text), "%Y-%m", 86400 * 400), 0u);
    EXPECT_STREQ(text, "");
}

}  // namespace
