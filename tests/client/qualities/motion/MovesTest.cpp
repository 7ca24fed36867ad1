// Moves that arrive, fail or stick, and volumes that know what touches them.

#include <gtest/gtest.h>

#include "client/qualities/motion/DetectionEntry.h"
#include "client/qualities/motion/MoveProgressMonitor.h"
#include "client/qualities/motion/MoveTargetRecord.h"
#include "tests/core/FakeTime.h"

namespace {

// The top byte of a cell id counts the blocks from west to east, so adding one there gives the
// neighbouring block.
constexpr uint32_t Cell = 0x0A0B0001, EastOfIt = Cell + 0x01000000;
// Sets up the land before any test runs. A block is 24 * 8 = 192 wide, which the positions in
// different blocks below depend on.
const bool hasLand = LandDefs::SetGeometry(24, 8, 2, 300, 1000, 5);

Position At(const Vector& origin, float heading = 0, uint32_t cell = Cell) {
    Position position(cell, Frame(origin, Quaternion::Identity));
    position.SetHeading(Heading(heading));
    return position;
}

// Tries single steps towards targets at various distances and directions, then the cases in which
// bodies have a size, and last the turning on the spot.
TEST(Moves, StepTowardsTheTarget) {
    const struct {
        const char* name;
        Vector target;
        float heading;
        MoveState state;
        float step;  // its length
    } cases[] = {
        {"far away", {0, 50, 0}, 0, MoveState::Moving, 1},
        {"beyond reach", {0, 100, 0}, 0, MoveState::Failed, 1},
        {"nearly beyond reach", {0, 99.9f, 0}, 0, MoveState::Moving, 1},
        {"behind", {0, -50, 0}, 0, MoveState::Moving, 0},
        {"behind who has turned", {0, -50, 0}, 180, MoveState::Moving, 1},
        {"right there", {0, 1, 0}, 0, MoveState::Done, 0},
        {"almost there", {0, 1.01f, 0}, 0, MoveState::Moving, 0.3f},
        {"half slowed", {0, 1.75f, 0}, 0, MoveState::Moving, 0.5f},
        {"overhead", {0, 0.1f, 20}, 0, MoveState::Failed, 1},
    };
    for (const auto& each : cases) {
        MoveTargetRecord move;
        // With these numbers a target at 1 is reached and one at 1.01 is not. One at 99.9 can
        // still be followed and one at 100 is lost.
        move.Configure(0, 0, 1, 5, 100, 2);
        // Distances are taken between the origins here. The second record leaves the switch as it
        // is and measures between the bodies.
        move.SetCylinderSwitch(false);
        move.SetTarget(At(each.target), 0, 0);
        Vector step;
        Heading way;
        EXPECT_EQ(move.Step(At({}, each.heading), step, way), each.state) << each.name;
        EXPECT_NEAR(step.Length(), each.step, 0.01f) << each.name;
        if (each.step > 0) {
            EXPECT_GT(step.y, 0) << each.name;  // ahead, in his own axes
        }
    }
    // Bodies are nearer than their origins, and a limit holds for each axis.
    MoveTargetRecord move;
    move.Configure(1, 2, 1, 5, 100, 0.25f);
    move.SetTarget(At({0, 4, 0}), 2, 2);
    // The origins are 4 apart, and the radii 1 and 2 are taken off: 4 - 1 - 2 = 1.
    EXPECT_NEAR(move.Distance(At({})), 1, 0.001f);
    move.SetTarget(At({0, 40, 0}), 2, 2);
    Vector step;
    Heading way;
    EXPECT_EQ(move.Step(At({}), step, way), MoveState::Moving);
    // From this far away the step would be 1 long, but the last number of Configure holds it to
    // 0.25.
    EXPECT_EQ(step.y, 0.25f);

    TurnTargetRecord turn;
    turn.SetHeading(Heading(5));
    // From 356 to 5 it is 9 degrees across north, near enough to be done. A plain difference would
    // give 351. From 20 it is 15 degrees, which still needs a turn.
    EXPECT_EQ(turn.Step(Heading(356), way), MoveState::Done);
    EXPECT_EQ(turn.Step(Heading(20), way), MoveState::Moving);
    EXPECT_EQ(way.GetDegrees(), 5);
}

TEST(Moves, StickWhenTheyMakeNoProgress) {
    FakeTime time;
    MoveProgressMonitor monitor;
    // Plays a number of frames of 50 milliseconds, each with the given progress against a demand
    // of 1, and returns the answer of the last frame. The clock has to be updated in each one, so
    // that the monitor sees the time pass.
    const auto run = [&](int frames, float progress) {
        bool goesOn = true;
        for (int i = 0; i < frames; i++) {
            time.Pass(50);
            GameClock::Update();
            monitor.AddProgress(progress);
            goesOn = monitor.AddDemandAndCheck(1);
        }
        return goesOn;
    };
    // Four frames without progress, 200 milliseconds, are still tolerated, and the fifth is not.
    EXPECT_TRUE(run(4, 0));
    EXPECT_FALSE(run(1, 0));
    EXPECT_TRUE(monitor.AddDemandAndCheck(0.0001f));  // asks for nothing
    // Half of what is demanded is enough to go on.
    EXPECT_TRUE(run(30, 0.5f));
    EXPECT_TRUE(run(10, 0));  // what he made half a second ago still counts
    EXPECT_FALSE(run(10, 0));
    // After a reset the first four frames are free again, as for a new monitor.
    monitor.Reset();
    EXPECT_TRUE(run(4, 0));
}

TEST(Volumes, KnowWhatTouchesThem) {
    ASSERT_TRUE(hasLand);
    using Volume = DetectionVolume;
    // The points are told in the axes of the volume, which looks along y. Each shape has one point
    // that it holds and one that it does not.
    const struct {
        const char* name;
        Volume::Shape shape;
        Vector inside;
        Vector outside;
    } cases[] = {
        {"ray", Ray{{}, {0, 1, 0}, 5}, {0, 3, 0}, {0, 7, 0}},
        {"cone", Cone({}, 5, {0, 1, 0}, 0.5f), {0.5f, 3, 0}, {3, 0.5f, 0}},
        {"sphere", Sphere{{0, 2, 0}, 2}, {0, 3.9f, 0}, {0, 5, 0}},
        {"arc", SphereSector({}, 2, 6, 315, 45, -0.5f, 0.5f), {1, 4, 0}, {0, 1, 0}},
        {"box", BBox{{-1, -1, -1}, {1, 1, 1}}, {0.9f, 0.9f, 0.9f}, {0, 2, 0}},
        {"cylinder", Cylinder{{}, 4, 1}, {0.9f, 0, 3}, {0.9f, 0, 5}},
    };
    // The volume looks east from a block's eastern edge; what it is asked about is told from the next block.
    const Position place = At({191, 10, 1}, 90);
    // With blocks 192 wide, 191 in one block and -1 in the next are the same place. Both positions
    // have the same heading too, so a point has the same coordinates for the volume and for the
    // one who asks.
    const Position asked = At({-1, 10, 1}, 90, EastOfIt);
    for (const auto& each : cases) {
        Volume volume;
        volume.SetShape(each.shape);
        // A volume has no cell right after its shape is set, which is why the position is given
        // after the shape, here and below.
        EXPECT_EQ(volume.position.cellId, 0u);
        volume.position = place;
        BBox box;
        // Kinds up to 2 have no box, so the box is looked at below just for the others.
        EXPECT_EQ(volume.GetBounds(box), volume.Kind() > 2) << each.name;
        for (const bool isInside : {true, false}) {
            const Vector point = isInside ? each.inside : each.outside;
            // Sphere, cylinder and ray are all small and lie around the same point, the ray from
            // 0.1 below it to 0.1 above. So the three tests have to agree.
            const Ray across{point - Vector{0, 0, 0.1f}, {0, 0, 1}, 0.2f};
            EXPECT_EQ(volume.TestSphere(asked, {point, 0.1f}), isInside) << each.name;
            EXPECT_EQ(volume.TestCylinder(asked, {point - Vector{0, 0, 0.1f}, 0.2f, 0.1f}), isInside) << each.name;
            EXPECT_EQ(volume.TestSegment(asked, across), isInside) << each.name;
            if (isInside && volume.Kind() > 2) {
                // The box is in the axes of the block, not of the volume, so the point has to be
                // turned and moved first.
                EXPECT_TRUE(box.ContainsPoint(place.frame.LocalToGlobal(point))) << each.name;
            }
        }
    }
    Volume none;
    none.position = place;
    // Without a shape nothing is touched, not even by a sphere right at its place.
    EXPECT_FALSE(none.TestSphere(place, {{}, 1}));
    none.SetShape(Volume::Point());
    EXPECT_FALSE(none.TestSegment(place, {}));
}

TEST(Volumes, AreMadeFromWhatScriptsSay) {
    DetectionVolume volume;
    // The headings go from -90, which is west, to 10, and the pitch from 30 downwards. East is
    // outside by its heading. The point ahead and up has a fitting heading, but its pitch of 45 is
    // over 30.
    volume.SetArc({}, 5, -2, -90, 10, 30, -120);
    volume.position = At({});
    EXPECT_TRUE(volume.TestSphere(At({}), {{-1, 0, -3}, 0.01f}));  // west and down, where the pitch ends at 90 degrees
    EXPECT_FALSE(volume.TestSphere(At({}), {{1, 0, 0}, 0.01f}));
    EXPECT_FALSE(volume.TestSphere(At({}), {{0, 1, 1}, 0.01f}));
    // The second ray would cross the first if that were 1 long. With a negative length the first
    // touches nothing, not even a sphere at its start.
    const Ray backwards{{}, {0, 1, 0}, -1}, across{{-1, 0.5f, 0}, {1, 0, 0}, 2};
    volume.SetShape(backwards);
    volume.position = At({});
    EXPECT_FALSE(volume.TestSegment(At({}), across) || volume.TestSphere(At({}), {{}, 1}) ||
                 volume.TestCylinder(At({}), {{}, 1, 1}));
    volume.SetBox(1, 2, 3, 4, 5, 6);
    const BBox& box = std::get<BBox>(volume.GetShape());
    // The numbers are distances from the middle: 1 ahead, 2 behind, 3 right, 4 left, 5 up and 6
    // down. Those behind, left and down become the negative corner.
    EXPECT_EQ(box.min, Vector(-4, -2, -6));
    EXPECT_EQ(box.max, Vector(3, 1, 5));
    volume.SetCylinder({0, 0, 10}, 1, 3, 2);
    // The base lies 2 below the given point, at 10 - 2 = 8, and the height covers both directions:
    // 3 + 2 = 5.
    EXPECT_EQ(std::get<Cylinder>(volume.GetShape()).base.z, 8);
    EXPECT_EQ(std::get<Cylinder>(volume.GetShape()).height, 5);
}

TEST(Detection, ReportsChangeProfiles) {
    DetectionEntry entry;
    // The level travels as the bits of a float inside a whole number, so it has to be packed that
    // way here too.
    const auto report = [&](uint64_t id, float hidden) {
        entry.StoreReport({InstanceID{id}, std::bit_cast<uint32_t>(hidden), {}}, InstanceID{id}, 1);
    };
    for (const uint64_t id : {1, 2, 3})
        entry.profiles.Insert(InstanceID{id}, {});
    report(1, 0.9998f);
    report(2, 0.9997f);
    report(4, 0);
    EXPECT_EQ(entry.groupsB.size(), 1u);
    DetectionReportGroup& group = entry.FindOrAddGroupB(1);
    // The group already has a report for this id and keeps it.
    EXPECT_FALSE(entry.InsertReport({}, InstanceID{1}, 1));
    entry.UpdateProfiles(group);
    // At 0.9998 the profile is removed, while at 0.9997 it stays and takes over the level.
    EXPECT_FALSE(entry.profiles.Contains(InstanceID{1}));
    EXPECT_EQ(entry.profiles.Find(InstanceID{2})->level, 0.9997f);
    // Id 1 lost its profile just now and id 4 never had one, so the report for 2 is left. This
    // depends on the profiles having been updated first.
    entry.DropUnprofiled(group);
    EXPECT_EQ(group.reports.Count(), 1u);
    entry.DropProfiles(group);
    // The profile of 2 goes because the group has a report for it. Id 3 was never reported and
    // stays.
    EXPECT_EQ(entry.profiles.Count(), 1u);

    DetectionParameters parameters;
    parameters.target = InstanceID{5};
    // Including the target itself, even twice, does not make it more than a single target.
    EXPECT_TRUE(parameters.Include(InstanceID{5}) && parameters.Include(InstanceID{5}));
    EXPECT_TRUE(parameters.IsSingleTarget());
    EXPECT_TRUE(parameters.Include(InstanceID{6}));
    EXPECT_FALSE(parameters.IsSingleTarget());
    DetectionProfile profile;
    EXPECT_TRUE(profile.SetInt(3, 7));
    EXPECT_FALSE(profile.SetInt(4, 7));
    // The id 4 was refused and reads as 0, so the sum is the 7 stored under 3.
    EXPECT_EQ(profile.GetInt(3) + profile.GetInt(4), 7u);
}

TEST(Sight, LinesEndInOtherCells) {
    LOSParameters sight;
    sight.SetStartRay(Ray{{190, 10, 0}, {1, 0, 0}, 10}, Cell);
    sight.PrepareWorkingRay();
    // Seen from the block to the east, -2 is the same place as 190 in the first one, since 190 -
    // 192 = -2.
    sight.workingRay = Ray{{-2, 10, 0}, {1, 0, 0}, 10};
    sight.scale = 0.5f;
    sight.endCell = EastOfIt;
    EXPECT_TRUE(sight.ComputeResultRay());
    // Half of the ray of length 10 is left by the scale.
    EXPECT_NEAR(sight.resultRay.length, 5, 0.001f);
    sight.endCell = 0;
    // A line that starts in a cell cannot end in none, but it may have no cell at either end, as
    // the last case shows.
    EXPECT_FALSE(sight.ComputeResultRay());
    sight.startCell = 0;
    EXPECT_TRUE(sight.ComputeResultRay());
}

}  // namespace
