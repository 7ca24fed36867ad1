// Somebody moves through the sample land, in steps of any length.

#include "core/ids/Motions.h"
#include "tests/client/objects/world/GreenTest.h"

namespace {

using StepsTest = GreenTest;

// The drop is held to a formula, so a change in the order in which a step works out speed and
// place shows up here.
TEST_F(StepsTest, FallsAndLands) {
    for (const float step : {Others, Players}) {
        WorldObject& guard = PutDown(green, 3);
        const float above = guard.GetPosition().frame.origin.z;
        EXPECT_FALSE(guard.HasContact());
        course.Step(step);
        EXPECT_EQ(guard.GetPosition().frame.origin.z, above);  // the first step makes the speed for the next
        Run(0.5f, step);
        // After the first step he already falls at 9.8 * step and keeps that for 0.5 s, while
        // gravity adds 9.8 * 0.25 / 2 = 1.225. A step of 0.1 would make it 0.49 + 1.225 = 1.715.
        EXPECT_NEAR(above - guard.GetPosition().frame.origin.z, 9.8f * (step * 0.5f + 0.25f / 2), 0.01f);
        // A free fall of 3 takes about 0.78 s, so after 1.5 s in all he must be down. Rest is
        // asked for only a second later.
        Run(1, step);
        EXPECT_TRUE(guard.IsOnGround());
        EXPECT_NEAR(above - guard.GetPosition().frame.origin.z, 3, 0.1f);
        Run(1, step);
        EXPECT_TRUE(guard.IsAtRest());
        // Clears the spot for the next pass, since a body does not simply enter where another
        // stands.
        guard.LeaveWorld();
    }
}

TEST_F(StepsTest, WalksOverTheBorderOfBlocksAndStops) {
    const Vector meadow{1745, 1338, 0};
    for (const float step : {Others, Players}) {
        WorldObject& guard = PutDown(meadow, 0);
        Run(0.2f, step);
        const uint32_t block = guard.GetCellID() & LandDefs::BlockMask;
        Send(guard, {0, 1, 0});
        Run(3, step);
        EXPECT_NEAR(guard.GetReportedVelocity().Length(), 4.6f, 0.3f);
        EXPECT_NE(guard.GetCellID() & LandDefs::BlockMask, block);
        // The cell he holds and the number in his position are two accounts of one place, and
        // crossing the border has to change both.
        EXPECT_EQ(guard.GetCell(), GetCell(guard.GetCellID()));
        EXPECT_TRUE(guard.IsLinkedToCells());
        Send(guard, {});
        Run(1, step);
        EXPECT_TRUE(guard.IsAtRest());
        // Seen() gives a point that can be set against the meadow although he now stands in
        // another block. Three seconds at 4.6 make 13.8, and the tolerance takes in starting and
        // stopping.
        const Vector way = Course::Seen(guard.GetPosition()) - meadow;
        EXPECT_NEAR(way.y, 3 * 4.6f, 0.8f);
        EXPECT_NEAR(way.x, 0, 0.3f);
        guard.LeaveWorld();
    }
}

TEST_F(StepsTest, JumpsAsHighAtAnyStepLength) {
    for (const float step : {Others, Players}) {
        WorldObject& guard = PutDown(green, 0);
        EXPECT_FALSE(guard.Jump());  // he has only just come down
        Run(0.8f, step);
        guard.SetUpdateMotion(true);
        const float ground = guard.GetPosition().frame.origin.z;
        ASSERT_TRUE(guard.Jump());
        EXPECT_EQ(guard.GetMotionMode(), motion_state::Air);
        float highest = 0;
        // Up and down again takes 2 * 4.3 / 9.8, about 0.88 s, so 2 s hold the whole jump and the
        // landing.
        for (float time = 0; time < 2; time += step) {
            course.Step(step);
            highest = std::max(highest, guard.GetPosition().frame.origin.z - ground);
        }
        // A jump at 4.3 rises to 18.49 / 19.6, about 0.94. Heights are sampled once a step, so the
        // true peak may lie between two samples.
        EXPECT_NEAR(highest, 4.3f * 4.3f / (2 * 9.8f), 0.25f);
        EXPECT_TRUE(guard.IsOnGround());
        EXPECT_EQ(guard.GetJumpCount(), 1u);
        guard.LeaveWorld();
    }
}

// It does not hang there, nor run away.
TEST_F(StepsTest, SlidesDownWhatIsTooSteepAtAnyStepLength) {
    const Vector cliff{1421, 2468, 0};
    course.Load(cliff);
    for (const float step : {Others, Players}) {
        WorldObject& guard = PutDown(cliff, 0);
        Run(0.5f, step);
        const float above = guard.GetPosition().frame.origin.z;
        Run(2, step);
        EXPECT_TRUE(guard.IsOnSlope());
        // Hanging would give 0 and a free fall of 2 s would give 19.6. A drop of 1.8 is 0.9 a
        // second on average.
        EXPECT_NEAR(above - guard.GetPosition().frame.origin.z, 1.8f, 0.2f);
        guard.LeaveWorld();
    }
}

TEST_F(StepsTest, IsHeardWhereItFallsIntoTheLake) {
    constexpr uint32_t Splash = 0x40000003;
    WorldObject& guard = *course.Add(GuardInMail);
    ASSERT_TRUE(guard.EnterWorldAt(course.Above({1775, 1430, 0}, 8), true));
    const ObjectEffects* const effects = guard.GetVisual()->GetEffects();
    // Ends with the step that takes him out of the air, so the splash has to be silent until then
    // and playing right after that step.
    while (guard.GetMotionMode() == motion_state::Air) {
        EXPECT_FALSE(effects && effects->IsPlaying(Splash));
        course.Step(Others);
    }
    EXPECT_EQ(guard.GetMotionMode(), motion_state::Submerged);
    EXPECT_TRUE(effects && effects->IsPlaying(Splash));
}

TEST_F(StepsTest, IsHeardWhereItComesDown) {
    constexpr uint32_t Landing = 0x40000002;
    for (const float step : {Others, Players}) {
        WorldObject& guard = *course.Add(GuardInMail);
        ASSERT_TRUE(guard.EnterWorldAt(course.Above(green, 2), true));
        const float above = guard.GetPosition().frame.origin.z;
        const ObjectEffects* const effects = guard.GetVisual()->GetEffects();
        // The ground is checked before each further step, so contact without sound fails at once.
        // A sound in mid-air would end the loop with less than 2 fallen.
        while (!effects || !effects->IsPlaying(Landing)) {
            ASSERT_FALSE(guard.IsOnGround());
            course.Step(step);
        }
        EXPECT_NEAR(above - guard.GetPosition().frame.origin.z, 2, 0.1f);
        guard.LeaveWorld();
    }
}

TEST_F(StepsTest, EndsATurnOnTheHeadingThatItCrosses) {
    WorldObject& guard = PutDown(green, 0);
    // The same guard goes on from one heading to the next. From 350 to 10 the short way is 20
    // degrees and leads across zero.
    for (const float heading : {90.0f, 350.0f, 10.0f}) {
        guard.SetHeadingTarget(Heading(heading));
        const float way = Heading::Difference(Heading(heading), guard.GetHeading()).GetSignedDegrees();
        guard.SetOmega({0, 0, way > 0 ? -150.0f : 150.0f});
        guard.GetMovementController()->SetHeadingTarget(Heading(heading));
        guard.SetUpdateMotion(true);
        Run(2, Others);
        // Whole steps would carry the turn past its target, so it has to be set exactly on the
        // heading and its omega cleared.
        EXPECT_TRUE(guard.GetHeading().IsEqual(guard.GetMovementController()->GetHeadingTarget())) << heading;
        EXPECT_EQ(guard.GetOmega().z, 0) << heading;
    }
}

// The square of 1e30 is too large for a float and becomes infinite, and 3e38 is near the largest
// float. A length or angle worked out from them must not bring NaN into the frame.
TEST_F(StepsTest, IsTurnedHoweverFastItIsSaidToTurn) {
    WorldObject& top = PutDown(green);
    PhysicsDesc told;
    told.omega = {0, 1e30f, 3e38f};
    top.ApplyPhysicsDesc(told);
    Run(1);
    EXPECT_TRUE(top.GetFrame().IsValid());
}

TEST_F(StepsTest, WadesThenSwimsAndComesOutAgain) {
    const Vector bank{1745, 1420, 0};
    WorldObject& guard = PutDown(bank, 0);
    std::vector<uint32_t> modes;
    Send(guard, {0, 1, 0});
    for (int i = 0; i < 400; i++) {
        course.Step(Others);
        // Keeps a mode only when it differs from the last, so the list holds changes, not steps. A
        // flicker at the water's edge, such as Wading, Ground, Wading, would add entries and fail
        // the exact comparison.
        if (modes.empty() || modes.back() != guard.GetMotionMode()) modes.push_back(guard.GetMotionMode());
    }
    using namespace motion_state;
    EXPECT_THAT(modes, testing::ElementsAre(Ground, Wading, Submerged, Wading, Ground));
}

// He floats, now a little higher and now lower, and his own steps are shorter than those in which others see him.
TEST_F(StepsTest, IsThrownOutOfTheWaterAsFarByShortSteps) {
    for (const float step : {Players, Others}) {
        for (const float depth : {-0.05f, 0.05f}) {
            SCOPED_TRACE(testing::Message() << step << " " << depth);
            WorldObject& guard = PutDown({1775, 1430, 0});
            Run(3);
            Position afloat = guard.GetPosition();
            // Lifts him by his submerge depth less depth: -0.05 puts him 0.05 higher than that
            // line, and 0.05 puts him as much lower.
            afloat.frame.origin.z += guard.GetSubmergeDepth() - depth;
            ASSERT_TRUE(guard.PlaceAt(afloat, false));
            // Clears the speed left from floating, so that the throw alone counts.
            guard.SetVelocity({});
            guard.AddVelocity({0, 3, 10});
            Run(4, step);
            // Thrown up at 10, he is back at his height after 20 / 9.8, about 2.04 s. At 3 forward
            // that makes 6.1 if nothing slows him, and the rest of the 4 s has to account for the
            // difference.
            EXPECT_NEAR(afloat.GetOffset(guard.GetPosition()).y, 7.6f, 0.5f);
            guard.LeaveWorld();
        }
    }
}

// Whoever is carried keeps his place on his carrier, and is as large as that makes him.
TEST_F(StepsTest, CarriesAChild) {
    WorldObject& guard = PutDown(green, 0);
    WorldObject& child = PutDown(green + Vector{2, 0, 0}, 0);
    // The child takes on the factor 2 from his carrier, but his offset stays 0.5 and does not
    // become 1.
    guard.SetUniformScale(2);
    ASSERT_TRUE(child.AttachWith(&guard, 0, 0, {0, 0.5f, 0}, true));
    EXPECT_FALSE(child.IsInWorld());
    Send(guard, {0, 1, 0});
    Run(1, Others);
    const Vector offset = guard.GetWorldPosition().GetOffset(child.GetWorldPosition());
    EXPECT_NEAR(offset.y, 0.5f, 0.1f);
    EXPECT_FLOAT_EQ(child.GetEffectiveScale().z, 2);
    // The second way in is tried only if the first is refused.
    EXPECT_TRUE(child.DetachAndEnter(child.GetPosition()) || child.EnterWorldHere());
    EXPECT_TRUE(child.IsInWorld());
}

TEST_F(StepsTest, StopsWhereThePlayerIsFarAway) {
    WorldObject& player = PutDown(green, 0);
    WorldObject& guard = PutDown(green + Vector{0, 90, 0}, 0);
    course.player = player.GetID();
    Send(guard, {0, 1, 0});
    EXPECT_TRUE(guard.IsHeard());
    Run(4, Others);
    // Four seconds at 4.6 would take him from 90 to about 108. He stops near 96 because his motion
    // is no longer updated from there on.
    EXPECT_NEAR(guard.GetPlayerDistance(), 96, 1);
    EXPECT_FALSE(guard.WantsMotionUpdate() || guard.IsHeard());

    // Nor is somebody heard who has not moved, as soon as the player has gone away from him.
    WorldObject& smith = PutDown(green + Vector{0, 20, 0});
    Run(1);
    EXPECT_TRUE(smith.IsAtRest() && smith.IsHeard());
    // Puts 100 between them, 20 on one side and 80 on the other, without a step by the smith. The
    // check therefore cannot depend on his own movement.
    ASSERT_TRUE(player.PlaceAt(course.Above(green + Vector{0, -80, 0}, 0), true));
    Run(1);
    EXPECT_FALSE(smith.IsHeard());
}

TEST_F(StepsTest, FindsAPlaceBesideWhoStandsThere) {
    WorldObject& first = PutDown(green, 0);
    const Position taken = first.GetPosition();
    WorldObject* const second = course.Add(Guard, People);
    // This is the very place of the first: without a flag it is refused, with Slides another spot
    // is found.
    EXPECT_FALSE(second->EnterWorld({taken, 0}));
    EXPECT_TRUE(second->EnterWorld({taken, SetPositionStruct::Slides}));
    EXPECT_GT(first.GetPosition().Distance(second->GetPosition()), 0.5f);
    // Where no land is loaded, it waits.
    second->LeaveWorld();
    const Vector farAway = green + Vector{0, -900, 0};
    // The entry fails, yet the wanted position is kept and the course knows who is waiting.
    EXPECT_FALSE(second->EnterWorldAt(Course::At(farAway), true));
    EXPECT_EQ(course.waiting, second->GetID());
    EXPECT_NEAR(Course::Seen(second->GetPosition()).y, farAway.y, 0.01f);
}

// Who asks for a style or a motion hears what came of it, however that is.
TEST_F(StepsTest, AnswersWhatItIsAskedToPlay) {
    struct Asker final : IObjectOwner {
        void OnMotionResult(uint32_t request, uint32_t status) override { told[request] = status; }
        std::map<uint32_t, uint32_t> told;
    } asker;
    WorldObject& guard = *course.Add(GuardInMail);
    ASSERT_TRUE(guard.EnterWorldAt(course.Above(green, 0), true));
    guard.SetOwner(&asker);
    constexpr uint32_t Unknown = 99;
    // True means only that the request was taken. What came of it is told by OnMotionResult(),
    // here Impossible for the second.
    EXPECT_TRUE(guard.SetStyle(1, motion_state::Peace) && guard.SetStyle(2, Unknown));
    BehaviorParams greeting(motion::Greet);
    // No step lies between the two greetings, so the second finds the first still playing while
    // the first goes on to Done.
    for (const uint32_t request : {3u, 4u}) {
        greeting.requestId = request;
        EXPECT_TRUE(guard.ApplyEffectRecord(greeting));
    }
    Run(6);
    // Requests 5 and 6 must be answered on the spot, as no step is made between them and the
    // comparison.
    guard.SetAnimationPaused(true);
    greeting.requestId = 5;
    EXPECT_TRUE(guard.ApplyEffectRecord(greeting) && guard.SetStyle(6, motion_state::Peace));
    using namespace motion_status;
    const std::map<uint32_t, uint32_t> expected{{1, Done},           {2, Impossible}, {3, Done},
                                                {4, AlreadyPlaying}, {5, Paused},     {6, Paused}};
    EXPECT_EQ(asker.told, expected);
    // The asker is a local that the guard outlives, so the pointer to it has to go first.
    guard.SetOwner(nullptr);
}

// Whoever cannot throw, or is kept from it, throws nothing.
TEST_F(StepsTest, GoesThroughAStoryAsFarAsItsMotionLets) {
    struct Teller final : IObjectOwner {
        void OnStoryHook(uint32_t, const StoryHookData&) override { hooks++; }
        int hooks = 0;
    } teller;
    WorldObject& guard = *course.Add(GuardInMail);
    ASSERT_TRUE(guard.EnterWorldAt(course.Above(green, 0), true));
    guard.SetOwner(&teller);
    StoryHookData told;  // by the first beat of the motion, which has none
    told.kind = 1;
    told.order = 1;
    constexpr uint32_t Unknown = 99;
    const struct {
        const char* what;
        uint32_t motion;
        bool isStopped;
        int hooks;
    } cases[] = {
        {"ended", motion::Greet, false, 1}, {"broken off", motion::Greet, true, 0}, {"impossible", Unknown, false, 0}};
    for (const auto& [what, motion, isStopped, hooks] : cases) {
        PhysicsStory story;
        story.motion.motion = motion;
        story.hooks.insert(told);
        // One guard plays the cases in turn, so the count starts afresh for each, and the 6 s let
        // a motion end before the next.
        teller.hooks = 0;
        guard.Story().Play(story);
        Run(0.3f);
        // The same motion, given as a command 0.3 s into the greeting, breaks the story off, so
        // its hook must not come later.
        if (isStopped) guard.VisualCommand(motion);
        Run(6);
        EXPECT_EQ(teller.hooks, hooks) << what;
    }
    guard.SetOwner(nullptr);
}

// Whoever hears that a way has ended is told by what moves the body, and may take that away and give it back.
TEST_F(StepsTest, MayBeMovedByOthersFromThenOn) {
    struct Changer final : IObjectOwner {
        void OnMovementReturn(const MovementReturn&) override {
            // Runs inside the call that reports the end of the way. Zero takes the motion system
            // away, so whoever made that call must not rely on it afterwards. The last entry gives
            // it back for the checks below.
            for (const DataID motions : {DataID{0}, People, DataID{0}, People})
                EXPECT_TRUE(changed->SetMotionSystem(motions));
        }
        WorldObject* changed = nullptr;
    } changer;
    WorldObject& guard = PutDown(green);
    changer.changed = &guard;
    guard.SetOwner(&changer);
    MovementParameters way;
    way.SetFlag(MovementParameters::HasSlowDistance, true);
    way.SetTargetPosition(course.Above(green + Vector{0, 9, 0}, 0));
    ASSERT_TRUE(guard.GetMovementController()->MoveTo(way));
    guard.LeaveWorld();
    // The controller is fetched anew, since one kept from before may have been replaced by the
    // owner.
    EXPECT_FALSE(guard.GetMovementController()->IsMovingTo());
    guard.SetOwner(nullptr);
}

// Whoever hears that it leaves the world may hang it on somebody else.
TEST_F(StepsTest, HangsOnOneAtATime) {
    struct Giver final : IObjectOwner {
        void OnLeaveWorld() override { EXPECT_TRUE(gift->AttachTo(taker, WorldObject::NoPoint)); }
        WorldObject *gift = nullptr, *taker = nullptr;
    } giver;
    giver.gift = &PutDown(green);
    giver.taker = &PutDown(green + Vector{2, 0, 0});
    WorldObject& other = PutDown(green + Vector{4, 0, 0});
    giver.gift->SetOwner(&giver);
    // Leaving the world calls the owner, who hangs the gift on the taker while this call is still
    // under way. The outer call has to notice the new parent, give up and leave no child with the
    // other.
    EXPECT_FALSE(giver.gift->AttachTo(&other, WorldObject::NoPoint));
    EXPECT_EQ(giver.gift->GetParent(), giver.taker);
    EXPECT_EQ(other.GetChildCount(), 0u);
    giver.gift->SetOwner(nullptr);
}

TEST_F(StepsTest, TakesALookThatNamesOnlyAnother) {
    VisualDesc look;
    look.parent = GuardInMail;
    WorldObject* const guard = course.Add(Guard);
    const VisualObject* const body = guard->GetVisual();
    ASSERT_TRUE(guard->RebuildVisual(look));
    // A look that names only a parent must not replace the body, so the pointer and the
    // sequencer's table stay.
    EXPECT_EQ(guard->GetVisual(), body) << "it may be playing";
    EXPECT_TRUE(body->GetSequencer()->Table());
    EXPECT_TRUE(WorldObject::CreateFromVisualDesc(&course, look, InstanceID::Null, true, true));
}

// A giant reaches into the next block, though he stands in this one.
TEST_F(StepsTest, IsMetWhereverItReaches) {
    WorldObject& giant = PutDown(green);
    const auto countCells = [&] {
        int cells = 0;
        for (int x = -2; x <= 2; x++) {
            const auto* const land = GetOutdoorCell(Course::At(green + Vector{static_cast<float>(x) * 8, 0, 0}).cellId);
            // A point without loaded land counts as nothing. A cell adds one however often the
            // giant is listed in it, as the comparison gives 0 or 1.
            cells += land && std::ranges::count(land->DynamicObjects(), &giant, &DrawEntry::object) > 0;
        }
        return cells;
    };
    const int before = countCells();
    giant.SetUniformScale(20);
    giant.RelinkToCells();
    EXPECT_GT(countCells(), before);
}

TEST_F(StepsTest, IsSeenWhenNothingIsSaidOfItsLooks) {
    WorldObject* const guard = course.Add(GuardInMail);
    ASSERT_TRUE(guard && guard->GetMovementController());
    PhysicsDesc told;
    told.parameters[motion_parameter::RedPart] = {0.5f, 0};
    guard->ApplyPhysicsDesc(told);
    EXPECT_EQ(guard->GetMotionParameter(motion_parameter::RedPart), 0.5f);
    // An empty description sets back what an earlier one changed, so red returns from 0.5 to 1.
    guard->ApplyPhysicsDesc({});
    for (const uint32_t part : {motion_parameter::RedPart, motion_parameter::AlphaPart, motion_parameter::Opacity})
        EXPECT_EQ(guard->GetMotionParameter(part), 1);
    EXPECT_TRUE(guard->AnimateParameter(0, motion_parameter::Opacity, 5, 0));
    EXPECT_EQ(guard->GetMotionParameter(motion_parameter::Opacity), 1) << "it would fade late";
}

}  // namespace
