// Records of movement as bytes.

#include "client/qualities/motion/CollisionProfile.h"
#include "client/qualities/motion/DetectionEntry.h"
#include "client/qualities/motion/MIDesc.h"
#include "client/qualities/motion/MissileParameters.h"
#include "client/qualities/motion/MoveProgressMonitor.h"
#include "client/qualities/motion/MoveTargetRecord.h"
#include "client/qualities/motion/MovementParameters.h"
#include "client/qualities/motion/PhysicsDesc.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "tests/support/Records.h"

namespace {

// Compares movement records with their byte form. A test sets fields or calls setters, packs the
// record and checks it against 32-bit words written out by hand; other words are then read into a
// record to see which fields change, which stay and which input is refused. Words lays its list
// out in the machine's byte order, and Bits supplies the words for floats. The last test hands
// filled records to ExpectSound and then follows a lookup through its fallbacks.
Bytes Words(std::initializer_list<uint32_t> words) {
    Bytes bytes(words.size() * 4);
    std::memcpy(bytes.data(), words.begin(), bytes.size());
    return bytes;
}
uint32_t Bits(float value) {
    return std::bit_cast<uint32_t>(value);
}

TEST(MotionRecords, PackWhatDiffers) {
    BehaviorParams request;
    request.offset = {0.0001f, 0, 0};
    EXPECT_EQ(Packed(request), Words({0}));
    request.requestId = 7;
    request.style = 3;
    request.speed = 2;
    request.notCounted = 5;
    request.refusal = 6;
    // Five fields differ from a fresh record, so the first word has five bits set and five words
    // follow. They come in the record's own order, speed first, and not in that of the
    // assignments.
    EXPECT_EQ(Packed(request), Words({0xC20006, Bits(2), 3, 5, 6, 7}));
    // What the bytes lack stays.
    EXPECT_TRUE(Read(request, Words({0x5, 9, Bits(4)})));
    EXPECT_EQ(request.motion, 9u);
    EXPECT_EQ(request.style, 3u);
    EXPECT_FALSE(Read(request, Words({0x4, 0x7FC00000})));  // no number

    StoryHookData hook;
    hook.kind = 3 + 16;
    hook.order = 7;
    EXPECT_EQ(Packed(hook), Words({0x203, 7}));
    PhysicsStory story;
    EXPECT_EQ(Packed(story), Words({0, 0}));
    uint32_t value = 10;
    // The values 10, 11 and 12 go in with the orders 5, 2 and 5. Hooks are kept by order, and
    // equal orders stay as inserted, which gives 11, 10, 12.
    for (const uint32_t order : {5u, 2u, 5u}) {
        hook.order = order;
        hook.valueA = value++;
        story.hooks.insert(hook);
    }
    std::vector<uint32_t> values;
    for (const StoryHookData& each : story.hooks)
        values.push_back(each.valueA);
    EXPECT_EQ(values, (std::vector<uint32_t>{11, 10, 12}));
    EXPECT_EQ(story.FirstValueA(), 11u);
    story.hidesId = true;
    EXPECT_TRUE(Read(story, Words({0, 0})));
    EXPECT_TRUE(!story.hidesId && story.IsEmpty());
}

TEST(MotionRecords, PhysicsDescriptionsSayWhatIsSet) {
    // A fresh description is not all zeros: the two words of 1 are the gaze values. Set to 0, as
    // below, they lose their flags 0x0C000000 and their words.
    EXPECT_EQ(Packed(PhysicsDesc()), Words({0x0C000000, 0, Bits(1), Bits(1), 0, 0}));
    PhysicsDesc description;
    description.gazePitch = description.gazeHeading = 0;
    description.parent = {InstanceID{0x0000000200000001}, 5, 0x0102};
    description.velocity = {0.0003f, 0, 0};
    description.style = 8;
    description.remoteSwitchA = description.remoteSwitchB = description.remoteValue = 1;
    description.instanceStamp = 3;
    for (const uint32_t key : {9, 2})
        description.parameters[key] = {1, 0};
    const Bytes bytes = Packed(description);
    // After the flags come the stamp 3, the style 8, and the count 2 with three words for each
    // parameter. Then comes the parent, its ID split into 1 and 2 with the low half first. The
    // remote values of 1 have no words of their own.
    EXPECT_EQ(bytes,
              Words({0x1840A6, 3, 8, 2, 2, Bits(1), 0, 9, Bits(1), 0, 1, 2, 5, 0x0102, Bits(0.0003f), 0, 0, 0, 0}));
    PhysicsDesc read;
    EXPECT_TRUE(Read(read, bytes));
    EXPECT_EQ(read.gazePitch, 0);  // told by its absence
    EXPECT_TRUE(Read(read, Words({0x4000, 0, 0, 0})));
    EXPECT_EQ(read.remoteValue, 1u);
    EXPECT_EQ(read.remoteSwitchB, 1u);  // never taken back
    EXPECT_FALSE(Read(read, Words({0x4, 0, 0, 0x7F800000, 0, 0, 0})));
    read = {};
    // Of two parameters with one number, the first counts.
    EXPECT_TRUE(Read(read, Words({0x2, 0, 2, 4, Bits(1), 0, 4, Bits(2), 0, 0, 0})));
    EXPECT_EQ(read.parameters.Find(4)->target, 1);
}

TEST(MotionRecords, MovementFlagsFollowTheSetters) {
    MovementParameters move;
    EXPECT_EQ(Packed(move).size(), 4u + 32 + 4 + 4);
    // The setter decides the flag from the value: so small an offset leaves HasOffset unset, while
    // 0.5 below is packed.
    move.SetOffset({0.0001f, 0, 0});
    EXPECT_FALSE(move.Has(MovementParameters::HasOffset));
    move.SetOffset({0, 0, 0.5f});
    move.SetAlternateDistance(3);
    move.SetTargetObject(InstanceID{7});
    move.userValue = 9;
    EXPECT_EQ(Packed(move), Words({0x164, Bits(1), 0x7F7FFFFF, Bits(3), Bits(3), 7, 0, 0, 0, Bits(0.5f), 0, 9}));
    MovementParameters other;
    other.SetOffset({1, 1, 1});
    other.SetSlowDistance(6);
    // What these bytes leave out is treated in two ways: the offset goes back to zero, the slow
    // distance keeps its 6.
    EXPECT_TRUE(Read(other, Packed(MovementParameters())));
    EXPECT_EQ(other.Offset(), Vector());
    EXPECT_EQ(other.SlowDistance(), 6);
    Position position(5, Frame());
    EXPECT_FALSE(move.TakeFirstWaypoint(position));
    EXPECT_EQ(position.cellId, 5u);
    EXPECT_EQ(MovementReturn().status, 71u);
    EXPECT_EQ(Packed(MotionValues()).size(), 88u);
    EXPECT_EQ(Packed(MotionValues())[12], 1);
}

TEST(MotionRecords, MissilesLayGroupsOver) {
    MissileParameters missile, other;
    EXPECT_EQ(Packed(missile), Words({0}));
    // Group n has bit n - 1 in the first word: 13 gives 0x1000, 3 gives 0x4. HasGroup takes such a
    // mask, whereas SetGroup takes the number.
    missile.SetGroup(13, {4u});
    EXPECT_EQ(Packed(missile), Words({0x1000, 0, 0, Bits(2), 4}));
    other.SetGroup(3, {1.5f, 1u});
    other.ClearSwitch(3);
    // The argument is what changes: it gains group 13 and keeps its own group 3, so the first word
    // becomes 0x1004.
    missile.LayOver(other);
    EXPECT_EQ(Packed(other), Words({0x1004, Bits(1.5f), 0, 1, 0, 0, Bits(2), 4}));
    EXPECT_TRUE(other.HasGroup(0x4) && !other.HasGroup(0x20000));

    MissileTargetingParameters from, onto;
    from.SetSource(Position(9, Frame()));
    from.SetSwitch(MissileTargetingParameters::Switch20);
    onto.SetSource(MissileTargetingParameters::ObjectPoint{InstanceID{3}});
    onto.SetPitch(8);
    // The position laid over replaces the object as source and brings its cell 9, while the pitch,
    // which from does not set, stays 8.
    from.LayOver(onto);
    EXPECT_FALSE(onto.IsSet(MissileTargetingParameters::FromObject));
    EXPECT_TRUE(onto.IsSet(MissileTargetingParameters::FromPosition));
    EXPECT_TRUE(onto.IsSet(0x30));
    EXPECT_EQ(onto.SourcePosition().cellId, 9u);
    EXPECT_EQ(onto.Pitch(), 8);
    onto.SetSource(MissileTargetingParameters::ObjectPoint{InstanceID{3}});
    EXPECT_EQ(Packed(onto), Words({0xA3, 3, 0, Bits(0.75f), 0, 0, 0, 0, Bits(8)}));  // the object counts
}

TEST(MotionRecords, SurviveDamage) {
    ExpectSound(Filled<BehaviorParams>(), "BehaviorParams");
    PhysicsDesc physics = Filled<PhysicsDesc>();
    physics.parameters[9] = {1, 2};
    physics.parameters[2] = {3, 4};
    physics.effects[5] = {3, InstanceID{4}};
    ExpectSound(physics, "PhysicsDesc");
    PhysicsStory story = Filled<PhysicsStory>();
    story.hooks.insert(Filled<StoryHookData>());
    ExpectSound(story, "PhysicsStory");
    FXAndBehaviorInfo both;
    both.targetMotion = Filled<BehaviorParams>();
    ExpectSound(both, "FXAndBehaviorInfo");

    MissileInfo missile;
    // Group numbers start at 1, so the loop includes Groups itself. Each group holds its own
    // number, which tells the groups apart.
    for (uint32_t group = 1; group <= MissileParameters::Groups; group++)
        missile.parameters.SetGroup(group, {group});
    missile.targeting.SetTarget(MissileTargetingParameters::ObjectPoint{InstanceID{3}});
    missile.targeting.SetSource(Position(9, Frame()));
    missile.copiesSource = true;
    ExpectSound(missile, "MissileInfo");
    MovementReturn moved;
    moved.parameters.SetOffset({1, 2, 3});
    moved.parameters.SetSlowDistance(4);
    List<Position> way;
    way.Append(Position(9, Frame()));
    moved.parameters.SetWaypoints(way);
    ExpectSound(moved, "MovementReturn");
    ExpectSound(MoveTargetRecord(), "MoveTargetRecord");
    ExpectSound(TurnTargetRecord(), "TurnTargetRecord");
    MoveProgressMonitor monitor;
    monitor.AddProgress(1);
    ExpectSound(monitor, "MoveProgressMonitor");

    DetectionEntry entry;
    DetectionParameters parameters;
    parameters.volume.SetArc({1, 2, 3}, 5, -2, -90, 10, 30, -120);
    (void)parameters.Include(InstanceID{4});
    entry.Set(3, parameters);
    entry.StoreReport({InstanceID{4}, 5, {}}, InstanceID{4}, 6);
    ExpectSound(entry, "DetectionEntry");
    ExpectSound(DetectionProfile(), "DetectionProfile");
    ExpectSound(LOSParameters(), "LOSParameters");
    CollisionProfile profile;
    EXPECT_EQ(Packed(profile).size(), 60u);
    profile.AddReport({InstanceID{4}, 5, 6}, false);
    EXPECT_EQ(profile.FindReport(InstanceID{4})->state, 0u);
    ExpectSound(profile, "CollisionProfile");
    ExpectSound(ContactRecord(), "ContactRecord");
    ExpectSound(WatchedPropertySet(), "WatchedPropertySet");

    MIDesc values;
    MotionValuesRecord record;
    record.byPrimary.Insert(2, {});
    record.byPrimary.Find(2)->nested.Insert(9, {});
    record.bySecondary.Insert(7, {});
    values.records.push_back(record);
    values.index.Insert({1, 4}, 0);
    ExpectSound(values, "MIDesc");
    const uint32_t nested = 9, other = 8;
    // push_back copied the record, so the pointers that Find returns have to be compared with this
    // copy inside values and not with record.
    const MotionValuesRecord& own = values.records[0];
    EXPECT_EQ(values.Find({2, 2}, 7, 2), nullptr);
    // {2, 2} above is not indexed and gives null. Here secondary 7 wins over primary 2. With
    // secondary 0, primary 2 gives its values, and the unknown primary 3 falls back to base.
    EXPECT_EQ(values.Find({1, 4}, 7, 2), own.bySecondary.Find(7));
    EXPECT_EQ(values.Find({1, 4}, 0, 3), &own.base);
    EXPECT_EQ(values.Find({1, 4}, 0, 2), &own.byPrimary.Find(2)->values);
    EXPECT_EQ(values.Find({1, 4}, 0, 2, &nested), own.byPrimary.Find(2)->nested.Find(9));
    // An unknown nested key gives null; it does not fall back to the values of primary 2.
    EXPECT_EQ(values.Find({1, 4}, 0, 2, &other), nullptr);
}

}  // namespace
