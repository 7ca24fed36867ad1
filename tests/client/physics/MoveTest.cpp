// A person walks through rooms and over land.

#include <gtest/gtest.h>
#include <random>

#include "client/physics/TreeMaker.h"
#include "core/document/PFileParser.h"
#include "core/math/LandDefs.h"
#include "tests/client/physics/RoomWalker.h"
#include "tests/client/physics/Rooms.h"
#include "tests/core/math/Near.h"

namespace {

// Walks a person and flies missiles through small rooms written as text, then compares where they
// end with what the sizes in that text lead to. Build has to come before a walk: it reads the text
// into the rooms, which the pool asks for cells, and the walker takes its moves from the pool.
// PutDown begins afresh, Walk cuts the time into frames, and Place answers in the hall's axes, so
// that checks can use the same numbers as the text.
constexpr uint32_t Hall = 0x02020100, Passage = 0x02020101;
constexpr float Frame = 0.05f;

// Ten metres square and four high, at the east border of its block. `things` stand in it.
class MoveTest : public testing::Test {
protected:
    // Offsets between blocks come from LandDefs, so its measures are set before a test reads a
    // room.
    MoveTest() {
        (void)LandDefs::SetMeasures({});
        (void)LandDefs::SetWorldSize(8, 8);
    }

    // `things` goes inside the hall, `otherRooms` beside it in the same list, and `outside` after
    // that list, where land belongs.
    void Build(const char* things, const char* otherRooms = "", const char* outside = "") {
        PString text;
        text.Format(
            "rooms [ hall [ id [ 0x02020100 ] at [ 180 10 5 ] floor [ 0 0  10 0  10 10  0 10 ] height [ 4 ] %s ] %s ] "
            "%s",
            PString(things), PString(otherRooms), PString(outside));
        const bool isRead = PFileParser().ParseString(document, text) && rooms.Read(document);
        // Reported before the check below, which leaves this function on failure and would hide
        // the reason.
        for (const PString& message : document.Diagnostics()->messages)
            ADD_FAILURE() << message.Text();
        ASSERT_TRUE(isRead);
    }
    bool Stand(const Position& place) { return walker.PutDown(place, rooms.CellAt(place)); }
    void PutDown(float x, float y, float z = 0) {
        ASSERT_TRUE(Stand(Position(Hall, ::Frame({180 + x, 10 + y, 5 + z}, Quaternion::Identity))));
    }
    void Walk(float speedX, float speedY, float seconds, float frame = Frame) {
        // Half a frame is taken off because the sum of frames is inexact: 2 s at 0.05 s end at
        // 1.975, which gives 40 steps and not sometimes 41.
        for (float time = 0; time < seconds - frame / 2; time += frame)
            walker.Walk({speedX, speedY, 0}, frame);
    }
    // In the hall's own axes.
    Vector Place() const {
        // The walker's origin counts from the block it is in, so the way between the two blocks is
        // added before the hall's corner is taken off.
        return walker.Place().frame.origin + LandDefs::BlockOffset(Hall, walker.Place().cellId) - Vector{180, 10, 5};
    }

    // Members are made in this order: the pool refers to the rooms and the walker to the pool.
    PFileNode document;
    Rooms rooms;
    TransitionPool pool{rooms};
    RoomWalker walker{pool};
};

TEST_F(MoveTest, ClimbsStairsAndRampsUpToItsHeight) {
    // Each stair rises by 0.2, below the walker's step height of 0.4. The ramp rises 1.5 over 3 m,
    // so its normal has a z of 0.89, above the 0.70 that is still walkable.
    Build(R"(box [ 3 0 0  3.3 3 0.2 ] box [ 3.3 0 0  3.6 3 0.4 ] box [ 3.6 0 0  3.9 3 0.6 ] box [ 3.9 0 0  7 3 0.8 ]
             surface [ 3 5 0  6 5 1.5  6 7 1.5  3 7 0 ] box [ 6 5 0  8 7 1.5 ]
             box [ 3 8 0  5 10 0.7 ])");
    PutDown(1, 1.5f);
    Walk(2, 0, 2);
    EXPECT_NEAR(Place().x, 5, 0.1f);
    EXPECT_NEAR(Place().z, 0.8f, 0.001f);
    Walk(-2, 0, 2);
    EXPECT_NEAR(Place().z, 0, 0.001f) << "and down again, step by step";
    EXPECT_TRUE(walker.IsOnWalkable());

    PutDown(1, 6);
    Walk(2, 0, 4);
    EXPECT_NEAR(Place().z, 1.5f, 0.001f);

    // This box is 0.7 high, more than a step, so the walker stops its radius of 0.35 before x = 3.
    PutDown(1, 9);
    Walk(2, 0, 2);
    EXPECT_NEAR(Place().x, 2.65f, 0.1f) << "too high a step is a wall";
    EXPECT_EQ(Place().z, 0);
}

TEST_F(MoveTest, SlidesAlongWallsIntoCornersAndAroundPosts) {
    // Walls hold the walker's middle 0.35 away, at 0.35 and 9.65. The tolerance of 0.11 leaves
    // room for one frame's way, 2 * 0.05 = 0.1 m.
    Build("post [ 5 5 0  0.2 3 ]");
    PutDown(1, 1);
    Walk(-2, 2, 2);
    EXPECT_NEAR(Place().x, 0.35f, 0.11f);
    EXPECT_NEAR(Place().y, 5, 0.2f);
    Walk(-2, 2, 4);
    EXPECT_NEAR(Place().y, 9.65f, 0.11f);

    // The post and the walker touch at 0.2 + 0.35 = 0.55 m; 5 cm beside the middle decides that
    // the way round is by the greater y.
    PutDown(3, 5.05f);
    Walk(2, 0, 3);
    EXPECT_GT(Place().x, 6);
    EXPECT_GT(Place().y, 5.3f);
    PutDown(3, 5);
    Walk(2, 0, 3);
    EXPECT_GT(Place().x, 6) << "from straight ahead, too";
}

TEST_F(MoveTest, WalksOutOfWhatIsTooNarrowToFallInto) {
    // Two steep faces form a groove 0.2 m wide at the floor and 1 m wide at a height of 1.5, so
    // the feet, 0.7 m across, hang in it. With a z of 0.26 in their normals, neither face is
    // walkable by itself.
    Build("surface [ 4.9 2 0  4.9 8 0  4.5 8 1.5  4.5 2 1.5 ] surface [ 5.1 8 0  5.1 2 0  5.5 2 1.5  5.5 8 1.5 ]");
    for (const float speed : {0.0f, 2.0f}) {
        PutDown(5, 5, 2.1f);
        Walk(speed, 0, 2);
        EXPECT_GT(Place().z, 0.3f);
        // Walk heeds the wanted velocity only on walkable ground, so getting out along y shows
        // that hanging there came to count as standing.
        Walk(0, 2, 3);
        EXPECT_GT(Place().y, 8);
        EXPECT_EQ(Place().z, 0);
    }
}

TEST_F(MoveTest, KeepsItsHeadBelowCeilings) {
    // The beam's underside is at 1.5 m: the lower sphere ends at 0.7 and passes, the upper one
    // reaches 1.75 and is stopped.
    Build("box [ 4 0 1.5  6 10 1.8 ] surface [ 0 8 4  0 10 4  3 10 1  3 8 1 ]");
    PutDown(2, 5);
    Walk(2, 0, 2);
    EXPECT_NEAR(Place().x, 3.65f, 0.11f);
    // Without a ceiling, eight frames would lift the feet to about 2.32 m; the head allows only 4
    // - 1.75 = 2.25.
    walker.Jump(8);
    Walk(0, 0, 0.4f);
    EXPECT_LT(Place().z, 4 - 1.75f);
    Walk(0, 0, 2);
    EXPECT_EQ(Place().z, 0);
}

TEST_F(MoveTest, GoesOverEdgesOrStaysOnThem) {
    Build("box [ 0 0 0  4 10 1.2 ] post [ 5.4 7 0  0.5 0.9 ]");
    PutDown(2, 3, 1.2f);
    walker.staysOnGround = true;
    Walk(2, 0.5f, 4);
    EXPECT_NEAR(Place().z, 1.2f, 0.001f);
    EXPECT_NEAR(Place().x, 4, 0.25f);
    EXPECT_NEAR(Place().y, 5, 0.5f) << "along the edge";

    // PutDown does not reset this, so it is switched off by hand.
    walker.staysOnGround = false;
    PutDown(3, 7, 1.2f);
    Walk(3, 0, 0.55f);
    EXPECT_FALSE(walker.IsOnGround());
    // In the air the wanted velocity is ignored, so the 3 m/s from before carry the walker on to
    // the barrel.
    Walk(0, 0, 0.4f);
    EXPECT_NEAR(Place().z, 0.9f, 0.001f) << "onto the barrel";
    EXPECT_TRUE(walker.IsOnWalkable());
    Walk(3, 0, 1.5f);
    EXPECT_EQ(Place().z, 0);
}

TEST_F(MoveTest, PassesDoorwaysAndBordersOfBlocks) {
    // Heading 90 turns the passage's y axis to the east and its x axis to the south. Its door from
    // 0.1 to 1.0 thus spans y = 14.9 to 14.0, exactly the hall's door at 10 + 4 to 10 + 4.9.
    Build("door [ 1 4 0.9 2.1 passage ]", R"(
        passage [ id [ 0x02020101 ] at [ 190 15 5  90 ] floor [ 0 0  2 0  2 4  0 4 ] height [ 2.2 ]
                  door [ 0 0.1 0.9 2.1 hall ] door [ 2 1 0.9 2.1 ] ])",
          "land [ 4.9 0 0 ]");
    // 8 cm beside the middle of a doorway that leaves 10 cm on either side.
    PutDown(5, 4.53f);
    // 5 + 2 * 2.8 = 10.6, just behind the hall's wall at 10. Three more seconds lead to 16.6, past
    // the passage's end at 14, and 5.8 s back to 5.
    Walk(2, 0, 2.8f);
    EXPECT_EQ(walker.Place().cellId, Passage);
    EXPECT_NEAR(walker.Place().frame.origin.x, 190.6f, 0.2f);
    Walk(2, 0, 3);
    EXPECT_EQ(walker.Place().cellId >> 16, 0x0302u) << "outside, in the next block";
    EXPECT_NEAR(Place().x, 16.6f, 0.2f);
    EXPECT_NEAR(walker.Place().frame.origin.z, 4.9f, 0.001f);
    Walk(-2, 0, 5.8f);
    EXPECT_EQ(walker.Place().cellId, Hall) << "and back";
}

TEST_F(MoveTest, IsPutDownWhereItFits) {
    Build("box [ 2 2 0  4 4 3.9 ]");
    PutDown(0.1f, 5, 0.3f);
    EXPECT_NEAR(Place().x, 0.35f, 0.001f) << "out of the wall";
    EXPECT_NEAR(Place().z, 0, 0.001f) << "and down to the ground";
    EXPECT_TRUE(walker.IsOnWalkable());
    // Inside the box, which is nearly as high as the room, the way out is sideways: 4 + 0.35.
    PutDown(3.9f, 3);
    EXPECT_GE(Place().x, 4.35f) << "out of the block";
}

TEST_F(MoveTest, MissilesStopWhereTheyHit) {
    Build("post [ 5 2 0  0.5 3 ] door [ 1 7 2 3 ]", "", "land [ 5 0 0 ]");
    constexpr Sphere Missile{{}, 0.1f};
    const auto fly = [&](const Vector& from, const Vector& to, uint32_t settles = movement_flag::SettleFirst) {
        const Vector corner{180, 10, 5};
        const Position begin(Hall, ::Frame(corner + from, {})), end(Hall, ::Frame(corner + to, {}));
        const TransitionPool::Handle move = pool.MakeTransition();
        move->InitObject(walker, movement_flag::StepByRadius | movement_flag::StopAtHit | settles);
        move->InitSpheres({&Missile, 1}, 1);
        move->InitPath(rooms.CellAt(begin), &begin, end);
        EXPECT_TRUE(move->FindTransitionalPosition());
        EXPECT_TRUE(move->info.isCollisionNormalValid);
        EXPECT_LT(move->info.collisionNormal.Dot(to - from), 0);
        // The missile may end in a cell of another block, so its way is measured from where it
        // began.
        return begin.frame.origin + begin.GetOffset(move->path.current) - corner;
    };
    // The wall at 10 less the radius of 0.1; for the post below, 5 - 0.5 - 0.1 = 4.4.
    EXPECT_THAT(fly({2, 5, 2}, {20, 5, 2}), Near({9.9f, 5, 2}, 0.01f));
    EXPECT_THAT(fly({2, 5, 2}, {20, 5, 2}, 0), Near({9.85f, 5, 2}, 0.06f)) << "up to a step before the wall";
    EXPECT_THAT(fly({2, 2, 2}, {20, 2, 2}), Near({4.4f, 2, 2}, 0.01f));
    // The way falls 1 m for every 2 m east, so the middle is 0.1 above the land at x = 8 + 1.9 * 2
    // = 11.8.
    EXPECT_THAT(fly({8, 8, 2}, {14, 8, -1}), Near({11.8f, 8, 0.1f}, 0.02f)) << "out of the door and into the ground";
}

TEST_F(MoveTest, OnlyTenMovesAreMadeInsideOfOneAnother) {
    Build("");
    std::vector<TransitionPool::Handle> moves;
    for (size_t i = 0; i < TransitionPool::MostNested; i++)
        ASSERT_TRUE(moves.emplace_back(pool.MakeTransition()));
    // With every place in the pool taken, a handle is empty, and the walker, who needs one too,
    // cannot be put down. Giving back a single handle is enough to go on.
    EXPECT_FALSE(pool.MakeTransition());
    EXPECT_FALSE(Stand(Position(Hall, {})));
    moves.erase(moves.begin() + 3);
    EXPECT_TRUE(pool.MakeTransition());
}

TEST_F(MoveTest, ThingsMayBeTurnedAndStretched) {
    // A ramp that rises by a quarter; four times as long and twice as high, by an eighth. It looks east.
    struct Ramp : CollisionCell, CollisionCells {
        PolygonArray polygons;
        BSPTree tree;
        const Position position{Hall, ::Frame({100, 50, 7}, {})};
        Ramp() {
            EXPECT_TRUE(polygons.SetCount(1));
            polygons[0].SetCorners(0, {{-1, 0, 0}, {1, 0, 0}, {1, 4, 1}, {-1, 4, 1}});
            EXPECT_TRUE(MakeSurfaceTree(polygons, tree));
        }
        uint32_t GetCellId() const override { return Hall; }
        // The tree keeps its unscaled corners; turn and stretch reach it only through the spheres.
        // Stretched, the ramp is 16 m long and 2 m high, which makes the eighth.
        StepResult FindObjectCollisions(Transition& transition) override {
            Position turned = position;
            turned.SetHeading(Heading(90));
            transition.path.UpdateGlobalSpheres(turned, {4, 4, 2});
            return tree.CollisionSphereTest(transition, {});
        }
        CollisionCell* CollectCellsForPath(CellArray& cells, SpherePath&) override {
            cells.AddUnique(Hall, this);
            return this;
        }
    } ramp;
    TransitionPool moves(ramp);
    const TransitionPool::Handle move = moves.MakeTransition();
    Position begin = ramp.position, end = begin;
    begin.frame.origin += {8, 2, 3};
    end.frame.origin += {8, 2, -3};
    constexpr Sphere Body{{0, 0, 0.5f}, 0.5f};
    move->InitObject(walker, 0);
    move->InitSpheres({&Body, 1}, 1);
    move->InitPath(&ramp, &begin, end);
    ASSERT_TRUE(move->FindTransitionalPosition());
    ASSERT_TRUE(move->info.contact.isValid);
    EXPECT_THAT(move->info.contact.plane.normal, Near(Vector{-1, 0, 8}.Normalized()));
    // 8 m up the ramp its surface is 8 / 8 = 1 m above its foot at 7. The sphere's middle then
    // rests one radius, 0.5, from the plane.
    EXPECT_NEAR(move->info.contact.plane.Distance({108, 52, 8}), 0, 0.001f);
    EXPECT_NEAR(move->info.contact.plane.Distance(move->path.CheckPoint()), 0.5f, 0.02f);
}

TEST_F(MoveTest, NobodyLeavesAClosedRoom) {
    Build(R"(door [ 1 4 0.9 2.1 passage ]
             box [ 3 0.5 0  3.3 2 0.2 ] box [ 3.3 0.5 0  3.6 2 0.4 ] box [ 3.6 0.5 0  3.9 2 0.6 ]
             surface [ 0 4 0  1.5 4 0  1.5 6 0  0 6 2.5 ] surface [ 6 6 0  9 6 1  9 9 1  6 9 0 ]
             box [ 0 7.5 1.3  2 8 1.6 ] post [ 8 3 0  0.15 4 ] post [ 4.5 8.5 0  0.4 0.35 ] ball [ 2 3 0.2  0.5 ])",
          R"(passage [ id [ 0x02020101 ] at [ 190 15 5  90 ] floor [ 0 0  2 0  2 4  0 4 ] height [ 2.2 ]
                       door [ 0 0.1 0.9 2.1 hall ] ])");
    std::mt19937 numbers(1);
    const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(numbers); };
    constexpr int Moves = 1'000'000;
    // Only moves made are counted: a place without room is drawn again, and each one that fits
    // gives 1000 moves.
    for (int move = 0; move < Moves;) {
        if (!Stand(Position(Hall, ::Frame({180 + between(0, 10), 10 + between(0, 10), 5}, {})))) continue;
        walker.staysOnGround = numbers() % 3 == 0;
        // The exponent spreads frames evenly from short to long, 0.004 s to 0.61 s; at 12 m/s the
        // longest asks for over 7 m in one move.
        const float frame = std::exp(between(-5.5f, -0.5f)), speed = between(0.5f, 12);
        Vector velocity;
        for (int i = 0; i < 1000; i++, move++) {
            if (i % 40 == 0) velocity = VectorFromAngles(speed, between(0, 360), 0);
            if (numbers() % 50 == 0 && walker.IsOnGround()) walker.Jump(between(1, 8));
            walker.Walk(velocity, frame);
            const Position& at = walker.Place();
            // The feet lie on the floor, which is the room's very border, so the middle of the
            // lower sphere is tested.
            const Vector body = at.frame.origin + Vector{0, 0, 0.35f};
            ASSERT_TRUE(rooms.Find("hall")->Contains(body, at.cellId) ||
                        rooms.Find("passage")->Contains(body, at.cellId))
                << "after " << move << " moves, at " << at.ToString().ToNarrow().Text();
        }
    }
}

}  // namespace
