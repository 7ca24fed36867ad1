// A presence service that is away, or lies.

#include "client/glue/game/PresenceScript.h"
#include "client/outside/presence/PresenceService.h"
#include "client/services/ReportFile.h"
#include "tests/client/outside/presence/standin/Standin.h"
#include "tests/core/FakeTime.h"
#include "tests/platform/Sandbox.h"

namespace {

class PresenceTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        there = PresenceStandin();
        ASSERT_TRUE(service.Load("presence_standin.dll", {}));
    }

    FakeTime time;
    const platform::Library keeper{"presence_standin.dll"};
    PresenceStandin& there = *keeper.Find<decltype(TheStandin)>("TheStandin")();
    PresenceScript script;
    PresenceService service{script};
};

TEST_F(PresenceTest, IsAskedAgainWhenItWasAway) {
    constexpr uint32_t Connected = 0x1300, NotConnected = 0x1302;
    service.Begin(u"there", 7, 0, true);
    for (const uint32_t id : {NotConnected, NotConnected, Connected}) {
        EXPECT_EQ(std::exchange(there.calls, {}), "connect there 7; ");
        there.events.push_back({.id = id});
        service.Update();
        service.EndLogIn();
        time.Pass(59'000);
        service.Update();
        EXPECT_EQ(there.calls, "");
        time.Pass(1000);
        service.Update();
    }
    EXPECT_EQ(there.calls, "") << "it is there";
}

TEST_F(PresenceTest, DoesNotFillTheLog) {
    constexpr uint32_t FriendChanged = 0x430D;
    const std::u16string name(4000, u'x');
    ASSERT_TRUE(ReportFile::SetPath(In("log").c_str()));
    there.events.assign(1000, {.id = FriendChanged, .first = reinterpret_cast<uintptr_t>(name.c_str())});
    service.Update();
    ReportFile::SetPath({});
    EXPECT_LT(Contents("log").size(), 1000u);
    EXPECT_NE(Contents("log").find("xxx is Logged Out"), std::string::npos);
}

}  // namespace
