// The server's world as a client comes to know it, with rules that are scripts.

#include <gmock/gmock.h>

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/net/GlueMessages.h"
#include "client/objects/PlayerReports.h"
#include "client/objects/WeenieObject.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "client/qualities/records/gmCharGenResult.h"
#include "core/GameClock.h"
#include "core/ids/IntProperties.h"
#include "standin/game/Realm.h"
#include "tests/client/net/Stage.h"
#include "tests/client/objects/BodilessObjects.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

// The part of the rules that all tests share; Begin puts each test's own classes beside it.
// Validate gives 1 for the name "Nobody" and 0 otherwise, and anything but 0 refuses the
// character. GetLook succeeds only for the figure that GetFigure gave, and its height of 2 is
// looked for again in KeepsCharacters.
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
class CharacterGenSystem = 0x96
{
    uint Validate(gmCharGenResult choices) = 0x0C { return (choices.GetName() == "Nobody") as uint; }
    uint GetFigure(uint race, uint sex) = 0x0B { return 0x1F000007; }
    uint GetLook(uint figure, gmCharGenResult choices, ref VisualDesc look) = 0x10
    {
        Vector size = new Vector;
        size.Set(1, 1, 2);
        look = new VisualDesc;
        look.SetScale(size);
        return (figure == 0x1F000007) as uint;
    }
}
class Subject = 6903
{
    void OnBegun() = 1;
    void OnEntered(Visitor who) = 2;
    void OnLeft(Visitor who) = 3;
    bool Hear(Visitor who, uint what, PackBuffer said) = 4 { return false; }
    void OnTurn(Visitor who) = 5;
}
)";

// The guard stands ten units from where travellers begin, which is within the 15 that he notices
// in TellsOfWhomOneSees. The coin has no place, so it is there only once a rule makes it.
constexpr const char* Things = R"(
traveller [ script [ Visitor ] at [ 1656 1282 0 ] ]
guard [ script [ Guard ] at [ 1656 1292 0 ] ]
coin [ ]
)";

// Holds both ends: the realm with its shelf, and the client's objects with the router that fills
// them. Tests change the server through scripts and judge by what the client's objects then show.
class RealmTest : public Stage {
protected:
    // The ids of things are handed out in order, so the guard has the first and the first coin
    // made has the next. GuardId in the scripts must stay equal to Guard.
    static constexpr InstanceID Anna{0x20000000'00000001}, Bert{0x20000000'00000009}, Guard{0x100000001},
        Coin{0x100000002};
    // The scripts write this same number as a plain 9.
    static constexpr uint32_t Level = 9;

    void SetUp() override {
        Stage::SetUp();
        // No land is loaded here, so the measures and the size of the world are set by hand before
        // a realm is made.
        ASSERT_TRUE(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(34, 34));
        characters->SetWorld(*world, {ServerHost, WorldPort});
        client->AddListener(router);
        router.SetObjects(&objects);
    }
    // Called once in a test, since it writes the files and reads the things into the book. To
    // begin the server anew, call Start alone; it reads the same rules again and finds the kept
    // characters.
    void Begin(const char* rules) {
        WriteFile("rules.orn", Basics);
        WriteFile("rules/more.orn", rules);
        WriteFile("things", Things);
        ASSERT_TRUE(book.ReadFile(In("things")));
        Start();
    }
    void Start() {
        // The realm was given the shelf by reference, so it must go before the shelf is replaced
        // below.
        realm.reset();
        CharacterSet beginners;
        // With Anna and Bert there is room for exactly one more, which the tests on making and
        // forgetting characters count on.
        beginners.slotLimit = 3;
        beginners.entries.resize(2);
        beginners.entries[0].id = Anna;
        beginners.entries[0].name = u"Anna";
        beginners.entries[1].id = Bert;
        beginners.entries[1].name = u"Bert";
        shelf.emplace(beginners, In("characters"));
        shelf->ListenTo(*characters);
        realm.emplace(*characters, *world, *shelf, book);
        ASSERT_TRUE(realm->Start(standin::ReadRules(In("rules.orn"))));
    }
    // Lets the server take a turn, then hands its messages to the client's objects, and only then
    // asks whether the condition holds. It gives false when the time runs out, so a condition that
    // is never true is simply a way to wait.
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
        // The server has taken her in once the client has her own object. Only then can the client
        // say that the scene is drawn.
        ASSERT_TRUE(Passes([&] { return Has(Anna); }));
        EXPECT_EQ(objects.PlayerID(), Anna);
        EXPECT_TRUE(SendSceneDrawn());
    }
    bool Has(InstanceID id) const { return objects.FindEntry(id); }
    // Gives -1 for whoever the client doesn't know, as against 0 for somebody without a level.
    int32_t LevelOf(InstanceID id) const {
        const WeenieObject* const object = objects.GetWeenieObject(id);
        return object ? object->GetInt(Level) : -1;
    }
    void Ask(uint32_t what, auto... values) {
        PackBuffer said;
        // Each value is packed by its own type, so callers must write int64_t{-1} where the script
        // reads 64 bits. Without values the fold is true and an empty buffer is sent.
        EXPECT_TRUE((said.Append(values) && ...));
        EXPECT_TRUE(SendToScript(what, said, false));
    }

    GameEventRegistry events;
    BodilessObjects objects;
    GlueMessageRouter router{queues[queue_id::Glue]};
    standin::ThingBook book{[](std::string_view) { return 0; }};
    std::optional<standin::CharacterShelf> shelf;
    std::optional<standin::Realm> realm;
};

// The script takes a number only if it is one more than the last, so a single message that is lost
// or out of order stops the count for good. If 7 came before 6, the level would go from 5 to 6,
// and 8 would no longer fit. A number that comes twice changes nothing.
TEST_F(RealmTest, HearsInOrderWhatOvertakesItself) {
    Begin(R"(
class Guard : Being { }
class Rules : Subject
{
    bool Hear(Visitor who, uint what, PackBuffer said)
    {
        bool isSaid;
        int value = said.ReadInt(ref isSaid);
        if (value == who.GetInt(9, 0) + 1) who.SetInt(9, value);
        return true;
    }
})");
    Enter();
    constexpr int32_t Count = 100;
    // Bad weather begins only after she has entered, so that it tries the messages to the script
    // and not the way in.
    network.weather = {.lost = 50, .doubled = 50, .late = 500};
    for (int32_t number = 1; number <= Count; number++) {
        Ask(1, number);
        (void)Passes([] { return false; }, 0.02);
    }
    EXPECT_TRUE(Passes([&] { return LevelOf(Anna) == Count; })) << LevelOf(Anna);
}

TEST_F(RealmTest, HasWhateverItsTextsGiveAPlace) {
    for (const auto& [name, text] : book.All()) {
        const bool hasPlace = !text.at.empty() || !text.inside.empty() || text.body.physics.position.cellId != 0;
        EXPECT_EQ(realm->Find(name) != nullptr, hasPlace) << name.Text();
    }
}

// Whoever missed a message about himself asks for himself, and hears on.
TEST_F(RealmTest, GoesOnWithWhoAsksForHimself) {
    Begin(R"(
class Guard : Being { }
class Rules : Subject
{
    bool Hear(Visitor who, uint what, PackBuffer said)
    {
        bool isSaid;
        who.SetInt(9, said.ReadInt(ref isSaid));
        return true;
    }
})");
    Enter();
    Ask(1, 5);
    ASSERT_TRUE(Passes([&] { return LevelOf(Anna) == 5; }));
    // Only the client's copy is changed. The server still has 5, and sends it again when the
    // client asks for the object.
    objects.GetWeenieObject(Anna)->SetInt(Level, 0);
    router.AskForObject(Anna);
    EXPECT_TRUE(Passes([&] { return LevelOf(Anna) == 5; }));
    // A later change must still arrive, so asking for oneself must not break the row of messages
    // that follows.
    Ask(1, 6);
    EXPECT_TRUE(Passes([&] { return LevelOf(Anna) == 6; }));
}

// The guard's level goes to 7 when she comes near and to 8 a second later, so the client sees from
// it both that he noticed her and that his script slept. Requests 1 to 4 then raise her own level,
// make him vanish, send him away and bring him back.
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
            case 3: guard.Put(Realm.PlaceAt(600, 600, 0)); return true;
            case 4:
                guard.Put(Realm.PlaceAt(1656, 1292, 0));
                guard.Take(Realm.Make("coin") as Being, 1);
                return true;
            default: return false;
        }
    }
}
)");
    Enter();
    ASSERT_TRUE(Passes([&] { return Has(Guard); }));
    EXPECT_TRUE(Passes([&] { return LevelOf(Guard) == 7; })) << "he has come near";
    // The script sleeps for a whole second after 7, so 8 must not be seen within 0.8. The realm
    // goes on turning meanwhile.
    EXPECT_FALSE(Passes([&] { return LevelOf(Guard) == 8; }, 0.8));
    EXPECT_TRUE(Passes([&] { return LevelOf(Guard) == 8; }));
    Ask(1, 5);
    EXPECT_TRUE(Passes([&] { return LevelOf(Anna) == 5; }));

    // The client has lost him, and asks.
    objects.DeleteObject(Guard);
    router.AskForObject(Guard);
    ASSERT_TRUE(Passes([&] { return Has(Guard); }, 1));
    // The new place is more than 1200 units from her, so the client must be told to drop him,
    // although he still exists.
    Ask(3);
    ASSERT_TRUE(Passes([&] { return !Has(Guard); })) << "he is far away";
    // He comes into sight with a coin that was made while he was away, so the client must be told
    // of both.
    Ask(4);
    EXPECT_TRUE(Passes([&] { return Has(Guard) && Has(Coin); })) << "he has come back with something in his hand";
    Ask(2);
    ASSERT_TRUE(Passes([&] { return !Has(Guard); })) << "he has vanished";
    // Asking again must not bring back somebody who no longer exists, unlike the time when only
    // the client had lost him.
    router.AskForObject(Guard);
    EXPECT_FALSE(Passes([&] { return Has(Guard); }, 2));

    // Whoever enters again is told anew.
    objects.Reset();
    client->ResetAfterSwitch();
    ASSERT_TRUE(SendEnterWorld(Anna, "traveller"));
    EXPECT_TRUE(Passes([&] { return Has(Anna); }));
}

// OnBegun loops for ever and calls OnTurn for each visitor. The counter rises before the null
// call, which is made only while it is below 3, so it gets past 2 only if the loop outlives the
// first two. Requests 1 to 4 each go wrong in their own way: a null call, endless recursion, an
// object read from other data, and the use of a guard who has vanished.
TEST_F(RealmTest, OutlivesWhatScriptsAndClientsDoWrong) {
    Begin(R"(
class Guard : Being { }
class Rules : Subject
{
    void OnBegun()
    {
        while (true) {
            Realm.Sleep(0.1);
            Realm.TurnToVisitors();
        }
    }
    void OnTurn(Visitor who)
    {
        who.SetInt(10, who.GetInt(10, 0) + 1);
        if (who.GetInt(10, 0) < 3) who.CallClient(0, null);
    }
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
    // All four get the same values, whether or not they read them. Request 3 expects an object
    // where these bytes hold plain numbers.
    for (uint32_t wrong = 1; wrong <= 4; wrong++)
        Ask(wrong, 0x7FFFFFFF, int64_t{-1}, 1.5f);
    PackBuffer nonsense;
    const std::vector<uint8_t> bytes{4, 0, 0, 0, 5, 0, 0, 0};
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    ASSERT_TRUE(nonsense.Serialize(cursor));
    EXPECT_TRUE(SendToScript(3, nonsense, false));
    // No rule knows 99, so Hear gives false for it.
    EXPECT_TRUE(SendToScript(99, nonsense, true));
    EXPECT_TRUE(GlueMessageSender({0x53, 0, 1, 0, 1}, queue_id::ObjectGlue));
    // Adds one to a level that is still 0, because request 2 never comes back from Depth to set
    // it. A level of exactly 1 shows both that the bad requests changed nothing and that later
    // ones are heard.
    Ask(5);
    EXPECT_TRUE(Passes([&] { return LevelOf(Anna) == 1; }));
    constexpr uint32_t Turns = 10;
    EXPECT_TRUE(Passes([&] { return objects.GetWeenieObject(Anna)->GetInt(Turns) > 5; })) << "the rule goes on";
}

// Whom he could have played is there for the next one.
TEST_F(RealmTest, KeepsNothingOfWhoHasOnlyLooked) {
    Begin("class Guard : Being { } class Rules : Subject { }");
    // Counts the files of characters by the first digit of their ids, which is 2 for both Anna and
    // Bert.
    const auto files = [this] {
        std::vector<platform::FolderEntry> found;
        (void)platform::ListFolder(In("characters"), found);
        return std::ranges::count_if(found, [](const auto& each) { return each.name.starts_with("2"); });
    };
    ASSERT_TRUE(Connect("stranger").IsSuccess());
    ASSERT_TRUE(Passes([&] { return isConnected; }));
    ASSERT_TRUE(GlueMessageSender({0x3B, 0, 1, 0}, queue_id::Data));
    // A stranger has connected, but three seconds later no file has been written for the
    // characters he was offered.
    EXPECT_FALSE(Passes([&] { return files() > 0; }, 3));
    client->DisconnectAll();
    EXPECT_FALSE(Passes([] { return false; }, 1));

    // Enter waits for this flag. Left true from the stranger, it would let her go on before she is
    // connected.
    isConnected = false;
    BeginClient();
    // BeginClient makes a new client, so the router that SetUp gave to the first one has to be
    // added again.
    client->AddListener(router);
    Enter();
    EXPECT_TRUE(Passes([&] { return files() == 2; }, 10)) << "also whoever is not played";
}

// Everything that belongs to a character is there again when the server begins anew.
TEST_F(RealmTest, KeepsCharacters) {
    // Request 1 reads the first number and keeps what is left of the buffer under "pack"; request
    // 2 reads that back into properties after the server has begun anew. The 5 has been taken out
    // before Keep, so the kept part begins with -3.
    Begin(R"(
class Guard : Being { }
class Rules : Subject
{
    bool Hear(Visitor who, uint what, PackBuffer said)
    {
        bool isSaid;
        switch (what) {
            case 1:
                who.SetInt(9, said.ReadInt(ref isSaid));
                who.Keep("pack", said);
                return true;
            case 2: {
                PackBuffer pack = who.GetKept("pack");
                who.SetInt(10, pack.ReadInt(ref isSaid));
                if (pack.ReadObject(ref isSaid) as wpstring == "Käse \"[7]\"") who.SetInt(11, pack.ReadInt64(ref isSaid) as int);
                who.SetInt(13, (pack.ReadFloat(ref isSaid) * 10) as int);
                return true;
            }
            default: return false;
        }
    }
}
)");
    const auto make = [&](const char16_t* name, float height = 0.5f) {
        gmCharGenResult choices;
        choices.features.Insert(2, height);
        choices.name = name;
        choices.selection = 1;
        choices.race = 2;
        choices.sex = 0x2000;
        EXPECT_TRUE(SendCreateCharacter("traveller", choices, true));
    };
    Enter();
    // The order and types must match what the script reads: the level, then a whole number, a
    // text, a 64-bit number and a fraction. The text has an umlaut, quotes and brackets, to show
    // that keeping it as text doesn't spoil it.
    const auto cheese = [](PackBuffer& said) {
        ScriptRunner runner;
        const wpstring text = u"Käse \"[7]\"";
        return said.Append(int32_t{5}) && said.Append(int32_t{-3}) &&
               said.AppendObject(runner.Machine().Objects(), NativeCall::NewObject(runner.Machine(), text).handle) &&
               said.Append(int64_t{7}) && said.Append(1.5f);
    };
    PackBuffer said;
    ASSERT_TRUE(cheese(said));
    EXPECT_TRUE(SendToScript(1, said, false));
    // Only the last of these six may be made. The others fail by the script's Validate, by a name
    // that differs from Anna's in case alone, by a line break, by a letter that can't be seen, and
    // by a height that is not a number. There is one free place, so any that slipped through would
    // take it from Käthe.
    make(u"Nobody");
    make(u"anna");
    make(u"Jo\nAnna");
    make(u"Anna\u200B");
    make(u"Jo", std::numeric_limits<float>::quiet_NaN());
    make(u"Käthe");
    ASSERT_TRUE(Passes([&] { return LevelOf(Anna) == 5; }));
    PlayerMovementRecord movement;
    movement.place = Position(0x110F002E, Frame({125, 131, 0}, Quaternion()));
    movement.instanceStamp = 1;
    movement.stamps = {0, 0, 0};
    EXPECT_TRUE(SendMovement(movement));
    // Leaves time for her place and the new character to be kept before the server is replaced.
    EXPECT_FALSE(Passes([] { return false; }, 3));

    Start();
    const standin::Character* const anna = shelf->Find("traveller", Anna);
    ASSERT_TRUE(anna);
    EXPECT_EQ(anna->place.frame.origin.x, 125);
    // Käthe has the first free id. Had one of the refused names been taken before her, it would
    // stand here instead.
    const standin::Character* const kathe = shelf->Find("traveller", InstanceID{0x20000000'00000002});
    ASSERT_TRUE(kathe);
    EXPECT_EQ(kathe->entry.name, wpstring(u"Käthe"));
    // Comes from GetLook in the script, so the look was made on the server and kept with her.
    EXPECT_EQ(kathe->entry.visual.scale.z, 2);
    for (const auto& [property, value] : {std::pair(int_property::People, 2), {int_property::Sex, 0x2000}}) {
        int32_t kept = 0;
        EXPECT_TRUE(kathe->qualities.InqInt(property, kept) && kept == value) << property;
    }
    EXPECT_FALSE(shelf->Find("traveller", InstanceID{0x20000000'00000003})) << "the others may not be";
    EXPECT_TRUE(shelf->Find("traveller", Bert)) << "whom she has never played";
    EXPECT_FALSE(shelf->Find("somebody", Anna)) << "she is another's";

    objects.Reset();
    client->ResetAfterSwitch();
    ASSERT_TRUE(SendEnterWorld(Anna, "traveller"));
    ASSERT_TRUE(Passes([&] { return LevelOf(Anna) == 5; }));
    Ask(2);
    const WeenieObject& object = *objects.GetWeenieObject(Anna);
    // The script sets 13 last, as 1.5 times ten. Once the client sees 15, properties 10 and 11
    // have arrived too and can be read without waiting.
    EXPECT_TRUE(Passes([&] { return object.GetInt(13) == 15; }));
    EXPECT_EQ(object.GetInt(10), -3);
    EXPECT_EQ(object.GetInt(11), 7);
}

// Whoever waits for his deletion takes the place of nobody new; else the player could forget all and make none. He
// comes back only where one is free.
TEST_F(RealmTest, LeavesRoomForSomebodyNewBesideWhomHeForgets) {
    struct List final : GameEventListener {
        void OnCharacterSet(const CharacterSet& set) override {
            // Whoever waits for deletion is not among the entries, so forgetting Bert raises this
            // from 1 to 2.
            free = set.slotLimit - static_cast<int32_t>(set.entries.size());
        }
        void OnCharacterAdded(uint32_t result, const CharacterEntry&, uint32_t) override { answer = result; }
        void OnCharacterError(uint32_t code, const StringInfo&) override { error = code; }
        int32_t free = 0;
        uint32_t answer = 0, error = 0;
    } list;
    GameEventRegistry::Listen(list, game_event::CharacterSet, game_event::CharacterAdded, game_event::CharacterError);
    Begin("class Guard : Being { }");
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Passes([&] { return isConnected; }));
    // Waits for an answer and sets it back to 0, so that the next call can't take an old answer
    // for its own.
    const auto answers = [&](uint32_t result) {
        return Passes([&] { return list.answer != 0; }) && std::exchange(list.answer, 0) == result;
    };
    constexpr uint32_t Done = 1, NoMoreRoom = 8, CannotEnter = 9;
    PackBuffer name;
    gmCharGenResult somebody;
    somebody.selection = 1;
    EXPECT_TRUE(SendDeleteCharacter("traveller", Bert));
    EXPECT_TRUE(Passes([&] { return list.free == 2; }));
    for (const char16_t* const each : {u"Carl", u"Dora"}) {
        somebody.name = each;
        EXPECT_TRUE(SendCreateCharacter("traveller", somebody, false) && answers(Done));
    }
    // Carl and Dora have filled the two free places beside Anna, so all three are taken and Bert
    // has to stay forgotten.
    EXPECT_TRUE(SendRestoreCharacter(Bert, name, "traveller") && answers(NoMoreRoom));
    EXPECT_TRUE(SendEnterWorld(Bert, "traveller"));
    EXPECT_TRUE(Passes([&] { return list.error == CannotEnter; })) << "and does not wait for a world";

    EXPECT_TRUE(SendDeleteCharacter("traveller", Anna));
    // Forgetting Anna frees one place, and Bert takes it beside Carl and Dora, which leaves none.
    EXPECT_TRUE(SendRestoreCharacter(Bert, name, "traveller") && answers(Done));
    EXPECT_EQ(list.free, 0);
}

}  // namespace
