// What the server tells of the player's own object and of others, as his view follows it.

#include <gtest/gtest.h>

#include "client/data/ClientDatabase.h"
#include "client/objects/PlayerReports.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "core/GameClock.h"
#include "core/ids/MotionStates.h"
#include "core/ids/Motions.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/objects/ObjectMakers.h"

namespace {

// Keeps a whole view with the player on the green and gives it what the server would send:
// descriptions through Tell, places as PositionUpdate, and requests as BehaviorParams. Tests then
// let frames pass and look at what came of it.
class ToldTest : public Sandbox {
protected:
    static constexpr InstanceID Other{7};

    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && view.Init(makers, picture) &&
                    view.Scene().SetRegion(1));
        green = PlaceNamed("green");
        player = MakeLocalPlayer();
        ASSERT_TRUE(player);
        view.SetTarget(player->GetID());
        view.PlaceTargetAt(*player, At(green));
        // Sixty frames, in which the land is loaded and he comes into the world; the tests rely on
        // both.
        Run(3);
        ASSERT_TRUE(player->IsInWorld());
    }
    void Run(double seconds) {
        constexpr double Frame = 1.0 / 20;
        // Half a frame is the margin against rounding, so 0.1 seconds makes two frames. Data is
        // served before the view updates, so that each frame can use what has just been loaded.
        for (; seconds > Frame / 2; seconds -= Frame) {
            clock.Pass(Frame);
            GameClock::Update();
            database.Service(true);
            view.Update();
        }
    }
    // Metres from the land's corner. Somebody falls from there.
    static Position At(const Vector& place) {
        constexpr float Above = 60;
        Position position(land_places::Corner, Frame(place + Vector{0, 0, Above}, {}));
        (void)position.AdjustToOutside();
        return position;
    }
    static ObjectMaintainer& Objects() { return *ObjectMaintainer::Get(); }
    // An id that the register already knows may be told again: this is how the player himself gets
    // a new place in a later test.
    static void Tell(InstanceID id, const Vector& place) {
        auto body = std::make_unique<CreateObjectBody>();
        body->id = id;
        body->visual.parent = 0x1F000002;  // guard.vd
        body->physics.position = At(place);
        body->weenie.SetHeaderWord1(1);
        NetBlob message;
        EXPECT_TRUE(Objects().CreateFromMessage(message, std::move(body)));
    }

    platform::StandingClock clock;
    ObjectMakers makers;
    ClientDatabase database;
    RenderFrame picture;
    WorldView view;
    WorldObject* player = nullptr;
    Vector green;
};

// He is seen where his carrier is, and tells nobody that he walks. When that one has gone, he stands there.
TEST_F(ToldTest, ThePlayerIsCarriedUntilHisCarrierGoes) {
    Tell(Other, green + Vector{0, 6, 0});
    Run(3);
    WorldObject* const boat = Objects().FindWorldObject(Other);
    ASSERT_TRUE(boat && player->AttachTo(boat, WorldObject::NoPoint));
    PlayerReports reports;
    reports.Begin(player);
    // The carrier is put one metre further in each round, from 6 to 15. Attached, the player is
    // not in the world by himself, yet his position has to follow, with the view 3 to 7 metres
    // from it.
    for (int i = 0; i < 10; i++) {
        EXPECT_TRUE(boat->PlaceAt(At(green + Vector{0, 6.0f + static_cast<float>(i), 0}), true));
        Run(0.1);
        EXPECT_TRUE(player->IsAttached() && !player->IsInWorld());
        EXPECT_NEAR(player->GetPosition().Distance(view.GetViewPosition()), 5, 2)
            << "nor does that one stand in the way";
        EXPECT_FALSE(reports.NextMovement(*player, 1, false));
    }
    // Read before the deletion, after which the pointer must not be used. The player has to be
    // back in the world at once, near this place.
    const Position last = boat->GetPosition();
    Objects().DeleteObject(Other);
    Run(0.1);
    EXPECT_TRUE(player->IsInWorld());
    EXPECT_LT(player->GetPosition().Distance(last), 3);
}

// Also where the land has to be loaded first. His own place is told to him as well, and is no journey.
TEST_F(ToldTest, ThePlayerComesAlongWhereverHisCarrierIsPut) {
    // Each object gets one such report, so the same stamp, 1, will do for both.
    const auto report = [](WorldObject& object, const Position& place) {
        PositionUpdate told;
        told.cellId = place.cellId;
        told.origin = place.frame.origin;
        told.positionStamp = 1;
        EXPECT_TRUE(object.ApplyServerPosition(told));
    };
    Tell(Other, green + Vector{0, 6, 0});
    Run(10);
    WorldObject* const boat = Objects().FindWorldObject(Other);
    ASSERT_TRUE(boat && player->AttachTo(boat, WorldObject::NoPoint));
    // Far enough that the land there has to be loaded, which is what the 30 seconds are for.
    const Position there = At(green + Vector{0, -900, 0});
    report(*boat, there);
    Run(30);
    EXPECT_TRUE(boat->IsInWorld());
    // Height is left out, since At gives a place 60 metres up from which the carrier falls.
    EXPECT_LT(view.GetViewPosition().GetOffset(there).HorizontalLength(), 10);

    const uint32_t cell = player->GetPosition().cellId;
    // While he is carried, a report of his own place must neither move him to another cell nor
    // take him off his carrier.
    report(*player, player->GetPosition());
    EXPECT_EQ(player->GetPosition().cellId, cell);
    EXPECT_TRUE(player->IsAttached());
}

TEST_F(ToldTest, ThePlayerIsWhereTheServerTellsHimAnew) {
    const Vector there = green + Vector{0, -900, 0};
    // The description bears the id of an object that exists. That object itself has to move, since
    // the test goes on looking at it through the same pointer.
    Tell(player->GetID(), there);
    Run(30);
    ASSERT_TRUE(player->IsInWorld());
    EXPECT_LT((player->GetPosition().GetOffset(At(there))).HorizontalLength(), 3);
}

// A journey leaves him as he stands; whoever puts him somewhere turns him, too.
TEST_F(ToldTest, ThePlayerLooksThereAsBefore) {
    // Both rounds start at 90 degrees and tell him 180. In the first the forced stamp stays 0, and
    // he keeps his 90; in the second it rises to 1, and he takes the 180. The other two stamps
    // rise in both rounds, to 1 and then to 2.
    for (const uint16_t putting : {0, 1}) {
        player->SetHeading(Heading(90));
        const Position there = At(green);
        PositionUpdate told;
        told.cellId = there.cellId;
        told.origin = there.frame.origin;
        told.SetFacing(Heading(180), {});
        told.forcedPositionStamp = putting;
        told.positionStamp = told.teleportStamp = putting + 1;
        EXPECT_TRUE(player->ApplyServerPosition(told));
        Run(1);
        EXPECT_NEAR(player->GetHeading().GetDegrees(), putting ? 180 : 90, 1);
    }
}

// A request may change the style of whoever plays it, have those join in whom he carries, and be his last.
TEST_F(ToldTest, WhatARequestAsksForBesideItsMovementIsDone) {
    constexpr InstanceID Rider{8};
    Tell(Other, green + Vector{0, 6, 0});
    Tell(Rider, green + Vector{3, 6, 0});
    Run(3);
    WorldObject* const horse = Objects().FindWorldObject(Other);
    WorldObject* const rider = Objects().FindWorldObject(Rider);
    // The rider has to be attached before the request is given, because it is the horse's request
    // that makes him greet; he gets none himself.
    ASSERT_TRUE(horse && rider && rider->AttachTo(horse, WorldObject::NoPoint));
    BehaviorParams last(motion::Greet);
    last.style = motion_state::Fight;
    last.movesCarried = last.resetMovement = 1;
    // The same record goes to both, but its end differs: the horse is removed when it is over,
    // while the player stays in the world.
    for (WorldObject* const each : {horse, player}) {
        ASSERT_TRUE(each->ApplyEffectRecord(last));
        EXPECT_EQ(each->GetVisual()->GetTargetElement(), motion_state::Fight);
    }
    EXPECT_TRUE(rider->IsPlaying(motion::Greet));
    Run(10);
    EXPECT_FALSE(Objects().FindWorldObject(Other));
    EXPECT_TRUE(player->IsInWorld());
}

TEST_F(ToldTest, WhoIsHeldStopsAndStays) {
    IMotionController& controller = *player->GetMovementController();
    // This wish to walk is never taken back, so he stands still later because he is held and not
    // because the input ended.
    controller.SetMotionInput({0, 1, 0});
    Run(1);
    BehaviorParams falls(motion::Sit);
    falls.hold = 1;
    ASSERT_TRUE(player->ApplyEffectRecord(falls));
    EXPECT_TRUE(player->IsHeld());
    Run(2);
    EXPECT_TRUE(player->GetVelocity().IsNearZero());
    // The same motion as a plain command, without hold, sets him free again.
    player->VisualCommand(motion::Sit);
    EXPECT_FALSE(player->IsHeld());
}

TEST_F(ToldTest, ThingsFadeBeforeTheyGo) {
    constexpr DataID Spear = 0x04BF398B;  // spear.set
    WorldObject* const spear = Objects().CreateLocalObject(Spear, 1);
    ASSERT_TRUE(spear && spear->PlaceAt(At(green), true));
    // A local object lives about half a second beyond its given time, as RegisterTest measures. At
    // 1.3 seconds the spear is within that last half second, so its opacity should lie between 0.2
    // and 0.8.
    Run(1.3);
    EXPECT_NEAR(spear->GetVisual()->GetOpacity(), 0.5f, 0.3f);
}

TEST_F(ToldTest, WhatStandsInTheLandMovesWithItsLike) {
    EntityDesc guard;
    guard.sourceId = 0x1F000002;  // guard.vd
    const std::unique_ptr<IWorldObject> made = Objects().CreateWorldObjectFromDesc(guard);
    // This pointer only borrows; the object belongs to made, which has to outlive it.
    const auto* const thing = dynamic_cast<const WorldObject*>(made.get());
    ASSERT_TRUE(thing && thing->GetVisual()->IsShared());
    constexpr uint32_t Chest = 1;
    Frame before, after;
    // Nobody updates this object here. Its visual is shared, so the frames of the view alone have
    // to move the part between the two readings.
    ASSERT_TRUE(thing->GetVisual()->FindPartPlace(Chest, before));
    Run(0.5);
    ASSERT_TRUE(thing->GetVisual()->FindPartPlace(Chest, after));
    EXPECT_GT((after.origin - before.origin).Length(), 0);
}

TEST_F(ToldTest, WhatIsToldToBeIsSeenFromAfar) {
    constexpr DataID Arrow = 0x472EE916, PlainArrow = 0x047762D1;  // arrow.entity, arrow.set
    for (const DataID each : {Arrow, PlainArrow}) {
        WorldObject* const arrow = Objects().CreateLocalObject(each, 0);
        ASSERT_TRUE(arrow && arrow->PlaceAt(At(green), true));
        // Both arrows are 300 metres from the viewer. Only the one made from an entity says that
        // it is to be seen that far, so the plain set must give false.
        EXPECT_EQ(arrow->UpdateViewDistance(At(green + Vector{0, 300, 0})), each == Arrow);
    }
}

}  // namespace
