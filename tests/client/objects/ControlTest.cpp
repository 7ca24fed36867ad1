// The player's object, as keys move it, and what the server hears of that.

#include "client/data/ClientDatabase.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/world/LandCell.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/world/WorldMakers.h"
#include "core/GameClock.h"
#include "core/config/BoolOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/ids/Actions.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/objects/ObjectMakers.h"

namespace {

constexpr DataID Guard = 0x04D71DA2, People = 0x32000001;  // guard.set, person.midesc
constexpr float Step = 1.0f / 60;

// Puts a guard on the green as the player's object and moves him by key presses, which go through
// the dispatcher to PlayerMovementControl. The clock stands still by itself: time passes only
// where Run or a test moves it.
class ControlTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && scene.Init(makers) && scene.SetRegion(1));
        ASSERT_TRUE(InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>()));
        Position place(land_places::Corner, Frame(PlaceNamed("green"), {}));
        ASSERT_TRUE(place.AdjustToOutside());
        // The first pass always runs, as the scene has nothing to load before it hears of the
        // viewer. Later passes tell it that he has not just arrived, and go on until the land is
        // there.
        for (bool hasArrived = true; hasArrived || scene.IsLoading(); hasArrived = false) {
            database.Service(true);
            scene.UpdateViewer(place, hasArrived);
            scene.Update();
        }
        // The cell can be asked for its ground only after loading. The place takes its height from
        // the triangle below it, so that he starts on the ground.
        GetOutdoorCell(place.cellId)->FindTriangleAt(place.frame.origin)->plane.SolveZ(place.frame.origin);

        ObjectMaintainer& objects = *ObjectMaintainer::Get();
        object = objects.CreateLocalObject(Guard, 0);
        constexpr uint32_t MovesAndParts = 0x204, Body = 0x41000001, IsOf = 0x9;
        // Seven 32-bit words, 28 bytes in all, in the packed form that UnPack reads, so their
        // order matters.
        const uint32_t look[] = {MovesAndParts, People, 1, Body, IsOf, Body, Guard};
        VisualDesc figure;
        ASSERT_TRUE(figure.UnPack({reinterpret_cast<const uint8_t*>(look), sizeof(look)}));
        ASSERT_TRUE(object && object->RebuildVisual(figure));
        objects.SetPlayerID(object->GetID());
        InputActionDispatcher::Get()->SetControlledObject(static_cast<uint64_t>(object->GetID()));
        ASSERT_TRUE(object->PlaceAt(place, true));
        // Sixty frames of one step let him settle before a test measures anything.
        Run(1, 1);
    }
    void TearDown() override {
        InputActionDispatcher::Destroy();
        Sandbox::TearDown();
    }
    static void Press(uint32_t action, bool on = true) {
        InputActionDispatcher::Get()->OnInput(action, on ? 1.0f : 0.0f, 0, action, 1);
    }
    // With so many steps in each frame.
    void Run(float seconds, int steps) {
        // Clock and object advance by the same time, whatever the number of steps in a frame. Half
        // a step is taken off the end so that rounding adds no extra frame: one second is 60
        // frames at 1 step and 10 frames at 6, with 60 steps either way.
        PlayerMovementControl& control = *PlayerMovementControl::Get();
        for (float time = 0; time < seconds - Step / 2; time += Step * static_cast<float>(steps)) {
            GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(Step) * steps);
            control.Update();
            for (int i = 0; i < steps; i++) {
                // The control has its say before each step, not once a frame; otherwise six steps
                // would follow a single decision and the result would depend on the frame rate.
                control.BeginStep(*object);
                object->Update(Step);
            }
            InputActionDispatcher::Get()->Update();
        }
    }

    platform::StandingClock clock;
    ClientDatabase database;
    ObjectMakers makers;
    SceneBase scene;
    WorldObject* object = nullptr;
};

// The newcomer is described at the very spot where the player's object stands. He must come into
// the world all the same, at most 2 away.
TEST_F(ControlTest, WhoIsDescribedWhereHeStandsIsThere) {
    ObjectMaintainer& objects = *ObjectMaintainer::Get();
    WorldObject* const other = objects.CreateLocalObject(Guard, 0);
    auto body = std::make_unique<CreateObjectBody>();
    body->id = other->GetID();
    body->visual = object->GetDesc();
    body->physics.position = object->GetPosition();
    NetBlob message;
    EXPECT_TRUE(objects.CreateFromMessage(message, std::move(body)));
    EXPECT_TRUE(other->IsInWorld());
    EXPECT_LT(other->GetPosition().Distance(object->GetPosition()), 2);
}

TEST_F(ControlTest, HeLooksAtWhomHisPlayerSelectsIfThatOneWishes) {
    const InstanceID other = ObjectMaintainer::Get()->CreateLocalObject(Guard, 0)->GetID();
    Preferences::Create();
    const BoolOption wish(OptionNamed("LookAtSelection"));
    for (const char* const each : {"1", "0"}) {
        // The second round selects the same object with the option off, and so also checks that
        // the target left by the first round is cleared.
        ASSERT_TRUE(Preferences::GetInstance()->FindOption(wish.Key())->SetValueFromText(each));
        PlayerMovementControl::Get()->SetPlayerTarget(other);
        EXPECT_EQ(object->GetTargetID(), *each == '1' ? other : InstanceID::Null);
    }
    Preferences::Destroy();
}

TEST_F(ControlTest, KeysMoveHimAlikeAtAnyFrameRate) {
    // Frames of 1, 2 and 6 steps stand for 60, 30 and 10 frames a second. Each round goes on from
    // where the last one ended, so way and heading are measured from its own start.
    for (const int steps : {1, 2, 6}) {
        SCOPED_TRACE(steps);
        const Position before = object->GetPosition();
        const float heading = before.frame.GetHeading().GetDegrees();
        Press(action::MOVE_FORWARD);
        Run(1, steps);
        EXPECT_NEAR(object->GetLocalVelocity().y, 4.6f, 0.2f);
        Press(action::MOVE_FORWARD, false);
        Run(1, steps);
        EXPECT_TRUE(object->GetVelocity().IsNearZero());
        // One second at about 4.6 a second makes a way of about 4.6; the wider tolerance leaves
        // room for starting and stopping.
        EXPECT_NEAR(before.Distance(object->GetPosition()), 4.6f, 0.8f);

        Press(action::TURN_RIGHT);
        Run(0.5f, steps);
        Press(action::TURN_RIGHT, false);
        Run(0.5f, steps);
        // Half a second of turning should give 55 to 95 degrees; the other half lets the turn come
        // to rest first.
        EXPECT_NEAR(Heading(object->GetHeading().GetDegrees() - heading).GetDegrees(), 75, 20);
    }
    Press(action::JUMP);
    Run(0.3f, 2);
    Press(action::JUMP, false);
    // No step runs between letting go of the key and this check, so he has to be off the ground by
    // then. The following 1.5 seconds must not add a second jump.
    EXPECT_FALSE(object->HasContact());
    Run(1.5f, 2);
    EXPECT_EQ(object->GetJumpCount(), 1u);
}

TEST_F(ControlTest, WhoRanByHimselfStaysWhereTheServerLeadsHim) {
    // The key is never let go in this test. If MoveTo did not end the run, four seconds at more
    // than 4 a second would take him far past a goal that is only 3 away.
    Press(action::MOVE_ON);
    Run(0.5f, 1);
    EXPECT_GT(object->GetLocalVelocity().y, 4);
    MovementParameters way;
    Position goal = object->GetPosition();
    goal.frame.origin.y += 3;
    way.SetTargetPosition(goal);
    way.SetSlowDistance(0.6f);
    ASSERT_TRUE(object->GetMovementController()->MoveTo(way));
    Run(4, 1);
    EXPECT_TRUE(object->GetVelocity().IsNearZero());
    EXPECT_LT(object->GetPosition().Distance(goal), 1);
}

TEST_F(ControlTest, NobodyWalksOffAsSoonAsHeComes) {
    InputActionDispatcher& input = *InputActionDispatcher::Get();
    const auto id = static_cast<uint64_t>(object->GetID());
    // With nobody under control a press must leave nothing behind for the object that comes next.
    // Naming the same object again is different: there the held key stays held.
    input.SetControlledObject(0);
    Press(action::MOVE_ON);  // while he chose his keys, or another character
    input.SetControlledObject(id);
    EXPECT_FALSE(input.IsInputHeld(action::MOVE_ON));
    Press(action::MOVE_ON);
    input.SetControlledObject(id);
    EXPECT_TRUE(input.IsInputHeld(action::MOVE_ON)) << "he is only made anew";
}

TEST_F(ControlTest, WhoWasStruckDownAsHeRanWakesWhereHeLies) {
    Press(action::MOVE_ON);
    Run(0.5f, 1);
    // MOVE_ON is never pressed again or released, so standing still at the end shows that the old
    // run does not come back once the control ends.
    object->BeginPlayerControl();
    Run(1, 1);
    object->EndPlayerControl();
    Run(0.5f, 1);
    EXPECT_TRUE(object->GetVelocity().IsNearZero());
}

// One step makes him fast, the next one leads him on, and he is drawn on his way there.
TEST_F(ControlTest, KeysAreSeenAfterThreeFrames) {
    // UpdateViewDistance is called for its effect alone, before the place is read; the comma
    // operator keeps the two in that order.
    const auto see = [&] { return (void)object->UpdateViewDistance({}), object->GetWorldPosition(); };
    // Unlike Run, this leaves the object's steps to the scene, because the delay through the whole
    // chain of updates is what gets counted.
    const auto passFrame = [&] {
        clock.Pass(static_cast<double>(Step));
        GameClock::Update();
        PlayerMovementControl::Get()->Update();
        scene.Update();
    };
    for (int i = 0; i < 60; i++)
        passFrame();
    const Position before = see();
    Press(action::MOVE_FORWARD);
    int frames = 0;
    // The limit of 30 frames makes the test fail, not hang, if he never moves.
    for (; frames < 30 && see().Distance(before) < 0.001f; frames++)
        passFrame();
    EXPECT_LE(frames, 3);
}

TEST_F(ControlTest, TheServerHearsOfEachChangeOnce) {
    // The first report is fetched and thrown away, so that the later checks see changes alone. A
    // second without any change then gives null.
    PlayerReports reports;
    reports.Begin(object);
    IMotionController& controller = *object->GetMovementController();
    (void)reports.NextMovement(*object, 7, false);
    Run(1, 1);
    EXPECT_EQ(reports.NextMovement(*object, 7, false), nullptr);

    controller.SetMotionInput({0, 1, 0});
    PlayerMovementRecord* told = reports.NextMovement(*object, 7, true);
    ASSERT_TRUE(told);
    EXPECT_EQ(told->wish, (Vector{0, 1, 0}));
    EXPECT_EQ(reports.NextMovement(*object, 7, true), nullptr);  // a little way is no news yet

    // Each jump by itself.
    object->SetUpdateMotion(true);
    // Both jumps happen before anybody asks for a report, with two seconds before each so that he
    // is on the ground again. They must come out as two records, then null, and not as one.
    for (int jumps = 0; jumps < 2; jumps++) {
        Run(2, 1);
        EXPECT_TRUE(object->Jump());
    }
    for (int jumps = 0; jumps < 2; jumps++) {
        told = reports.NextMovement(*object, 7, true);
        ASSERT_TRUE(told);
        EXPECT_TRUE(told->hasJumped);
    }
    EXPECT_EQ(reports.NextMovement(*object, 7, true), nullptr);

    // The pointer still leads to the second jump's record, since the last call's null was not
    // stored. Its wish is overwritten to have a known value to pack.
    told->wish = {0, 1, 0};
    // The sum is 52 bytes, and Pack has to fill exactly that. The wish may lose a little on the
    // way, hence the tolerance, while the velocity has to come back equal; 7 is the stamp handed
    // to NextMovement.
    std::array<uint8_t, 8 + 4 + 12 + 4 + 4 + 8 + 12> bytes;
    ASSERT_EQ(told->Pack(bytes), bytes.size());
    PlayerMovementRecord read;
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_NEAR(read.wish.y, 1, 0.01f);
    EXPECT_EQ(read.instanceStamp, 7);
    EXPECT_EQ(read.velocity, told->velocity);
}

}  // namespace
