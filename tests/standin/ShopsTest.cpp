// Buying and selling by the sample's own rules: two players, whose wishes arrive as soon as they are said.

#include "client/script/PackBuffer.h"
#include "core/PackedBytes.h"
#include "tests/standin/SampleRealm.h"

namespace {

// What clients ask (sample/scripts/realm/calls.orn).
enum Wish : uint32_t { Consignments = 0x0402, Buy = 0x0404, Consign = 0x0405, Restock = 0x0406, Collect = 0x0407 };

// Puts two players beside the miller in one realm and lets them trade with him. Say packs a wish
// and hands it straight to the world's handler, so coins and packs can be checked right after it
// returns. Things that take time, such as a place in somebody's packs, need Passes or Wait, which
// run both clients and the realm together. The base class holds one client at a time, so when Bo
// enters, Anna's moves into first and is served from there.
class ShopsTest : public SampleWorld {
protected:
    // Their accounts.
    static constexpr const char* Anna = "anna";
    static constexpr const char* Bo = "bo";

    void SetUp() override {
        SampleWorld::SetUp();
        Enter(Anna);
        Enter(Bo);
    }
    // The realm goes before either client. Within first the packets go before the client, the same
    // order in which its members would be destroyed. The base class then clears away what it holds
    // itself.
    void TearDown() override {
        realm.reset();
        first.packets.reset();
        first.client.reset();
        SampleWorld::TearDown();
    }
    // Comes into the world, beside the miller.
    void Enter(const char* account) {
        // A connection that stands already belongs to whoever entered before, so it is set aside
        // and a fresh client begun. There is room for one such pair: a third Enter would overwrite
        // Anna's.
        if (isConnected) {
            first = {std::move(client), std::move(packets)};
            BeginClient();
        }
        // Without this the wait below would pass at once on the former player's connection.
        isConnected = false;
        ASSERT_TRUE(Connect(account).IsSuccess());
        ASSERT_TRUE(Passes([&] { return isConnected; }));
        ComeBack(account);
    }
    // Works with the current client, which is that of whoever entered last. After a restart it can
    // therefore bring back Bo, but not Anna. The assertions in here leave this helper and not the
    // test that called it.
    void ComeBack(const char* account) {
        client->ResetAfterSwitch();
        ASSERT_TRUE(SendEnterWorld(IdOf(account), account));
        ASSERT_TRUE(Passes([&] { return realm->Find(IdOf(account)); }));
        Self(account).Put(Miller().GetPlace());
        Say(account, Consignments, int32_t{1});
    }
    bool Passes(const std::function<bool()>& holds, double seconds = 20) {
        return Until(
            [&] {
                // Before Bo enters, first is empty, hence the checks. Afterwards Anna's client has
                // to be served here, as the base class no longer holds it.
                if (first.client) first.client->Tick();
                if (first.packets) first.packets->Service();
                realm->Turn(network.now);
                return holds();
            },
            seconds);
    }
    void Wait(double seconds) {
        (void)Passes([] { return false; }, seconds);
    }

    // --- who is there ---
    static InstanceID IdOf(const char* account) {
        // Compares pointers, not text: callers must pass the constants Anna and Bo themselves. Any
        // other pointer gives Bo's id.
        return account == Anna ? InstanceID{0x20000000'00000001} : InstanceID{0x20000000'00000002};
    }
    standin::Being& Self(const char* account) { return *realm->Find(IdOf(account)); }
    standin::Being& Miller() { return *realm->Find(PString("miller")); }
    static int32_t IntOf(standin::Being& being, uint32_t property, int32_t otherwise = 0) {
        (void)being.GetQualities().InqInt(property, otherwise);
        return otherwise;
    }
    int32_t Coins(const char* account) { return IntOf(Self(account), int_property::Money); }
    void SetCoins(const char* account, int32_t coins) {
        Self(account).GetQualities().SetInt(int_property::Money, coins);
    }

    // --- what they have ---
    standin::Being* FindThing(InstanceID container, const char* thing) {
        standin::Being* found = nullptr;
        realm->ForEachBeing([&](standin::Being& each) {
            // The search goes on after a match, so the last one visited wins. That is how Ware
            // gets the newest, as long as beings are visited in the order they were made.
            if (each.Container() == container && each.name == thing) found = &each;
        });
        return found;
    }
    int32_t Count(const char* account, const char* thing) {
        int32_t count = 0;
        realm->ForEachBeing([&](standin::Being& each) {
            // A thing without a count of its own counts as one, so single axes and stacks of oil
            // can be added up alike.
            if (each.Container() == IdOf(account) && each.name == thing) count += IntOf(each, int_property::Count, 1);
        });
        return count;
    }
    InstanceID Give(const char* account, const char* thing, int32_t count = 0) {
        standin::Being& given = *realm->Make(thing);
        if (count) given.GetQualities().SetInt(int_property::Count, count);
        given.PutInto(IdOf(account));
        Wait(1);  // until it has a place in his packs
        return given.id;
    }
    // The newest of its kind that lies with the miller.
    InstanceID Ware(const char* thing) {
        const standin::Being* const ware = FindThing(Miller().id, thing);
        return ware ? ware->id : InstanceID::Null;
    }
    // Keeps the low 32 bits of the id, which is the form in which Restock and Collect name a sale.
    static int32_t Key(InstanceID sale) { return static_cast<int32_t>(sale); }

    // --- what they want ---
    void Say(const char* account, uint32_t what, auto... values) {
        constexpr uint32_t ScriptCall = 0x10053;
        PackBuffer said;
        // Values are packed in the order given and by the type they are passed as. That is why
        // callers spell out int64_t for ids and int32_t for numbers; a different type at the call
        // could change the message.
        ASSERT_TRUE((said.Append(values) && ...));
        standin::Message message;
        message.data = PackToBytes(ScriptCall, what, said);
        for (const auto& [id, session] : world->Clients()) {
            if (world->AccountOf(*session) == account) return world->hear(*session, message);
        }
        FAIL() << account << " is not there";
    }
    // The price is for one piece, and it must be the one the miller asks: two flasks at 3 cost 6.
    void WantsToBuy(const char* account, InstanceID ware, int32_t count, int32_t price) {
        Say(account, Buy, static_cast<int64_t>(ware), count, price, int32_t{0});
    }
    void WantsToSell(const char* account, InstanceID thing, int32_t count, int32_t price) {
        Say(account, Consign, static_cast<int64_t>(thing), count, price);
    }

    struct {
        std::unique_ptr<ClientNet> client;
        std::unique_ptr<PacketController> packets;
    } first;
};

TEST_F(ShopsTest, SellsWhatIsThereToWhoCanPay) {
    const InstanceID oil = Ware("oil"), axe = Ware("axe");
    ASSERT_EQ(Coins(Anna), 20);
    // The first five fail by their count: 7 flasks would cost 21 of her 20 coins, and 0x7FFFFFFF
    // times 3 no longer fits into 32 bits. The last three offer something other than the 3 coins a
    // flask costs.
    for (const auto& [count, price] : std::initializer_list<std::pair<int32_t, int32_t>>{
             {0, 3}, {-1, 3}, {7, 3}, {101, 3}, {0x7FFFFFFF, 3}, {1, 2}, {1, 0}, {1, -3}}) {
        WantsToBuy(Anna, oil, count, price);
        EXPECT_EQ(Count(Anna, "oil"), 0) << count << " for " << price;
    }
    WantsToBuy(Anna, IdOf(Bo), 1, 3);
    WantsToBuy(Anna, InstanceID{77}, 1, 3);
    EXPECT_EQ(Coins(Anna), 20);
    // 20 - 2 * 3 - 4 * 3 leaves 2 coins, one too few for another flask. Count adds up all her
    // stacks, so the single stack is looked at as well.
    WantsToBuy(Anna, oil, 2, 3);
    WantsToBuy(Anna, oil, 4, 3);
    EXPECT_EQ(Count(Anna, "oil"), 6);
    EXPECT_EQ(IntOf(*FindThing(IdOf(Anna), "oil"), int_property::Count), 6) << "they lie together";
    EXPECT_EQ(Coins(Anna), 2);
    WantsToBuy(Anna, oil, 1, 3);
    EXPECT_EQ(Count(Anna, "oil"), 6) << "she has no money left";

    // There are two axes, and each takes a place.
    SetCoins(Anna, 1000);
    // She could pay for both, but they are not sold in one go. One at a time works, and the same
    // ware id serves for the second axe too; the third wish finds none left.
    WantsToBuy(Anna, axe, 2, 18);
    EXPECT_EQ(Count(Anna, "axe"), 0);
    for (int i = 0; i < 3; i++)
        WantsToBuy(Anna, axe, 1, 18);
    EXPECT_EQ(Count(Anna, "axe"), 2);
    EXPECT_EQ(Coins(Anna), 1000 - 36);

    SetCoins(Bo, 1000);
    for (int i = 0; i < 48; i++)
        realm->Make("brass")->PutInto(IdOf(Bo));
    Wait(1);
    WantsToBuy(Bo, oil, 1, 3);
    EXPECT_EQ(Count(Bo, "oil"), 0) << "his packs are full";
    EXPECT_EQ(Coins(Bo), 1000);

    Position away = Miller().GetPlace();
    away.frame.origin.y += 40;
    Self(Anna).Put(away);
    WantsToBuy(Anna, oil, 1, 3);
    EXPECT_EQ(Count(Anna, "oil"), 6);
}

TEST_F(ShopsTest, KeepsWhatPlayersLeaveThere) {
    const InstanceID flasks = Give(Bo, "oil", 9);
    // He has 9 flasks, so 10 are too many. A price has to be above zero, and 10001 is more than is
    // allowed.
    for (const auto& [count, price] :
         std::initializer_list<std::pair<int32_t, int32_t>>{{0, 5}, {10, 5}, {-1, 5}, {1, 0}, {1, -5}, {1, 10001}}) {
        WantsToSell(Bo, flasks, count, price);
        EXPECT_EQ(Count(Bo, "oil"), 9) << count << " for " << price;
    }
    WantsToSell(Anna, flasks, 1, 5);
    EXPECT_EQ(Count(Bo, "oil"), 9) << "they are not hers";
    EXPECT_EQ(Coins(Bo), 20);

    // The fee is on the whole value and rounded up: 5 * 5 = 25 makes 2 coins, and the single flask
    // added below makes 1 of 5. So he goes from 20 to 18 to 17.
    WantsToSell(Bo, flasks, 5, 5);
    EXPECT_EQ(Count(Bo, "oil"), 4);
    EXPECT_EQ(Coins(Bo), 18) << "the miller takes one coin of sixteen";
    InstanceID sale = Ware("oil");
    Say(Bo, Restock, static_cast<int64_t>(flasks), int32_t{1}, Key(sale));
    EXPECT_EQ(Count(Bo, "oil"), 3);
    EXPECT_EQ(Coins(Bo), 17);
    WantsToBuy(Bo, sale, 1, 5);
    EXPECT_EQ(Count(Bo, "oil"), 3) << "nobody buys his own";
    WantsToBuy(Anna, sale, 2, 5);
    EXPECT_EQ(Count(Anna, "oil"), 2);
    EXPECT_EQ(Coins(Anna), 10);

    // What somebody gives her is not for sale. The plug is pulled; Bo comes back.
    realm->Make("iron")->PutInto(Miller().id);
    Wait(3);
    Begin();
    EXPECT_EQ(Ware("iron"), InstanceID::Null);
    ComeBack(Bo);
    EXPECT_EQ(Coins(Bo), 17);
    std::vector<InstanceID> his;
    // Ids are gathered first and collected afterwards, so that nothing is moved while the beings
    // are being visited.
    realm->ForEachBeing([&](standin::Being& each) {
        constexpr uint32_t Owner = 964;
        InstanceID owner = InstanceID::Null;
        (void)each.GetQualities().InqIID(Owner, owner);
        if (each.Container() == Miller().id && owner == IdOf(Bo)) his.push_back(each.id);
    });
    ASSERT_EQ(his.size(), 2u);
    // Each is asked for twice, and the second time must bring nothing. He gets 2 * 5 coins for
    // what Anna bought, 17 + 10 = 27, and the 4 unsold flasks on top of his 3.
    for (const InstanceID each : {his[0], his[1], his[0], his[1]})
        Say(Bo, Collect, Key(each));
    EXPECT_EQ(Coins(Bo), 27);
    EXPECT_EQ(Count(Bo, "oil"), 7);
}

// Whoever is heard first.
TEST_F(ShopsTest, SellsNothingTwice) {
    SetCoins(Anna, 200);
    for (const bool isTakenBack : {true, false}) {
        const InstanceID spear = Give(Bo, "spear");
        // Both sums are taken after the spear is given and before it is offered, so they hold in
        // either order of events. The fee on 32 is 2 coins, the only money that may vanish.
        const int32_t before = Coins(Anna) + Coins(Bo);
        const int32_t spears = Count(Anna, "spear") + Count(Bo, "spear");
        WantsToSell(Bo, spear, 1, 32);
        // A thing offered whole keeps its id, so the spear's own id can serve as the key of the
        // sale below.
        ASSERT_EQ(Ware("spear"), spear);
        if (isTakenBack) Say(Bo, Collect, Key(spear));
        WantsToBuy(Anna, spear, 1, 32);
        if (!isTakenBack) Say(Bo, Collect, Key(spear));
        // Asks once more for whatever spear still lies with the miller. The sum below comes out
        // only if Bo has his 32 coins when Anna has bought it.
        Say(Bo, Collect, Key(Ware("spear")));
        EXPECT_EQ(Count(Anna, "spear"), isTakenBack ? 0 : 1);
        EXPECT_EQ(Count(Anna, "spear") + Count(Bo, "spear"), spears);
        EXPECT_EQ(Coins(Anna) + Coins(Bo), before - 2) << "but for what the miller takes";
    }
}

}  // namespace
