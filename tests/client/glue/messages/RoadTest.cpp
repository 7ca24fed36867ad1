// The road of the server's messages, from the network to the objects that they are about: what waits for whom, in which
// order, and what becomes of it.

#include <gtest/gtest.h>

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "core/PackedBytes.h"
#include "tests/client/objects/BodilessObjects.h"
#include "tests/core/FakeTime.h"

namespace {

// Follows messages from the queue through the router to the objects, and writes what gets heard
// into one string that the tests compare. Receive queues a message and pumps the router at once;
// Pass moves the clock and updates the objects, which is when they appear and when overdue ones
// are asked for. A message is heard at once, held for its turn, its object or the player, or
// dropped. The rows, the router's AskForObject and the event of an appearing object all write to
// the same string, so their order is tested too. Numbers after "new" and "ask" are the lowest byte
// of an id, 7 for Guard and 8 for Spear.
constexpr auto Player = static_cast<InstanceID>(1), Guard = static_cast<InstanceID>(0x100000007),
               Spear = static_cast<InstanceID>(0x100000008);

// What happens is written down here.
std::string happened;

void Note(const char* what, uint64_t number) {
    happened += std::string(happened.empty() ? "" : " ") + what + std::to_string(number);
}

// Tells a number, maybe of an object. The last one ends everything.
constexpr uint32_t Say = 1, SayOf = 2, LeaveAll = 3;
constexpr GlueMessage Messages[] = {
    {Say, GlueHandler<[](uint32_t number) { Note("", number); }>, "number"},
    {SayOf,
     GlueHandler<[](GlueMessageRouter& router, NetBlob& message, const GlueMessageHeader& header, uint32_t number) {
         // A false here does not lose the message. Resolve has been given the blob, and the
         // message is handled when the object that the header means has come.
         if (!router.Resolve(header, message)) return false;
         Note("", number);
         return true;
     }>,
     "object number"},
    {LeaveAll, GlueHandler<[](GlueMessageRouter& router) { router.Objects()->Reset(); }>},
};
const GlueMessageRows testMessages(Messages);

// The first three say by what a message is put in order: the sequence in its blob id, the one in
// its object header, or none. NotMissed is a flag that is added to one of them.
enum Kind : uint32_t { ToPlayer = 0x1000000, OfObject = 0x2000000, Plain = 0x3000000, NotMissed = 0x40000000 };

class Router final : public GlueMessageRouter {
public:
    using GlueMessageRouter::GlueMessageRouter;
    // Instead of asking a server it only notes the question, so the tests answer it themselves, or
    // do not.
    void AskForObject(InstanceID id) override { Note("ask", static_cast<uint64_t>(id) & 0xFF); }
};

class Road : public testing::Test, private GameEventListener {
protected:
    Road() {
        // The string is shared by all tests, and the one before may have left something in it.
        happened.clear();
        events.Register(game_event::ObjectAppeared, *this);
        router.SetObjects(&objects);
    }
    ~Road() override { router.SetObjects(nullptr); }

    template <class... Fields>
    static RefHandle<NetBlob> Make(uint32_t kind, uint16_t sequence, uint32_t id, Fields... fields) {
        return MakeRef<NetBlob>(PackToBytes(id, fields...), queue_id::Glue, blob_id::MakeBlobID(kind, sequence, 1));
    }
    // Whatever is not in the string after this has been held or dropped by the router; nothing
    // stays behind unpumped.
    void Receive(RefHandle<NetBlob> message) {
        received.Append(std::move(message));
        router.Pump();
    }
    // The sequence goes into the object header, and that of the blob id stays 0. For ToPlayer
    // messages it is the other way round.
    void SayOfObject(InstanceID id, uint16_t stamp, uint16_t sequence, uint32_t number, uint32_t kind = OfObject) {
        Receive(Make(kind, 0, SayOf, GlueMessageHeader{id, stamp, sequence}, number));
    }
    void Create(InstanceID id, uint16_t stamp = 0, uint16_t sequence = 0, PhysicsDesc::ParentLink parent = {}) {
        CreateObjectBody body;
        body.id = id;
        body.physics.instanceStamp = stamp;
        // Updates are counted from here: after a creation with 0x9000 the first one in turn is
        // 0x9001.
        body.physics.messageSequence = sequence;
        body.physics.parent = parent;
        Receive(Make(Plain, 0, glue_message::CreateObject, body));
    }
    void Delete(InstanceID id, uint16_t stamp) { Receive(Make(Plain, 0, 0x100C2, GlueMessageHeader{id, stamp, 0})); }
    // The router is not pumped here, so what is heard during Pass comes from the update of the
    // objects.
    void Pass(uint32_t milliseconds) {
        time.Pass(milliseconds);
        GameClock::Update();
        objects.Update();
    }
    // The player is in the world.
    void Enter() {
        // The order matters: before OnEnterWorld the identification would be dropped, and before
        // that the player's creation would only be held. The "new1" is cleared away at the end.
        router.OnEnterWorld();
        Receive(Make(Plain, 0, glue_message::PlayerIdentified, Player, 1u));
        Create(Player);
        Pass(10);
        happened.clear();
    }
    // Takes the string and leaves it empty, so each check sees only what came since the last one.
    static std::string Happened() { return std::exchange(happened, {}); }

    void OnObjectAppeared(InstanceID id) override { Note("new", static_cast<uint64_t>(id) & 0xFF); }

    FakeTime time;
    GameEventRegistry events;
    BodilessObjects objects;
    ReceiverData received;
    Router router{received};
};

TEST_F(Road, IsOpenedInThreeSteps) {
    // Never heard, not even later: outside, a message is dropped and not held. The next one has
    // the bit 0x20000000, which lets it through in every state.
    Receive(Make(Plain, 0, Say, 1u));
    Receive(Make(Plain | 0x20000000, 0, Say, 2u));
    EXPECT_EQ(Happened(), "2") << "outside, only what passes through is heard";

    router.OnEnterWorld();
    Receive(Make(Plain, 0, Say, 3u));
    Receive(Make(Plain | 0x20000000, 0, Say, 4u));
    // The creation is held as well. It gets through as soon as the player is identified, while 3
    // and 5 go on waiting for his object.
    Create(Guard);
    EXPECT_EQ(Happened(), "4") << "then all waits until the server has told who the player is";

    Receive(Make(Plain, 0, glue_message::PlayerIdentified, Player, 1u));
    Receive(Make(Plain, 0, Say, 5u));
    Pass(10);
    EXPECT_EQ(Happened(), "new7") << "and, but for objects, until his own is there";
    Create(Player);
    EXPECT_EQ(Happened(), "");
    Pass(10);
    // What was held is handled before the others are told that the object has appeared.
    EXPECT_EQ(Happened(), "3 5 new1");
    Receive(Make(Plain, 0, Say, 6u));
    // This kind is none of those above, and its message is not heard.
    Receive(Make(0x4000000, 0, Say, 7u));
    EXPECT_EQ(Happened(), "6");

    // The router is not told of this. It finds the player gone when it next pumps, goes back to
    // Outside and drops the message.
    objects.Reset();
    Receive(Make(Plain, 0, Say, 8u));
    EXPECT_EQ(router.GetState(), GlueMessageRouter::State::Outside);
    EXPECT_EQ(Happened(), "");
}

TEST_F(Road, BringsUpdatesToTheObjectThatIsMeant) {
    Enter();
    const struct {
        uint16_t there, said;
        const char* now;
        // Empty where the message was meant for the object that was there or for an earlier one.
        const char* later;  // when there is an object with that stamp
    } cases[] = {{3, 3, "9", ""},           {3, 2, "", ""},           {0, 0x8000, "", ""},
                 {0xFFFF, 0xFFFE, "", ""},  {3, 4, "", "9 new7"},     {0xFFFF, 0, "", "9 new7"},
                 {0, 0x7FFF, "", "9 new7"}, {0x8000, 0, "", "9 new7"}};
    // A stamp up to 0x7FFF steps ahead is a later object, and its message waits; one behind is
    // dropped. From 0xFFFF to 0 is one step ahead. At exactly 0x8000 steps the smaller number is
    // the later one: 0 comes after 0x8000, but not the other way round.
    for (const auto& each : cases) {
        Create(Guard, each.there);
        Pass(10);
        Happened();
        SayOfObject(Guard, each.said, 0, 9, Plain);
        EXPECT_EQ(Happened(), each.now) << each.there << " " << each.said;
        Create(Guard, each.said);
        Pass(10);
        EXPECT_EQ(Happened(), each.later) << each.there << " " << each.said;
        // Otherwise the stamp of this case would decide what the next one can create.
        objects.DeleteObject(Guard);
    }
}

TEST_F(Road, PutsUpdatesInOrder) {
    Enter();
    for (const uint32_t number : {2u, 1u})
        SayOfObject(Guard, 5, static_cast<uint16_t>(0x9000 + number), number);
    // The sequence 0x9000 makes 0x9001 the next in turn, so the two that are held can both be
    // handled.
    Create(Guard, 5, 0x9000);
    EXPECT_EQ(Happened(), "");
    Pass(10);
    EXPECT_EQ(Happened(), "1 2 new7") << "they came before it, and the wrong way round";

    const auto say = [&](uint16_t sequence) { SayOfObject(Guard, 5, sequence, sequence); };
    // The stamp is the same, so this is no new object, but its count now stands at 0xFFFE. Then
    // 0xFFFF is in turn, its double and 0xFFFE are old, and 1 and 2 wait for 0.
    Create(Guard, 5, 0xFFFE);
    for (const uint16_t sequence : {1, 0xFFFF, 0xFFFF, 0xFFFE, 2})
        say(sequence);
    EXPECT_EQ(Happened(), "65535");
    Pass(19000);
    say(0);
    EXPECT_EQ(Happened(), "0 1 2");

    // 4 waits for 3, which never comes. Time passing asks for nothing yet; it is the arrival of 5
    // that has the object asked for.
    say(4);
    Pass(20500);
    EXPECT_EQ(Happened(), "");
    say(5);
    EXPECT_EQ(Happened(), "ask7") << "one has been missing for long";
    // The creation brings the state as of 5, so 4 and 5, which were held, are not heard any more
    // and 6 is next.
    Create(Guard, 5, 5);
    say(6);
    EXPECT_EQ(Happened(), "6");
}

TEST_F(Road, KeepsTheOrderOfWhatIsSaidToThePlayer) {
    Enter();
    const auto say = [&](uint32_t sequence) {
        // The blob id gets only the low 16 bits, but the number that is heard stays whole. So
        // 0x10000 has sequence 0 and is written as 65536.
        Receive(Make(ToPlayer, static_cast<uint16_t>(sequence), Say, sequence));
    };
    for (const uint32_t sequence : {1u, 3u, 4u, 2u, 2u})
        say(sequence);
    EXPECT_EQ(Happened(), "1 2 3 4");
    // Goes on up to 0xFFFF, so that the next sequence is 0. Then 0x10001 comes too early and has
    // to wait for 0x10000.
    for (uint32_t sequence = 5; sequence < 0x10000; sequence++)
        say(sequence);
    Happened();
    for (const uint32_t sequence : {0x10001u, 0x10000u, 0x10002u})
        say(sequence);
    EXPECT_EQ(Happened(), "65536 65537 65538") << "their numbers wrap";
}

TEST_F(Road, GoesOnWhenThePlayerIsMadeAnew) {
    Enter();
    const auto say = [this](uint16_t number) { Receive(Make(ToPlayer, number, Say, uint32_t{number})); };
    say(1);
    say(2);
    // A new stamp replaces the player's object, but not the count of what is said to him: 3 is
    // next, and 4 waits for it.
    Create(Player, 1);
    Pass(10);
    say(4);
    say(3);
    EXPECT_EQ(Happened(), "1 2 new1 3 4");
}

TEST_F(Road, HandlesLaterWhatHadItsTurnAndFoundNobody) {
    Enter();
    // It has had its turn although Guard is not there, so 2 need not wait for it. It is held for
    // Guard alone from then on.
    Receive(Make(ToPlayer, 1, SayOf, GlueMessageHeader{Guard, 1, 0}, 10u));
    Receive(Make(ToPlayer, 2, Say, 20u));
    EXPECT_EQ(Happened(), "20");
    Create(Guard, 1);
    Pass(10);
    EXPECT_EQ(Happened(), "10 new7");
}

TEST_F(Road, LetsAChildWaitForItsParent) {
    Enter();
    // The last number of the link is the stamp of the parent. Spear is not even entered until a
    // Guard with stamp 4 is there.
    Create(Spear, 1, 0, {Guard, 0x40000003, 4});
    Pass(10);
    EXPECT_EQ(objects.FindEntry(Spear), nullptr);
    Create(Guard, 4);
    Pass(10);
    // The second update is for Spear, whose creation could only go on once Guard had come.
    Pass(10);
    EXPECT_EQ(Happened(), "new7 new8");
    const WorldObject* const spear = objects.FindWorldObject(Spear);
    ASSERT_TRUE(spear);
    EXPECT_EQ(spear->GetParent(), objects.FindWorldObject(Guard));

    // What a thing is carried by goes, and it stays for a while.
    Delete(Guard, 4);
    Pass(10);
    EXPECT_EQ(objects.FindEntry(Guard), nullptr);
    EXPECT_FALSE(spear->IsAttached());
    // It is 24.91 seconds since Guard went, and Spear is still kept. By the last check it would be
    // more than 34, so the new parent must have ended its time.
    Pass(24900);
    ASSERT_TRUE(objects.FindEntry(Spear));
    Create(Guard, 5);
    Pass(10);
    Create(Spear, 1, 0, {Guard, 0x40000003, 5});
    Pass(10000);
    EXPECT_TRUE(objects.FindEntry(Spear)) << "somebody carries it again";
}

TEST_F(Road, TellsAnObjectFromItsSuccessor) {
    Enter();
    Create(Guard, 1);
    Create(Guard, 2);  // while the first is still coming
    SayOfObject(Guard, 2, 1, 20);
    SayOfObject(Guard, 3, 1, 30);
    // The first Guard is still coming. He appears and is deleted within one update, and the second
    // one, with the message for stamp 2, needs the next.
    Delete(Guard, 1);
    Pass(10);
    EXPECT_EQ(Happened(), "new7");
    EXPECT_FALSE(objects.FindEntry(Guard)) << "the first one has come and gone";
    Pass(10);
    EXPECT_EQ(Happened(), "20 new7");
    Create(Guard, 3);
    Pass(10);
    EXPECT_EQ(Happened(), "30 new7");
}

TEST_F(Road, GivesUpWhoNeverComes) {
    Enter();
    SayOfObject(Guard, 1, 1, 10);
    SayOfObject(Spear, 1, 1, 20, OfObject | NotMissed);
    // Long enough both to ask for Guard and to give up the message held for him, so 10 is not
    // heard when he comes after all.
    Pass(25500);
    EXPECT_EQ(Happened(), "ask7") << "nobody misses the other one";
    Create(Guard, 1);
    Pass(10);
    EXPECT_EQ(Happened(), "new7") << "what was held is gone";

    objects.Reset();
    router.OnEnterWorld();
    Receive(Make(Plain, 0, glue_message::PlayerIdentified, Player, 1u));
    Receive(Make(Plain, 0, Say, 5u));
    // 52 seconds are more than twice the time after which the message for Guard was given up, yet
    // the 5 that waits for the player is still heard.
    for (int i = 0; i < 52; i++)
        Pass(1000);
    EXPECT_EQ(Happened(), "ask1 ask1") << "the player's own is asked for now and then, and his messages stay";
    Create(Player);
    Pass(10);
    EXPECT_EQ(Happened(), "5 new1");
}

TEST_F(Road, KeepsNothingForNobody) {
    // The bit lets it through even outside, so it does reach the handler. Nobody can ever have the
    // null id, so it must not be held or asked about.
    Receive(Make(Plain | 0x20000000, 0, SayOf, GlueMessageHeader{InstanceID::Null, 0, 0}, 1u));
    Pass(26000);
    EXPECT_EQ(Happened(), "");
    Enter();
    Create(static_cast<InstanceID>(0x1300000000000000));
    Pass(10);
    EXPECT_EQ(Happened(), "") << "such ids are the client's own";

    // A flood for who never comes ends somewhere.
    const auto large = MakeRef<NetBlob>(std::vector<uint8_t>(1 << 20), queue_id::Glue);
    HeldMessages held;
    for (int i = 0; i < 1000; i++)
        held.Hold(Guard, {large, 1}, 0);
    const size_t most = held.Take(Guard).size();
    EXPECT_TRUE(10 < most && most < 100) << most;
    // Take has emptied what was held, so there is room again.
    held.Hold(Guard, {large, 1}, 0);
    EXPECT_EQ(held.Take(Guard).size(), 1u);
}

TEST_F(Road, MayEndInTheMidstOfAMessage) {
    Enter();
    Create(Guard, 1);
    for (const uint16_t sequence : {3, 2})
        SayOfObject(Guard, 1, sequence, sequence);
    // This is sequence 1, for which 2 and 3 wait. Its handler removes all objects while the
    // messages of one of them are being gone through, and those two must not be heard after that.
    Receive(Make(OfObject, 0, LeaveAll, GlueMessageHeader{Guard, 1, 1}));
    Pass(10);
    EXPECT_EQ(objects.FindEntry(Guard), nullptr);
    EXPECT_EQ(Happened(), "");
}

TEST_F(Road, DoesNotDeleteThePlayer) {
    Enter();
    // Stamp 0 is the one that Enter created the player with, so it is not an old stamp that saves
    // him.
    Delete(Player, 0);
    Pass(10);
    EXPECT_TRUE(objects.GetPlayerWeenie());
}

}  // namespace
