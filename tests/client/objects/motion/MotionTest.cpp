// Somebody moves on a flat ground: by keys, as the server tells, and to where he is sent.

#include "core/GameClock.h"
#include "core/Random.h"
#include "platform/StandingClock.h"
#include "tests/support/MemoryDatabase.h"
#include "tests/support/Records.h"
#include "tools/show/objectmotion/PlainMover.h"

namespace {

constexpr DataID Person = 0x32000001, Bird = 0x32000002;
constexpr auto Ground = motion_state::Ground, Air = motion_state::Air;
constexpr float Frames[] = {1.0f / 60, 0.1f, 0.25f};

// What a person and a bird can do.
class Descriptions {
public:
    Descriptions() {
        MIDesc person;
        person.factorA = 0.1f;
        person.factorB = 0.75f;
        using Values = MotionValues;
        AddState(person, Ground,
                 {{Values::SpeedAhead, 4.6f},
                  {Values::SpeedBack, 2.2f},
                  {Values::SpeedAside, 3},
                  {Values::AccelerationAhead, 16},
                  {Values::AccelerationBack, 16},
                  {Values::AccelerationAside, 16},
                  {Values::BrakingAhead, 8},
                  {Values::BrakingBack, 16},
                  {Values::BrakingAside, 16},
                  {Values::TurnStanding, 150},
                  {Values::TurnRunning, 100},
                  {Values::AccelerationTurn, 1500},
                  {Values::BrakingTurn, 1500},
                  {Values::JumpSpeed, 4.3f}});
        AddState(person, Air, {{Values::BrakingAhead, 0}, {Values::BrakingBack, 0}, {Values::BrakingAside, 0}});
        database.Put(Person, person);
        MIDesc bird;
        AddState(bird, Air,
                 {{Values::SpeedUp, 2}, {Values::AccelerationUp, 4}, {Values::HoverHeight, 3}, {Values::Lift, 0}});
        bird.records[0].base.SetSwitch(0);
        bird.index.Set({motion_state::Peace, Ground}, 0);
        database.Put(Bird, bird);
    }

private:
    static void AddState(MIDesc& desc, uint32_t mode, std::initializer_list<std::pair<uint32_t, float>> values) {
        for (MotionValues& record = desc.records.emplace_back().base; const auto& [number, value] : values)
            EXPECT_TRUE(record.SetValue(number, value));
        desc.index.Insert({motion_state::Peace, mode}, static_cast<uint32_t>(desc.records.size()) - 1);
    }

    MemoryDatabase database;
};

class MotionTest : public testing::Test {
protected:
    MotionTest() { GameClock::Restart(); }
    void Step(float frame) {
        GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(frame));
        for (PlainMover* const mover : place.movers)
            mover->Step(frame);
    }
    void Run(float seconds, float frame) {
        for (float time = 0; time < seconds - frame / 2; time += frame)
            Step(frame);
    }

    platform::StandingClock clock;
    Descriptions descriptions;
    PlainMover::Place place;
    PlainMover mover{place, InstanceID{1}, Person};
};

// --- by keys --------------------------------------------------------------------------------------------------------

TEST_F(MotionTest, RunsAndStopsAtAnyFrameTime) {
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        PlainMover runner(place, InstanceID{2}, Person);
        runner.Motion().SetMotionInput({0, 1, 0});
        Run(1, frame);
        EXPECT_NEAR(runner.GetLocalVelocity().y, 4.6f, 0.001f);
        // 0.29 seconds to come to speed, half as far as at full speed.
        EXPECT_NEAR(runner.GetPosition().frame.origin.y, 4.6f * (1 - 0.14f), 0.25f);
        runner.Motion().SetMotionInput({});
        Run(1, frame);
        EXPECT_TRUE(runner.GetVelocity().IsNearZero());
        EXPECT_NEAR(runner.GetPosition().frame.origin.y, 4.6f * 0.86f + 4.6f * 4.6f / 16, 0.6f);

        runner.Motion().SetMotionInput({-1, -1, 0});  // as long as 1, and each part by its own speed
        Run(1, frame);
        EXPECT_NEAR(runner.GetLocalVelocity().x, -3 * 0.7071f, 0.001f);
        EXPECT_NEAR(runner.GetLocalVelocity().y, -2.2f * 0.7071f, 0.001f);
    }
}

TEST_F(MotionTest, TurnsAtAnyFrameTime) {
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        PlainMover other(place, InstanceID{2}, Person);
        for (const float wanted : {90.0f, 355.0f, 180.0f, 181.5f}) {
            other.Motion().SetHeadingTarget(Heading(wanted));
            Run(2, frame);
            EXPECT_LT(Heading::Difference(other.GetHeading(), Heading(wanted)).AbsAngle().GetDegrees(), 360 / 255.0f);
            EXPECT_FALSE(other.Motion().HasHeadingTarget());
            EXPECT_TRUE(other.GetOmega().IsNearZero());
        }
        // By a key, which is asked for anew at each step.
        const float before = other.GetHeading().GetDegrees();
        for (float time = 0; time < 0.5f - frame / 2; time += frame) {
            other.Motion().SetTurn(1);
            Step(frame);
        }
        EXPECT_NEAR(Heading(before - other.GetHeading().GetDegrees()).GetDegrees(), 75, 20);
        Run(0.5f, frame);
        EXPECT_TRUE(other.GetOmega().IsNearZero());
    }
}

TEST_F(MotionTest, WishesAreDoubted) {
    mover.Motion().SetMotionInput({NAN, 0, 0});
    EXPECT_EQ(mover.Motion().GetMotionInput(), Vector());
    mover.Motion().SetMotionInput({1, 1, 0});
    EXPECT_NEAR(mover.Motion().GetMotionInput().Length(), 1, 1e-5f);
    mover.Motion().Update(0);
    mover.Motion().Update(-1);
    EXPECT_EQ(mover.Motion().GetAcceleration(), Vector());
    EXPECT_FALSE(mover.Motion().SetDescription(0x32000009));
    EXPECT_EQ(mover.Motion().GetMotionValues().GetValue(MotionValues::SpeedAhead), 4.6f);
    EXPECT_EQ(MotionController::Create(0x32000009, mover), nullptr);
}

TEST_F(MotionTest, JumpsAndFalls) {
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        PlainMover jumper(place, InstanceID{2}, Person);
        jumper.Motion().SetMotionInput({0, 1, 0});
        Run(1, frame);
        EXPECT_TRUE(jumper.Jump());
        float highest = 0;
        for (float time = 0; time < 1.5f; time += frame) {
            Step(frame);
            highest = std::max(highest, jumper.GetPosition().frame.origin.z);
        }
        EXPECT_NEAR(highest, 4.3f * 4.3f / 19.6f, 0.15f);
        EXPECT_TRUE(jumper.HasContact());
        EXPECT_NEAR(jumper.GetLocalVelocity().y, 4.6f, 0.001f);  // nothing was lost in the air
    }
}

TEST_F(MotionTest, BirdsKeepTheirHeight) {
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        PlainMover bird(place, InstanceID{2}, Bird);
        bird.LaunchWithVelocity({});
        Run(6, frame);
        EXPECT_NEAR(bird.GetPosition().frame.origin.z, 3, 0.35f);
        bird.Motion().SetHoverHeight(1);
        Run(6, frame);
        EXPECT_NEAR(bird.GetPosition().frame.origin.z, 1, 0.35f);
    }
}

TEST_F(MotionTest, LeashHoldsWhoGoesTooFar) {
    mover.Motion().SetLeashAnchor(mover.GetPosition());
    mover.Motion().SetMotionInput({0, 1, 0});
    Run(8, 0.1f);
    EXPECT_NEAR(mover.GetPosition().frame.origin.y, 4, 0.6f);
    Position half = mover.GetPosition();
    half.frame.origin = {0, 3, 0};
    EXPECT_NEAR(mover.Motion().GetLeashFactor(half), 0.5f, 0.001f);
    mover.isPlayer = true;
    EXPECT_EQ(mover.Motion().GetLeashFactor(half), 1);
}

}  // namespace
