// The land around a viewer: which blocks are there, what stands on them, and what remains of it.

#include "client/qualities/motion/LOSParameters.h"
#include "tests/client/scene/world/SmallWorld.h"

namespace {

using Counts = LandscapeGrid::Counts;

// Lets a test state what one move did to the grid, as differences between its counters.
class LandscapeTest : public SmallWorld {
protected:
    LandscapeGrid& Grid() const { return scene.Landscape(); }
    // Loaded, found again and let go since the last time.
    std::array<uint32_t, 3> Changes() {
        // The old counts are handed out as the new ones are stored, so the next call measures from
        // here.
        const Counts now = Grid().GetCounts(), then = std::exchange(before, now);
        return {now.loaded - then.loaded, now.reused - then.reused, now.released - then.released};
    }
    // Needs a window that is set up, with 3 x 3 places. An empty one has no nulls to count and
    // would give 9.
    size_t BlocksThere() const { return 9 - static_cast<size_t>(std::ranges::count(Grid().Window(), nullptr)); }

private:
    Counts before;
};

TEST_F(LandscapeTest, FollowsTheViewer) {
    using Is = std::array<uint32_t, 3>;
    // 500 lies in block 2 (384 to 576), so blocks 1 to 3 are wanted on both axes, nine in all.
    Arrive(At(500, 500));
    EXPECT_EQ(Changes(), (Is{9, 0, 0}));
    Walk(At(510, 510));
    EXPECT_EQ(Changes(), (Is{0, 0, 0})) << "within a block";
    // 600 is past the border at 576, so column 4 comes and column 1 goes. Back at 570, column 1 is
    // wanted again and need not be loaded anew.
    Walk(At(600, 510));
    EXPECT_EQ(Changes(), (Is{3, 0, 3}));
    Walk(At(570, 510));
    EXPECT_EQ(Changes(), (Is{0, 3, 3})) << "they are there still";
    // This is block (0, 4). Only x 0 to 1 and y 3 to 4 of its window lie in the world, and of
    // those four only (1, 3) was there before.
    Walk(At(10, 950));
    EXPECT_EQ(Changes(), (Is{4 - 1, 0, 9 - 1})) << "the corner of the world, which shares a block with what was there";
    EXPECT_EQ(BlocksThere(), 4u);
    EXPECT_EQ(Grid().FindCell(At(10, 950).cellId)->owner, Find(0, 4));
    EXPECT_EQ(Find(2, 2), nullptr);
    Walk(Position());
    EXPECT_TRUE(Grid().Window().empty());
    EXPECT_EQ(GetCell(At(10, 950).cellId), nullptr);
}

TEST_F(LandscapeTest, LetsThoseWaitWhoArrive) {
    // The database is not served here, so the scene must still be loading and has no land yet.
    scene.UpdateViewer(At(500, 500), true);
    EXPECT_TRUE(scene.IsLoading() && Grid().Window().empty());
    Arrive(At(500, 500));
    EXPECT_TRUE(Find(2, 2)->IsPrepared() && Find(1, 1)->IsPrepared());
    // Steps of 1 m across the border at 576. One update for each step leaves no time to wait as
    // Walk does, so the blocks ahead must have been asked for early enough.
    for (float x = 500; x < 700; x += 1) {
        database.Service();
        scene.UpdateViewer(At(x, 500), false);
        ASSERT_FALSE(scene.IsLoading()) << x;
        ASSERT_TRUE(GetCell(At(x, 500).cellId)) << x;
    }
}

TEST_F(LandscapeTest, GoesFromRoomsThatDoNotSeeIt) {
    Arrive(InHouse(4, 3));
    EXPECT_TRUE(Find(2, 2) && GetCell(Chamber));
    // The change is made to the cell in memory and not put into the database, so this must be the
    // same object the world uses. The hall stays because the chamber names it in its stabList.
    const auto sealed = FetchData<WorldCell>(Chamber);
    sealed->seesOutside = false;
    Walk(InHouse(4, 8, 1, Chamber));
    EXPECT_TRUE(Grid().Window().empty());
    EXPECT_TRUE(GetCell(Chamber) && GetCell(Hall));
    Walk(InHouse(4, 3));
    EXPECT_TRUE(Find(2, 2));
}

TEST_F(LandscapeTest, EditsReachAllWhoShareAVertex) {
    Arrive(At(500, 500));
    // Solves the plane of the triangle under the point, so it shows the built ground and not just
    // the stored vertex.
    const auto heightAt = [](float x, float y) {
        const Position place = At(x, y);
        Vector point = place.frame.origin;
        GetOutdoorCell(place.cellId)->FindTriangleAt(point)->plane.SolveZ(point);
        return point.z;
    };
    const float x = 2 * Block, y = 2 * Block;  // a corner of the middle block
    EXPECT_TRUE(Grid().EditVertex(Middle | 1, 0, 0, LandEdit::Height, 32));
    // The planes keep the old height until UpdateLandscape rebuilds them.
    EXPECT_EQ(heightAt(x + 1, y), 20);
    scene.UpdateLandscape(LandEdit::Height);
    // Vertices are 12 m apart, so 6 m is half way between 32 and 20, which gives 26. The points to
    // the west and south lie in blocks (1, 2) and (2, 1), which must have taken the edit too.
    for (const auto& [stepX, stepY] : {std::pair{6.f, 0.f}, {0.f, 6.f}, {-6.f, 0.f}, {0.f, -6.f}})
        EXPECT_NEAR(heightAt(x + stepX, y + stepY), 26, 0.01f) << stepX << " " << stepY;
    EXPECT_FALSE(Grid().EditVertex(0x09090001, 0, 0, LandEdit::Height, 32));
    EXPECT_TRUE(Grid().EditVertex(Middle | 1, 0, 0, LandEdit::C, 3));
    EXPECT_EQ(Find(2, 2)->Land()->GetLayerBits(0, 0), 0u) << "the sun reaches it as before";
}

// Keeps the order of the instances, so two lists are equal only if order and numbers agree
// exactly. Placement records are no objects of their own and are left out.
std::vector<std::tuple<DataID, Vector, Vector>> ThingsOf(const LandscapeBlock& block) {
    std::vector<std::tuple<DataID, Vector, Vector>> things;
    for (const SceneryInstance& each : block.GetScenery().Instances()) {
        if (!each.isPlacementRecord) things.emplace_back(each.objectId, each.frame.origin, each.scale);
    }
    return things;
}

TEST_F(LandscapeTest, GrowsTheSameFromEverySide) {
    // Block (1, 1) is first seen from the south, then left for the far corner, then seen from the
    // north-west and entered.
    Arrive(At(300, 100));
    const auto first = ThingsOf(*Find(1, 1));
    Arrive(At(900, 900));
    Arrive(At(100, 500));
    Walk(At(190, 500));
    Walk(At(200, 380));
    EXPECT_EQ(ThingsOf(*Find(1, 1)), first);
    EXPECT_GT(first.size(), 100u);

    // Each tree has two stones beside it, and its room for itself.
    std::vector<Vector> trees;
    size_t stones = 0;
    for (const auto& [id, place, scale] : first) {
        stones += id == Stone;
        if (id != Tree) continue;
        // Each tree has a radius of 2, so two of them stand at least 4 apart.
        for (const Vector& other : trees)
            EXPECT_GE((place - other).HorizontalLength(), 4);
        trees.push_back(place);
    }
    // The placement has four children but a limit of three, which leaves the tree and two stones.
    EXPECT_EQ(stones, 2 * trees.size());
    EXPECT_EQ(Find(1, 1)->ObjectCount(), first.size());
    EXPECT_TRUE(ThingsOf(*Find(1, 2)).empty()) << "there the wood has ended";
}

TEST_F(LandscapeTest, GrowsOnWhereItStopped) {
    Arrive(At(300, 300));
    // This block is outside the grid, so the test decides when it works on. It is hidden and shown
    // after steps 0, 7, 14 and so on, and must neither lose nor double a thing by that.
    LandscapeBlock block;
    ASSERT_TRUE(block.SetBlock(BlockAt(1, 1)));
    for (int i = 0; block.PrepareSome(); i++) {
        if (i % 7 != 0) continue;
        block.Hide();
        block.Show();
    }
    EXPECT_EQ(ThingsOf(block), ThingsOf(*Find(1, 1)));
    EXPECT_EQ(block.ObjectCount(), Find(1, 1)->ObjectCount());
}

TEST_F(LandscapeTest, KeepsRoadsAndSlopesClear) {
    Arrive(At(500, 500));
    LandscapeBlock& block = *Find(2, 2);
    LandBlock& land = const_cast<LandBlock&>(*block.Land());
    // Clears all four corners first, so that no case inherits the roads of the one before. The
    // square begins at vertex (5, 5), which is 5 * 12 = 60 m into the block; x and y count from
    // there.
    const auto isRoad = [&](std::initializer_list<std::pair<int, int>> corners, float x, float y) {
        for (int i = 0; i < 4; i++)
            land.SetField(TerrainField::Road, 5 + i % 2, 5 + i / 2, 0);
        for (const auto& [east, north] : corners)
            land.SetField(TerrainField::Road, 5 + east, 5 + north, 1);
        return block.IsOnRoad({60 + x, 60 + y, 0});
    };
    // A square of 12 m, in which a road is 5 m wide.
    EXPECT_FALSE(isRoad({}, 1, 1));
    EXPECT_TRUE(isRoad({{0, 0}}, 2, 2));
    EXPECT_FALSE(isRoad({{0, 0}}, 3, 3));
    // Two corners on one side make a road along that edge: 4 m from it is road, 6 m is not. The
    // eastern edge is at 12, so x = 8 is 4 m away as well.
    EXPECT_TRUE(isRoad({{0, 0}, {0, 1}}, 4, 11));
    EXPECT_FALSE(isRoad({{0, 0}, {0, 1}}, 6, 11));
    EXPECT_TRUE(isRoad({{1, 0}, {1, 1}}, 8, 3));
    // Opposite corners are joined across the square. (6, 2) is close to that diagonal and (11, 1)
    // is not; the other one runs where x + y = 12, close to (11, 3).
    EXPECT_TRUE(isRoad({{0, 0}, {1, 1}}, 6, 2));
    EXPECT_FALSE(isRoad({{0, 0}, {1, 1}}, 11, 1));
    EXPECT_TRUE(isRoad({{0, 1}, {1, 0}}, 11, 3));
    EXPECT_FALSE(isRoad({{0, 0}, {0, 1}, {1, 0}}, 11, 11));
    EXPECT_TRUE(isRoad({{0, 0}, {0, 1}, {1, 0}, {1, 1}}, 6, 6));

    // The ridge in the west rises 40 m on 12.
    const LandCell::Footprint level{.center = {48, 30, 20}, .radius = 2, .normalMax = 1, .normalMin = 0.9f};
    // The normal of the slope has z = 12 / sqrt(12 * 12 + 40 * 40), about 0.29, which is below the
    // 0.9 asked for. On level ground it is 1.
    EXPECT_FALSE(Find(1, 2)->CellAt(1, 1).CheckTriangles(level));
    EXPECT_TRUE(block.CellAt(1, 1).CheckTriangles(level));
    LandCell::Footprint facing = level;
    // 0.1 lets the slope through, so the heading decides. Ground that rises to the east faces
    // west, at 270, which is within 225 to 315 but not within 45 to 135.
    facing.normalMin = 0.1f;
    facing.checksHeading = true;
    facing.headingFrom = 225;
    facing.headingTo = 315;
    facing.center.x = 44;  // on its western side
    EXPECT_TRUE(Find(1, 2)->CellAt(1, 1).CheckTriangles(facing));
    facing.headingFrom = 45;
    facing.headingTo = 135;
    EXPECT_FALSE(Find(1, 2)->CellAt(1, 1).CheckTriangles(facing));
}

TEST_F(LandscapeTest, ShowsWhatIsInView) {
    Arrive(At(300, 150));
    const Position viewer = At(300, 150, 22);
    LandscapeBlock& block = *Find(1, 0);
    uint32_t frame = 0;
    for (const float heading : {0.0f, 45.0f, 100.0f, 217.0f, 300.0f}) {
        ViewFrustum frustum;
        Frame eye = viewer.frame;
        eye.SetHeading(Heading(heading));
        frustum.BuildFromCamera(eye.ToMatrix(), 60, 45, 0.1f);
        // Each view needs a new frame number, since what is found visible under the same number
        // adds up.
        const ViewedFrom view{frustum, viewer, ++frame};
        DrawList list, all;
        all.drawsEverything = true;
        block.UpdateVisibility(view);
        block.CollectDrawables(list, view, true, true);
        block.CollectDrawables(all, view, true, true);
        EXPECT_GT(all.objects.size(), 300u);
        std::set<const IDrawnObject*> seen;
        for (const DrawItem& item : list.objects)
            seen.insert(item.object);
        EXPECT_EQ(seen.size(), list.objects.size());
        size_t inView = 0;
        for (const DrawItem& item : all.objects) {
            BBox box;
            box.SetFromTransformedBox(item.object->GetScaledBox(), item.object->GetWorldPosition(), viewer);
            const bool isSeen = frustum.ContainsPoints(box) != ViewFrustum::Seen::Nothing;
            // The list may hold too much, but whatever touches the frustum has to be in it.
            EXPECT_TRUE(!isSeen || seen.contains(item.object));
            inView += isSeen;
        }
        EXPECT_GT(inView, 5u);
        EXPECT_LT(seen.size(), inView + all.objects.size() / 2) << "most of the others are left out";
    }

    // Through two windows one sees what each of them shows.
    ViewFrustum north, south;
    Frame eye = viewer.frame;
    north.BuildFromCamera(eye.ToMatrix(), 20, 20, 0.1f);
    eye.SetHeading(Heading(180));
    south.BuildFromCamera(eye.ToMatrix(), 20, 20, 0.1f);
    // Marks the block through each window under one new frame number, then collects. Collecting is
    // passed north in each case, so what south yields comes from the marks. Without a window
    // nothing is marked for this frame, and the count is 0.
    const auto count = [&](std::initializer_list<const ViewFrustum*> windows) {
        DrawList list;
        frame++;
        for (const ViewFrustum* const each : windows)
            block.UpdateVisibility({*each, viewer, frame});
        block.CollectDrawables(list, {north, viewer, frame}, true, true);
        return list.objects.size();
    };
    EXPECT_GT(count({&north}), 0u);
    EXPECT_GT(count({&south}), 0u);
    EXPECT_GT(count({&north, &south}), std::max(count({&north}), count({&south})));
    EXPECT_EQ(count({}), 0u);
}

TEST_F(LandscapeTest, GrowsOnWhereSmallThingsAreMissing) {
    // Each vertex goes through two thickets before its tree. A thicket names 101 empty scenes and
    // then Wood + 2, under which nothing is put, and the tree must still grow.
    ScnData wood, thicket, grass;
    wood.variants.emplace_back().entries = {{SceneEntry::Kind::Scene, Wood + 1, {}},
                                            {SceneEntry::Kind::Scene, Wood + 1, {}},
                                            {SceneEntry::Kind::Object, Tree, {}}};
    thicket.placement.emplace().children.assign(101, {SceneEntry::Kind::Scene, Wood + 3, {}});
    thicket.placement->children.push_back({SceneEntry::Kind::Scene, Wood + 2, {}});
    database.Put(Wood, wood);
    database.Put(Wood + 1, thicket);
    database.Put(Wood + 3, grass);
    Arrive(At(300, 300));
    EXPECT_EQ(ThingsOf(*Find(1, 1)).size(), 17u * 17u) << "a tree at each vertex";
}

TEST_F(LandscapeTest, EndsWhatWouldGrowForEver) {
    // Each scene names the next one twice, so 30 levels would open 2^30 scenes, over a billion, at
    // one vertex. Growth has to be cut short for Arrive to return in time.
    for (DataID id = Wood; id <= Wood + 30; id++) {
        ScnData scene;
        std::vector<SceneEntry>& entries = scene.variants.emplace_back().entries;
        if (id < Wood + 30) entries.assign(2, {SceneEntry::Kind::Scene, id + 1, {}});
        database.Put(id, scene);
    }
    Arrive(At(100, 100));
    EXPECT_TRUE(Find(0, 0)->IsPrepared());
}

TEST_F(LandscapeTest, BearsWhatIsTooLarge) {
    const auto thing = Make(Stone);
    ObjectQuadTree tree;
    // The second box is 6e38 wide, more than a float can hold, so its width becomes infinite. The
    // tree must then stay a single node.
    for (const float size : {1.0f, 3e38f})
        tree.AddEntry(*thing, {Vector{-1, -1, -1} * size, Vector{1, 1, 1} * size});
    tree.AddEntry(*thing, {{5, 5, 0}, {6, 6, 1}});
    tree.Build(Middle, 24);
    EXPECT_EQ(tree.NodeCount(), 1u);
}

TEST_F(LandscapeTest, LeavesNothingBehind) {
    const auto tree = FetchData<SetupData>(Tree);
    int32_t users = 0;
    // Each round leaves the land altogether and comes back. The users counted in round 6 must be
    // the same after the last round, or blocks would be keeping references.
    for (int i = 0; i < 300; i++) {
        if (i == 6) users = tree->References();  // all blocks of the pool are in use
        Arrive(i % 3 ? InHouse(4, 3) : At(900, 900));
        Walk(Position());
        Arrive(At(300, 300));
    }
    EXPECT_EQ(tree->References(), users);
    EXPECT_EQ(LoadedWorld::Get()->loadedCells.Count(), 2u) << "the house is near";

    // Another region empties everything, whoever chooses it.
    const auto hall = FetchData<WorldCell>(Hall);
    // Number 7 is current already and is chosen here without the scene, yet the land and both cell
    // tables must be emptied.
    EXPECT_TRUE(RgnData::SetCurrentByNumber(7));
    EXPECT_TRUE(Grid().Window().empty());
    EXPECT_EQ(LoadedWorld::Get()->loadedCells.Count() + LoadedWorld::Get()->releasedCells.Count(), 0u);
    // The one user left is the handle taken above.
    EXPECT_EQ(hall->References(), 1);
    EXPECT_EQ(tree->References(), 2) << "this one, and the cache";
}

}  // namespace
