// Two players who trade by the sample's own rules, each with a client of his own: whatever they say, and whoever
// leaves, nothing is lost or there twice. They also fight, help, swear and share what they find. Who has what is read
// where the server keeps it.

#include <set>

#include "client/script/PackBuffer.h"
#include "core/PackedBytes.h"
#include "tests/standin/SampleRealm.h"
#include "tools/scriptmaker/ScriptRunner.h"

using testing::ElementsAre;

namespace {

using standin::Being;
using standin::Visitor;

// As realm/calls.orn numbers them.
enum Ask : uint32_t {
    Touch = 0x0304,
    Found = 0x0601,
    Disband = 0x0602,
    Recruit = 0x0604,
    AnswerOffer = 0x0606,
    Return = 0x0608,
    ViewMember = 0x0701,
    // These count on from ViewMember, so Swear is 0x0702, AnswerOath 0x0703 and BreakOath 0x0704.
    // 0x0705 has no name here, which is why SetMotto states its own number. A name put in between
    // would shift those that follow it.
    Swear,
    AnswerOath,
    BreakOath,
    SetMotto = 0x0706,
    Strike = 0x0801,
    Wake,
    Trade = 0x0C01,
    // EndTrade to OfferCoins run from 0x0C02 to 0x0C07 by their order alone, and that order is
    // part of what goes to the server.
    EndTrade,
    Offer,
    Withdraw,
    AcceptOffers,
    DeclineOffers,
    OfferCoins,
    Give = 0x0C11,
    GiveCoins
};

// The name that begins a line is the one by which Put and realm->Make ask for the thing. SetUp
// writes this text to a file and has the book read it from there.
constexpr const char* Wares = R"(
traveller [ script [ Visitor ] at [ 1656 1282 0 ] ]
crawler [ script [ Crawler ] ]
oil [ ]
bread [ script [ Bread ] ]
spear [ ]
lantern [ script [ HandLantern ] ]
coins [ weenie [ int [ 0x106 [ 1 ] ] ] ]
)";

// Clients and server live in one process and move only while Passes runs. A test speaks through
// Say or Call, which let a moment pass, and then looks at the realm's own beings or at the texts a
// client was sent. Start may be called again in the middle of a test, to see what outlasts the
// server.
class TradersTest : public Stage {
protected:
    // One player's client. The order of the fields matters: packets is built from net, and told
    // has to exist when the constructor's body registers it.
    struct Trader {
        Trader(SimulatedNet& network, uint16_t port) : net(network.Attach({ClientHost, port})), packets(net) {
            EXPECT_TRUE(packets.RegisterReceiver(queue_id::Glue, told));
        }

        ClientNet net;
        PacketController packets;
        ReceiverData told;
        // Null until Enter has connected him. It is lost with the client, so tests that reset a
        // trader copy it first.
        InstanceID id = InstanceID::Null;
    };

    // The order counts: the realm needs the world, the measures and a book that has been read
    // before it starts, and nobody can enter before that.
    void SetUp() override {
        Stage::SetUp();
        ASSERT_TRUE(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(34, 34));
        characters->SetWorld(*world, {ServerHost, WorldPort});
        WriteFile("things", Wares);
        ASSERT_TRUE(book.ReadFile(In("things")));
        Start();
        Enter(anna, "anna", InstanceID{0x20000000'00000001});
        Enter(bo, "bo", InstanceID{0x20000000'00000002});
    }
    // Begins the server anew over the same directory of characters, so whatever was kept there
    // before is found again. The realm goes first, because it was built on the shelf that emplace
    // is about to replace.
    void Start() {
        realm.reset();
        CharacterSet beginners;
        beginners.entries.resize(1);
        // The same number with which SetUp lets Anna in. Marta's entry gets none, and falls to the
        // next newcomer, who is Bo.
        beginners.entries[0].id = InstanceID{0x20000000'00000001};
        beginners.entries[0].name = u"Anna";
        beginners.moreEntries.resize(1);
        beginners.moreEntries[0].name = u"Marta";
        shelf.emplace(beginners, In("characters"));
        shelf->ListenTo(*characters);
        realm.emplace(*characters, *world, *shelf, book);
        ASSERT_TRUE(realm->Start(SampleRules()));
    }
    // Takes down first what leans on the rest: the clients, then the realm, then the shelf it was
    // built on, and last what the Stage set up for them.
    void TearDown() override {
        for (std::optional<Trader>* const each : {&anna, &bo, &cy})
            each->reset();
        realm.reset();
        shelf.reset();
        Stage::TearDown();
    }

    // Lets time pass until the condition holds or the seconds are over, and tells which it was. In
    // each round the clients work first, then the realm takes its turn, and only then is the
    // condition asked, so it sees what that round has done.
    bool Passes(const std::function<bool()>& holds, double seconds = 3) {
        return Until(
            [&] {
                for (std::optional<Trader>* const each : {&anna, &bo, &cy}) {
                    // A trader who was reset is left out while the server goes on. That is how a
                    // test lets a client die without a farewell.
                    if (!*each) continue;
                    (*each)->net.Tick();
                    (*each)->packets.Service();
                }
                realm->Turn(network.now);
                return holds();
            },
            seconds);
    }
    // The condition never holds, so the whole time passes, and the false that comes back means
    // nothing.
    void Pass(double seconds = 0.3) {
        (void)Passes([] { return false; }, seconds);
    }
    // Logs a new client in, from a port not used before, and waits until he stands in the world. A
    // client already in this place is destroyed first without saying goodbye, so the same call
    // also serves for coming back after a broken line. The id is taken by value because it may
    // come from the very trader that emplace destroys.
    void Enter(std::optional<Trader>& trader, const char* account, InstanceID id) {
        trader.emplace(network, ++clientPort);
        auto login = std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::AccountOnly, PString(account));
        ASSERT_TRUE(
            trader->net.Connect(CharactersPort, PString("10.0.0.1").ToWide(), std::move(login), {}).IsSuccess());
        ASSERT_TRUE(Passes([&] { return trader->net.ServerA() != 0; }));
        trader->id = id;
        ASSERT_TRUE(SendEnterWorld(id, account));  // by the last one that was made
        // Find has to be asked first, since CoinsOf looks into the being without checking that it
        // is there. For somebody whose being stayed in the world this holds at once, so it is the
        // second that follows which gives the new client its time.
        ASSERT_TRUE(Passes([&] { return realm->Find(id) && CoinsOf(*trader) > 0; })) << account;
        Pass(1);                                        // until the world's own server speaks to him
        Send(*trader, PackToBytes(uint32_t{0x100D1}));  // he sees the land
    }

    // Sends one message as this client and lets a tenth of a second pass. Calls written one after
    // another, even by different traders, thus reach the server in that order, and a test can look
    // at the result right away.
    void Send(Trader& who, const std::vector<uint8_t>& message) {
        constexpr uint32_t AboutObjects = 0x01000000;
        const uint16_t number = who.net.NextSequence(queue_id::ObjectGlue);
        const auto blob = MakeRef<NetBlob>(message, queue_id::ObjectGlue,
                                           blob_id::MakeBlobID(AboutObjects, number, who.packets.NextBlobStamp()));
        EXPECT_TRUE(who.packets.SendBlob(blob, who.net.ServerA()));
        Pass(0.1);
    }
    // Packs the values in their order, each by its own type. An id therefore has to be cast to
    // int64_t, and naming nobody is int64_t{0}, not 0. Without values nothing is appended, the
    // expectation holds, and the call goes out with an empty buffer.
    template <class... Values>
    void Say(Trader& who, Ask what, Values... values) {
        PackBuffer said;
        EXPECT_TRUE((said.Append(values) && ...));
        Call(who, what, said);
    }
    // For calls that carry a text or another object, which the caller has to pack himself with an
    // object table at hand.
    void Call(Trader& who, Ask what, PackBuffer& said) {
        constexpr uint32_t ScriptCall = 0x10053;
        Send(who, PackToBytes(ScriptCall, static_cast<uint32_t>(what), said));
    }
    // So many of a thing, or one without a number.
    int64_t Put(const Trader& who, const char* name, int32_t count = 0) {
        // Makes the thing on the server and lays it straight into his packs, without any message.
        // A count of 0 sets no number at all, and Has then reads it as one. The id comes back in
        // the type that Say has to send.
        Being& thing = *realm->Make(name);
        if (count) thing.GetQualities().SetInt(int_property::Count, count);
        thing.PutInto(who.id);
        return static_cast<int64_t>(thing.id);
    }
    void Begin() {
        // Each names the other, and the state is then 1. After one offer a test accepts 2, after
        // two offers 3.
        Say(*anna, Trade, static_cast<int64_t>(bo->id));
        Say(*bo, Trade, static_cast<int64_t>(anna->id));
    }

    // The looting is one of the numbers that CoinsGoToWhomTheFellowshipHasChosen lists, 0 being
    // First.
    void FoundFellowship(Trader& leader, int32_t looting = 0) {
        PackBuffer wish;
        // A text is packed as an object, and its handle means something only in the table of the
        // machine that made it. This runner lends both, and has to live until the text is packed.
        ScriptRunner runner;
        const OrnHandle name = NativeCall::NewObject(runner.Machine(), wpstring(u"Friends")).handle;
        ASSERT_TRUE(wish.AppendObject(runner.Machine().Objects(), name) && wish.Append(1) && wish.Append(looting));
        Call(leader, Found, wish);
    }

    // The parameter serves as the answer too: if the being lacks the property, it still holds what
    // the caller gave.
    static int32_t NumberOf(const Being& being, uint32_t property, int32_t otherwise = 0) {
        (void)being.GetQualities().InqInt(property, otherwise);
        return otherwise;
    }
    // He has to be in the world, for the being is used without a check.
    int32_t CoinsOf(const Trader& who) { return NumberOf(*realm->Find(who.id), int_property::Money); }
    // Whom somebody who is there has sworn to follow, or 0.
    int64_t PatronOf(InstanceID member) {
        // The member has to be in the world, because the texts in the list are unpacked into his
        // script's object table. GetKept hands over a buffer that is read from front to back: for
        // each person an id, a text, the patron's id, some numbers and another text.
        OrnObjectTable& objects = realm->Find(member)->Script()->Machine().Objects();
        PackBuffer oaths = realm->GetKept("oaths");
        OrnHandle text = NullHandle;
        for (int64_t each = 0, patron = 0; oaths.Take(each);) {
            EXPECT_TRUE(oaths.TakeObject(objects, text) && oaths.Take(patron));
            if (each == static_cast<int64_t>(member)) return patron;
            // How many numbers there are is not told beforehand. Take fails at the text that comes
            // next and leaves it there for TakeObject, so the loop ends just where the numbers do.
            for (int32_t number = 0; oaths.Take(number);) {
            }
            EXPECT_TRUE(oaths.TakeObject(objects, text));
        }
        return 0;
    }
    // The texts that he has read since the last time.
    static std::set<std::string> TakeRead(Trader& who) {
        // Empties the receiver, so a second call returns only what has come since. The texts are
        // unpacked into a runner of this function's own, and leave it as plain strings. As they
        // come back in a set, the same text read twice counts once.
        ScriptRunner runner;
        OrnObjectTable& objects = runner.Machine().Objects();
        std::set<std::string> read;
        while (const RefHandle<NetBlob> message = who.told.TakeFirst()) {
            PackCursor cursor = PackCursor::ToUnPack(message->GetData());
            uint32_t opcode = 0, function = 0;
            int64_t whose = 0;
            PackBuffer call;
            OrnHandle said = NullHandle, words = NullHandle;
            // Other messages arrive on the same queue. Those too short, or whose call does not
            // begin with an object, are passed over.
            if (!PackFields(cursor, opcode, function) || !call.Serialize(cursor) || !call.TakeObject(objects, said))
                continue;
            PackBuffer& told = *NativeClass<PackBuffer>::From(*objects.EntryObject(said));
            (void)told.Take(whose);  // an invitation begins with its leader
            // Only the first object after the optional leader is looked at. If it is no text, the
            // message adds nothing.
            if (!told.TakeObject(objects, words)) continue;
            if (const wpstring* const text = NativeClass<wpstring>::From(*objects.EntryObject(words)))
                read.insert(text->ToNarrow().Text());
        }
        return read;
    }
    // In his packs, by their names.
    std::vector<std::string> Has(const Trader& who) {
        // Looks through the realm's beings for those lying directly in his packs. One of a thing
        // is told by its name alone, more with their number: of seven oil, one traded away leaves
        // "oil 6" here and "oil" there.
        std::vector<std::string> things;
        realm->ForEachBeing([&](const Being& each) {
            if (each.Container() != who.id) return;
            const int32_t count = NumberOf(each, int_property::Count, 1);
            things.push_back(std::string(each.name.Text()) + (count == 1 ? "" : " " + std::to_string(count)));
        });
        // Makes the answer independent of the order in which the realm goes through its beings.
        // "oil" comes before "oil 6".
        std::ranges::sort(things);
        return things;
    }

    // Cy stays empty unless a test lets him in, so whatever goes through the three has to allow
    // for that.
    std::optional<Trader> anna, bo, cy;
    standin::ThingBook book{[](std::string_view) { return 0; }};
    std::optional<standin::CharacterShelf> shelf;
    // Declared after the book and the shelf, on which it is built, and so destroyed before them.
    // Being optional, it can be replaced by Start.
    std::optional<standin::Realm> realm;
};

// Each has a lantern from the beginning. The offers' state is 1 when a trade opens, and one more with each change.
TEST_F(TradersTest, NobodyIsCalledLikeAnother) {
    const auto nameOf = [this](const Trader& who) {
        return std::string(realm->Find(who.id)->AsVisitor()->character.entry.name.ToNarrow().Text());
    };
    EXPECT_EQ(nameOf(*anna), "Anna");
    EXPECT_EQ(nameOf(*bo), "Marta");
    // A third id, for which no name is left: the first two took Anna and Marta, so the names begin
    // again with a number added.
    Enter(bo, "cy", InstanceID{0x20000000'00000003});
    EXPECT_EQ(nameOf(*bo), "Anna II");
}

TEST_F(TradersTest, NobodyGetsWhatHeHasNotSeen) {
    const int64_t oil = Put(*anna, "oil", 7), spear = Put(*bo, "spear");
    Begin();
    // The trade opened at 1. This offer makes it 2 and the spear makes it 3, which is what she
    // then accepts.
    Say(*anna, Offer, oil, 5);
    Say(*bo, Offer, spear, 1);
    Say(*anna, AcceptOffers, 3);
    // She takes most of it back, just before he accepts what he has seen.
    Say(*anna, Offer, oil, 1);
    // Her change has made the state 4 and undone her acceptance. His 3 speaks of offers that are
    // no longer there and counts for nothing; his 4 counts, but he is alone with it.
    Say(*bo, AcceptOffers, 3);
    Say(*bo, AcceptOffers, 4);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 7"));
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "spear")) << "she has not accepted the new offers";
    Say(*anna, AcceptOffers, 4);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 6", "spear"));
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "oil"));

    // The next ones: whoever declines has not accepted, and what is gone is offered no more.
    Say(*anna, Offer, oil, 6);
    // The exchange moved the state from 4 to 5, and the new offer moved it to 6.
    Say(*anna, AcceptOffers, 6);
    // Declining takes back her acceptance but leaves the state at 6. His acceptance of 6 therefore
    // stands, and hers alone is wanting at the end.
    Say(*anna, DeclineOffers);
    Say(*bo, AcceptOffers, 6);
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "oil"));
    Say(*anna, AcceptOffers, 6);
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "oil", "oil 6"));
}

TEST_F(TradersTest, CoinsComeOutOfThePurse) {
    const int32_t coins = CoinsOf(*anna);
    // No trade is open yet, so there is nowhere to lay the coins.
    Say(*anna, OfferCoins, 5);  // to nobody
    Begin();
    // Nothing, less than nothing, and one more than she has. None of these may count as a change
    // either: the one good offer below is accepted as 2.
    for (const int32_t nonsense : {0, -1, coins + 1})
        Say(*anna, OfferCoins, nonsense);
    EXPECT_EQ(CoinsOf(*anna), coins);
    Say(*anna, OfferCoins, 5);
    Say(*anna, AcceptOffers, 2);
    Say(*bo, AcceptOffers, 2);
    EXPECT_EQ(CoinsOf(*anna), coins - 5);
    // Traded coins arrive as a thing in his packs. Those given with GiveCoins go into the purse
    // instead, as OnlyWhatSomebodyHasCanBeGiven shows.
    EXPECT_THAT(Has(*bo), ElementsAre("coins 5", "lantern"));
}

TEST_F(TradersTest, WhoeverLeavesTakesHisOwnAlong) {
    const int64_t oil = Put(*anna, "oil", 7), spear = Put(*bo, "spear");
    Begin();
    Say(*anna, Offer, oil, 7);
    Say(*bo, Offer, spear, 1);
    // He has accepted, so only her word is missing when he goes. If the trade outlived him, her
    // acceptance below would complete it.
    Say(*bo, AcceptOffers, 3);
    const InstanceID left = bo->id;
    // A proper farewell: his being leaves the world within the three seconds of Passes. Destroying
    // the client instead leaves the being standing there.
    bo->net.DisconnectAll();
    ASSERT_TRUE(Passes([&] { return !realm->Find(left); }));
    Say(*anna, AcceptOffers, 3);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 7"));
    bo.reset();
    Enter(bo, "bo", left);
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "spear"));

    // Who walks off ends it as well.
    Begin();
    Say(*anna, Offer, oil, 7);
    Position away = realm->Find(left)->GetPlace();
    // Twenty along x is too far to go on trading, and the second that follows gives the server
    // time to notice. After that both accept the right state, 2, and still nothing changes hands.
    away.frame.origin.x += 20;
    realm->Find(left)->Put(away);
    Pass(1);
    Say(*bo, AcceptOffers, 2);
    Say(*anna, AcceptOffers, 2);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 7"));
}

TEST_F(TradersTest, WhoseLineBreaksIsWaitedForButNotInTrade) {
    const int64_t oil = Put(*anna, "oil", 7);
    Begin();
    Say(*anna, Offer, oil, 7);
    const InstanceID lost = bo->id;
    // Whoever dozes shows a motion in the description that others get of him, and whoever is awake
    // shows none.
    const auto isDozing = [&] { return !realm->Find(lost)->Describe().physics.motions.empty(); };
    // Passes keeps his client working all the while, so the line itself is never silent though he
    // says nothing.
    Pass(15);
    EXPECT_FALSE(isDozing()) << "who only says nothing is heard all the same";
    // The client vanishes without a farewell. His being stays, and dozes once the server has
    // missed him long enough.
    bo.reset();
    EXPECT_TRUE(Passes(isDozing, 15));
    Say(*anna, AcceptOffers, 2);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 7"));
    Enter(bo, "bo", lost);
    EXPECT_TRUE(Passes([&] { return !isDozing(); }));
    Begin();
    // The new trade counts from 1 again. He accepts it while it is still empty, her offer makes it
    // 2 and undoes that, and he has to accept once more.
    Say(*bo, AcceptOffers, 1);
    Say(*anna, Offer, oil, 7);
    Say(*bo, AcceptOffers, 2);
    Say(*anna, AcceptOffers, 2);
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "oil 7")) << "they can trade anew";
}

TEST_F(TradersTest, OneClientPlaysHim) {
    bo.reset();
    // Bo's client now logs in to Anna's account with Anna's character, while her own client is
    // still connected.
    Enter(bo, "anna", anna->id);
    EXPECT_TRUE(Passes([&] { return anna->net.ServerB() == 0; })) << "who played her before goes";
    EXPECT_NE(bo->net.ServerB(), 0);
}

TEST_F(TradersTest, WhomOneIgnoresIsNotHeard) {
    // The second byte of the number that hears looks for, lowest byte first: 0x02 gives 0x0201,
    // the speech sent below, and 0x0C gives 0x0C01, which is Trade.
    constexpr uint8_t Speech = 0x02, Trades = 0x0C;
    const auto hears = [&](Trader& who, uint8_t of) {
        // A call of the player's script ends with what it is: a number, and that of the first thing told of its subject.
        const uint8_t end[] = {1, 0, 0, 0, 0x01, of, 0, 0};
        bool isHeard = false;
        // Does not stop at the first match. The receiver has to be empty afterwards, or an old
        // message would answer the next question.
        while (const RefHandle<NetBlob> message = who.told.TakeFirst()) {
            const auto bytes = message->GetData();
            // The size is compared first, because last may not be asked for more bytes than there
            // are.
            isHeard |= bytes.size() > sizeof(end) && std::ranges::equal(bytes.last(sizeof(end)), end);
        }
        return isHeard;
    };
    PackBuffer said;
    ScriptRunner runner;
    const wpstring words = u"Good evening";
    ASSERT_TRUE(said.AppendObject(runner.Machine().Objects(), NativeCall::NewObject(runner.Machine(), words).handle));
    // The round without ignoring shows that hears and PatronOf do notice something. Without it,
    // the silence of the second round would prove little.
    for (const bool isIgnored : {false, true}) {
        // Copies isIgnored, since the world keeps this function after the round is over. The names
        // compared are the accounts given to Enter; Bo's character is called Marta.
        world->ignores = [=](const auto& who, const auto& speaker) {
            return isIgnored && who == "bo" && speaker == "anna";
        };
        Send(*anna, PackToBytes(uint32_t{0x10053}, uint32_t{0x0201}, said));
        Pass();
        EXPECT_TRUE(hears(*anna, Speech));
        EXPECT_EQ(hears(*bo, Speech), !isIgnored);
        Say(*anna, Trade, static_cast<int64_t>(bo->id));
        EXPECT_EQ(hears(*bo, Trades), !isIgnored);
        // Ending the trade here, and breaking the oath below, lets the second round start like the
        // first. An oath left over would make PatronOf answer for the wrong round.
        Say(*anna, EndTrade);
        Say(*anna, Swear, static_cast<int64_t>(bo->id));
        Say(*anna, AnswerOath, 1);
        EXPECT_EQ(PatronOf(anna->id) != 0, !isIgnored);
        Say(*anna, BreakOath, static_cast<int64_t>(bo->id));
    }
}

// In that time he would have fallen.
TEST_F(TradersTest, HardlyAnythingReachesWhoKnowsHisShield) {
    constexpr int32_t Shield = 2, Level = 1'000'000;
    const InstanceID bitten = bo->id;
    PackBuffer learned;
    // What he has learned is written straight into his keeping, in place of months of play. The
    // server then starts anew, so that he comes in with it.
    ASSERT_TRUE(learned.Append(0) && learned.Append(0) && learned.Append(Shield) && learned.Append(Level));
    realm->Find(bitten)->AsVisitor()->Keep("learned", learned);
    Pass(3);  // until it is kept
    anna.reset();
    bo.reset();
    Start();
    // Anna is not let in again, so the crawler finds nobody here but him.
    Enter(bo, "bo", bitten);
    realm->Make("crawler")->Put(realm->Find(bitten)->GetPlace());
    Pass(40);
    EXPECT_LT(NumberOf(*realm->Find(bitten), int_property::Harm), 30);
}

TEST_F(TradersTest, WhoeverDozesIsNotBitten) {
    // Harm counts upwards from 0, and looking the being up by id each time allows for its client
    // having been replaced.
    const auto harm = [&](InstanceID whom) { return NumberOf(*realm->Find(whom), int_property::Harm); };
    const InstanceID lost = bo->id;
    bo.reset();
    Pass(15);
    realm->Make("crawler")->Put(realm->Find(lost)->GetPlace());
    // Anna is awake nearby and gets bitten instead. That shows the crawler was at work all the
    // time, and that his 0 does not come from its idleness.
    EXPECT_TRUE(Passes([&] { return harm(anna->id) >= 60; }, 60));
    Pass(5);
    EXPECT_EQ(harm(lost), 0);
    Enter(bo, "bo", lost);
    realm->Make("crawler")->Put(realm->Find(lost)->GetPlace());
    EXPECT_TRUE(Passes([&] { return harm(lost) > 0; }, 10));
}

TEST_F(TradersTest, AQuickHandStrikesNoMoreOften) {
    Being& crawler = *realm->Make("crawler");
    // Enough health to outlive every blow, so the harm can be counted at the end and the reference
    // stays good.
    crawler.GetQualities().SetInt(int_property::Health, 1000);
    crawler.Put(realm->Find(anna->id)->GetPlace());
    for (int click = 0; click < 4; click++) {
        // Naming nobody and then the crawler again is the quick hand's trick. The eight calls take
        // 0.8 seconds and are followed by 6 more. More than 20 harm shows that she does strike,
        // less than 100 that the clicks won her no extra blows.
        Say(*anna, Strike, int64_t{0});
        Say(*anna, Strike, static_cast<int64_t>(crawler.id));
    }
    Pass(6);
    const int32_t harm = NumberOf(crawler, int_property::Harm);
    EXPECT_TRUE(harm > 20 && harm < 100) << harm;
}

// From far away he goes to her first. Alone she would wake up elsewhere, and with another harm.
TEST_F(TradersTest, AFriendHelpsWhoHasFallen) {
    Being &fallen = *realm->Find(anna->id), &friendly = *realm->Find(bo->id);
    const Position place = fallen.GetPlace();
    Position away = place;
    away.frame.origin.x += 20;
    friendly.Put(away);
    // As much harm as health means that she has fallen.
    fallen.GetQualities().SetInt(int_property::Health, 100);
    fallen.GetQualities().SetInt(int_property::Harm, 100);
    Say(*bo, Touch, static_cast<int64_t>(anna->id));
    Pass(1);
    EXPECT_TRUE(std::ranges::any_of(fallen.Describe().physics.motions, &BehaviorParams::hold)) << "she sits there";
    friendly.Put(place);
    Pass(1);
    // He was beside her for a second and leaves before she answers. Her Wake then finds no helper
    // and changes nothing.
    friendly.Put(away);
    Say(*anna, Wake);
    EXPECT_EQ(NumberOf(fallen, int_property::Harm), 100) << "he has gone, and she need not return alone";
    Say(*bo, Touch, static_cast<int64_t>(anna->id));
    friendly.Put(place);
    Pass(1);
    Say(*anna, Wake);
    EXPECT_EQ(fallen.GetPlace().Distance(place), 0);
    // Harm goes from 100 to about 75, a quarter of her health given back, and she is still where
    // she fell.
    EXPECT_NEAR(NumberOf(fallen, int_property::Harm), 75, 1);
}

// Or she would sit there for ever: nobody can wake up who has not fallen.
TEST_F(TradersTest, WhoHasFallenGetsNoBetterByWhatHappensMeanwhile) {
    Visitor& fallen = *realm->Find(anna->id)->AsVisitor();
    PackBuffer lost, wish;
    ScriptRunner runner;
    const OrnHandle name = NativeCall::NewObject(runner.Machine(), wpstring(u"Friends")).handle;
    ASSERT_TRUE(lost.Append(int32_t{10}) && wish.AppendObject(runner.Machine().Objects(), name) &&
                wish.Append(int32_t{1}) && wish.Append(int32_t{0}));
    // The fellowship is there so that what Bo earns by his blow is shared with her while she lies
    // there.
    Call(*anna, Found, wish);
    Say(*anna, Recruit, static_cast<int64_t>(bo->id));
    Say(*bo, AnswerOffer, 1);
    fallen.Keep("lost_strength", lost);
    // Health and harm are equal again, now at 90, with a loss of 10 kept beside them. Were health
    // to rise or harm to sink, she would no longer count as fallen.
    fallen.GetQualities().SetInt(int_property::Health, 90);
    fallen.GetQualities().SetInt(int_property::Harm, 90);

    // Touching bread would eat it. It stays in her packs, so it was refused and not wasted.
    Say(*anna, Touch, Put(*anna, "bread"));
    EXPECT_THAT(Has(*anna), ElementsAre("bread", "lantern"));
    Being& crawler = *realm->Make("crawler");
    // Copied because the being is gone once it is struck down, and the reference with it.
    const InstanceID struck = crawler.id;
    // Leaves so little that Bo's blow finishes it within the two seconds. Other tests use the same
    // 59.
    crawler.GetQualities().SetInt(int_property::Harm, 59);
    crawler.Put(fallen.GetPlace());
    Say(*bo, Strike, static_cast<int64_t>(struck));
    Pass(2);
    EXPECT_FALSE(realm->Find(struck));
    EXPECT_EQ(NumberOf(fallen, int_property::Health), NumberOf(fallen, int_property::Harm));
}

// He breaks it while she is away, and she comes first when the server has begun anew.
TEST_F(TradersTest, ABrokenOathStaysBroken) {
    const InstanceID vassal = anna->id, patron = bo->id;
    Say(*anna, Swear, static_cast<int64_t>(patron));
    // He logs in anew between her question and her answer, and the oath must still come about.
    Enter(bo, "bo", patron);  // he has been away while she thinks
    Say(*anna, AnswerOath, 1);
    ASSERT_NE(PatronOf(vassal), 0);
    anna->net.DisconnectAll();
    ASSERT_TRUE(Passes([&] { return !realm->Find(vassal); }));
    // She is not in the world, so this has to change what is kept of her and not only her being.
    Say(*bo, BreakOath, static_cast<int64_t>(vassal));
    Pass(3);  // until it is kept
    anna.reset();
    bo.reset();
    Start();
    Enter(anna, "anna", vassal);
    EXPECT_EQ(PatronOf(vassal), 0);
    // His coming must not bring it back either.
    Enter(bo, "bo", patron);
    EXPECT_EQ(PatronOf(vassal), 0);
}

// Bo is away when she leaves him for Cy, and counts her among his own when the server has begun anew.
TEST_F(TradersTest, AnOathHoldsAgainstTheWordOfWhomSheFollowedBefore) {
    Enter(cy, "cy", InstanceID{0x20000000'00000003});
    const InstanceID vassal = anna->id, before = bo->id, patron = cy->id;
    const auto swear = [&](InstanceID whom) {
        Say(*anna, Swear, static_cast<int64_t>(whom));
        Say(*anna, AnswerOath, 1);
    };
    swear(before);
    bo->net.DisconnectAll();
    ASSERT_TRUE(Passes([&] { return !realm->Find(before); }));
    // Bo is out of the world and cannot learn of it, so what he keeps himself may still name her.
    Say(*anna, BreakOath, static_cast<int64_t>(before));
    swear(patron);
    Pass(3);  // until it is kept
    for (std::optional<Trader>* const each : {&anna, &bo, &cy})
        each->reset();
    Start();
    // Those who may claim her come before she does, so her own word is the last to be heard.
    // PatronOf could not be asked earlier, as it needs her being.
    Enter(bo, "bo", before);
    Enter(cy, "cy", patron);
    Enter(anna, "anna", vassal);
    EXPECT_EQ(PatronOf(vassal), static_cast<int64_t>(patron));
}

// Each character had his own oaths before they all lay together. In hers Anna has left Bo for Cy; in his, which is
// older, she has not. The server begins anew before she comes.
TEST_F(TradersTest, OathsThatCharactersKeptThemselvesHold) {
    Enter(cy, "cy", InstanceID{0x20000000'00000003});
    const InstanceID vassal = anna->id, before = bo->id, patron = cy->id;
    // Writes a character's oaths in the shape they had when he kept them himself: whom he follows,
    // then who follows him.
    const auto keep = [&](InstanceID whose, InstanceID follows, InstanceID isFollowedBy) {
        standin::Visitor& who = *realm->Find(whose)->AsVisitor();
        OrnInterpreter& machine = who.Script()->Machine();
        const OrnHandle name = NativeCall::NewObject(machine, who.GetName()).handle;
        // An id of Null stands alone; any other is followed by a name.
        const auto write = [&](PackBuffer& own, InstanceID other) {
            return own.Append(static_cast<int64_t>(other)) &&
                   (other == InstanceID::Null || own.AppendObject(machine.Objects(), name));
        };
        PackBuffer own;
        EXPECT_TRUE(own.Append(7) && write(own, follows));
        EXPECT_TRUE(isFollowedBy == InstanceID::Null || (write(own, isFollowedBy) && own.Append(1) && own.Append(7)));
        who.Keep("oaths", own);
    };
    // Anna says that she follows Cy, and Cy agrees. Bo still counts her among his own.
    keep(vassal, patron, {});
    keep(before, {}, vassal);
    keep(patron, {}, vassal);
    // Empties the common list, so the realm has nothing to go by but what the characters kept.
    realm->Keep("oaths", {});
    Pass(3);  // until it is kept
    // First Bo and Cy come without her and stay long enough for their word to be kept. Then the
    // server begins anew and she comes alone, so her own word has to prevail over what was settled
    // in her absence.
    for (const bool comesHerself : {false, true}) {
        for (std::optional<Trader>* const each : {&anna, &bo, &cy})
            each->reset();
        Start();
        if (comesHerself) {
            Enter(anna, "anna", vassal);
        } else {
            Enter(bo, "bo", before);
            Enter(cy, "cy", patron);
            Pass(3);
        }
    }
    EXPECT_EQ(PatronOf(vassal), static_cast<int64_t>(patron));
}

// She reads his word of the day, and he has had his part of what she has learned, though they never meet.
TEST_F(TradersTest, AnOathIsOfUseToWhoIsAway) {
    const wpstring words = u"Keep the light.";
    const InstanceID vassal = anna->id, patron = bo->id;
    ScriptRunner runner;
    Say(*anna, Swear, static_cast<int64_t>(patron));
    Say(*anna, AnswerOath, 1);
    PackBuffer motto;
    ASSERT_TRUE(motto.AppendObject(runner.Machine().Objects(), NativeCall::NewObject(runner.Machine(), words).handle));
    Call(*bo, SetMotto, motto);
    // From here on he is away: he has set his motto, and the crawler falls without him.
    bo->net.DisconnectAll();
    ASSERT_TRUE(Passes([&] { return !realm->Find(patron); }));
    Being& crawler = *realm->Make("crawler");
    crawler.Put(realm->Find(vassal)->GetPlace());
    crawler.GetQualities().SetInt(int_property::Harm, 59);
    Say(*anna, Strike, static_cast<int64_t>(crawler.id));
    Pass(3);
    anna.reset();
    bo.reset();
    Start();

    // Whatever she reads on entering is thrown away after this, so the motto can only come from
    // the answer to ViewMember.
    Enter(anna, "anna", vassal);
    (void)TakeRead(*anna);
    Say(*anna, ViewMember, static_cast<int64_t>(vassal));
    Pass(1);
    EXPECT_TRUE(TakeRead(*anna).contains(words.ToNarrow().Text()));
    // She leaves before he enters, so he cannot get his part from her being.
    anna->net.DisconnectAll();
    ASSERT_TRUE(Passes([&] { return !realm->Find(vassal); }));

    Enter(bo, "bo", patron);
    // The first number in "learned" is the experience. It stays 0 if nothing was kept for him.
    int32_t learned = 0;
    EXPECT_TRUE(realm->Find(patron)->AsVisitor()->GetKept("learned").Take(learned));
    EXPECT_EQ(learned, 908);
}

// Whatever becomes of the one who is invited, or of the one who invites, both read it, and can ask and answer anew.
TEST_F(TradersTest, NoInvitationIsLost) {
    const InstanceID leader = anna->id, guest = bo->id;
    // Asks him and returns what she has read since the last look, the server's answer among it. As
    // TakeRead empties the receiver, each answer is seen once.
    const auto invite = [&] {
        Say(*anna, Recruit, static_cast<int64_t>(guest));
        Pass(0.2);
        return TakeRead(*anna);
    };
    // An invitation carries the name of the fellowship, which FoundFellowship calls Friends.
    const auto isAsked = [&] { return TakeRead(*bo).contains("Friends"); };
    const std::string asked = "ID_Fellowship_Asked";
    FoundFellowship(*anna);
    // Asking again before he has answered is allowed while his client is there, and reaches him
    // again.
    for (int i = 0; i < 2; i++) {
        EXPECT_TRUE(invite().contains(asked));
        EXPECT_TRUE(isAsked());
    }
    Say(*bo, AnswerOffer, 0);
    Pass(0.2);
    EXPECT_TRUE(TakeRead(*anna).contains("ID_Fellowship_Declined"));

    // His client is killed while he thinks, and he comes back.
    EXPECT_TRUE(invite().contains(asked));
    bo.reset();
    Pass(12);
    // His being is still in the world with the question open, but nobody is there to read it, so
    // she is told that he is busy.
    EXPECT_TRUE(invite().contains("ID_Fellowship_Busy"));
    // His coming back closes the old question. She reads that it went unanswered and is free to
    // ask anew.
    Enter(bo, "bo", guest);
    EXPECT_TRUE(TakeRead(*anna).contains("ID_Fellowship_Unanswered"));
    EXPECT_TRUE(invite().contains(asked));
    EXPECT_TRUE(isAsked());
    Say(*bo, Return);  // he plays only now, and has missed it
    Pass(0.2);
    EXPECT_TRUE(isAsked());

    // So is hers.
    anna.reset();
    // Her new login takes back what she had asked before, and he is told so.
    Enter(anna, "anna", leader);
    EXPECT_TRUE(TakeRead(*bo).contains("ID_Fellowship_Withdrawn"));
    FoundFellowship(*anna);
    EXPECT_TRUE(invite().contains(asked));
    EXPECT_TRUE(isAsked());
    Say(*bo, AnswerOffer, 1);

    // They share what one of them learns.
    const auto learned = [&](InstanceID who) {
        int32_t experience = 0;
        (void)realm->Find(who)->AsVisitor()->GetKept("learned").Take(experience);
        return experience;
    };
    const int32_t before = learned(leader);
    Being& crawler = *realm->Make("crawler");
    crawler.GetQualities().SetInt(int_property::Harm, 59);
    crawler.Put(realm->Find(guest)->GetPlace());
    Say(*bo, Strike, static_cast<int64_t>(crawler.id));
    Pass(2);
    // Both get 40 for the blow that Bo struck. The next line holds only because they had learned
    // equally much before.
    EXPECT_EQ(learned(leader), before + 40);
    EXPECT_EQ(learned(guest), learned(leader));
}

TEST_F(TradersTest, CoinsGoToWhomTheFellowshipHasChosen) {
    // The numbers that FoundFellowship sends, in this order. ByLot is not tried here; it keeps
    // Leader at 3 and Needs at 4.
    enum Looting : int32_t { First, InTurn, ByLot, Leader, Needs };
    Enter(cy, "cy", InstanceID{0x20000000'00000003});
    // Starts over with another rule: the old fellowship is disbanded, a new one founded, and both
    // others invited and taken in.
    const auto found = [&](Looting looting) {
        Say(*anna, Disband);
        FoundFellowship(*anna, looting);
        for (std::optional<Trader>* const each : {&bo, &cy}) {
            Say(*anna, Recruit, static_cast<int64_t>((*each)->id));
            Say(**each, AnswerOffer, 1);
        }
        // Makes Cy the poorest by far, which is what Needs goes by.
        realm->Find(cy->id)->GetQualities().SetInt(int_property::Money, 1);
    };
    // Who gets what lies there, when Bo has struck them down.
    const auto finders = [&](int count) {
        // One letter for each purse that has grown, blow by blow, so "bcb" means Bo, then Cy, then
        // Bo again.
        std::string all;
        for (int i = 0; i < count; i++) {
            const int32_t before[] = {CoinsOf(*anna), CoinsOf(*bo), cy ? CoinsOf(*cy) : 0};
            Being& crawler = *realm->Make("crawler");
            crawler.GetQualities().SetInt(int_property::Harm, 59);
            crawler.Put(realm->Find(bo->id)->GetPlace());
            Say(*bo, Strike, static_cast<int64_t>(crawler.id));
            Pass(2);
            if (CoinsOf(*anna) > before[0]) all += 'a';
            if (CoinsOf(*bo) > before[1]) all += 'b';
            if (cy && CoinsOf(*cy) > before[2]) all += 'c';
        }
        return all;
    };
    EXPECT_EQ(finders(1), "b") << "he is alone";
    found(First);
    EXPECT_EQ(finders(2), "bb");
    found(Needs);
    EXPECT_EQ(finders(2), "cc");
    found(Leader);
    EXPECT_EQ(finders(2), "aa");
    Position away = realm->Find(anna->id)->GetPlace();
    // Too far away to get anything. The coins then fall to Bo, who struck, though the rule names
    // her.
    away.frame.origin.x += 110;
    realm->Find(anna->id)->Put(away);
    EXPECT_EQ(finders(1), "b") << "she is far away";
    found(InTurn);
    // Anna is still far away, so the turn passes only between Bo and Cy.
    EXPECT_EQ(finders(3), "bcb");
    const InstanceID left = cy->id;
    cy->net.DisconnectAll();
    ASSERT_TRUE(Passes([&] { return !realm->Find(left); }));
    // With Cy's client gone, finders no longer asks for his purse, which is not in the world any
    // more.
    cy.reset();
    EXPECT_EQ(finders(2), "bb");
}

TEST_F(TradersTest, OnlyWhatSomebodyHasCanBeGiven) {
    const int64_t oil = Put(*anna, "oil", 7), spear = Put(*bo, "spear");
    const int64_t annaId = static_cast<int64_t>(anna->id), boId = static_cast<int64_t>(bo->id);
    Begin();
    // She has seven, so 8 is one too many. Eight coins she might well have, so the gift of coins
    // tries 100 instead.
    for (const int32_t nonsense : {0, -1, 8, INT32_MIN}) {
        Say(*anna, Offer, oil, nonsense);
        Say(*anna, Give, boId, oil, nonsense);
        Say(*anna, GiveCoins, boId, nonsense == 8 ? 100 : nonsense);
    }
    // The spear is Bo's. She may neither offer it nor give it, nor give to herself or to an id
    // that nobody bears.
    Say(*anna, Offer, spear, 1);
    Say(*anna, Give, boId, spear, 1);
    Say(*anna, Give, annaId, oil, 1);
    Say(*anna, Give, int64_t{12345}, oil, 1);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 7"));
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "spear"));
    const int32_t coins = CoinsOf(*anna);
    // Their purses are equal, so no coin has moved in either direction.
    EXPECT_EQ(CoinsOf(*bo), coins);

    // What she has accepted to give away is given away meanwhile.
    Say(*anna, Offer, oil, 5);
    Say(*anna, AcceptOffers, 2);
    // Three given away leave four, fewer than the five she has offered. The offer cannot stand,
    // and his acceptance of 2 must not bring about the exchange.
    Say(*anna, Give, boId, oil, 3);
    Say(*anna, GiveCoins, boId, 5);
    Say(*bo, AcceptOffers, 2);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 4"));
    EXPECT_THAT(Has(*bo), ElementsAre("lantern", "oil 3", "spear"));
    EXPECT_EQ(CoinsOf(*anna), coins - 5);
    EXPECT_EQ(CoinsOf(*bo), coins + 5);

    // Packs have an end.
    while (Has(*bo).size() < 48)
        Put(*bo, "lantern");
    // With 48 things in his packs there is no room for another, whether it is given or traded. She
    // keeps her four either way.
    Say(*anna, Give, boId, oil, 1);
    Say(*anna, Offer, oil, 4);
    Say(*anna, AcceptOffers, 4);
    Say(*bo, AcceptOffers, 4);
    EXPECT_THAT(Has(*anna), ElementsAre("lantern", "oil 4"));
}

}  // namespace
