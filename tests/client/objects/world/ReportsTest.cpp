// What the server goes on to say of an object, over a line that is slow, loses and doubles.

#include "client/qualities/motion/PositionUpdate.h"
#include "tests/client/objects/world/GreenTest.h"

namespace {

// Makes reports as the server would send them, each with a newer stamp than the last, for objects
// that stand on the green.
class ReportsTest : public GreenTest {
protected:
    // Of somebody who looks north.
    PositionUpdate Tell(const Vector& place, float ahead) {
        const Position position = course.Above(place, 0);
        PositionUpdate told;
        told.time = GameClock::GameTime();
        told.cellId = position.cellId;
        told.origin = position.frame.origin;
        // Three numbers from -1 to 1, a byte each, where 127 is as good as nothing. Ahead is the
        // middle one: 0 gives 127 and 1 gives 255.
        told.facing = 127u << 16 | static_cast<uint32_t>((ahead + 1) * 127.5f) << 8 | 127u;
        told.positionStamp = ++lastStamp;
        return told;
    }
    static Vector Seen(const WorldObject& object) { return Course::Seen(object.GetPosition()); }

    uint16_t lastStamp = 0xFFF0;  // it will begin anew
};

// Reports are made every second step and handed over on the steps between, so that each spends
// some time on the line. The other has to walk smoothly all the same and stop at the right place.
TEST_F(ReportsTest, OthersWalkOnThoughReportsComeLateTwiceOrNever) {
    constexpr float Speed = 4.6f, Way = 5;  // seconds
    WorldObject& other = PutDown(green);
    // The stamp before the first that Tell gives. There are 45 reports, so the stamps pass from
    // 0xFFFF to 0 on the way, and later ones must still count as newer.
    std::array<uint16_t, 4> stamps{0xFFF0, 0, 0, 0};
    other.SetUpdateStamps(stamps);
    std::vector<PositionUpdate> late;
    float longest = 0;
    for (int i = 0; i < 90; i++) {
        // He walks for five seconds and stands for the other four, which leaves time for the last
        // reports to arrive.
        const float time = std::min(static_cast<float>(i) * Others, Way);
        if (i % 2 == 0) late.push_back(Tell(green + Vector{0, Speed * time, 0}, time < Way ? 1.0f : 0.0f));
        // Three tenths of a second later; some come before others, some twice, and some never.
        if (late.size() > 2 && i % 2 == 1) {
            // The newer of two goes first, and the older comes on a later turn, when it is already
            // out of date.
            if (i % 5 == 0) std::swap(late[0], late[1]);
            // None, one or two copies: step 7 gives 0 + 0, so the report is lost, step 11 gives 1
            // + 0, and step 9 gives 1 + 1, so it comes twice. Late and doubled ones are taken with
            // true as well.
            for (int copies = (i % 7 != 0) + (i % 3 == 0); copies > 0; copies--)
                EXPECT_TRUE(other.ApplyServerPosition(late.front()));
            late.erase(late.begin());
        }
        const Vector before = Seen(other);
        course.Step(Others);
        longest = std::max(longest, (Seen(other) - before).Length());
    }
    // An even step is 0.46 m, so a catch-up may be half as long again, but a leap to the reported
    // place would show.
    EXPECT_LT(longest, Speed * Others * 1.5f);
    // 4.6 m/s over 5 seconds, so 23 metres.
    EXPECT_NEAR(Seen(other).y - green.y, Speed * Way, 0.3f);
    EXPECT_NEAR(Seen(other).x, green.x, 0.1f);
    Run(1);
    EXPECT_TRUE(other.IsAtRest());
}

TEST_F(ReportsTest, TheFirstCorrectionCountsAndOlderNewsDoNot) {
    WorldObject& other = PutDown(green);
    other.SetUpdateStamps({lastStamp, 0, 0, 0});
    // Made first and applied last: its stamp is older than those of the reports that come between.
    const PositionUpdate old = Tell(green + Vector{0, -9, 0}, 0);
    PositionUpdate told = Tell(green + Vector{0, 12, 0}, 0);
    told.forcedPositionStamp = 1;
    EXPECT_TRUE(other.ApplyServerPosition(told));
    // Checked without a step in between, so he was put there and did not walk.
    EXPECT_NEAR(Seen(other).y - green.y, 12, 0.1f);
    EXPECT_EQ(other.GetUpdateStamp(1), 1);  // putting him there has raised it, and the server's word counts
    told = Tell(green + Vector{0, 20, 0}, 0);
    // The stamp stands at 1 by now, so another correction needs a higher one.
    told.forcedPositionStamp = 2;
    EXPECT_TRUE(other.ApplyServerPosition(told));
    EXPECT_NEAR(Seen(other).y - green.y, 20, 0.1f);

    // Old news is no error, hence true, but it must not move him, even after a second.
    EXPECT_TRUE(other.ApplyServerPosition(old));
    Run(1);
    EXPECT_NEAR(Seen(other).y - green.y, 20, 0.1f);
    told = Tell(green, 0);
    // No cell, so there is no place to put him, and the report is refused.
    told.cellId = 0;
    EXPECT_FALSE(other.ApplyServerPosition(told));
}

TEST_F(ReportsTest, ThePlayerGoesWhereHeLikesUnlessHeIsPut) {
    WorldObject& player = PutDown(green);
    // From here on the course takes him for the player, whose own steps count for more than plain
    // reports.
    course.player = player.GetID();
    player.SetUpdateStamps({lastStamp, 0, 0, 0});
    // Neither the forced nor the teleport stamp is newer, so this report leaves him where he is.
    EXPECT_TRUE(player.ApplyServerPosition(Tell(green + Vector{0, 6, 0}, 1)));
    Run(1);
    EXPECT_NEAR(Seen(player).y, green.y, 0.01f);
    PositionUpdate told = Tell(green + Vector{5, 0, 0}, 0);
    told.teleportStamp = 1;
    EXPECT_TRUE(player.ApplyServerPosition(told));
    EXPECT_NEAR(Seen(player).x - green.x, 5, 0.1f);

    // Also after something here has put him elsewhere.
    ASSERT_TRUE(player.PlaceAt(course.Above(green, 0), true));
    told = Tell(green + Vector{8, 0, 0}, 0);
    // The teleport was told with this stamp before, and PlaceAt has moved him since. He must be
    // put at the new place even so.
    told.teleportStamp = told.forcedPositionStamp = 1;
    EXPECT_TRUE(player.ApplyServerPosition(told));
    EXPECT_NEAR(Seen(player).x - green.x, 8, 0.1f);

    MovementParameters nowhere;
    WorldObject& other = PutDown(green + Vector{-5, 0, 0});
    // Motion of the player is not taken by anybody else.
    EXPECT_FALSE(other.HandlePlayerMotion(nowhere, 1));
}

// Who is far away is put down at each report, and walks again when he has come near. Nobody sees him leap.
TEST_F(ReportsTest, WhoIsFarAwayIsPutDown) {
    WorldObject& player = PutDown(green);
    course.player = player.GetID();
    WorldObject& other = PutDown(green + Vector{0, 120, 0});
    other.SetUpdateStamps({lastStamp, 0, 0, 0});
    EXPECT_TRUE(other.ApplyServerPosition(Tell(green + Vector{0, 110, 0}, 0)));
    EXPECT_NEAR(Seen(other).y - green.y, 110, 0.1f);
    EXPECT_FALSE(other.WantsMotionUpdate());
    // His place is 110 at once, while the place where he is seen glides there from 120 in three
    // steps of a third each, and then stays.
    for (const float north : {116.7f, 113.3f, 110.0f, 110.0f}) {
        course.Step(Others);
        EXPECT_NEAR(Course::Seen(other.GetWorldPosition()).y - green.y, north, 0.2f);
    }
    EXPECT_TRUE(other.ApplyServerPosition(Tell(green + Vector{0, 80, 0}, 0)));
    EXPECT_NEAR(Seen(other).y - green.y, 80, 0.1f);
    // At 80 metres he is near enough to be moved step by step again, which he was not at 110.
    EXPECT_TRUE(other.WantsMotionUpdate());
    EXPECT_TRUE(other.ApplyServerPosition(Tell(green + Vector{0, 78, 0}, 0)));
    // Near by, a plain report only tells him where to go: he has not moved yet, and gets there
    // within the two seconds below.
    EXPECT_NEAR(Seen(other).y - green.y, 80, 0.1f);
    Run(2);
    EXPECT_NEAR(Seen(other).y - green.y, 78, 0.2f);
}

TEST_F(ReportsTest, WhoIsPutOutOfTheWaterFarAwaySwimsNoMore) {
    WorldObject& player = PutDown(green);
    WorldObject& other = PutDown({1775, 1430, 0});
    // The rest means nothing unless this spot is really in the water.
    ASSERT_EQ(other.GetMotionMode(), motion_state::Submerged);
    course.player = player.GetID();
    other.SetUpdateStamps({lastStamp, 0, 0, 0});
    PositionUpdate told = Tell(green + Vector{0, 120, 0}, 0);
    told.forcedPositionStamp = 1;
    EXPECT_TRUE(other.ApplyServerPosition(told));
    // Asked before any step, as being put down must find the mode itself: who is far away gets no
    // motion updates that would put it right later.
    EXPECT_EQ(other.GetMotionMode(), motion_state::Ground);
}

TEST_F(ReportsTest, NobodyIsCarriedThroughAWall) {
    ASSERT_TRUE(course.Add(Cottage)->EnterWorld({course.Above(green, 0), SetPositionStruct::Unchecked}));
    // From a smooth picture to one frame a second, as long frames make long steps that could carry
    // him past a wall.
    for (const float frame : {1.0f / 60, 0.1f, 0.5f, 1.0f}) {
        SCOPED_TRACE(frame);
        WorldObject& guard = PutDown(green + Vector{0, -10, 0});
        guard.GetMovementController()->SetMotionInput({0, 1, 0});
        guard.SetUpdateMotion(true);
        Run(6, frame);
        EXPECT_LT(Seen(guard).y, green.y);
        // At one frame a second this alone is some thirty metres in a step, more than the house is
        // away, so it is not enough to look at where the step ends.
        guard.AddVelocity({0, 30, 2});
        Run(3, frame);
        EXPECT_LT(Seen(guard).y, green.y);
        // Makes room for the next guard, who is put down at the same spot.
        guard.LeaveWorld();
    }
}

TEST_F(ReportsTest, ArrowsFlyToWhomTheyAreMeantFor) {
    WorldObject& archer = PutDown(green);
    WorldObject& target = PutDown(green + Vector{3, 18, 0});
    WorldObject* const arrow = course.Add(Guard, People);
    arrow->SetUniformScale(0.2f);
    MissileParameters how;
    how.SetGroup(1, {20.0f, 5.0f});
    MissileTargetingParameters whereTo;
    // The archer looks north, while the target is three metres aside at eighteen, so the arrow has
    // to turn a little to come near it.
    whereTo.SetSource({archer.GetID(), 0.75f, 0, {0, 1, 0}});
    whereTo.SetTarget({target.GetID()});
    whereTo.SetSwitch(MissileTargetingParameters::AimsInCone);
    whereTo.SetSwitch(MissileTargetingParameters::AimsAllAround);
    ASSERT_EQ(arrow->Flight().Start(how, whereTo), MissileResult::Ok);
    float nearest = 100;
    // Three seconds at most. Nearest starts far above the bound, so an arrow that never enters the
    // world fails the test.
    for (int i = 0; i < 30 && nearest > 1; i++) {
        course.Step(Others);
        if (arrow->IsInWorld())
            nearest = std::min(nearest, arrow->GetPosition().HorizontalDistance(target.GetPosition()));
    }
    EXPECT_LE(nearest, 1);
}

// Sends it on whenever it has flown far enough.
struct Messenger final : IObjectOwner {
    WorldObject& bird;
    MissileParameters how;
    MissileTargetingParameters whereTo;
    int flights = 0;

    explicit Messenger(WorldObject& flying) : bird(flying) { bird.SetOwner(this); }
    void Send() {
        flights++;
        ASSERT_EQ(bird.Flight().Start(how, whereTo), MissileResult::Ok);
        bird.GetFlight()->SetFlying(true);
    }
    // Send counts before it starts: one flight by the test and two from here. At the third end
    // there is only the reset, which leaves the bird to itself.
    void OnMissileEvent(MissileEvent) override {
        bird.GetFlight()->Reset(InstanceID::Null);
        if (flights < 3) Send();
    }
};

TEST_F(ReportsTest, AnotherFlightMayBeginWhereOneEnds) {
    WorldObject& bird = PutDown(green, 2);
    Messenger messenger(bird);
    messenger.how.SetGroup(1, {20.0f, 5.0f});
    messenger.how.SetGroup(3, {5.0f, 1u, 1u});
    messenger.whereTo.SetSource(bird.GetPosition());
    messenger.whereTo.SetTarget(course.Above(green + Vector{0, 40, 0}, 2));
    messenger.Send();
    Run(5);
    EXPECT_EQ(messenger.flights, 3);
    EXPECT_FALSE(bird.IsRemotelyDriven());
    // The bird belongs to the course and outlives the messenger, so it must not keep him as its
    // owner.
    bird.SetOwner(nullptr);
}

// Knows what flies in a story.
struct Archer final : IObjectOwner {
    MissileInfo arrow;

    bool DescribeMissile(const PhysicsStory&, const StoryHookData&, MissileInfo& out) override {
        out = arrow;
        return true;
    }
};

TEST_F(ReportsTest, ArrowsOfStoriesEndWhereTheyHit) {
    WorldObject& archer = PutDown(green);
    WorldObject& target = PutDown(green + Vector{2, 18, 0});
    Archer rules;
    archer.SetOwner(&rules);
    MissileInfo& arrow = rules.arrow;
    arrow.entity = Spear;
    arrow.parameters.SetGroup(1, {20.0f, 5.0f});
    arrow.parameters.SetGroup(4, {2.0f, 1u});
    arrow.targeting.SetSource({archer.GetID()});
    arrow.targeting.SetSwitch(MissileTargetingParameters::AimsInCone);
    arrow.targeting.SetSwitch(MissileTargetingParameters::AimsAllAround);
    PhysicsStory story;
    StoryHookData release;
    // A release without a motion, so the arrow flies as soon as the story is played.
    release.kind = 3;
    story.hooks.insert(release);

    // At somebody, beside him, and at nobody.
    const struct {
        const char* name;
        InstanceID target;
        Vector beside;
        // Metres from the green to where the arrow was last seen: 18 at the target, 40 when it
        // passes six metres beside him and flies on, and 0 when it never sets out.
        float reach;
    } Cases[] = {{"hits", target.GetID(), {}, 18}, {"misses", target.GetID(), {6, 0, 0}, 40}, {"nobody", {}, {}, 0}};
    for (const auto& [name, whom, beside, reach] : Cases) {
        SCOPED_TRACE(name);
        if (whom != InstanceID::Null) arrow.targeting.SetTarget({.object = whom, .offset = beside});
        // An id that nobody has.
        if (whom == InstanceID::Null) arrow.targeting.SetTarget({InstanceID{99}});
        archer.Story().Play(story);
        // The newest object of the course, which Play has just made for the story.
        const WorldObject* const flying = course.Last();
        ASSERT_TRUE(flying && flying != &target);
        // Changed only while the arrow is in the world, so one that waits for its target leaves it
        // at the green.
        Vector end = green;
        for (int i = 0; i < 40 && flying->IsRemotelyDriven(); i++) {
            course.Step(Others);
            if (flying->IsInWorld()) end = Seen(*flying);
        }
        EXPECT_EQ(flying->IsRemotelyDriven(), whom == InstanceID::Null);  // he may still come
        EXPECT_NEAR((end - green).HorizontalLength(), reach, 2);
    }
}

}  // namespace
