// Whom the player chooses when somebody new is made.

#include "tests/client/gameui/play/PlayTest.h"

namespace {

using NewcomerTest = PlayTest;

// Before a picture could tell who stands there.
TEST_F(NewcomerTest, AQuickClickChoosesWhomItMeets) {
    constexpr platform::Point Man{130, 560}, Woman{290, 560};
    constexpr uint32_t HumanWoman = 0x2001;
    SayText("0x10055 [ characters [ slot_limit [ 5 ] entries [ anna [ id [ 1 ] name [ Anna ] ] ] ] ]");
    Screens().RequestScreen(UIName("avatarselection"));
    Pass(1);
    for (int i = 0; i < 3; i++) {
        Point(Man);
        RunFrame();
    }
    ASSERT_EQ(Find("RaceDescField").GetStateId(), UIName("humanmale"));
    Click(Woman, action::CLICK_LEFT);
    Pass(1);
    EXPECT_EQ(Screens().GetScreenContext().selectedNewcomer, HumanWoman);
}

}  // namespace
