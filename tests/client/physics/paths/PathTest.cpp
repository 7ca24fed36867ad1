// Ways over maps of two blocks, west and east of each other. Nodes lie 20 m apart on a line that leads from one into
// the other, and one lies aside:
//
//     west   1 - 2 - 3 - 4 - 1  east
//                |           |
//                5           2

#include <gmock/gmock.h>

#include "client/physics/paths/PackedPaths.h"
#include "client/physics/paths/PathCache.h"
#include "tests/support/MemoryDatabase.h"

namespace {

using testing::ElementsAre;

// The upper half is the block and the lower half a cell or a node in it. The blocks are neighbours
// along x, so x = 8 in East is x = 200 seen from West.
constexpr uint32_t West = 0x02020000, East = 0x03020000;
constexpr uint32_t AllKinds = path_kind::ToGoal | path_kind::BeyondLimit | path_kind::Nearest | path_kind::Farthest;

// The maps here are only drafts: a search reads what was stored in the database. Whoever changes a
// node has to call Store before the next Find. The finder lives through a whole test, so limits
// and kinds set for one search hold for the next.
class PathTest : public testing::Test {
protected:
    PathTest() {
        // Comes before the nodes, which are placed by the land's measures.
        EXPECT_TRUE(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(8, 8));
        AddNode(west, West | 1, {118, 100, 10}, {West | 2});
        AddNode(west, West | 2, {140, 100, 10}, {West | 1, West | 3, West | 5});
        AddNode(west, West | 3, {160, 100, 10}, {West | 2, West | 4});
        AddNode(west, West | 4, {180, 100, 10}, {West | 3, East | 1});
        AddNode(west, West | 5, {140, 60, 10}, {West | 2});
        AddNode(east, East | 1, {8, 100, 10}, {West | 4, East | 2});
        AddNode(east, East | 2, {8, 60, 10}, {East | 1});
        Store();
        finder.resultKinds = path_kind::ToGoal;
    }

    // Each with ground around it, and a portal a step before the next one.
    static void AddNode(PathMap& map, uint32_t id, const Vector& place, const std::vector<uint32_t>& targets) {
        // Links are one way, so a way back needs a link in the other node as well. Each costs 20
        // whatever the real distance, and its portal lies 10 m to the east even when the target
        // lies elsewhere.
        PathMapNode node;
        node.id = id;
        node.location = {(id & LandDefs::BlockMask) | OutdoorCell(place), place};
        node.data.clearance = 2;
        for (const uint32_t target : targets) {
            PathLink& link = node.links.emplace_back();
            link.targetId = target;
            link.cost = 20;
            link.widthStart = link.widthMid = link.widthEnd = link.height = 2;
            link.portalBegin = place + Vector{10, -2, 0};
            link.portalEnd = place + Vector{10, 2, 0};
        }
        // The ground reaches from 9 to 11 in height, so it fits only nodes placed at a height of
        // 10.
        PathGround ground{id, 9, 11, {}};
        for (const Vector& corner : {Vector{-9, -9, 0}, Vector{9, -9, 0}, Vector{9, 9, 0}, Vector{-9, 9, 0}})
            ground.corners.push_back(place + corner);
        // Kept aside because the node is moved into the map before the cell is needed.
        const uint32_t cell = node.location.cellId;
        EXPECT_TRUE(map.AddNode(std::move(node)) && map.SetGroundsOfCell(cell, id) &&
                    map.AddGrounds({id, {std::move(ground)}}));
    }
    // Cells are 24 m wide, eight to a column, and counted from 1. (118, 100) gives 4 * 8 + 4 + 1 =
    // 37. The place has to be measured from the corner of its own block and must not be negative.
    static uint32_t OutdoorCell(const Vector& place) {
        return static_cast<uint32_t>(place.x / 24) * 8 + static_cast<uint32_t>(place.y / 24) + 1;
    }
    void Store() {
        Store(West, west);
        Store(East, east);
    }
    // Puts the map under the id of its block in place of the one before, then drops the loaded
    // cell data so that the next search meets the new map.
    void Store(uint32_t block, PathMap& map) {
        database.Put(PathMap::IdForCell(block), map);
        database.ForgetCellData();
    }
    // Of the stored maps.
    PathMapNode& Change(PathMap& map, uint32_t id) { return const_cast<PathMapNode&>(*map.FindNode(id)); }
    // The answers of the setters are ignored on purpose: a missing start or goal is to be told by
    // FindPath itself.
    PathCode Find(uint32_t from, uint32_t to) {
        (void)finder.SetStartNode(from);
        (void)finder.SetGoalNode(to);
        return cache.FindPath(finder);
    }
    // Empty when there is no result of that kind.
    std::vector<uint32_t> NodesTo(uint32_t kind) const {
        const Path* const path = finder.Results().Find(kind);
        return path ? path->nodes : std::vector<uint32_t>();
    }

    MemoryDatabase database;
    PathMap west, east;
    PathCache cache;
    PathFinder_Normal finder;
};

TEST_F(PathTest, LeadsFromPlaceToPlaceIntoTheNextBlock) {
    // Four metres beside the first node, but on its ground, which reaches 9 m to each side. The
    // goal lies beside its node in the same way, so both nodes have to be found through the
    // grounds.
    const Position from(West | OutdoorCell({118, 104, 0}), Frame({118, 104, 10}, {}));
    const Position to(East | OutdoorCell({10, 97, 0}), Frame({10, 97, 10}, {}));
    ASSERT_TRUE(finder.SetStart(from) && finder.SetGoal(to));
    ASSERT_EQ(cache.FindPath(finder), PathCode::Found);
    const Path& path = *finder.Results().Find(path_kind::ToGoal);
    EXPECT_THAT(path.nodes, ElementsAre(West | 1, West | 2, West | 3, West | 4, East | 1));

    std::vector<Position> places;
    path.ToPositions(places);
    // Four links give the middles of four portals, and the goal itself comes last. The start is
    // not among them.
    ASSERT_EQ(places.size(), 5u);
    EXPECT_TRUE(places[0].frame.origin.IsEqual({128, 100, 10}));
    // East, the way on from (128, 100) to the next portal at (150, 100). The line from the start
    // would give about 112 degrees.
    EXPECT_NEAR(places[0].frame.GetHeading().GetDegrees(), 90, 0.1);
    EXPECT_TRUE(places.back().frame.origin.IsEqual(to.frame.origin));
    EXPECT_EQ(places.back().cellId, to.cellId);
    // A portal that lies over the border is measured from the block that it lies in.
    Change(west, West | 4).links[1].portalBegin.x = Change(west, West | 4).links[1].portalEnd.x = 193;
    Store();
    ASSERT_EQ(cache.FindPath(finder), PathCode::Found);
    places.clear();
    finder.Results().Find(path_kind::ToGoal)->ToPositions(places);
    // The fourth place belongs to the link that crosses the border. A block is 192 m wide, so 193
    // in West becomes 1 in East.
    EXPECT_EQ(places[3].cellId & LandDefs::BlockMask, East);
    EXPECT_NEAR(places[3].frame.origin.x, 1, 0.01);
}

TEST_F(PathTest, BringsEachResultThatIsAskedFor) {
    finder.resultKinds = AllKinds;
    // Node 2 is 22 m from the start and node 3 is 42 m, so node 3 is the first beyond the limit.
    finder.distanceLimit = 30;
    // The first that is far enough ends the search.
    EXPECT_EQ(Find(West | 1, East | 2), PathCode::Found);
    EXPECT_THAT(NodesTo(path_kind::BeyondLimit), ElementsAre(West | 1, West | 2, West | 3));
    // Near and far are measured from the goal. Seen from West it lies at (200, 60), about 91 m
    // from node 1 and 57 m from node 3, so the start itself is the farthest.
    EXPECT_THAT(NodesTo(path_kind::Farthest), ElementsAre(West | 1));
    EXPECT_THAT(NodesTo(path_kind::Nearest), ElementsAre(West | 1, West | 2, West | 3));
    EXPECT_TRUE(NodesTo(path_kind::ToGoal).empty());

    // Somebody cannot come to his goal, and is told how near he gets. What was found before does not count.
    finder.distanceLimit = FLT_MAX;
    // Takes away the link from node 4 into East, the last of its two. The link back stays, but
    // does not help on the way there.
    Change(west, West | 4).links.pop_back();
    Store();
    // Still Found, since the nearest place was asked for and counts as a result. With the goal
    // alone asked for, the same search finds nothing.
    EXPECT_EQ(Find(West | 1, East | 1), PathCode::Found);
    EXPECT_THAT(NodesTo(path_kind::Nearest), ElementsAre(West | 1, West | 2, West | 3, West | 4));
    EXPECT_TRUE(NodesTo(path_kind::ToGoal).empty() && NodesTo(path_kind::BeyondLimit).empty());
    finder.resultKinds = path_kind::ToGoal;
    EXPECT_EQ(Find(West | 1, East | 1), PathCode::NothingFound);
}

TEST_F(PathTest, TellsWhatIsMissingAndKeepsItsLimits) {
    EXPECT_EQ(Find(0, West | 2), PathCode::StartMissing);
    // The block has a map here, but no such node in it.
    EXPECT_EQ(Find(West | 99, West | 2), PathCode::StartMissing);
    EXPECT_EQ(Find(West | 1, 0), PathCode::GoalMissing);
    EXPECT_EQ(Find(West | 1, 0x07070001), PathCode::GoalMissing);  // no map
    // A start is needed by any search, so 0 is refused at once. A goal of 0 can be set, and is
    // missed only when a way to the goal is asked for.
    EXPECT_FALSE(finder.SetStartNode(0));
    EXPECT_TRUE(finder.SetGoalNode(0));
    // Nodes 1, 2 and 3 use up the three steps. Node 4 would need a fourth.
    finder.maxIterations = 3;
    EXPECT_EQ(Find(West | 1, West | 3), PathCode::Found);
    EXPECT_EQ(Find(West | 1, West | 4), PathCode::NothingFound);
    finder.maxIterations = 300;
    // One link costs 20 and fits, two cost 40 and do not.
    finder.costLimit = 39;
    EXPECT_EQ(Find(West | 1, West | 2), PathCode::Found);
    EXPECT_EQ(Find(West | 1, West | 3), PathCode::NothingFound);
}

TEST_F(PathTest, GoesOnlyWhereItMay) {
    struct Case {
        const char* what;
        // Changes the two nodes and the finder before the map is stored. The way asked for leads
        // from the first node to the second over a single link, so a refusal there leaves no way
        // round.
        std::function<void(PathMapNode& from, PathMapNode& to, PathFinder_Normal&)> prepare;
        bool isFound;
    };
    const Case cases[] = {
        {"a class beyond its own", [](auto&, auto& to, auto&) { to.data.nodeClass = 2; }, false},
        {"into a guarded place", [](auto&, auto& to, auto&) { to.data.isGuarded = 1; }, false},
        {"within a guarded place", [](auto& from, auto& to, auto&) { from.data.isGuarded = to.data.isGuarded = 1; },
         true},
        {"into a narrow place", [](auto&, auto& to, auto&) { to.data.isNarrow = 1; }, false},
        {"out of a narrow place", [](auto& from, auto& to, auto&) { from.data.isNarrow = to.data.isNarrow = 1; }, true},
        {"who does not mind his size",
         [](auto&, auto& to, auto& finder) { to.data.isNarrow = 1, finder.checkClearance = 0; }, true},
        {"too high for the node",
         [](auto&, auto& to, auto& finder) { to.data.clearance = 1, finder.SetAgentHeight(2); }, false},
        {"high enough", [](auto&, auto&, auto& finder) { finder.SetAgentHeight(2); }, true},
        {"too wide for the portal", [](auto&, auto&, auto& finder) { finder.SetAgentWidth(3); }, false},
        {"a portal of unknown width",
         [](auto& from, auto&, auto& finder) {
             // With the usual width of 2 somebody 3 wide is refused, as the case above shows. A
             // negative width means that it was not measured, and that does not stop him.
             for (PathLink& link : from.links)
                 link.widthStart = link.widthMid = link.widthEnd = -1;
             finder.SetAgentWidth(3);
         },
         true},
        {"another block", [](auto&, auto&, auto& finder) { finder.restrictBlock = 1, finder.block = East >> 16; },
         false},
    };
    for (const Case& each : cases) {
        PathMap map;
        AddNode(map, West | 1, {118, 100, 10}, {West | 2});
        AddNode(map, West | 2, {160, 100, 10}, {West | 1});
        // A new finder for each case, or a size or a restriction from the one before would still
        // hold. The kinds have to be set again after it.
        finder = PathFinder_Normal();
        finder.resultKinds = path_kind::ToGoal;
        each.prepare(Change(map, West | 1), Change(map, West | 2), finder);
        Store(West, map);
        EXPECT_EQ(Find(West | 1, West | 2) == PathCode::Found, each.isFound) << each.what;
    }
}

TEST_F(PathTest, TakesTheBetterWayWhenItComesLater) {
    PathMap map;
    AddNode(map, West | 1, {10, 10, 10}, {West | 2, West | 3});
    AddNode(map, West | 2, {60, 10, 10}, {West | 4});
    AddNode(map, West | 3, {10, 60, 10}, {West | 2});
    AddNode(map, West | 4, {110, 10, 10}, {});
    // Straight to node 2 costs 200, by way of node 3 only 40. Node 2 is reached first at the high
    // price, so the search has to correct it when node 3 offers less.
    Change(map, West | 1).links[0].cost = 200;
    Store(West, map);
    EXPECT_EQ(Find(West | 1, West | 4), PathCode::Found);
    EXPECT_THAT(NodesTo(path_kind::ToGoal), ElementsAre(West | 1, West | 3, West | 2, West | 4));
    // Turned round, the dearer way wins: 220 in all against 60.
    finder.inverted = 1;
    EXPECT_EQ(Find(West | 1, West | 4), PathCode::Found);
    EXPECT_THAT(NodesTo(path_kind::ToGoal), ElementsAre(West | 1, West | 2, West | 4));
}

TEST_F(PathTest, FinderGoesToBytesWithItsResults) {
    ASSERT_EQ(Find(West | 1, West | 3), PathCode::Found);
    std::vector<uint8_t> bytes(finder.GetPackSize());
    finder.Pack(bytes);
    PathFinder_Normal other;
    // Read into a finder that has not searched, so the goal and the path can only come from the
    // bytes.
    ASSERT_TRUE(other.UnPack(bytes));
    EXPECT_EQ(other.GoalId(), West | 3);
    const Path* const path = other.Results().Find(path_kind::ToGoal);
    ASSERT_TRUE(path);
    EXPECT_THAT(path->nodes, ElementsAre(West | 1, West | 2, West | 3));
    // One for each link that was taken, so one fewer than the nodes.
    EXPECT_EQ(path->waypoints.size(), 2u);
    for (size_t length = 0; length < bytes.size(); length++)
        EXPECT_FALSE(other.UnPack(std::span(bytes).first(length))) << length;
}

// --- records --------------------------------------------------------------------------------------------------------

TEST_F(PathTest, DamagedMapsAreRefused) {
    std::vector<uint8_t> bytes(west.GetPackSize());
    west.Pack(bytes);
    const auto isRead = [](std::span<const uint8_t> from) {
        PathMap map;
        return map.UnPack(from);
    };
    EXPECT_TRUE(isRead(bytes));
    for (size_t length = 0; length < bytes.size(); length++)
        EXPECT_FALSE(isRead(std::span(bytes).first(length))) << length;
    // Four bytes of 0xFF make a huge count where a count stands, and no number at all where a
    // float stands. Reading must not loop or reserve memory on the word of such a count.
    for (size_t place = 4; place + 4 <= bytes.size(); place += 4) {
        std::vector<uint8_t> damaged = bytes;
        std::fill_n(damaged.begin() + static_cast<std::ptrdiff_t>(place), 4, uint8_t{0xFF});
        (void)isRead(damaged);  // whatever it answers, it ends
    }
    // A node that is there twice, and costs that would lead round in circles.
    PathMap map;
    AddNode(map, West | 1, {10, 10, 10}, {West | 2});
    // A comparison with NaN is false, so asking whether a cost is below zero would let it through.
    for (const float cost : {-1.0f, std::nanf(""), INFINITY}) {
        Change(map, West | 1).links[0].cost = cost;
        bytes.resize(map.GetPackSize());
        map.Pack(bytes);
        EXPECT_FALSE(isRead(bytes)) << cost;
    }
}

TEST(PathRecordTest, MeasuresArePackedInClasses) {
    using namespace packed_paths;
    // Rounded down to the next class, so that a node does not promise more height than it has: 39
    // becomes 12, because the class after that is 40. -1, for unknown, stays as it is.
    constexpr struct {
        float clearance, read;
    } Clearances[] = {{-1, -1}, {0.5f, 0}, {1, 1}, {1.99f, 1}, {2, 2}, {5, 5}, {12, 12}, {39, 12}, {100, 40}};
    for (const auto& [clearance, read] : Clearances)
        EXPECT_EQ(ClearanceOf(ClearanceCode(clearance)), read) << clearance;
    // A code that stands for no class is read as unknown.
    EXPECT_EQ(ClearanceOf(7), -1);
    // Tenths of a metre, rounded to the nearest: -0.16 is -1.6 tenths and becomes -2. Beyond 3000
    // m the value is held at 30000, which still fits into 16 bits.
    constexpr struct {
        float place;
        int16_t packed;
    } Places[] = {{3000, 30000}, {-3000, -30000}, {1e9f, 30000}, {12.34f, 123}, {-0.05f, 0}, {-0.16f, -2}};
    for (const auto& [place, packed] : Places)
        EXPECT_EQ(PackCoordinate(place), packed) << place;

    PathNodeData data;
    data.nodeClass = 0x1003;  // a class alone, no flags
    data.flagA = 0;
    uint8_t bytes[2];
    data.Pack(bytes);
    PathNodeData read;
    // Set before reading. These two bytes carry a class without flags, so UnPack has to leave the
    // flags of its target alone and not clear them.
    read.isGuarded = 1;
    EXPECT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.nodeClass, 3);
    EXPECT_TRUE(read.flagA && read.isGuarded && !read.isNarrow);  // as they were
}

TEST(PathRecordTest, PortalsAreAsWideAsSomebodyNeeds) {
    // The portal is 8 long. Its first quarter goes by widthStart, the half between by widthMid and
    // the last quarter by widthEnd. The ray spans the parts that are wide enough: start and middle
    // give 0 to 6.
    PathLink link;
    link.portalBegin = {0, 0, 0};
    link.portalEnd = {8, 0, 0};
    constexpr struct {
        float start, middle, end, width, from, to;
    } Cases[] = {
        {2, 2, 2, 2, 0, 8}, {1, 5, 1, -1, 0, 8}, {1, 5, 1, 3, 2, 6}, {5, 5, 1, 3, 0, 6},
        {5, 1, 1, 3, 0, 2}, {1, 1, 5, 3, 6, 8},  {1, 1, 1, 3, 0, 8},
    };
    // A width of -1 asks for the whole portal. The whole is also given when no part is wide
    // enough, as in the last case.
    for (const auto& each : Cases) {
        link.widthStart = each.start, link.widthMid = each.middle, link.widthEnd = each.end;
        const Ray ray = link.PortalRay(each.width);
        EXPECT_NEAR(ray.origin.x, each.from, 0.01) << each.start << each.middle << each.end;
        EXPECT_NEAR(ray.GetEnd().x, each.to, 0.01) << each.start << each.middle << each.end;
    }
}

TEST(PathRecordTest, GroundsAnswerTheNearestNode) {
    const auto square = [](uint32_t id, float x, float height) {
        return PathGround{id, height, height, {{x, 0, 0}, {x + 2, 0, 0}, {x + 2, 2, 0}, {x, 2, 0}}};
    };
    // A floor above another, and a narrow way.
    const PathGrounds grounds{1, {square(1, 0, 0), square(2, 0, 3), {3, 0, 0, {{2, 1, 0}, {6, 1, 0}}}}};
    // A place a little off a ground still belongs to it: 0.2 below the upper floor, or 1.2 past
    // the end of the narrow way. Halfway between the floors, 1.5 from each, it belongs to none,
    // nor does it 2 m to the side.
    constexpr struct {
        Vector place;
        uint32_t node;
    } Cases[] = {{{1, 1, 0.1f}, 1}, {{1, 1, 2.8f}, 2}, {{1, 1, 1.5f}, 0}, {{-0.5f, 1, 0}, 1},
                 {{5, 1.3f, 0}, 3}, {{7.2f, 1, 0}, 3}, {{8.2f, 1, 0}, 0}, {{-2, 1, 0}, 0}};
    for (const auto& [place, node] : Cases)
        EXPECT_EQ(grounds.NodeAt(place), node) << place.x << " " << place.z;
}

TEST(PathRecordTest, OutlinesMatchWhereverTheyBegin) {
    PathMap map;
    const PathMap::Polygon outline = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}};
    // 0 is no id for a polygon, and an id that is taken is not given again.
    EXPECT_FALSE(map.AddPolygon(0, outline));
    EXPECT_TRUE(map.AddPolygon(7, outline));
    EXPECT_FALSE(map.AddPolygon(7, outline));
    // Begins at the second corner, is 1 cm off and lies 9 m higher. Only the outline from above
    // counts, with a little tolerance.
    EXPECT_TRUE(map.PolygonMatches(7, {{4, 0.01f, 9}, {4, 4, 9}, {0, 0, 9}}));
    // The same corners the other way round are another outline.
    EXPECT_FALSE(map.PolygonMatches(7, {{4, 4, 0}, {4, 0, 0}, {0, 0, 0}}));
    // Two corners that fit are not enough; the number of corners has to agree too.
    EXPECT_FALSE(map.PolygonMatches(7, {{4, 0, 0}, {4, 4, 0}}));
    EXPECT_FALSE(map.PolygonMatches(8, outline));
}

}  // namespace
