// The weather of the game is that of its calendar, whatever the screens before it show.

#include <gtest/gtest.h>

#include "client/scene/picture/WorldScene.h"
#include "client/scene/sky/GameTime.h"
#include "core/GameClock.h"
#include "platform/Process.h"
#include "tools/show/app/PlayStage.h"

class DaysTest : public testing::Test, protected PlayStage {};

TEST_F(DaysTest, SomeOfAYearAreRainy) {
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    ASSERT_TRUE(Open({640, 480}, language::English, 1));
    RunFrame();  // the first screen
    ASSERT_TRUE(Enter());
    int rainy = 0;
    const int days = GameTime::Current()->DaysPerYear();
    for (int i = 0; i < days; i++) {
        GameClock::AdvanceTo(GameClock::GameTime() + GameTime::Current()->DayLength());
        RunFrame(false);
        rainy += dynamic_cast<WorldScene&>(World().Scene()).weather.Rain() > 0;
    }
    EXPECT_GT(rainy, 0);
    EXPECT_LT(rainy, days / 4);
}
