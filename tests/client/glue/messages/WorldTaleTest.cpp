// Objects on their whole way: the game's server tells of them, and the client keeps them.

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/net/GlueMessages.h"
#include "client/objects/WeenieObject.h"
#include "core/PackedBytes.h"
#include "standin/game/WorldTale.h"
#include "tests/client/net/Stage.h"
#include "tests/client/objects/BodilessObjects.h"

namespace {

template <class... Fields>
standin::TaleMessage Tell(double pause, uint32_t id, Fields... fields) {
    return {pause, 0x3000000, PackToBytes(id, fields...)};
}
standin::TaleMessage Create(double pause, InstanceID id, uint16_t stamp = 0) {
    CreateObjectBody body;
    body.id = id;
    body.physics.instanceStamp = stamp;
    return Tell(pause, glue_message::CreateObject, body);
}

class WorldTaleTest : public Stage {
protected:
    static constexpr InstanceID Player{1}, Guard{7};

    void SetUp() override {
        Stage::SetUp();
        characters->SetWorld(*world, {ServerHost, WorldPort});
        // As a listener of the client the router learns when the world is entered; without that it
        // would stay outside and drop the tale.
        client->AddListener(router);
        router.SetObjects(&objects);
    }
    bool Passes(const std::function<bool()>& holds, double seconds = 60) {
        return Until(
            [&] {
                // One turn goes the way of the messages: the server sends, the router hands on,
                // the objects take it in, and only then is the condition looked at.
                tale->Turn(network.now);
                router.Pump();
                objects.Update();
                return holds();
            },
            seconds);
    }
    bool Has(InstanceID id) const { return objects.FindEntry(id); }

    GameEventRegistry events;
    BodilessObjects objects;
    GlueMessageRouter router{queues[queue_id::Glue]};
    // Made by the test, because it needs its messages and the servers that SetUp has prepared.
    std::optional<standin::WorldTale> tale;
};

TEST_F(WorldTaleTest, IsToldToWhoEnters) {
    tale.emplace(*characters, *world,
                 std::vector{Tell(0, glue_message::PlayerIdentified, Player, 1u), Create(0, Player),
                             Create(1, Guard, 3), Tell(2, 0x100C2, GlueMessageHeader{Guard, 3, 0})});
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Passes([&] { return isConnected; }));
    // A connection alone does not start the tale. It is told only after SendEnterWorld.
    EXPECT_FALSE(Passes([&] { return Has(Player); }, 5)) << "he has not asked";
    ASSERT_TRUE(SendEnterWorld(InstanceID::Null, "traveller"));
    ASSERT_TRUE(Passes([&] { return Has(Player); }));
    EXPECT_EQ(objects.PlayerID(), Player);
    // The player comes without a pause and Guard after one, so for now there is only the player.
    EXPECT_FALSE(Has(Guard));
    ASSERT_TRUE(Passes([&] { return Has(Guard); }, 2));
    EXPECT_EQ(objects.FindEntry(Guard)->GetInstanceStamp(), 3);

    // The client has lost him, and asks.
    objects.DeleteObject(Guard);
    router.AskForObject(Guard);
    ASSERT_TRUE(Passes([&] { return Has(Guard); }, 1));
    ASSERT_TRUE(Passes([&] { return !Has(Guard); }, 3)) << "the server deletes him in the end";
    router.AskForObject(Guard);
    EXPECT_FALSE(Passes([&] { return Has(Guard); }, 2));

    // Whoever enters again hears it from the beginning.
    objects.Reset();
    ASSERT_TRUE(SendEnterWorld(InstanceID::Null, "traveller"));
    EXPECT_TRUE(Passes([&] { return Has(Guard); }, 5));
}

}  // namespace
