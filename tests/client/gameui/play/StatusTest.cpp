// How the player is: his bars, what lies on him, and the signs beside them.

#include "client/gameui/common/DurationText.h"
#include "client/script/PackBuffer.h"
#include "client/script/ScriptCall.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIMeter.h"
#include "core/ids/IntProperties.h"
#include "tests/client/gameui/play/PlayTest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// As the server tells (sample/scripts/realm/calls.orn).
constexpr uint32_t HearsEffect = 0x0801, HearsEffectGone = 0x0802;
constexpr int32_t LampLight = 1, MineDust = 2;

// The tests reach the windows in two ways: Hear goes through the player's script as a server's
// message does, while the others set his properties or fire his events directly.
class StatusTest : public PlayTest {
protected:
    template <class... Values>
    static void Hear(uint32_t what, Values... values) {
        PackBuffer said;
        // The values are packed in the order given, and the first that fails stops the rest.
        // Append gets each with the type it was written in, so a time has to be 60.0 and not 60.
        EXPECT_TRUE((said.Append(values) && ...));
        constexpr ScriptCall<void(uint32_t, const PackBuffer&)> hears{0x007F0050};
        hears(PlayerWeenie()->GetScriptProcess(), what, said);
    }
    // The goal is there as soon as the value changes, so the tests need no frames before they read
    // it.
    static float Filled(const char* meter) { return Find(meter).GetFloatProperty(ui_meter::GoalPosition); }
    static std::string Hint(const UIElement& element) { return element.GetTooltipText().ToString().ToNarrow().Text(); }
    static std::vector<std::string> Effects() {
        std::vector<std::string> names;
        for (const UIElement* const each : Find("EffectListBox").GetChildren())
            names.push_back(Hint(*each));
        return names;
    }
};

TEST_F(StatusTest, BarsFollowHisBody) {
    EXPECT_EQ(Filled("HealthMeter"), 0.78f);
    // Harm is what he has lost: 25 of 100 leaves 75, a bar of 0.75.
    PlayerWeenie()->SetIntNotify(int_property::Harm, 25);
    EXPECT_EQ(Filled("HealthMeter"), 0.75f);
    EXPECT_EQ(TextOf("HealthText"), "75 / 100");
    // With a largest value of zero there is nothing to divide by, and the bar has to be empty.
    PlayerWeenie()->SetIntNotify(int_property::Health, 0);
    EXPECT_EQ(Filled("HealthMeter"), 0);

    EXPECT_FALSE(IsSeen("HealthText"));
    const UIElement& field = Find("HealthField");
    Click(field.GetScreenPlace() + platform::Point{20, 8}, action::CLICK_LEFT);
    EXPECT_TRUE(IsSeen("HealthText"));
    EXPECT_THAT(Hint(field), HasSubstr("hides"));

    // Only heroes have focus.
    WeenieObject& player = *PlayerWeenie();
    // A change of focus alone must not bring up its meter; it takes the event below, whose 3 of 12
    // fill a quarter.
    player.Events().Fire(game_event::VitalChanged, player, 0x40000004, 5, 10);
    EXPECT_FALSE(IsSeen("FocusMeter"));
    player.Events().Fire(game_event::HeroChanged, player, true, 3, 12);
    EXPECT_TRUE(IsSeen("FocusMeter"));
    EXPECT_EQ(Filled("FocusMeter"), 0.25f);
}

TEST_F(StatusTest, EffectsThatEndFirstStandInFront) {
    const double now = GameClock::GameTime();
    // A length of -1 means no end, so this one stands behind the dust with its 60 seconds, though
    // it came first.
    Hear(HearsEffect, LampLight, now, -1.0);
    Hear(HearsEffect, MineDust, now, 60.0);
    EXPECT_THAT(Effects(), ElementsAre("Mine dust", "Lamplight"));
    Hear(HearsEffect, LampLight, now, 4.0);
    EXPECT_THAT(Effects(), ElementsAre("Lamplight", "Mine dust")) << "it was renewed, and has an end now";
    const UIElement& lamp = *Find("EffectListBox").GetChildren()[0];
    // Two of the four seconds are gone, so half is left. The tolerance of 0.03 is about an eighth
    // of a second.
    Pass(2);
    EXPECT_NEAR(lamp.FindDescendantById(UIName("EffectTimeMeter"))->GetFloatProperty(ui_meter::Position), 0.5f, 0.03f);
    Hear(HearsEffectGone, LampLight);
    EXPECT_THAT(Effects(), ElementsAre("Mine dust"));
}

TEST_F(StatusTest, SignsTellWhatDeathHasTaken) {
    WeenieObject& player = *PlayerWeenie();
    UIElement& sign = Find("VitaeStatusField");
    // 99.9 is cut and not rounded, so the sign does not speak of 100 while something is still
    // missing.
    player.Events().Fire(game_event::VitaeChanged, player, 99.9f, 1.0f, 200.0f);
    EXPECT_THAT(Hint(sign), HasSubstr("99 %"));
    player.Events().Fire(game_event::VitaeChanged, player, 100.0f, 0.0f, 0.0f);
    EXPECT_EQ(sign.GetStateId(), ui_state::Stateless);
    for (const uint32_t status : {0u, 6u}) {
        player.Events().Fire(game_event::PlayerKillerChanged, player, status);
        EXPECT_EQ(Find("PKStatusField").GetStateId(), ui_state::Stateless) << status;
    }
    player.Events().Fire(game_event::PlayerKillerChanged, player, 1);
    EXPECT_EQ(Find("PKStatusField").GetStateId(), UIName("peace"));
}

TEST_F(StatusTest, DurationsAreToldByTheirLargestUnits) {
    constexpr double Hour = 3600, Day = 24 * Hour;
    // Parts of a unit are cut: 59.5 seconds are 0:59. The limits move the step to the next larger
    // unit, so 90 seconds are 0:01 h by default but 1:30 with minutes up to 5. That 33 days leave
    // 2 beside the month means a month of more than 30 days. Times gone by give zero, and huge
    // ones stop at 12,000 months.
    const struct {
        double seconds;
        DurationText::Limits limits;
        const char* text;
    } cases[] = {
        {59.5, {}, "0:59"},
        {90, {}, "0:01 h"},
        {90, {.minutes = 5}, "1:30"},
        {25 * Hour, {}, "1 day, 1 hour"},
        {25 * Hour, {.days = 2}, "25:00 h"},
        {33 * Day, {}, "1 month, 2 days"},
        {-5, {}, "0:00"},
        {1e300, {}, "12,000 months, 0 days"},
    };
    // Any text element would do as paper; the duration writes over what the health bar had there.
    UIElement& paper = Find("HealthText");
    for (const auto& [seconds, limits, text] : cases) {
        DurationText duration;
        duration.Start(paper, GameClock::GameTime() + seconds, limits);
        EXPECT_EQ(TextOf("HealthText"), text) << seconds;
    }
    DurationText duration;
    // After one second 1.5 are left, shown as 0:01; three more go past the end, and it stays at
    // zero.
    duration.Start(paper, GameClock::GameTime() + 2.5, {});
    Pass(1);
    EXPECT_EQ(TextOf("HealthText"), "0:01");
    Pass(3);
    EXPECT_EQ(TextOf("HealthText"), "0:00");
}

}  // namespace
