// Somebody moves on a flat ground: by keys, as the server tells, and to where he is sent.

#include "core/GameClock.h"
#include "platform/StandingClock.h"
#include "tests/client/objects/motion/BadLine.h"
#include "tests/client/objects/motion/Descriptions.h"

namespace {

// Sixty, ten and four steps a second. Tests loop over these so that no result may hang on the
// length of a step.
constexpr float Frames[] = {1.0f / 60, 0.1f, 0.25f};

// Movers are made with the shared place, and Step reaches them through its list. A test therefore
// need not step the movers it makes itself.
class MotionTest : public testing::Test {
protected:
    // Runs after the members below are built, so the mover exists already when the clock starts
    // again.
    MotionTest() { GameClock::Restart(); }
    // The clock goes forward first, so movers see the time at the end of the step they are making.
    void Step(float frame) {
        GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(frame));
        for (PlainMover* const mover : place.movers)
            mover->Step(frame);
    }
    // The half frame taken off keeps rounding in the summed time from adding or losing a step: one
    // second at 0.1 ends at 0.95, which gives ten steps.
    void Run(float seconds, float frame) {
        for (float time = 0; time < seconds - frame / 2; time += frame)
            Step(frame);
    }

    platform::StandingClock clock;
    Descriptions descriptions;
    // Must stand before the mover, which is built with it and has to be gone before it.
    PlainMover::Place place;
    PlainMover mover{place, InstanceID{1}, Person};
};

// --- by keys --------------------------------------------------------------------------------------------------------

TEST_F(MotionTest, RunsAndStopsAtAnyFrameTime) {
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        // A new one for each frame time, so speed and place begin afresh. The last one is gone by
        // then, and its number is free again.
        PlainMover runner(place, InstanceID{2}, Person);
        runner.Motion().SetMotionInput({0, 1, 0});
        Run(1, frame);
        EXPECT_NEAR(runner.GetLocalVelocity().y, 4.6f, 0.001f);
        // 0.29 seconds to come to speed, half as far as at full speed.
        EXPECT_NEAR(runner.GetPosition().frame.origin.y, 4.6f * (1 - 0.14f), 0.25f);
        runner.Motion().SetMotionInput({});
        Run(1, frame);
        EXPECT_TRUE(runner.GetVelocity().IsNearZero());
        // What he ran before, 3.96, and the way to stop from 4.6 when slowing by 8 a second: 4.6 *
        // 4.6 / 16 = 1.32.
        EXPECT_NEAR(runner.GetPosition().frame.origin.y, 4.6f * 0.86f + 4.6f * 4.6f / 16, 0.6f);

        runner.Motion().SetMotionInput({-1, -1, 0});  // as long as 1, and each part by its own speed
        Run(1, frame);
        // The input is cut from length 1.41 to 1, so each part is 0.7071: 2.12 to the side, where
        // the speed is 3, and 1.56 back, where it is 2.2.
        EXPECT_NEAR(runner.GetLocalVelocity().x, -3 * 0.7071f, 0.001f);
        EXPECT_NEAR(runner.GetLocalVelocity().y, -2.2f * 0.7071f, 0.001f);
    }
}

TEST_F(MotionTest, TurnsAtAnyFrameTime) {
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        PlainMover other(place, InstanceID{2}, Person);
        // From 90 to 355 the turn crosses zero. The last one is just 1.5 degrees from the one
        // before: whoever ignores so small a turn misses the bound of 1.41 below.
        for (const float wanted : {90.0f, 355.0f, 180.0f, 181.5f}) {
            other.Motion().SetHeadingTarget(Heading(wanted));
            Run(2, frame);
            EXPECT_LT(Heading::Difference(other.GetHeading(), Heading(wanted)).AbsAngle().GetDegrees(), 360 / 255.0f);
            // The target is dropped once it is reached, and the turning stops with it. Otherwise
            // he would go on correcting himself.
            EXPECT_FALSE(other.Motion().HasHeadingTarget());
            EXPECT_TRUE(other.GetOmega().IsNearZero());
        }
        // By a key, which is asked for anew at each step.
        const float before = other.GetHeading().GetDegrees();
        for (float time = 0; time < 0.5f - frame / 2; time += frame) {
            other.Motion().SetTurn(1);
            Step(frame);
        }
        // A turn of 1 lowers the heading: from 181.5 to 106.5 is 75. Subtracting in this order and
        // making a Heading of it keeps the result right when the turn crosses zero.
        EXPECT_NEAR(Heading(before - other.GetHeading().GetDegrees()).GetDegrees(), 75, 20);
        // Nobody asks for a turn now, so it must die away by itself.
        Run(0.5f, frame);
        EXPECT_TRUE(other.GetOmega().IsNearZero());
    }
}

TEST_F(MotionTest, WishesAreDoubted) {
    // Input that is no number counts as none, so that it cannot spread into speed and place.
    mover.Motion().SetMotionInput({NAN, 0, 0});
    EXPECT_EQ(mover.Motion().GetMotionInput(), Vector());
    mover.Motion().SetMotionInput({1, 1, 0});
    EXPECT_NEAR(mover.Motion().GetMotionInput().Length(), 1, 1e-5f);
    // A negative scale is refused, and the one from before stays.
    mover.Motion().SetAccelerationScale(-1);
    EXPECT_EQ(mover.Motion().GetAccelerationScale(), 1);
    // There is input by now, but a step of no time or of negative time must not make an
    // acceleration from it.
    mover.Motion().Update(0);
    mover.Motion().Update(-1);
    EXPECT_EQ(mover.Motion().GetAcceleration(), Vector());
    // A description that is refused leaves the old one in force, as the speed of 4.6 shows. Create
    // gives null for the same one instead of a controller half made.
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
        // Up and down at 4.3 takes 2 * 4.3 / 9.8 = 0.88 seconds, so he has landed well before the
        // end, and one step more or less does not matter.
        for (float time = 0; time < 1.5f; time += frame) {
            Step(frame);
            highest = std::max(highest, jumper.GetPosition().frame.origin.z);
        }
        // Speed squared by twice the gravity: 18.49 / 19.6 = 0.94. The height is seen only at the
        // ends of steps, hence the tolerance.
        EXPECT_NEAR(highest, 4.3f * 4.3f / 19.6f, 0.15f);
        EXPECT_TRUE(jumper.HasContact());
        EXPECT_NEAR(jumper.GetLocalVelocity().y, 4.6f, 0.001f);  // nothing was lost in the air
    }
}

TEST_F(MotionTest, BirdsKeepTheirHeight) {
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        PlainMover bird(place, InstanceID{2}, Bird);
        // Launched without speed, so what lifts it to 3 is its own hovering and not the throw.
        bird.LaunchWithVelocity({});
        Run(6, frame);
        EXPECT_NEAR(bird.GetPosition().frame.origin.z, 3, 0.35f);
        // A height set by hand goes before the one it kept until now, and works downwards too.
        bird.Motion().SetHoverHeight(1);
        Run(6, frame);
        EXPECT_NEAR(bird.GetPosition().frame.origin.z, 1, 0.35f);
    }
}

TEST_F(MotionTest, LeashHoldsWhoGoesTooFar) {
    mover.Motion().SetLeashAnchor(mover.GetPosition());
    mover.Motion().SetMotionInput({0, 1, 0});
    // Without a leash eight seconds would take him more than 30 away. He keeps pressing forward
    // and still comes to rest near 4.
    Run(8, 0.1f);
    EXPECT_NEAR(mover.GetPosition().frame.origin.y, 4, 0.6f);
    // A copy, so the factor can be asked for a place where he does not stand. At 3 it is half, a
    // little before the leash ends.
    Position half = mover.GetPosition();
    half.frame.origin = {0, 3, 0};
    EXPECT_NEAR(mover.Motion().GetLeashFactor(half), 0.5f, 0.001f);
    // The leash is not for players: at the same place the factor is 1.
    mover.isPlayer = true;
    EXPECT_EQ(mover.Motion().GetLeashFactor(half), 1);
}

// --- as the server tells --------------------------------------------------------------------------------------------

// A way with corners, steps aside and back, a jump and a slow part. Who is seen over a line never leaps.
TEST_F(MotionTest, OthersMoveSmoothlyOverBadLines) {
    constexpr BadLine::Faults Lines[] = {
        {.delay = 0.05f},
        {.delay = 0.1f, .jitter = 0.15f, .lost = 10, .doubled = 20},
        {.delay = 0.1f, .jitter = 0.4f, .lost = 20, .doubled = 50, .keepsOrder = false},
    };
    // Each leg lasts 1.5 seconds. The last is empty, so that the speaker comes to rest before the
    // two are compared.
    constexpr Vector Ways[] = {{0, 1, 0}, {1, 0, 0}, {0, -1, 0}, {0.7f, 0.7f, 0}, {0, 0.3f, 0}, {}, {0, 1, 0}, {}};
    for (const BadLine::Faults& faults : Lines) {
        for (const float frame : Frames) {
            SCOPED_TRACE(testing::Message() << faults.jitter << " " << frame);
            PlainMover speaker(place, InstanceID{2}, Person), listener(place, InstanceID{3}, Person);
            BadLine line(speaker, listener, faults);
            float farthest = 0;
            for (size_t leg = 0; leg < std::size(Ways); leg++) {
                speaker.Motion().SetMotionInput(Ways[leg]);
                // On this leg he also turns while he runs, so the heading has to get through the
                // line as well.
                if (leg == 6) speaker.Motion().SetHeadingTarget(Heading(120));
                for (float time = 0; time < 1.5f; time += frame) {
                    // The second condition holds just for the first step of the leg, so he jumps
                    // once.
                    if (leg == 3 && time < frame) speaker.Jump();
                    line.Update();
                    const Position before = listener.GetPosition();
                    Step(frame);
                    // Taken off before dividing by the frame, since 0.1 in a step of 1/60 would
                    // already count as a speed of 6.
                    constexpr float AtJump = 0.1f;  // so exactly he begins where he was seen to
                    farthest = std::max(farthest, (before.Distance(listener.GetPosition()) - AtJump) / frame);
                }
            }
            // The line still has to be updated here, or reports on their way would not arrive and
            // the listener could not catch up.
            for (float time = 0; time < 3; time += frame) {
                line.Update();
                Step(frame);
            }
            EXPECT_LT(farthest, 4.6f + 2);                        // a jump adds its own
            // There is one jump, so he may be placed once at most. All other errors must be made
            // good by moving.
            EXPECT_LE(listener.placements, speaker.JumpCount());  // just where he jumps
            EXPECT_LT(speaker.GetPosition().Distance(listener.GetPosition()), 0.06f);
            EXPECT_LT(Heading::Difference(speaker.GetHeading(), listener.GetHeading()).AbsAngle().GetDegrees(), 0.2f);
            // When he has arrived nothing may be left over that would move him again.
            EXPECT_FALSE(listener.Motion().IsInterpolating());
            EXPECT_FALSE(listener.Motion().HasWish());
        }
    }
}

// They hear of it when they have run on already, and of the flight when they have landed.
TEST_F(MotionTest, OthersLeapWithoutGoingBack) {
    constexpr BadLine::Faults Slow{.delay = 0.15f, .jitter = 0.25f};
    // The leap comes between 2 and 2.46 seconds, 0.02 later each time, so that it falls
    // differently between the reports and the steps.
    for (int phase = 0; phase < 24; phase++) {
        SCOPED_TRACE(phase);
        PlainMover speaker(place, InstanceID{2}, Person), listener(place, InstanceID{3}, Person);
        BadLine line(speaker, listener, Slow);
        const float frame = Frames[phase % 2];
        speaker.Motion().SetMotionInput({0, 1, 0});
        float back = 0;
        for (float time = 0, leaps = 2 + 0.02f * static_cast<float>(phase); time < 5; time += frame) {
            // Without the count he would leap again after each landing.
            if (time >= leaps && speaker.JumpCount() == 0) speaker.Jump();
            line.Update();
            const float before = listener.GetPosition().frame.origin.y;
            Step(frame);
            // The greatest loss of ground within one step. He only runs north, so any loss means
            // that he was pulled back.
            back = std::max(back, before - listener.GetPosition().frame.origin.y);
        }
        // The speaker leaps once, and the listener must neither miss it nor do it twice.
        EXPECT_EQ(listener.JumpCount(), 1u);
        EXPECT_LT(back, 0.01f);
    }
}

// He hears of a leap and of the flight at once, and is taken along.
TEST_F(MotionTest, WalksInNoAir) {
    const auto report = [](double earlier, float north, float height) {
        const Position there(0x01010001, Frame({0, north, height}, {}));
        return IMotionController::Report{GameClock::GameTime() - earlier, there, {0, 1, 0}};
    };
    // All three are given before the first step and are stamped in the past: he left the ground
    // 0.7 seconds ago and is still in the air in the last one.
    mover.Motion().AddInterpolationMarker(report(0.7, 2, 0.1f), {0, 4, 4.3f}, IMotionController::Event::Jump);
    mover.Motion().AddInterpolationNode(report(0.5, 3, 0.8f));
    mover.Motion().AddInterpolationNode(report(0.3, 4, 0.9f));
    float highest = 0;
    for (int i = 0; i < 30; i++) {
        // Told after six steps and stamped 0.3 earlier, so he landed one second after he left the
        // ground.
        if (i == 6) mover.Motion().AddInterpolationNode(report(0.3, 6, 0));
        Step(0.1f);
        const float height = mover.GetPosition().frame.origin.z;
        highest = std::max(highest, height);
        // Below 0.3 either mode will do, since he is just leaving the ground or coming down.
        if (height > 0.3f) {
            EXPECT_EQ(mover.GetMotionMode(), motion_state::Air);
        }
    }
    EXPECT_GT(highest, 0.5f);
    EXPECT_EQ(mover.GetPosition().frame.origin.z, 0);
    EXPECT_EQ(mover.GetMotionMode(), motion_state::Ground);
}

TEST_F(MotionTest, FollowsTheWayOfItsReports) {
    // The manager is tried by itself here: the mover is never stepped, and the path changes only
    // through the calls below.
    InterpolationManager path(mover.Motion());
    const auto node = [](float north, double time, const Vector& input = {}) {
        InterpolationNode made;
        made.place = Position(0x01010001, Frame({0, north, 0}, {}));
        made.time = time;
        made.input = input;
        return made;
    };
    path.Append(node(0, 1), false);
    path.Append(node(4, 2), false);
    path.Append(node(3, 1.5), false);  // late
    path.Append(node(4, 2), false);    // twice
    // With true the node is a marker. Markers get numbers in turn, and one that is sent twice gets
    // no second number.
    path.Append(node(8, 3), true);
    path.Append(node(8, 3), true);  // twice
    path.Append(node(8, 4), true);  // another one at the same place
    path.Append(node(10, 5, {0, 1, 0}), false);
    // Only 0, 4, 8, 8 and 10 were kept. Distance is counted along the way, so the second marker
    // adds nothing to it.
    EXPECT_EQ(path.LastNode().distance, 10);
    EXPECT_EQ(path.PointAt(2).frame.origin.y, 2);
    EXPECT_EQ(path.PointAt(9.5f).frame.origin.y, 8);  // nobody passes the marker
    // Nearest would be 9.5, but this is held at the marker too.
    EXPECT_EQ(path.ClosestPoint(Position(0x01010001, Frame({1, 9.5f, 0}, {}))).distance, 8);
    // Takes the nodes at 0 and 4. The markers stay though 8 is less than 9, for they have not been
    // passed. From now on distances count from 8.
    EXPECT_EQ(path.Prune(9), 2u);
    EXPECT_EQ(path.MarkerAt(3), nullptr);
    // Two markers at one place are passed one after the other, in the order of their numbers.
    for (const uint32_t number : {1u, 2u}) {
        ASSERT_NE(path.MarkerAt(0), nullptr);
        EXPECT_EQ(path.MarkerAt(0)->marker, number);
        path.PassMarker();
    }
    EXPECT_EQ(path.MarkerAt(0), nullptr);
    // The last node is now at distance 2 and lies at 10. The 5 beyond it follow its input to the
    // north, which gives 15.
    EXPECT_NEAR(path.PointAt(7).frame.origin.y, 15, 1e-4f);  // as he went on

    const Bytes packed = Packed(path);
    InterpolationManager copy(mover.Motion());
    EXPECT_TRUE(Read(copy, packed));
    EXPECT_EQ(Packed(copy), packed);
    // Every shorter piece must be refused, whichever field it is cut in.
    for (size_t length = 0; length < packed.size(); length++)
        EXPECT_FALSE(Read(copy, Bytes(packed.begin(), packed.begin() + static_cast<ptrdiff_t>(length))));
}

TEST_F(MotionTest, GivesUpWhatCannotBeFollowed) {
    const auto report = [](float north, const Vector& input = {}) {
        return IMotionController::Report{GameClock::GameTime(), Position(0x01010001, Frame({0, north, 0}, {})), input};
    };
    // Too far to run in 0.2 seconds, so he is placed there, and exactly there. This is the one
    // placement counted below.
    mover.Motion().AddInterpolationNode(report(16));
    Run(0.2f, 0.1f);
    EXPECT_EQ(mover.GetPosition().frame.origin.y, 16);
    EXPECT_FALSE(mover.Motion().IsInterpolating());

    // What keeps him has not kept his player: he is taken past it.
    place.wall = 17;
    mover.Motion().AddInterpolationNode(report(20));
    // He is held at the wall for now: the first 0.9 seconds are not enough to give up.
    Run(0.9f, 0.1f);
    EXPECT_EQ(mover.GetPosition().frame.origin.y, 17);
    for (int i = 0; i < 15; i++) {
        const Position before = mover.GetPosition();
        Step(0.1f);
        // He goes through in small steps. Being put on the other side would break this bound, and
        // the count of placements as well.
        EXPECT_LT(mover.GetPosition().Distance(before), 0.6f);
    }
    EXPECT_NEAR(mover.GetPosition().frame.origin.y, 20, 0.1f);
    EXPECT_EQ(mover.placements, 1u);
    place.wall = 100;

    // He is put down while he turns, and keeps the way that he faces there.
    mover.Motion().SetHeadingTarget(Heading(200));
    // Placing him must drop the heading target, or he would turn to 200 during the next second.
    mover.PlaceAt(Position(0x01010001, {}), true);
    Run(1, 0.1f);
    EXPECT_TRUE(mover.GetHeading().IsZero());

    // Nobody tells of him any more: he does not run on for ever.
    mover.PlaceAt(Position(0x01010001, {}), true);
    mover.Motion().SetLeashAnchor(mover.GetPosition());
    mover.Motion().AddInterpolationNode(report(0, {0, 1, 0}));
    // At full speed he would be 92 away. The leash from above lets him come no further than about
    // 4.
    Run(20, 0.1f);
    EXPECT_LT(mover.GetPosition().frame.origin.y, 5);
    EXPECT_LT(mover.GetVelocity().Length(), 0.1f);
}

// His player got past, so he does not stand there, nor hurry after him when he is free.
TEST_F(MotionTest, IsTakenPastWhatKeepsOnlyHim) {
    constexpr float Pace = 4.6f, Seconds = 0.1f;
    place.wall = 5;
    float behind = 0, fastest = 0;
    for (int i = 0; i < 40; i++) {
        const Position there(0x01010001, Frame({0, Pace * Seconds * static_cast<float>(i), 0}, {}));
        // A report at every second step, that is each 0.2 seconds. His player walks on as if there
        // were no wall, to almost 18.
        if (i % 2 == 0) mover.Motion().AddInterpolationNode({GameClock::GameTime(), there, {0, 1, 0}});
        const Position before = mover.GetPosition();
        Step(Seconds);
        behind = std::max(behind, mover.GetPosition().Distance(there));
        fastest = std::max(fastest, mover.GetPosition().Distance(before) / Seconds);
    }
    // Both bounds are needed: he may not stay at the wall, and may not make up for it by running
    // faster than 6.44.
    EXPECT_LT(behind, 3);
    EXPECT_LT(fastest, Pace * 1.4f);
}

// He is thrown into the air, and no more is told of him before he lands.
TEST_F(MotionTest, FliesAsFarAsHeIsThrown) {
    const IMotionController::Report report{GameClock::GameTime(), mover.GetPosition(), {}};
    mover.Motion().AddInterpolationMarker(report, {0, 3, 9.8f}, IMotionController::Event::Launch);
    float furthest = 0;
    for (int i = 0; i < 40; i++) {
        Step(0.1f);
        EXPECT_GE(mover.GetPosition().frame.origin.y, furthest);
        furthest = mover.GetPosition().frame.origin.y;
    }
    // Up at 9.8 he flies two seconds, and 3 a second makes 6. The report names only the place
    // where he started, and must not pull him back there.
    EXPECT_NEAR(furthest, 6, 1);
    EXPECT_FALSE(mover.Motion().IsInterpolating());

    // He leapt, and something kept him where he was.
    const IMotionController::Report leap{GameClock::GameTime(), mover.GetPosition(), {}};
    mover.Motion().AddInterpolationMarker(leap, {0, 3, 4.3f}, IMotionController::Event::Jump);
    Run(4, 0.1f);
    EXPECT_EQ(mover.JumpCount(), 1u);
    // Unlike the launch, this ends at the reported place. The flight alone would have taken him 3
    // * 0.88 = 2.6 further.
    EXPECT_LT(mover.GetPosition().Distance(leap.place), 0.1f);
}

// --- where he is sent -----------------------------------------------------------------------------------------------

TEST_F(MotionTest, GoesWhereHeIsSent) {
    mover.isPlayer = true;
    for (const float frame : Frames) {
        SCOPED_TRACE(frame);
        // One mover serves for all frame times, so place, speed and outcomes of the last round
        // have to go first.
        mover.PlaceAt(Position(0x01010001, {}), true);
        mover.SetVelocity({});
        mover.outcomes.clear();
        MovementParameters request;
        request.SetArrivalDistance(0.5f);
        List<Position> way;
        for (const Vector& corner : {Vector{0, 6, 0}, Vector{8, 6, 0}, Vector{8, -2, 0}})
            way.Append(Position(0x01010001, Frame(corner, {})));
        request.SetWaypoints(way);
        request.SetHeading(Heading(45));
        ASSERT_TRUE(mover.Motion().MoveTo(request));
        // The way is 6 + 8 + 8 = 22, which takes about five seconds at full speed. The rest is for
        // the corners and for turning to 45 at the end.
        Run(9, frame);
        // Arrival is told as 0, and just once, not at each corner.
        EXPECT_EQ(mover.outcomes, std::vector{0u});
        EXPECT_LT(mover.GetPosition().frame.origin.HorizontalLength() - 8.2f, 0.7f);
        EXPECT_TRUE(mover.GetHeading().WithinDelta(Heading(45), Heading(10)));
        EXPECT_TRUE(mover.GetVelocity().IsNearZero());
        EXPECT_FALSE(mover.Motion().HasWish());
    }
}

TEST_F(MotionTest, EveryMoveEndsAndSaysSo) {
    mover.isPlayer = true;
    MotionController& motion = mover.Motion();
    EXPECT_TRUE(motion.MoveTo(MovementParameters()));  // asks for nothing
    // Refused moves, this one and the one to no real place, give false and leave no outcome.
    EXPECT_FALSE(motion.MoveTo(MovementParameters(), true));
    MovementParameters nowhere;
    nowhere.SetTargetPosition(Position(0x01010001, Frame({0, NAN, 0}, {})));
    EXPECT_FALSE(motion.MoveTo(nowhere));
    MovementParameters far;
    far.SetArrivalDistance(0.5f);
    far.SetTargetPosition(Position(0x01010001, Frame({0, 50, 0}, {})));
    EXPECT_TRUE(motion.MoveTo(far));
    // The second move ends the first with 54, and the cancel ends the second with 54. Cancelling
    // when nothing goes on says nothing, so there are three outcomes.
    EXPECT_TRUE(motion.MoveTo(far));
    motion.CancelMoveTo();
    motion.CancelMoveTo();
    EXPECT_EQ(mover.outcomes, (std::vector{0u, 54u, 54u}));

    place.wall = 10;  // he gets stuck
    mover.outcomes.clear();
    EXPECT_TRUE(motion.MoveTo(far));
    Run(3, 0.1f);
    // He reaches the wall after a little more than two seconds, and standing there so briefly does
    // not yet count as stuck.
    EXPECT_TRUE(mover.outcomes.empty());
    Run(3, 0.1f);
    EXPECT_EQ(mover.outcomes, std::vector{71u});

    mover.outcomes.clear();
    // He stands at 10 or before it, so at least 40 are left, twice what is allowed. The move fails
    // in its first step.
    far.SetFailDistance(20);
    EXPECT_TRUE(motion.MoveTo(far));
    Run(0.1f, 0.1f);
    EXPECT_EQ(mover.outcomes, std::vector{71u});
}

TEST_F(MotionTest, FollowsWhoRuns) {
    mover.isPlayer = true;
    MovementParameters after;
    after.SetTargetObject(InstanceID{7});
    after.SetArrivalDistance(0.3f);
    ASSERT_TRUE(mover.Motion().MoveTo(after, true));
    Run(1, 0.1f);
    EXPECT_TRUE(mover.Motion().IsMovingTo());  // nothing is known of it yet
    {
        // Lives only in this block, so that the steps after it run without a hen.
        PlainMover hen(place, InstanceID{7}, Person);
        hen.PlaceAt(Position(0x01010001, Frame({5, 5, 0}, {})), true);
        hen.Motion().SetMotionInput({0, 1, 0});
        Run(3, 0.1f);
        EXPECT_TRUE(mover.Motion().IsMovingTo());
        hen.Motion().SetMotionInput({});
        Run(4, 0.1f);
        EXPECT_EQ(mover.outcomes, std::vector{0u});
        EXPECT_LT(mover.GetPosition().Distance(hen.GetPosition()), 0.35f * 2 + 0.35f);

        ASSERT_TRUE(mover.Motion().MoveTo(after, true));
        // Put far away, so that he is still on his way when she vanishes.
        hen.PlaceAt(Position(0x01010001, Frame({30, 5, 0}, {})), true);
        Run(0.5f, 0.1f);
        // Done before she is destroyed. He gets 55 within 0.2 seconds and need not wait as long as
        // for one who never comes.
        hen.Tracker().Reset();
    }
    Run(0.2f, 0.1f);
    EXPECT_EQ(mover.outcomes, (std::vector{0u, 55u}));

    // Nobody is waited for for ever, and whoever is there already needs no way.
    ASSERT_TRUE(mover.Motion().MoveTo(after, true));
    Run(11, 0.1f);
    EXPECT_EQ(mover.outcomes, (std::vector{0u, 55u, 55u}));
    PlainMover hen(place, InstanceID{7}, Person);
    hen.PlaceAt(mover.GetPosition(), true);
    List<Position> way;
    // A way of 50 could not be walked in one second, so the outcome of 0 shows that he did not
    // take it.
    way.Append(Position(0x01010001, Frame({50, 0, 0}, {})));
    after.SetWaypoints(way);
    ASSERT_TRUE(mover.Motion().MoveTo(after, true));
    Run(1, 0.1f);
    EXPECT_EQ(mover.outcomes, (std::vector{0u, 55u, 55u, 0u}));
}

TEST_F(MotionTest, TellsFollowersWhenItGoesElsewhere) {
    PlainMover target(place, InstanceID{7}, Person);
    // Moves only the clock. No mover is stepped, so the trackers work just when they are updated
    // here by hand.
    const auto wait = [](double seconds) { GameClock::AdvanceTo(GameClock::GameTime() + seconds); };
    const auto aim = [&] { return mover.Tracker().Request()->aim.frame.origin.y; };
    mover.Watch(InstanceID{7}, 1, 0);
    // Both sides have to know of each other: the mover keeps the request, and the target keeps who
    // is to be told.
    target.WatchAdd(mover.GetID(), 1, 0);
    // Told only when more than 1 from the place last told: 0.9 is not enough from 0, 2.0 is just
    // 0.9 from 1.1, and 2.2 is 1.1 from it.
    for (const auto& [north, told] : {std::pair{0.9f, 0.0f}, {1.1f, 1.1f}, {2.0f, 1.1f}, {2.2f, 2.2f}}) {
        target.position.frame.origin.y = north;
        wait(0.6);
        target.Tracker().Update();
        EXPECT_EQ(aim(), told);
    }
    target.position.frame.origin.y = 9;
    wait(0.3);
    target.Tracker().Update();
    EXPECT_EQ(aim(), 2.2f);  // too soon
    // Nothing has come from the target for more than ten seconds, and the mover finds this out in
    // its own update.
    wait(10.5);
    mover.Tracker().Update();
    EXPECT_EQ(mover.Tracker().Request()->status, ApproachRequest::Status::TimedOut);
    mover.Watch(InstanceID::Null, 1, 0);
    EXPECT_EQ(mover.Tracker().Request(), nullptr);
}

// --- packed ---------------------------------------------------------------------------------------------------------

TEST_F(MotionTest, PacksWhatIsUnusual) {
    const auto words = [](const Bytes& bytes) { return bytes.size() / 4; };
    const Bytes fresh = Packed(mover.Motion());
    EXPECT_EQ(words(fresh), 3u);  // no flags, no move, the description

    mover.isPlayer = true;
    MovementParameters far;
    far.SetTargetPosition(Position(0x01010001, Frame({0, 50, 0}, {})));
    far.SetArrivalDistance(1);
    ASSERT_TRUE(mover.Motion().MoveTo(far));
    // These values differ from a fresh controller's, so they have to be packed as well. The run
    // then leaves him in the middle of his move.
    mover.Motion().SetSpeedScale(1.5f);
    mover.Motion().SetHoverHeight(2);
    mover.Motion().SetGroundKey(5);
    mover.Motion().SetControllerEntry(3, 4);
    mover.Motion().AddInterpolationNode({1, mover.GetPosition(), {0, 1, 0}});
    Run(0.5f, 0.1f);
    const Bytes packed = Packed(mover.Motion());
    PlainMover other(place, InstanceID{2}, Person);
    EXPECT_TRUE(Read(other.Motion(), packed));
    EXPECT_EQ(Packed(other.Motion()), packed);
    for (size_t length = 0; length < packed.size(); length++) {
        EXPECT_FALSE(Read(other.Motion(), Bytes(packed.begin(), packed.begin() + static_cast<ptrdiff_t>(length))));
        // A refused read must leave him able to go on, so he is stepped after each one.
        other.Step(0.1f);
    }
    // With a bit turned over it is refused, or he moves all the same.
    for (size_t bit = 0; bit < packed.size() * 8; bit++) {
        Bytes damaged = packed;
        damaged[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
        // A new one for each bit, so that no damage is carried over. Players and others take
        // turns.
        PlainMover victim(place, InstanceID{8}, Person);
        victim.isPlayer = bit % 2 == 0;
        if (!Read(victim.Motion(), damaged)) continue;
        for (int step = 0; step < 3; step++)
            victim.Step(0.1f);
        ASSERT_TRUE(victim.GetPosition().frame.IsValid()) << bit;
    }
    // Read over a controller full of other values: what the short form leaves out must go back to
    // its usual value, or packing again would give more than three words.
    EXPECT_TRUE(Read(other.Motion(), fresh));
    EXPECT_EQ(Packed(other.Motion()), fresh);
}

}  // namespace
