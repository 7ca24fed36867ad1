// Whom an object touches, what that does to it, and whom it notices.

#include "core/ids/Properties.h"
#include "tests/client/objects/world/GreenTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Keeps what its object is told, so that the tests can count and compare. Contacts pile up over a
// test, while found holds only the last detection.
struct Listener final : IObjectOwner {
    std::vector<std::pair<InstanceID, bool>> contacts;  // who, and whether he comes
    std::vector<InstanceID> found;
    std::optional<DetectionStatus> status;
    size_t properties = 0, ownProperties = 0;  // that begin or end
    size_t falls = 0;

    void OnContacts(const CollisionProfile& profile) override {
        for (const ObjCollisionProfile& report : profile.reports)
            contacts.emplace_back(report.object, report.state != 0);
        // The two groups are counted apart: the first is what others do to the object, the last
        // what it is or stands in itself.
        properties += profile.properties[0].size();
        ownProperties += profile.properties[3].size();
        // Adds one for each profile that tells of an impact.
        falls += profile.impactState == CollisionProfile::Part::Value;
    }
    void OnDetection(uint32_t, const DetectionProfiles& profiles, DetectionStatus how) override {
        // Also when nobody is found, or the names of an earlier look would remain.
        found.clear();
        for (const auto& node : profiles)
            found.push_back(node.key);
        status = how;
    }
};

class SensesTest : public GreenTest {
protected:
    // A description with a single property, ready for ApplyDescGroups. The name has to come first,
    // as it gives the property the value that is set below.
    template <class Value>
    static PropertyCollection Told(uint32_t name, const Value& value) {
        PropertyCollection all;
        BaseProperty told;
        EXPECT_TRUE(told.InitFromName(name));
        told.Value().Set(value);
        all.Set(told);
        return all;
    }

    Listener mine, his;
};

TEST_F(SensesTest, ContactsBeginLastAndEnd) {
    WorldObject& walker = PutDown(green);
    WorldObject& other = PutDown(green + Vector{0, 2, 0});
    walker.SetOwner(&mine);
    other.SetOwner(&his);
    for (WorldObject* const each : {&walker, &other})
        each->SetFlag08(false);  // these want to be noticed

    // He would be led around him.
    const auto meet = [&] {
        // Goes on a step at a time until something new is told, for two seconds at most. If
        // nothing comes, the expectations after it fail; the loop does not hang.
        Send(walker, {0, 1, 0});
        const size_t before = mine.contacts.size();
        for (int patience = 20; patience > 0 && mine.contacts.size() == before; patience--)
            Run(Others);
    };
    meet();
    EXPECT_THAT(mine.contacts, ElementsAre(std::pair(other.GetID(), true)));
    EXPECT_THAT(his.contacts, ElementsAre(std::pair(walker.GetID(), true)));
    EXPECT_FALSE(walker.IsSettled());

    Send(walker, {0, -1, 0});
    Run(0.9f);
    // He has walked away, but the end of a contact is told only after a while, here between 0.9
    // and 1.5 seconds.
    EXPECT_EQ(mine.contacts.size(), 1u);
    Run(0.6f);
    ASSERT_EQ(mine.contacts.size(), 2u);
    EXPECT_FALSE(mine.contacts[1].second);
    // Both sides hear the same, each with the other's id.
    EXPECT_THAT(his.contacts, ElementsAre(std::pair(walker.GetID(), true), std::pair(walker.GetID(), false)));
    Run(0.2f);
    EXPECT_TRUE(walker.IsSettled() && other.IsSettled());

    // Who is met again before anybody was told is not lost.
    meet();
    ASSERT_EQ(mine.contacts.size(), 3u);
    // Forgotten and touched again before the end was told, so neither an end nor a new beginning
    // comes, and the count stays at three.
    walker.Contacts()->ForgetContact(other.GetID());
    walker.Update(Others);
    Run(0.2f);
    EXPECT_EQ(mine.contacts.size(), 3u);

    // Who leaves the world touches nobody.
    walker.LeaveWorld();
    // His own end is told at once as he leaves; the other hears of it in the steps that follow.
    EXPECT_EQ(mine.contacts.size(), 4u);
    Run(0.2f);
    EXPECT_EQ(his.contacts.size(), 4u);
}

TEST_F(SensesTest, WhatLetsAllThroughIsInNobodysWay) {
    WorldObject& walker = PutDown(green);
    WorldObject& ghost = PutDown(green + Vector{0, 2, 0});
    ASSERT_TRUE(ghost.ApplyDescGroups(Told(property::LetsAllThrough, true)));
    const Position before = walker.GetPosition();
    Send(walker, {0, 1, 0});
    Run(1.5f);
    const Vector way = before.GetOffset(walker.GetPosition());
    // The ghost is two metres ahead, so more than four means that he went through it.
    EXPECT_GT(way.y, 4);
    EXPECT_NEAR(way.x, 0, 0.05f) << "he is led around it";
}

TEST_F(SensesTest, WhatIsTouchedPushes) {
    WorldObject& walker = PutDown(green);
    WorldObject& fan = PutDown(green + Vector{0, 2, 0});
    walker.SetOwner(&mine);
    // The fan listens as well, to show that it hears of its own property apart from what the
    // walker hears.
    fan.SetOwner(&his);
    ASSERT_TRUE(fan.ApplyDescGroups(Told(property::PushOnGroundSpeed, Vector{2, 0, 0})));

    const float before = walker.GetPosition().frame.origin.x;
    Send(walker, {0, 1, 0});
    // Walks until the push is told, and then stands still, so that only the fan moves him from
    // there on.
    while (mine.properties == 0)
        course.Step(Others);
    Send(walker, {});
    Run(0.5f);
    // Two metres a second to the side over half a second.
    EXPECT_NEAR(walker.GetPosition().frame.origin.x - before, 1, 0.3f);
    Run(4);
    const float after = walker.GetPosition().frame.origin.x;
    Run(1);
    // Compared exactly: no drift may be left once he is pushed out of reach.
    EXPECT_EQ(walker.GetPosition().frame.origin.x, after);  // it has let go of him
    // One for the beginning and one for the end.
    EXPECT_EQ(mine.properties, 2u);
    EXPECT_EQ(his.ownProperties, 1u);  // what it is itself is told as well
}

// All of the land that one can enter is told the same.
TEST_F(SensesTest, WhatAPlaceIsToldToBeIsToldToWhoComes) {
    WorldObject& walker = PutDown(green);
    walker.LeaveWorld();
    // The owner is set while he is out of the world, so that he hears what entering it tells.
    walker.SetOwner(&mine);
    ASSERT_TRUE(walker.EnterWorldAt(course.Above(green, 0), true));
    Run(0.5f);
    EXPECT_EQ(mine.ownProperties, 1u);
    ASSERT_TRUE(walker.PlaceAt(course.Above(green + Vector{0, 30, 0}, 0), true));
    Run(0.5f);
    // Thirty metres on the place says the same of itself, so nothing begins or ends.
    EXPECT_EQ(mine.ownProperties, 1u);
}

// Only what is harder than a jump of his own is a fall.
TEST_F(SensesTest, WhoJumpsHigherFallsNoDeeper) {
    WorldObject& jumper = PutDown(green);
    jumper.SetOwner(&mine);
    // He jumps higher and so lands harder, but it is measured against his own jump.
    jumper.SetJumpScale(2);
    Run(0.5f);
    ASSERT_TRUE(jumper.Jump());
    jumper.SetUpdateMotion(true);
    Run(4, Players);
    EXPECT_TRUE(jumper.HasContact());
    EXPECT_EQ(mine.falls, 0u);
    // From nine metres he comes down harder than from any jump of his, even a raised one.
    ASSERT_TRUE(jumper.PlaceAt(course.Above(green, 9), true));
    Run(4, Players);
    EXPECT_GT(mine.falls, 0u);
}

TEST_F(SensesTest, WhoIsFallenOnFeelsHowHard) {
    PutDown(green).SetOwner(&his);
    // Dropped on the head of the first, who stands at the same spot. Both have to hear of it, and
    // once each.
    PutDown(green, 4).SetOwner(&mine);
    Run(2);
    EXPECT_EQ(mine.falls, 1u);
    EXPECT_EQ(his.falls, 1u);
}

TEST_F(SensesTest, NoticesWhoIsInTheVolumeAndInSight) {
    const Position middle = course.Above(green, 0);
    WorldObject* const cottage = course.Add(Cottage);
    ASSERT_TRUE(cottage->EnterWorld({middle, SetPositionStruct::Unchecked}));
    // South of the house, with one beside him, one behind the house, one sixty metres off and one
    // hidden. The volume reaches 35 metres, so it takes in the one behind, whom only the house
    // conceals.
    WorldObject& guard = PutDown(green + Vector{0, -12, 0});
    guard.SetOwner(&mine);
    const WorldObject& beside = PutDown(green + Vector{4, -12, 0});
    const WorldObject& behind = PutDown(green + Vector{0, 12, 0});
    const WorldObject& farAway = PutDown(green + Vector{60, -12, 0});
    WorldObject& hidden = PutDown(green + Vector{-4, -12, 0});
    hidden.SetHidden(true);

    DetectionParameters wanted;
    wanted.volume.SetShape(Sphere{{}, 35});
    // The guard would find himself, and the house is no one to notice.
    for (const WorldObject* const each : {&guard, cottage})
        (void)wanted.Exclude(each->GetID());
    guard.Detection().AddDetectionRecord(1, wanted);
    // Asked without a step in between, as a look of this kind answers at once.
    EXPECT_EQ(mine.status, DetectionStatus::Done);
    EXPECT_THAT(mine.found, UnorderedElementsAre(beside.GetID()));

    // Whoever looks through walls.
    wanted.secondPhysicsFilter.mask.bits = ~uint64_t{0};
    // The same number as before, with new wishes: it replaces the first look. The hidden one stays
    // unseen even so.
    guard.Detection().AddDetectionRecord(1, wanted);
    EXPECT_THAT(mine.found, UnorderedElementsAre(beside.GetID(), behind.GetID()));

    // One of them alone, and only when he is near enough and nothing stands in the way.
    const auto lookAt = [&](InstanceID target, float reach) {
        DetectionParameters one;
        one.target = target;
        (void)one.Include(target);
        one.targetHeight = 0.5f;
        one.aimDistanceLimit = reach;
        guard.Detection().AddDetectionRecord(2, one);
        // Set by the look just made, as it answers before AddDetectionRecord returns.
        return *mine.status;
    };
    EXPECT_EQ(lookAt(beside.GetID(), 5), DetectionStatus::Done);
    EXPECT_THAT(mine.found, ElementsAre(beside.GetID()));
    // He is 24 metres away and in reach, but the house is between them, which is told apart from
    // being too far.
    EXPECT_EQ(lookAt(behind.GetID(), 100), DetectionStatus::NotSeen);
    // He stands at four metres, so a reach of five finds him and one of three does not.
    EXPECT_EQ(lookAt(beside.GetID(), 3), DetectionStatus::NotFound);
    EXPECT_EQ(lookAt(farAway.GetID(), 5), DetectionStatus::NotFound);
    EXPECT_THAT(mine.found, IsEmpty());
}

TEST_F(SensesTest, ProximityIsLookedAfterOnceASecond) {
    WorldObject& guard = PutDown(green);
    WorldObject& other = PutDown(green + Vector{0, 6, 0});
    ASSERT_TRUE(guard.Detection().AddDetection(1, other.GetID(), 3, {}));
    // The number is taken, so the second is refused.
    EXPECT_FALSE(guard.Detection().AddDetection(1, other.GetID(), 3, {}));
    // Null asks for anybody at all, and there can be only one such request, whatever its number.
    ASSERT_TRUE(guard.Detection().AddDetection(2, InstanceID::Null, 10, {}));
    EXPECT_FALSE(guard.Detection().AddDetection(3, InstanceID::Null, 10, {}));  // one knows all around already
    const DetectionManager& looks = guard.Detection();
    // A little more than a second, so that at least one look falls into it. Before that look a
    // change of place would not show.
    Run(1.1f);
    EXPECT_FALSE(looks.IsInside(1));
    EXPECT_TRUE(other.PlaceAt(course.Above(green + Vector{0, 3, 0}, 0), true));
    Run(1.1f);
    EXPECT_TRUE(looks.IsInside(1));

    EXPECT_TRUE(guard.Detection().MarkForRemoval(1));
    EXPECT_FALSE(looks.HasRequest(1));
    // Marked is as good as gone: the number can be used again at once.
    EXPECT_TRUE(guard.Detection().AddDetection(1, other.GetID(), 3, {}));
    guard.LeaveWorld();
    // Leaving the world keeps the request for anybody.
    EXPECT_EQ(looks.CountUntargeted(), 1u);
}

}  // namespace
