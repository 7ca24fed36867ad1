// What is thrown and shot, over a flat ground.

#include "core/GameClock.h"
#include "platform/StandingClock.h"
#include "tests/client/objects/motion/Descriptions.h"
#include "tests/client/objects/motion/PlainMissile.h"

namespace {

using Targeting = MissileTargetingParameters;
using Value = MissileParameters::Value;

// All places share one cell, so distances follow from the coordinates alone.
Position At(const Vector& point) {
    return Position(0x01010001, Frame(point, {}));
}

// Shooter and target stand still unless a test moves them, and the clock goes on only as a test
// advances it. A flight is begun with Start and then carried on by Step, once a frame; Fly does
// this for the shared missile.
class MissileTest : public testing::Test {
protected:
    MissileTest() {
        GameClock::Restart();
        shooter.position = At({0, 0, 0});
        aim.SetSource({shooter.GetID()});
        aim.SetTarget({target.GetID()});
    }
    // True when it comes nearer than half a metre.
    bool Fly(float seconds, float frame, bool targetMoves = false) {
        // The missile keeps its smallest distance and Fly does not reset it, so after a hit
        // another Fly returns true without a step.
        for (float time = 0; time < seconds && missile.nearest > Hit; time += frame) {
            GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(frame));
            if (targetMoves) target.Step(frame);
            // Holds the answer of the last step alone; a test that minds each one calls Step
            // itself.
            result = missile.Step(frame);
        }
        return missile.nearest <= Hit;
    }

    static constexpr float Hit = 0.5f;
    platform::StandingClock clock;
    Descriptions descriptions;
    // The movers below are built with this place, so it is declared before them and outlives them.
    PlainMover::Place place;
    PlainMover shooter{place, InstanceID{1}, Person}, target{place, InstanceID{2}, Person};
    PlainMissile missile{place, InstanceID{3}, Person};
    MissileParameters kind;
    Targeting aim;
    MissileResult result = MissileResult::Ok;
};

TEST_F(MissileTest, ArrowsFallIntoTheirTargets) {
    for (const float frame : {1.0f / 60, 0.1f}) {
        for (const float distance : {5.0f, 30.0f, 80.0f, 140.0f}) {
            for (const float pitch : {-1.0f, 60.0f}) {
                SCOPED_TRACE(testing::Message() << frame << " " << distance << " " << pitch);
                PlainMissile arrow(place, InstanceID{4}, Person);
                Targeting shot = aim;
                // -1 stands for no pitch given. It is set on a copy, or the 60 degrees would stay
                // in aim for the next shot.
                if (pitch > 0) shot.SetPitch(pitch);
                kind.SetGroup(1, {40.0f, 1.0f});
                kind.SetGroup(5, {1u});
                // 0.6 and 0.8 give the full distance at a slant: 5 m become {3, 4}, and 30 m
                // become {18, 24}.
                target.position = At({distance * 0.6f, distance * 0.8f, 0});
                ASSERT_EQ(arrow.Flight().Start(kind, shot), MissileResult::Ok);
                float pitched = 0;
                for (float time = 0; time < 9 && arrow.nearest > Hit; time += frame) {
                    GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(frame));
                    EXPECT_EQ(arrow.Step(frame), MissileResult::Ok);
                    const Vector& velocity = arrow.Flight().GetLastVelocity();
                    // Taken once, from the first frame in which it moves, as later the fall has
                    // bent its way.
                    if (pitched == 0 && velocity.Length() > 0)
                        pitched = std::asin(velocity.z / velocity.Length()) * DegreesPerRadian;
                }
                EXPECT_LE(arrow.nearest, Hit);
                // Without a given pitch the value is compared with itself, so that round asks for
                // nothing but the hit.
                EXPECT_NEAR(pitched, pitch > 0 ? pitch : pitched, 6);  // it has begun to fall
            }
        }
    }
    // Out of reach it flies as far as it can.
    kind.SetGroup(1, {10.0f, 1.0f});
    target.position = At({0, 200, 0});
    ASSERT_EQ(missile.Flight().Start(kind, aim), MissileResult::Ok);
    EXPECT_FALSE(Fly(0.1f, 0.05f));
    EXPECT_NEAR(missile.Speed(), 10, 1);
}

TEST_F(MissileTest, HomingOnesTurnAfterWhoRuns) {
    kind.SetGroup(1, {12.0f, 2.0f});
    kind.SetGroup(2, {30.0f, 30.0f, 30.0f, 30.0f, 30.0f, 30.0f});
    kind.SetGroup(12, {0.1f});
    aim.SetSwitch(Targeting::AimsInCone);
    aim.SetSwitch(Targeting::AimsAllAround);
    target.position = At({10, 10, 0});
    target.Motion().SetMotionInput({0, 1, 0});
    ASSERT_EQ(missile.Flight().Start(kind, aim), MissileResult::Ok);
    // The target is 14 m away and runs on, so at 12 m/s it cannot be hit within this second. It is
    // still in flight when the target changes its way.
    ASSERT_FALSE(Fly(1, 0.05f, true));
    target.Motion().SetMotionInput({1, 0, 0});
    EXPECT_TRUE(Fly(5, 0.05f, true));

    // One that can hardly turn misses.
    PlainMissile stiff(place, InstanceID{5}, Person);
    kind.SetGroup(2, {0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f});
    target.position = At({0, 20, 0});
    target.Motion().SetMotionInput({});
    target.SetVelocity({});
    ASSERT_EQ(stiff.Flight().Start(kind, aim), MissileResult::Ok);
    for (int i = 0; i < 100; i++) {
        // After a quarter of a second the target is suddenly 12 m aside, and the missile would
        // have to turn sharply to follow.
        if (i == 5) target.position = At({12, 20, 0});
        GameClock::AdvanceTo(GameClock::GameTime() + 0.05);
        stiff.Step(0.05f);
    }
    EXPECT_GT(stiff.nearest, 5);
}

TEST_F(MissileTest, FlyStraightWithoutAim) {
    target.position = At({10, 10, 0});
    shooter.position.SetHeading(Heading(90));
    aim.SetSpeed(20.0f);
    ASSERT_EQ(missile.Flight().Start(kind, aim), MissileResult::Ok);
    (void)Fly(1.05f, 0.05f);
    // About 21 steps of 0.05 seconds at 20 m/s: some 20 m along x, where heading 90 points. The
    // target at {10, 10} does not draw it.
    EXPECT_NEAR(missile.GetPosition().frame.origin.x, 20, 1.1f);
    EXPECT_NEAR(missile.GetPosition().frame.origin.y, 0, 0.01f);

    // In the cone before the shooter it aims, and not at what is behind him.
    aim.SetSwitch(Targeting::AimsInCone);
    // The target lies at 45 degrees from the shooter. Heading 80 is 35 off and the shot turns to
    // 45; heading 200 is 155 off and it flies along 200.
    for (const auto& [heading, isAimed] : {std::pair{80.0f, true}, {200.0f, false}}) {
        shooter.position.SetHeading(Heading(heading));
        ASSERT_EQ(missile.Flight().Start(kind, aim), MissileResult::Ok);
        missile.Step(0.05f);
        const Heading way = Heading::FromOffset(missile.Flight().GetLastVelocity());
        EXPECT_NEAR(way.GetDegrees(), isAimed ? 45 : heading, 1);
    }

    // Of one that the server tells of while it flies, nothing but its speed is known.
    PlainMissile foreign(place, InstanceID{5}, Person);
    // Start is not called for this one; the launch state alone sets it going, and its velocity
    // must be the same after 60 steps.
    foreign.Flight().SetLaunchState({-8, 0, 1}, {target.GetID(), target.position, {}, 1});
    for (int i = 0; i < 60; i++) {
        GameClock::AdvanceTo(GameClock::GameTime() + 0.05);
        EXPECT_EQ(foreign.Step(0.05f), MissileResult::Ok);
    }
    EXPECT_TRUE(foreign.Flight().GetLastVelocity().IsEqual({-8, 0, 1}));
}

TEST_F(MissileTest, EndOnceAndSaySo) {
    kind.SetGroup(1, {10.0f, 2.0f});
    kind.SetGroup(3, {15.0f, 1u, 1u});
    kind.SetGroup(4, {3.0f, 1u});
    kind.SetGroup(12, {0.1f});
    target.position = At({0, 100, 0});
    ASSERT_EQ(missile.Flight().Start(kind, aim), MissileResult::Ok);
    (void)Fly(6, 0.05f);
    // The whole list is compared, so an event that came again in the later steps would fail.
    EXPECT_EQ(missile.events, (std::vector{MissileEvent::RangeEnded, MissileEvent::TimeEnded}));
    // No mover has the ID 9, so it is left without an owner; with the shooter's ID it gets one
    // again.
    missile.Flight().Reset(InstanceID{9});
    EXPECT_EQ(missile.owner, InstanceID::Null);
    EXPECT_FALSE(missile.Flight().IsFlying());
    missile.Flight().Reset(shooter.GetID());
    EXPECT_EQ(missile.owner, shooter.GetID());
    EXPECT_EQ(missile.Step(0.05f), MissileResult::Ok);
}

TEST_F(MissileTest, RefuseWhatCannotBe) {
    MissileController& flight = missile.Flight();
    kind.SetGroup(1, {NAN, 1.0f});
    EXPECT_EQ(flight.Start(kind, aim), MissileResult::BadParameters);
    // 1e20 squared is 1e40, beyond the largest float of about 3.4e38.
    kind.SetGroup(1, {1e20f, 1.0f});  // its square is no number
    EXPECT_EQ(flight.Start(kind, aim), MissileResult::BadParameters);
    // Refused with the second number above the first, while 20 and 2 below are accepted.
    kind.SetGroup(1, {1.0f, 2.0f});
    EXPECT_EQ(flight.Start(kind, aim), MissileResult::BadParameters);
    kind.SetGroup(1, {20.0f, 2.0f});
    EXPECT_EQ(flight.Start(kind, Targeting()), MissileResult::NoTarget);
    EXPECT_EQ(missile.Step(0.1f), MissileResult::NoTarget);

    // Whom nobody has seen yet is waited for.
    Targeting unknown;
    unknown.SetSource(At({}));
    unknown.SetTarget({InstanceID{77}});
    EXPECT_EQ(flight.Start(kind, unknown), MissileResult::Ok);
    EXPECT_EQ(missile.Step(0.1f), MissileResult::Ok);
    // Start and Step both answer Ok, yet it does not fly: waiting is no error.
    EXPECT_FALSE(flight.IsFlying());

    aim.SetReach(30.0f);
    target.position = At({0, 40, 0});
    ASSERT_EQ(flight.Start(kind, aim), MissileResult::Ok);
    (void)missile.Step(0.1f);
    // The target is 40 m away and the reach is 30. Once it stands at 20 m the next Step sets off,
    // without another Start.
    EXPECT_EQ(missile.Step(0.1f), MissileResult::OutOfReach);
    target.position = At({0, 20, 0});
    EXPECT_EQ(missile.Step(0.1f), MissileResult::Ok);
    EXPECT_TRUE(flight.IsFlying());

    // What is told of its target, a message may have damaged.
    kind.SetGroup(5, {1u});
    // One place and one velocity, both finite, but so large that reckoning with them overflows a
    // float. The step must answer NoTarget and leave the missile's own place finite.
    for (const MissileTarget& far :
         {MissileTarget{{}, At({1e30f, 0, 0}), {}, true}, {{}, At({}), {0, 3e38f, 0}, true}}) {
        ASSERT_EQ(flight.Start(kind, aim), MissileResult::Ok);
        flight.SetLaunchState({0, 5, 0}, far);
        GameClock::AdvanceTo(GameClock::GameTime() + 1);
        EXPECT_EQ(missile.Step(0.1f), MissileResult::NoTarget);
        EXPECT_TRUE(missile.GetPosition().frame.origin.IsFinite());
    }
    // Or of where it is itself. What is slow would take for ever.
    kind.SetGroup(1, {0.0f, 0.0f});
    ASSERT_EQ(flight.Start(kind, aim), MissileResult::Ok);
    // A thousand million metres at 5 m/s; the step must still end, with a finite velocity.
    missile.Put(At({0, 1e9f, 0}));
    flight.SetLaunchState({0, 5, 0}, {{}, At({}), {}, true});
    GameClock::AdvanceTo(GameClock::GameTime() + 1);
    EXPECT_EQ(missile.Step(0.1f), MissileResult::Ok);
    EXPECT_TRUE(flight.GetLastVelocity().IsFinite());

    const Bytes packed = Packed(flight);
    PlainMissile other(place, InstanceID{6}, Person);
    EXPECT_TRUE(Read(other.Flight(), packed));
    // Equal bytes after reading and packing again show that nothing packed was lost on the way.
    EXPECT_EQ(Packed(other.Flight()), packed);
    // Every shorter piece, from no bytes to all but the last, must be refused.
    for (size_t length = 0; length < packed.size(); length++)
        EXPECT_FALSE(Read(other.Flight(), Bytes(packed.begin(), packed.begin() + static_cast<ptrdiff_t>(length))));
}

}  // namespace
