// Cells: how they are found, and what they answer to those who move and look through them.

#include <random>

#include "client/qualities/motion/LOSParameters.h"
#include "client/scene/world/CellQuery.h"
#include "tests/client/physics/RoomWalker.h"
#include "tests/client/scene/world/SmallWorld.h"
#include "tests/client/scene/world/Somebody.h"

namespace {

class CellTest : public SmallWorld {
protected:
    // The land around this place is loaded for each test. What lies further off is missing, and
    // some tests rely on that.
    CellTest() { Arrive(At(500, 500)); }

    // How far one sees, and into which cell.
    struct Sight {
        LOSParameters::Result result;
        float length;
        uint32_t cell;
    };
    static Sight Look(const Position& from, const Position& to, uint32_t mode = LOSParameters::Normal) {
        LOSParameters query;
        query.mode = mode;
        query.SetStartRay(from.RayTo(to, {}), from.cellId);
        EXPECT_TRUE(TraceLineOfSight(query));
        // The end is told in two ways, as a length along the ray and as a point in the block of
        // the cell where it ends. Shifted into the starting block, both must agree.
        const Vector end = from.frame.origin + query.resultRay.direction * query.resultRay.length;
        const Vector seen = query.resultPoint + LandDefs::BlockOffset(from.cellId, query.endCell);
        EXPECT_LT((end - seen).Length(), 0.01f);
        return {query.result, query.resultRay.length, query.endCell};
    }
    // The place must be in a loaded cell. The caller owns the object and has to keep it for as
    // long as it is to stand there.
    std::unique_ptr<WorldObject> PutObject(DataID setup, const Position& place) {
        auto object = Make(setup);
        object->EnterWorld(*GetCell(place.cellId), place.frame);
        return object;
    }
};

TEST_F(CellTest, AreFoundWhileTheyAreLoaded) {
    EXPECT_EQ(GetCell(0), nullptr);
    // This is the number of the block's own record, not of a cell in it.
    EXPECT_EQ(GetCell(Middle | 0xFFFF), nullptr);
    EXPECT_EQ(GetCell(At(50, 50).cellId), nullptr) << "two blocks away";
    const Position place = At(500, 500);
    ASSERT_TRUE(GetOutdoorCell(place.cellId));
    EXPECT_TRUE(GetCell(place.cellId)->ContainsPoint(place.frame.origin));
    EXPECT_FALSE(GetCell(place.cellId)->ContainsPoint(place.frame.origin - Vector{Block, 0, 0}));

    WorldCell* const hall = GetLoadedIndoorCell(Hall);
    ASSERT_TRUE(hall);
    EXPECT_EQ(hall->FindCellContaining(InHouse(4, 8).frame.origin), GetCell(Chamber));
    const uint32_t both[] = {Hall, Chamber};
    // Released cells are no longer found, but they stay in memory until UpdateLoadedCells. The
    // hall is asked for again before that and is the same object; the chamber is not, and is gone.
    ReleaseCellList(both);
    EXPECT_EQ(GetCell(Hall), nullptr);
    EXPECT_EQ(GetOrLoadIndoorCell(Hall), hall) << "it was there still";
    LoadedWorld::Get()->UpdateLoadedCells();
    EXPECT_EQ(GetCell(Chamber), nullptr);
    EXPECT_TRUE(FetchCell(Chamber));
    EXPECT_EQ(GetCell(Chamber), nullptr) << "who fetches a cell has it for himself";
}

TEST_F(CellTest, RefuseRecordsThatDoNotFitTheirMesh) {
    const auto hall = FetchData<WorldCell>(Hall);
    std::vector<uint8_t> bytes(hall->GetPackSize());
    hall->Pack(bytes);
    // Wherever the record is cut, even one byte before its end, it must be refused without reading
    // past it.
    for (size_t length = 0; length < bytes.size(); length++) {
        WorldCell cut;
        EXPECT_FALSE(cut.UnPack({bytes.data(), length})) << length;
    }
    WorldCell other;
    ASSERT_TRUE(other.UnPack(bytes));
    EXPECT_EQ(other.portals[0].otherCell, CellPortal::Outdoors);
    EXPECT_EQ(other.portals[1].otherCell, Chamber);
    EXPECT_EQ(other.stabList, std::vector<uint32_t>{Chamber});
    EXPECT_TRUE(other.PostLoad());
    // OnUnused undoes PostLoad, so that the same cell can be tried again with other portals: first
    // one with the wrong polygon, then one too few.
    other.OnUnused();
    other.portals[1].polygon = 2;
    EXPECT_FALSE(other.PostLoad());
    other.OnUnused();
    other.portals.pop_back();
    EXPECT_FALSE(other.PostLoad());
}

TEST_F(CellTest, LetOneSeeAcrossTheWorld) {
    using Result = LOSParameters::Result;
    // Over level land from block to block; the ridge is in the way, and what is beyond the blocks around is unknown.
    const Sight along = Look(At(400, 410, 22), At(400, 700, 22));
    EXPECT_EQ(along.result, Result::Clear);
    EXPECT_EQ(along.cell, At(400, 700).cellId);
    const Sight ridge = Look(At(400, 500, 40), At(200, 500, 40));
    EXPECT_EQ(ridge.result, Result::Blocked);
    // At a height of 40 the ridge is met at x = 246.
    EXPECT_NEAR(ridge.length, 400 - 246, 0.1f);
    const Sight away = Look(At(500, 500, 70), At(500, 900, 70));
    EXPECT_EQ(away.result, Result::Unknown);
    // Loaded land ends with the fourth block, and there the ray stops with Unknown instead of
    // Clear.
    EXPECT_NEAR(away.length, 4 * Block - 500, 0.1f);
    // The ground is at 20, so a ray from 25 straight down is 5 long.
    EXPECT_EQ(Look(At(500, 500, 25), At(500, 500, 2)).length, 5);

    // Down onto every part of the ground, also where triangles and cells meet.
    std::mt19937 random(3);
    for (int i = 0; i < 3000; i++) {
        // Multiples of 3 often fall exactly on the edges of cells and triangles, where a ray could
        // slip through. As every ray goes from 30 to 10, it has to meet the ground at 20.
        const auto place = [&] { return static_cast<float>(390 + random() % 30 * 3); };
        const Position from = At(place(), place(), 30), to = At(place(), place(), 10);
        ASSERT_EQ(Look(from, to).result, Result::Blocked)
            << from.ToString().ToNarrow().Text() << " " << to.ToString().ToNarrow().Text();
    }

    // Into the house and out of it: x = 3.6 is the middle of the door in the south, y = 7.6 that in the east.
    const auto outside = [](float x, float y) { return At(2 * Block + 100 + x, 2 * Block + 100 + y, Ground + 1); };
    // The ray enters by the southern door, 20 away, and crosses the hall, which is 6 deep. It ends
    // in the hall though it began on open land.
    const Sight wall = Look(outside(3.6f, -20), outside(3.6f, 50));
    EXPECT_EQ(wall.result, Result::Blocked);
    EXPECT_NEAR(wall.length, 26, 0.05f) << "the wall behind the hall";
    EXPECT_EQ(wall.cell, Hall);
    const Sight within = Look(outside(3.6f, -20), outside(3.6f, 5));
    EXPECT_EQ(within.result, Result::Clear);
    EXPECT_EQ(within.cell, Hall);
    const Sight out = Look(InHouse(4.4f, 7.6f, 1, Chamber), outside(30, 7.6f));
    EXPECT_EQ(out.result, Result::Clear);
    EXPECT_EQ(out.cell, outside(30, 7.6f).cellId);
    EXPECT_EQ(Look(InHouse(4.4f, 3), InHouse(4.4f, 9)).cell, Chamber);

    // Objects stand in the way, but not of those who look past them.
    const auto stone = PutObject(Stone, At(400, 450));
    // The ray is only half a unit above the ground, low enough to meet the stone. Its near side is
    // at 449, 39 from the start.
    EXPECT_NEAR(Look(At(400, 410, 20.5f), At(400, 700, 20.5f)).length, 39, 0.01f);
    EXPECT_EQ(Look(At(400, 410, 20.5f), At(400, 700, 20.5f), LOSParameters::NoObjects).result, Result::Clear);
    stone->SetHidden(true);
    EXPECT_EQ(Look(At(400, 410, 20.5f), At(400, 700, 20.5f)).result, Result::Clear);
}

TEST_F(CellTest, TellTheGroundAroundAPlace) {
    const auto heightsAround = [](const Position& place) {
        std::vector<Vector> corners;
        CollectGroundTriangles(place, 1.5f, corners);
        EXPECT_EQ(corners.size() % 3, 0u);
        BBox box;
        // The corners are taken relative to the place, so the box can be compared with the radius
        // of 1.5.
        for (const Vector& corner : corners)
            box.AddPoint(corner - place.frame.origin);
        return box;
    };
    const BBox land = heightsAround(At(3 * Block - 1, 500));  // from both blocks
    EXPECT_LT(land.min.x, -1.5f);
    EXPECT_GT(land.max.x, 1.5f);
    EXPECT_NEAR(land.max.z, 0, 0.001f);
    // Ten above the ground, nothing is within the radius.
    EXPECT_TRUE(heightsAround(At(500, 500, 30)).IsEmpty());
}

TEST_F(CellTest, StopAtPortalsWhenThatIsAsked) {
    // The opening between the rooms is at y = 6, 3 away from the eye.
    EXPECT_NEAR(Look(InHouse(4.4f, 3), InHouse(4.4f, 9), LOSParameters::ToPortal).length, 3, 0.01f);
    // ToOutside goes through the opening between rooms but stops at a door to the open. The second
    // ray therefore ends in the hall, though it aims at a place outside.
    EXPECT_EQ(Look(InHouse(4.4f, 3), InHouse(4.4f, 9), LOSParameters::ToOutside).cell, Chamber);
    EXPECT_EQ(Look(InHouse(3.6f, 3), InHouse(3.6f, -9), LOSParameters::ToOutside).cell, Hall);
}

class WalkTest : public CellTest {
protected:
    void PutDown(const Position& place) { ASSERT_TRUE(walker.PutDown(place, GetCell(place.cellId))); }
    // False when he does not get there.
    bool GoTo(const Position& place) {
        // A step is at most 5 * 0.05 = 0.25. Nearer than that the speed falls with the distance:
        // at 0.1 it is 2, and the step is just 0.1, so he does not run past the place. The count
        // of steps ends the loop when something holds him up.
        for (int i = 0; i < 4000; i++) {
            const Vector way = walker.Place().GetOffset(place).Horizontal();
            if (way.Length() < 0.05f) return true;
            walker.Walk(way.Normalized() * std::min(5.0f, way.Length() * 20), 0.05f);
            EXPECT_GT(walker.Place().frame.origin.z, Ground - 1) << "he fell";
        }
        return false;
    }

    // This needs the loaded world, which the base classes have made by the time the member is set
    // up.
    RoomWalker walker{LoadedWorld::Get()->moves};
};

TEST_F(WalkTest, GoesOverBordersAndThroughDoors) {
    PutDown(At(570, 570));
    EXPECT_TRUE(GoTo(At(590, 590))) << "over the corner of four blocks";
    EXPECT_TRUE(walker.IsOnWalkable());
    EXPECT_TRUE(GoTo(At(570, 470)));
    // GoTo walks straight ahead and looks for no way around things. Each leg must therefore be
    // free, and the stops are set in line with the doors.
    EXPECT_TRUE(GoTo(At(2 * Block + 103.6f, 470)));
    EXPECT_TRUE(GoTo(InHouse(3.6f, 3)));
    EXPECT_EQ(walker.Place().cellId, Hall);
    EXPECT_TRUE(GoTo(InHouse(4.4f, 3)) && GoTo(InHouse(4.4f, 7.6f)));
    EXPECT_EQ(walker.Place().cellId, Chamber);
    EXPECT_FALSE(GoTo(InHouse(4.4f, 13))) << "there is a wall";
    EXPECT_TRUE(GoTo(InHouse(4.4f, 7.6f)) && GoTo(InHouse(14, 7.6f)));
    // Once he is out of the eastern door, his cell must be one of the land again and not the
    // chamber.
    EXPECT_EQ(walker.Cell()->GetCellId(), At(2 * Block + 114, 2 * Block + 107.6f).cellId);
}

TEST_F(WalkTest, IsStoppedByThingsAndByClosedLand) {
    const auto tree = PutObject(Tree, At(450, 500));
    PutDown(At(440, 500));
    EXPECT_FALSE(GoTo(At(450, 500)));
    // He is held between 0.6 and 1.1 from the middle of the tree.
    EXPECT_NEAR(walker.Place().GetOffset(tree->GetPosition()).Length(), 0.85f, 0.25f);
    // The tree goes while he still touches it. What stopped him before must not hold him now.
    tree->LeaveWorld();
    EXPECT_TRUE(GoTo(At(450, 500))) << "he still leans against it";

    // The land is handed out as const, but here the loaded block to the east is closed in place,
    // before he walks up to it.
    const_cast<LandBlock&>(*Find(3, 2)->Land()).mayBeEntered = 0;
    PutDown(At(3 * Block - 4, 500));
    EXPECT_FALSE(GoTo(At(3 * Block + 4, 504)));
    const Position& stopped = walker.Place();
    EXPECT_EQ(stopped.cellId & 0xFFFF0000, Middle);
    // He was sent to the north-east and slides along the border until he is as far north as he was
    // told. The origin counts from his own block, so two blocks are taken off.
    EXPECT_NEAR(stopped.frame.origin.y, 504 - 2 * Block, 0.1f) << "along the border he may go";
}

TEST_F(CellTest, FindWhatTouchesThem) {
    const auto cellsFor = [](const Position& place, float size) {
        CellArray cells;
        FindTouchedCellsForBox(place, {Vector{-1, -1, -1} * size, Vector{1, 1, 1} * size}, cells);
        return cells.pairs.Count();
    };
    // The place is the corner of a block, where four cells meet, and a small box reaches into each
    // of them.
    EXPECT_EQ(cellsFor(At(2 * Block, 2 * Block), 1), 4u);
    EXPECT_EQ(cellsFor(At(1, 1), 2), 1u) << "the world ends there";
    EXPECT_EQ(cellsFor(Position(), 1), 0u) << "nowhere";
    EXPECT_LT(cellsFor(At(500, 500), 1e30f), 1100u) << "nothing is so large";

    struct Noticed final : Somebody {
        void VisitFromQuery(const DetectionParameters&, DetectionProfiles&, DetectionReportGroup*) override { times++; }
        int times = 0;
    } deer;
    // The cell keeps hold of this entry, which lives on the stack, so it must be taken out again
    // before the test ends.
    DrawEntry entry{&deer};
    GetCell(At(450, 500).cellId)->AddObject(entry);
    DetectionProfiles profiles;
    const Vector inBlock = At(450, 500).frame.origin;
    // The first sphere has the deer's place at its centre, and the second is 60 further east. Only
    // the first may find it, so the count is 1.
    Find(2, 2)->VisitCellsOfSphere({inBlock, 2}, {}, profiles, nullptr);
    Find(2, 2)->VisitCellsOfSphere({inBlock + Vector{60, 0, 0}, 2}, {}, profiles, nullptr);
    EXPECT_EQ(deer.times, 1);
    entry.cell->RemoveObject(entry);
}

// An object that watches, and the world that knows it.
struct Neighbourhood final : SceneObjects {
    IWorldObject* GetWorldObject(InstanceID id) override { return id == InstanceID{1} ? watcher : nullptr; }
    // Notes the cells that the world reports, so that the test can see which have come.
    void ReleaseWaitingObjects(uint32_t cellId) override { released.insert(cellId); }

    IWorldObject* watcher = nullptr;
    std::set<uint32_t> released;
};

struct Watcher final : Somebody {
    void OnCellMemberChange(InstanceID member, CellChange change) override {
        heard.emplace_back(static_cast<int>(member), change == CellChange::IsThere);
    }
    // Hands over what was heard and empties the list, so each check sees just the changes since
    // the last one.
    std::vector<std::pair<int, bool>> Heard() { return std::exchange(heard, {}); }

private:
    std::vector<std::pair<int, bool>> heard;
};

TEST_F(CellTest, TellWhoComesAndGoes) {
    using Changes = std::vector<std::pair<int, bool>>;
    Neighbourhood neighbourhood;
    Watcher watcher;
    neighbourhood.watcher = &watcher;
    const auto deer = Make(Stone, InstanceID{2}, true), stone = Make(Stone, InstanceID{3});
    // The world now points to an object of this test. The old one is put back at the end, before
    // this one is destroyed.
    SceneObjects* const before = std::exchange(LoadedWorld::Get()->objects, &neighbourhood);
    CellBase& square = *GetCell(At(450, 500).cellId);
    stone->EnterWorld(square, At(450, 500).frame);
    deer->EnterWorld(square, At(451, 500).frame);

    EXPECT_FALSE(square.AddWatcher(InstanceID::Null));
    // Watching is counted: who is added twice must be released twice. He is told just once of
    // those who are there already.
    EXPECT_TRUE(square.AddWatcher(InstanceID{1}) && square.AddWatcher(InstanceID{1}));
    EXPECT_EQ(watcher.Heard(), (Changes{{2, true}})) << "of what cannot move nobody is told";
    // For a watcher, hiding is the same as leaving, and showing again the same as coming.
    deer->SetHidden(true);
    deer->SetHidden(false);
    deer->LeaveWorld();
    EXPECT_EQ(watcher.Heard(), (Changes{{2, false}, {2, true}, {2, false}}));
    deer->EnterWorld(square, At(451, 500).frame);
    EXPECT_TRUE(square.ReleaseWatcher(InstanceID{1}));
    // One of the two watches is left, so he still hears of the deer. Only the second release tells
    // him that it is gone, and a third has nothing to release.
    EXPECT_EQ(watcher.Heard(), (Changes{{2, true}}));
    EXPECT_TRUE(square.ReleaseWatcher(InstanceID{1}));
    EXPECT_FALSE(square.ReleaseWatcher(InstanceID{1}));
    EXPECT_EQ(watcher.Heard(), (Changes{{2, false}}));

    // Who moves leaves with the land, and is told when it comes again.
    Arrive(At(100, 900));
    // The land around the deer was unloaded by this move, so the reference to its square must not
    // be used any more.
    EXPECT_FALSE(deer->IsInWorld());
    EXPECT_TRUE(neighbourhood.released.contains(At(100, 900).cellId));
    EXPECT_FALSE(neighbourhood.released.contains(At(451, 500).cellId));
    Arrive(At(500, 500));
    // Cells of the land and rooms are both reported when they are loaded again, so objects that
    // wait for either can come back.
    EXPECT_TRUE(neighbourhood.released.contains(At(451, 500).cellId) && neighbourhood.released.contains(Hall));
    LoadedWorld::Get()->objects = before;
}

}  // namespace
