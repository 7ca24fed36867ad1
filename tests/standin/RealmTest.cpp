// The server's world as a client comes to know it, with rules that are scripts.

#include <gmock/gmock.h>

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/net/GlueMessages.h"
#include "client/objects/PlayerReports.h"
#include "client/objects/WeenieObject.h"
#include "core/GameClock.h"
#include "standin/game/Realm.h"
#include "tests/client/net/Stage.h"
#include "tests/client/objects/BodilessObjects.h"

namespace {

constexpr const char* Basics = R"(
const int64 GuardId = 0x100000001;
class Being
{
    void OnAppeared() = 1;
    void OnCameNear(Visitor who) = 2;
    void OnWentAway(Visitor who) = 3;
    void OnArrived() = 4;
}
class Visitor : Being { }
class Subject = 6903
{
    void OnEntered(Visitor who) = 2;
    void OnLeft(Visitor who) = 3;
    bool Hear(Visitor who, uint what, PackBuffer said) = 4 { return false; }
}
)";

constexpr const char* Things = R"(
traveller [ script [ Visitor ] physics [ position [ "0x110F002E [120 130 40] 0" ] ] ]
guard [ script [ Guard ] physics [ position [ "0x110F002E [120 140 40] 0" ] ] ]
coin [ ]
)";

class RealmTest : public Stage {
protected:
    static constexpr InstanceID Anna{0x200000001}, Guard{0x100000001};
    static constexpr uint32_t Level = 9;

    void SetUp() override {
        Stage::SetUp();
        characters->SetWorld(*world, {ServerHost, WorldPort});
        client->AddListener(router);
        router.SetObjects(&objects);
    }
    void Begin(const char* rules) {
        WriteFile("rules.orn", Basics);
        WriteFile("rules/more.orn", rules);
        WriteFile("things", Things);
        ASSERT_TRUE(book.ReadFile(In("things")));
        realm.emplace(*characters, *world, book);
        realm->findCharacter = [this](const std::string&, InstanceID) { return book.Find("traveller"); };
        ASSERT_TRUE(realm->Start(In("rules.orn")));
    }
    bool Passes(const std::function<bool()>& holds, double seconds = 5) {
        return Until(
            [&] {
                realm->Turn(network.now);
                router.Pump();
                objects.Update();
                return holds();
            },
            seconds);
    }
    void Enter() {
        ASSERT_TRUE(Connect().IsSuccess());
        ASSERT_TRUE(Passes([&] { return isConnected; }));
        ASSERT_TRUE(SendEnterWorld(Anna, "traveller"));
        ASSERT_TRUE(Passes([&] { return Has(Anna); }));
        EXPECT_EQ(objects.PlayerID(), Anna);
    }
    bool Has(InstanceID id) const { return objects.FindEntry(id); }
    int32_t LevelOf(InstanceID id) const {
        const WeenieObject* const object = objects.GetWeenieObject(id);
        return object ? object->GetInt(Level) : -1;
    }
    void Ask(uint32_t what, auto... values) {
        PackBuffer said;
        EXPECT_TRUE((said.Append(values) && ...));
        EXPECT_TRUE(SendToScript(what, said, false));
    }

    GameEventRegistry events;
    BodilessObjects objects;
    GlueMessageRouter router{queues[queue_id::Glue]};
    standin::ThingBook book{[](std::string_view) { return 0; }};
    std::optional<standin::Realm> realm;
};

TEST_F(RealmTest, TellsOfWhomOneSees) {
    Begin(R"(
class Guard : Being
{
    void OnAppeared() { Notice(15); }
    void OnCameNear(Visitor who) { SetInt(9, 7); Realm.Sleep(1); SetInt(9, 8); }
}
class Rules : Subject
{
    bool Hear(Visitor who, uint what, PackBuffer said)
    {
        bool isSaid;
        int value = said.ReadInt(ref isSaid);
        Being guard = Realm.Find(GuardId) as Being;
        switch (what) {
            case 1: who.SetInt(9, value); return true;
            case 2: guard.Vanish(); return true;
            default: return false;
        }
    }
}
)");
    Enter();
    ASSERT_TRUE(Passes([&] { return Has(Guard); }));
    EXPECT_TRUE(Passes([&] { return LevelOf(Guard) == 7; })) << "he has come near";
    EXPECT_FALSE(Passes([&] { return LevelOf(Guard) == 8; }, 0.8));
    EXPECT_TRUE(Passes([&] { return LevelOf(Guard) == 8; }));
    Ask(1, 5);
    EXPECT_TRUE(Passes([&] { return LevelOf(Anna) == 5; }));

    // The client has lost him, and asks.
    objects.DeleteObject(Guard);
    router.AskForObject(Guard);
    ASSERT_TRUE(Passes([&] { return Has(Guard); }, 1));
    Ask(2);
    ASSERT_TRUE(Passes([&] { return !Has(Guard); })) << "he has vanished";
    router.AskForObject(Guard);
    EXPECT_FALSE(Passes([&] { return Has(Guard); }, 2));

    // Whoever enters again is told anew.
    objects.Reset();
    ASSERT_TRUE(SendEnterWorld(Anna, "traveller"));
    EXPECT_TRUE(Passes([&] { return Has(Anna); }));
}

TEST_F(RealmTest, OutlivesWhatScriptsAndClientsDoWrong) {
    Begin(R"(
class Guard : Being { }
class Rules : Subject
{
    bool Hear(Visitor who, uint what, PackBuffer said)
    {
        bool isSaid;
        switch (what) {
            case 1: who.CallClient(0, null); return true;
            case 2: who.SetInt(9, 1 + Depth(who)); return true;
            case 3: (said.ReadObject(ref isSaid) as Being).Vanish(); return true;
            case 4: { Being guard = Realm.Find(GuardId) as Being; guard.Vanish(); Realm.Sleep(0.1); guard.Play(1, 1); return true; }
            case 5: who.SetInt(9, who.GetInt(9, 0) + 1); return true;
            default: return false;
        }
    }
    int Depth(Visitor who) { return Depth(who); }
}
)");
    Enter();
    for (uint32_t wrong = 1; wrong <= 4; wrong++)
        Ask(wrong, 0x7FFFFFFF, int64_t{-1}, 1.5f);
    PackBuffer nonsense;
    const std::vector<uint8_t> bytes{4, 0, 0, 0, 5, 0, 0, 0};
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    ASSERT_TRUE(nonsense.Serialize(cursor));
    EXPECT_TRUE(SendToScript(3, nonsense, false));
    EXPECT_TRUE(SendToScript(99, nonsense, true));
    EXPECT_TRUE(GlueMessageSender({0x53, 0, 1, 0, 1}, queue_id::ObjectGlue));
    Ask(5);
    EXPECT_TRUE(Passes([&] { return LevelOf(Anna) == 1; }));
}

}  // namespace
