// A presence service that is away, or lies.

#include <gmock/gmock.h>

#include "client/events/GameEventRegistry.h"
#include "client/glue/game/PresenceScript.h"
#include "client/outside/presence/PresenceService.h"
#include "client/services/ReportFile.h"
#include "tests/client/outside/presence/standin/Standin.h"
#include "tests/core/FakeTime.h"
#include "tests/platform/Sandbox.h"

namespace {

// Runs the PresenceService against a test library that writes down the calls it gets and hands out
// the events a test has queued. A test fills there.events, lets service.Update work them off,
// moves the fake clock and then looks at the calls, at a listener's counts or at the log.
class PresenceTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        // The library's state can outlast a test, so each begins with a fresh one.
        there = PresenceStandin();
        ASSERT_TRUE(service.Load("presence_standin.dll", {}));
    }

    FakeTime time;
    // Keeps the library loaded as long as the reference below points into it, and so must be
    // declared before it. The service loads the same library and thereby meets the same state.
    const platform::Library keeper{"presence_standin.dll"};
    PresenceStandin& there = *keeper.Find<decltype(TheStandin)>("TheStandin")();
    PresenceScript script;
    PresenceService service{script};
};

TEST_F(PresenceTest, IsAskedAgainWhenItWasAway) {
    constexpr uint32_t Connected = 0x1300, NotConnected = 0x1302;
    service.Begin(u"there", 7, 0, true);
    for (const uint32_t id : {NotConnected, NotConnected, Connected}) {
        // Reading the calls also empties them, so each round sees just its own connect.
        EXPECT_EQ(std::exchange(there.calls, {}), "connect there 7; ");
        there.events.push_back({.id = id});
        service.Update();
        service.EndLogIn();
        // A refusal is followed by 59 quiet seconds and a new try at 60. After the third round,
        // which connects, that minute brings no call.
        time.Pass(59'000);
        service.Update();
        EXPECT_EQ(there.calls, "");
        time.Pass(1000);
        service.Update();
    }
    EXPECT_EQ(there.calls, "") << "it is there";
}

// It comes and goes four times a second.
TEST_F(PresenceTest, IsNewsOnceAMinute) {
    constexpr uint32_t Connected = 0x1300, Lost = 0x1301;
    struct Player final : GameEventListener {
        int losses = 0, returns = 0;
        void OnPresenceLost() override { losses++; }
        void OnReAuthenticationWanted() override { returns++; }
    } player;
    GameEventRegistry events;
    GameEventRegistry::Listen(player, game_event::PresenceLost, game_event::ReAuthenticationWanted);
    service.Begin(u"there", 7, 0, true);
    there.events = {{.id = Connected}};
    service.Update();
    service.EndLogIn();
    // 400 rounds of 250 ms make 100 seconds. Of 400 losses the player hears one at once and one a
    // minute later; a third would be due only after 120 seconds.
    for (int i = 0; i < 400; i++) {
        time.Pass(250);
        there.events = {{.id = Lost}, {.id = Connected}};
        service.Update();
    }
    EXPECT_EQ(player.losses, 2);
    EXPECT_EQ(player.returns, 2);
    there.events = {{.id = Lost}};
    service.Update();
    EXPECT_EQ(player.losses, 2);
    // No new event comes in. The loss held back above is told when its minute is over.
    time.Pass(60'000);
    service.Update();
    EXPECT_EQ(player.losses, 3) << "it stays away";
}

// He is called as before, and still busy.
TEST_F(PresenceTest, KnowsThePlayerAgainWhenItReturnsUnnoticed) {
    constexpr uint32_t Connected = 0x1300, Lost = 0x1301, TicketSeen = 0xF200;
    service.Begin(u"there", 7, 0, true);
    there.events = {{.id = Connected}};
    service.Update();
    service.EndLogIn();
    (void)service.SetLocation(BraskenUserStatus::LoggedIn, u"Anna");
    (void)service.SetLocation(BraskenUserStatus::DoNotDisturb, {});
    for (int i = 0; i < 2; i++) {  // he hears of the first time only
        // Only the second round's calls are left at the end, the one in which nobody calls Renew.
        there.calls.clear();
        there.events = {{.id = Lost}, {.id = Connected}};
        service.Update();
        if (i == 0) (void)service.Renew();
        there.events = {{.id = TicketSeen, .first = reinterpret_cast<uintptr_t>(there.sinks.back())}};
        service.Update();
    }
    // The name is from the first SetLocation, for the second gave none.
    EXPECT_THAT(there.calls, testing::EndsWith("location 4 Anna; "));
}

TEST_F(PresenceTest, DoesNotFillTheLog) {
    constexpr uint32_t FriendChanged = 0x430D;
    const std::u16string name(4000, u'x');
    ASSERT_TRUE(ReportFile::SetPath(In("log").c_str()));
    // The events carry only the address of the name, which must therefore live until Update has
    // read it.
    there.events.assign(1000, {.id = FriendChanged, .first = reinterpret_cast<uintptr_t>(name.c_str())});
    service.Update();
    ReportFile::SetPath({});
    // Not even one name of 4000 letters would fit, so the name must be shortened and the thousand
    // repeats must not each be written.
    EXPECT_LT(Contents("log").size(), 1000u);
    EXPECT_NE(Contents("log").find("xxx is Logged Out"), std::string::npos);
}

}  // namespace
