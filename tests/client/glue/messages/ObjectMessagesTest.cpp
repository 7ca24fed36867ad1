// What messages do to game objects and to things in the world.

#include <gtest/gtest.h>

#include "client/glue/messages/GlueMessageRouter.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "core/PackedBytes.h"
#include "tests/client/objects/BodilessObjects.h"
#include "tests/core/FakeTime.h"

namespace {

// Sends packed messages straight into the router and looks at what became of the objects. SetUp
// makes a player, a miller and a lamp by the same creation message that a server would send, all
// with instance stamp 3, and lets time pass until they are there. Messages about an object begin
// with a header from To, whose stamp must fit the object and whose sequence tells new from old.
// The result of Say tells whether a message was dealt with, which is also true of one that came
// too late to change anything.
class ObjectMessages : public testing::Test {
protected:
    static constexpr InstanceID Traveller{1}, Miller{7}, Lamp{8};

    void SetUp() override {
        router.SetObjects(&objects);
        objects.SetPlayerID(Traveller);
        for (const InstanceID id : {Traveller, Miller, Lamp}) {
            CreateObjectBody body;
            body.id = id;
            // To has the same 3 as its default, so a header fits these objects unless a test asks
            // for another stamp.
            body.physics.instanceStamp = 3;
            EXPECT_TRUE(Say(0x10058, body));
        }
        // The creation message alone does not bring an object into the world. The clock has to
        // take over the new time before the objects are updated by it.
        time.Pass(10);
        GameClock::Update();
        objects.Update();
        ASSERT_TRUE(objects.GetPlayerWeenie() && objects.GetWeenieObject(Miller) && objects.FindWorldObject(Lamp));
    }
    void TearDown() override { router.SetObjects(nullptr); }

    template <class... Fields>
    bool Say(uint32_t id, Fields... fields) {
        // The blob lives until the end of the whole expression, which is long enough for the
        // dispatch.
        return router.DispatchBlob(*MakeRef<NetBlob>(PackToBytes(id, fields...), queue_id::Glue));
    }
    static GlueMessageHeader To(InstanceID id, uint16_t stamp = 3, uint16_t sequence = 0) {
        return {id, stamp, sequence};
    }

    // One of the player's, and one of the miller's.
    template <PropertyKind kind>
    void ExpectProperty(uint32_t ofPlayer, uint32_t ofObject, PropertyValue<kind> value) {
        // Both messages use the same property, so a value that went to the wrong object would be
        // found there.
        constexpr uint32_t Property = 5000;
        PropertyValue<kind> told{};
        EXPECT_TRUE(Say(ofPlayer, Property, value)) << std::hex << ofPlayer;
        EXPECT_TRUE(objects.GetPlayerWeenie()->GetQualities().Inq<kind>(Property, told) && told == value);
        EXPECT_FALSE(objects.GetWeenieObject(Miller)->GetQualities().Inq<kind>(Property, told));
        // Stamp 2 is older than the miller's 3. The message must fail and leave him without the
        // property; only the one with stamp 3 sets it.
        EXPECT_FALSE(Say(ofObject, To(Miller, 2), Property, value)) << "he is another one than then";
        EXPECT_FALSE(objects.GetWeenieObject(Miller)->GetQualities().Inq<kind>(Property, told));
        EXPECT_TRUE(Say(ofObject, To(Miller), Property, value)) << std::hex << ofObject;
        EXPECT_TRUE(objects.GetWeenieObject(Miller)->GetQualities().Inq<kind>(Property, told) && told == value);
    }

    FakeTime time;
    BodilessObjects objects;
    ReceiverData received;
    // Declared last and so destroyed first, while the queue it refers to still exists.
    GlueMessageRouter router{received};
};

TEST_F(ObjectMessages, SetProperties) {
    StringInfo text;
    text.SetLiteral(u"oil");
    ExpectProperty<PropertyKind::Bool>(0x1006B, 0x1006C, 1);
    ExpectProperty<PropertyKind::DID>(0x10071, 0x10072, 0x1F000001);
    ExpectProperty<PropertyKind::Float>(0x1006D, 0x1006E, 0.5f);
    ExpectProperty<PropertyKind::Int>(0x10069, 0x1006A, -3);
    ExpectProperty<PropertyKind::IID>(0x10073, 0x10074, static_cast<InstanceID>(0x200000001));
    ExpectProperty<PropertyKind::String>(0x1006F, 0x10070, "");
    ExpectProperty<PropertyKind::TS>(0x10077, 0x10078, 2460.5);
    ExpectProperty<PropertyKind::StringInfo>(0x100BC, 0x100BD, text);
    ExpectProperty<PropertyKind::LongInt>(0x100D4, 0x100D5, 5'000'000'123);
    const Position place(0x0F0F0021, Frame({12, 8, 33}, Quaternion::Identity));
    Position told;
    EXPECT_TRUE(Say(0x10075, 1u, place));
    EXPECT_TRUE(objects.GetPlayerWeenie()->InqPosition(1, told));
    EXPECT_EQ(told.cellId, place.cellId);
    // The header fits the miller, so it is the position itself that is refused, and nothing of it
    // is stored.
    EXPECT_FALSE(Say(0x10076, To(Miller), 1u, Position(1, Frame({NAN, 0, 0}, Quaternion::Identity))));
    EXPECT_FALSE(objects.GetWeenieObject(Miller)->InqPosition(1, told));
    EXPECT_FALSE(Say(0x1006D, 298u, std::numeric_limits<float>::infinity()));
    CreateObjectBody shapeless;
    // The same property that did not take infinity in a message of its own does not take NaN
    // within a creation either, and the whole creation fails.
    shapeless.weenie.Set<PropertyKind::Float>(298, NAN);
    EXPECT_FALSE(Say(0x10058, shapeless));
    // Without objects there is no player to set the property on, though the message is well
    // formed.
    objects.Reset();
    EXPECT_FALSE(Say(0x10069, 1u, 1)) << "there is no player";
}

TEST_F(ObjectMessages, TellWhoCarriesWhat) {
    constexpr uint32_t Anywhere = 0x40000003, Style = 0x40000001;
    WorldObject& lamp = *objects.FindWorldObject(Lamp);
    // The sequence goes into the carrier's header, not the lamp's, but it is the lamp's
    // attachments that it puts in order.
    const auto give = [&](InstanceID to, uint16_t sequence) {
        return Say(0x10087, To(Lamp), To(to, 3, sequence), Anywhere, Style);
    };
    EXPECT_FALSE(give(InstanceID{99}, 1)) << "nobody is there";
    EXPECT_EQ(lamp.GetParent(), nullptr);
    // The lamp is due to vanish, but being given to the miller calls that off: it is still the
    // same object 26 seconds later.
    objects.ScheduleExpiry(Lamp);
    EXPECT_TRUE(give(Miller, 2));
    time.Pass(26000);
    GameClock::Update();
    objects.Update();
    ASSERT_EQ(objects.FindWorldObject(Lamp), &lamp) << "nobody lost it";
    EXPECT_EQ(lamp.GetParent(), objects.FindWorldObject(Miller));
    EXPECT_TRUE(give(Traveller, 1));
    EXPECT_EQ(lamp.GetParent(), objects.FindWorldObject(Miller)) << "that is old";
    // The lamp was attached with sequence 2, so another 2 is not newer. The message is answered
    // with true and changes nothing.
    EXPECT_TRUE(Say(0x100BF, To(Lamp), 2u));
    EXPECT_NE(lamp.GetParent(), nullptr) << "and so is that";
    // Sequence 3 follows 2, so this one does take the lamp from the miller.
    EXPECT_TRUE(Say(0x100C3, To(Miller), To(Lamp, 3, 3)));
    EXPECT_EQ(lamp.GetParent(), nullptr);
    // From 3 to 0x8002 it is 0x7FFF steps, just less than half of the 65536 numbers, so it still
    // counts as newer.
    EXPECT_TRUE(give(Traveller, 0x8002)) << "numbers wrap";
    EXPECT_NE(lamp.GetParent(), nullptr);
    EXPECT_TRUE(Say(0x100CB, To(Lamp, 3, 0x8003)));
    EXPECT_EQ(lamp.GetParent(), nullptr);
}

}  // namespace
