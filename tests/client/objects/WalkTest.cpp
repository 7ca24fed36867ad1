// The player's character walks through the sample land as keys say, and the camera follows.

#include <set>

#include "client/data/ClientDatabase.h"
#include "client/data/FetchData.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/world/WorldCell.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"
#include "core/ids/Motions.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/objects/ObjectMakers.h"

namespace {

constexpr double Frame60 = 1.0 / 60;

// A test calls PutDown or EnterMine first, for the helpers that move him or look at him use body
// without asking whether there is one. Hold sets the keys and Step moves the world by one frame;
// Walk, Push, Rest and GoTo are loops over Step. Of these only Walk checks the camera, so a test
// that uses the others must look at the eye itself.
class WalkTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        // The order counts: the files are open before the view starts, and the region is set last.
        // The first that fails keeps the rest from running and ends the setup.
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && view.Init(makers, picture) &&
                    view.Scene().SetRegion(1));
        ASSERT_TRUE(InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>()));
    }
    void TearDown() override {
        // The dispatcher goes while view and database still stand, since gtest destroys the
        // fixture's members after TearDown.
        InputActionDispatcher::Destroy();
        Sandbox::TearDown();
    }

    // Metres from the land's corner.
    void PutDown(const Vector& place, float heading) {
        // A test may call this again for another place, so the former body is deleted by its ID
        // before a new player is made.
        if (body) ObjectMaintainer::Get()->DeleteObject(body->GetID());
        body = MakeLocalPlayer();
        ASSERT_TRUE(body);
        Position position(land_places::Corner, Frame(place, {}));
        ASSERT_TRUE(position.AdjustToOutside());
        position.SetHeading(Heading(heading));
        view.SetTarget(body->GetID());
        view.PlaceTargetAt(*body, position);
        // Frames of no length: the database and the view are served while the game's time stands
        // still. After 100000 of them it gives up.
        for (int patience = 100000; patience > 0 && !body->IsInWorld(); patience--)
            Step(0);
        // A failed ASSERT leaves just this helper, which is why the callers wrap it in
        // ASSERT_NO_FATAL_FAILURE to end the test as well.
        ASSERT_TRUE(body->IsInWorld());
        // Sixty frames without keys, so that he and the camera come to rest before the test
        // begins.
        Walk({}, 1);
    }
    void EnterMine() {
        const Frame mine = *FindPlace("mine_mouth");
        // He is put down before the mine first: the search for the room needs this block in the
        // landscape, and PlaceAt needs a body.
        ASSERT_NO_FATAL_FAILURE(PutDown(mine.LocalToGlobal({0, -25, 0}).Horizontal(), 0));
        Position inside(land_places::Corner, Frame(mine.LocalToGlobal({0, -5, -1.5f}), {}));
        ASSERT_TRUE(inside.AdjustToOutside());
        const uint32_t room = view.Scene().Landscape().FindBlock(inside.cellId)->FindIndoorCellAt(inside.frame.origin);
        ASSERT_TRUE(room);
        // The origin still counts from the outdoor cell's block and the room may count from
        // another. The shift needs both IDs, so it comes before cellId is overwritten.
        inside.frame.origin += LandDefs::BlockOffset(room, inside.cellId);
        inside.cellId = room;
        ASSERT_TRUE(body->PlaceAt(inside, true));
    }
    // Time goes on before anything is updated, and the movement control has its turn before the
    // view. Keys for this frame must be set by Hold beforehand.
    void Step(double frame = Frame60) {
        clock.Pass(frame);
        GameClock::Update();
        database.Service(true);
        PlayerMovementControl::Get()->Update();
        view.Update();
        InputActionDispatcher::Get()->Update();
    }
    // These are down, and no others.
    void Hold(const std::set<uint32_t>& keys) {
        for (const uint32_t key :
             {action::MOVE_FORWARD, action::MOVE_BACKWARD, action::TURN_LEFT, action::TURN_RIGHT, action::JUMP}) {
            // Only a key whose state differs is sent, so Hold may be called every frame without
            // pressing anew. After {MOVE_FORWARD}, a call with {JUMP} sends 0 for the first and 1
            // for the second.
            if (keys.contains(key) != InputActionDispatcher::Get()->IsInputHeld(key))
                InputActionDispatcher::Get()->OnInput(key, keys.contains(key) ? 1.0f : 0.0f, 0, key, 1);
        }
    }
    void Walk(const std::set<uint32_t>& keys, float seconds) {
        Hold(keys);
        // Counts whole frames of a sixtieth: 0.5 seconds are 30 steps. The keys stay down
        // afterwards, until the next Hold.
        for (int i = static_cast<int>(seconds * 60); i > 0; i--) {
            Step();
            // HasFailure tells of the whole test, so one fault is not reported again for hundreds
            // of frames. After an earlier failure a Walk ends with its first step.
            if (HasFailure()) return;
            CheckCamera();
        }
    }
    // As a key is held for some time, from rest.
    void Push(float heading, double seconds, double frame) {
        Rest(frame);
        body->FaceAtOnce(Heading(heading));
        Hold({action::MOVE_FORWARD});
        // Counted in seconds and not in steps, so that he is pushed equally long at any rate: 0.4
        // seconds are 4 steps of 0.1.
        for (double time = 0; time < seconds; time += frame)
            Step(frame);
    }
    void Rest(double frame) {
        constexpr double Seconds = 0.3;
        Hold({});
        for (double time = 0; time < Seconds; time += frame)
            Step(frame);
    }
    // From rest, straight to a place. False when something keeps him.
    bool GoTo(const Vector& place, double frame) {
        constexpr float Near = 0.25f;
        constexpr double Patience = 1.5;  // seconds without getting nearer
        Rest(frame);
        float nearest = FLT_MAX;
        for (double patience = Patience; patience > 0; patience -= frame) {
            const Vector way = (place - Seen()).Horizontal();
            // Height is left out, so a place above or below him counts as reached. The forward key
            // may still be down on return; the next Rest or Hold lets it go.
            if (way.Length() < Near) return true;
            // Since nearest follows him in every frame, the 2 cm must be gained within one: at 60
            // frames a second that is 1.2 m/s, at 144 it is 2.88 m/s. Slower creeping uses up the
            // patience.
            if (way.Length() < nearest - 0.02f) patience = Patience;
            nearest = std::min(nearest, way.Length());
            // He is turned anew in every frame, because walls may push him off the straight line.
            body->FaceAtOnce(Heading::FromOffset(way));
            Hold({action::MOVE_FORWARD});
            Step(frame);
        }
        return false;
    }

    static float HeightAboveLand(const Vector& place) {
        Position position(land_places::Corner, Frame(place, {}));
        const LandCell* const cell = position.AdjustToOutside() ? GetOutdoorCell(position.cellId) : nullptr;
        const Polygon* const ground = cell ? cell->FindTriangleAt(position.frame.origin) : nullptr;
        // Where no land cell or triangle is found the answer is 0, the same as for a place right
        // on the ground.
        return ground ? ground->plane.Distance(position.frame.origin) : 0;
    }

    // Both are seen from the land's corner. The direction points from outdoors into the room, so
    // middle - in lies outside and middle + in lies inside.
    struct Door {
        Vector middle, in;  // of its threshold
    };
    // Those that lead out, as high as a person.
    static std::vector<Door> FindDoors() {
        constexpr float Person = 1.75f;
        std::vector<Door> doors;
        // One number runs over both sides of the land: with 3 blocks along y, index 7 is x 2 and y
        // 1.
        for (uint32_t index = 0; index < static_cast<uint32_t>(LandDefs::BlocksX() * LandDefs::BlocksY()); index++) {
            const uint32_t x = index / static_cast<uint32_t>(LandDefs::BlocksY()),
                           y = index % static_cast<uint32_t>(LandDefs::BlocksY());
            const uint32_t block = (x << LandDefs::BlockXShift | y) << LandDefs::BlockShift;
            const auto info = FetchData<LandBlockInfo>(block | LandDefs::BlockInfoIndex);
            // A block without a record gives an empty list and is passed over. The choice yields a
            // copy, which lives as long as the loop.
            for (const uint32_t id : info ? info->cellIds : std::vector<DataID>()) {
                const auto room =
                    LandDefs::SameBlock(id, block) ? FetchReadyData<WorldCell>(id) : RefHandle<WorldCell>();
                for (const CellPortal& portal : room ? room->portals : std::vector<CellPortal>()) {
                    BBox box;
                    for (const Vector& corner : portal.opening->Corners())
                        box.AddPoint(corner);
                    // The box is in the room's own measures; its height tells doors from windows
                    // and hatches lower than 1.75 m.
                    if (portal.otherCell != CellPortal::Outdoors || box.max.z - box.min.z < Person) continue;
                    const Vector middle = box.GetCenter();
                    // The threshold is the middle of the opening at its lowest edge: from 0 to 2.5
                    // m high, it lies at 0 and not at 1.25.
                    doors.push_back({room->position.frame.LocalToGlobal({middle.x, middle.y, box.min.z}) +
                                         LandDefs::BlockOffset(land_places::Corner, id),
                                     room->position.frame.LocalToGlobalVec(portal.opening->plane.normal)});
                }
            }
        }
        return doors;
    }

    // It stands in the room that it says, or above the ground, and sees its target.
    void CheckCamera() {
        const Position& eye = view.GetViewPosition();
        CellBase* const cell = GetCell(eye.cellId);
        ASSERT_TRUE(cell);
        if (WorldCell* const room = cell->AsIndoorCell()) {
            EXPECT_TRUE(room->FindCellContaining(eye.frame.origin)) << "in a wall";
        } else if (const Polygon* const ground = cell->AsOutdoorCell()->FindTriangleAt(eye.frame.origin)) {
            EXPECT_GT(ground->plane.Distance(eye.frame.origin), 0);
        }
        LOSParameters query;
        query.mode = LOSParameters::NoObjects;
        const Vector head = body->GetPosition().frame.origin + Vector{0, 0, 1.3f};
        // The ray starts at his head, 1.3 m up, in his block's measures. The eye may be in the
        // next block, so it is shifted into his before the two are joined.
        query.SetStartRay(
            Ray::Between(head, eye.frame.origin + LandDefs::BlockOffset(body->GetPosition().cellId, eye.cellId)),
            body->GetPosition().cellId);
        // A ray that cannot be traced passes here, while SeesWholeWindow takes it for a blocked
        // one.
        EXPECT_TRUE(!TraceLineOfSight(query) || query.result == LOSParameters::Result::Clear);
    }
    // Of the picture's window, in a room: whether anything that is drawn there stands before it.
    bool SeesWholeWindow() const {
        constexpr float Ahead = 0.1f, Aside = 0.1f, Above = 0.075f;
        const Position& eye = view.GetViewPosition();
        LOSParameters query;
        query.mode = LOSParameters::Triangles;
        for (const float x : {-1.0f, -0.5f, 0.0f, 0.5f, 1.0f}) {
            for (const float y : {-1.0f, 0.0f, 1.0f}) {
                Ray ray;
                // Fifteen rays, five across and three high, go from the eye to the window 0.1 m
                // ahead. The ones to its corners end 0.1 m aside and 0.075 m up or down, about
                // 0.16 m away.
                ray.SetFromDelta(eye.frame.origin, eye.frame.LocalToGlobalVec({x * Aside, Ahead, y * Above}));
                query.SetStartRay(ray, eye.cellId);
                if (!TraceLineOfSight(query) || query.result != LOSParameters::Result::Clear) return false;
            }
        }
        return true;
    }
    // An origin counts from its own block and leaps at the border; from the land's corner, two
    // places can be compared wherever he has gone.
    Vector Seen() const {
        return body->GetPosition().frame.origin +
               LandDefs::BlockOffset(land_places::Corner, body->GetPosition().cellId);
    }

    platform::StandingClock clock;
    ObjectMakers makers;
    ClientDatabase database;
    RenderFrame picture;
    // Declared after makers and picture, which Init is given, so it is destroyed before them.
    WorldView view;
    // Null until the first PutDown. The fixture deletes it through ObjectMaintainer and not by
    // this pointer.
    WorldObject* body = nullptr;
};

TEST_F(WalkTest, TheCameraStaysInTheRoomThatHeWalksInto) {
    ASSERT_NO_FATAL_FAILURE(PutDown(PlaceNamed("farm_west") + Vector{1.5f, -8.5f, 1.5f}, 340));
    EXPECT_TRUE(LandDefs::IsOutdoor(view.GetViewPosition().cellId));
    EXPECT_NEAR(body->GetPosition().Distance(view.GetViewPosition()), 5, 1);
    // At the 4.6 m/s that he runs, this is a little over 6 m, enough to pass the door.
    Walk({action::MOVE_FORWARD}, 1.45f);
    EXPECT_FALSE(LandDefs::IsOutdoor(body->GetPosition().cellId)) << "through the door";
    Walk({action::TURN_RIGHT}, 3);
    Walk({action::MOVE_FORWARD, action::TURN_RIGHT}, 4);
    Walk({action::MOVE_BACKWARD, action::TURN_LEFT}, 4);
}

TEST_F(WalkTest, TheCameraStandsStillInTheNextBlock) {
    ASSERT_NO_FATAL_FAILURE(PutDown({577.3f, 1090, 47}, 90));
    Walk({}, 3);
    // Makes sure that the case is the right one: the eye is across a border from him.
    EXPECT_FALSE(LandDefs::SameBlock(view.GetViewPosition().cellId, body->GetPosition().cellId));
    float swayed = 0;
    for (int i = 0; i < 180; i++) {
        const Position before = view.GetViewPosition();
        Step();
        // Lengths are added, so swaying to and fro does not cancel out. In 180 frames even 0.1 mm
        // each would make 1.8 cm and fail.
        swayed += before.Distance(view.GetViewPosition());
    }
    EXPECT_LT(swayed, 0.01f);
}

// Posts and rough rock are nearer to him there than the walls that stop him.
TEST_F(WalkTest, NothingStandsBetweenTheEyeAndThePicture) {
    ASSERT_NO_FATAL_FAILURE(EnterMine());
    for (const Vector& beside : {Vector{-1.31f, -11, 0}, Vector{1.31f, -11, 0}}) {
        EXPECT_TRUE(GoTo(FindPlace("mine_mouth")->LocalToGlobal(beside), Frame60));
        for (const bool isFirstPerson : {false, true}) {
            view.Camera().SetFirstPerson(isFirstPerson);
            for (float heading = 0; heading < 360; heading += 30) {
                body->FaceAtOnce(Heading(heading));
                // Half a second for the camera to settle after each turn, or the window would be
                // judged on its way.
                Walk({}, 0.5f);
                EXPECT_TRUE(SeesWholeWindow()) << Seen().x << " " << isFirstPerson << " " << heading;
            }
        }
        view.Camera().SetFirstPerson(false);
    }
}

// Along the walls of the mine he runs through its posts, and the camera through its beams. It gives way to the first of
// them, and neither leaps nor sways at each.
TEST_F(WalkTest, TheCameraPassesPosts) {
    constexpr float Once = 3.5f;  // metres that it moves beside him, all together
    const Frame mine = *FindPlace("mine_mouth");
    ASSERT_NO_FATAL_FAILURE(EnterMine());
    for (const float side : {-1.3f, 0.0f, 1.3f}) {
        ASSERT_TRUE(GoTo(mine.LocalToGlobal({side, -4, 0}), Frame60));
        body->FaceAtOnce(mine.GetHeading());
        Walk({}, 2);
        Hold({action::MOVE_FORWARD});
        float swayed = 0;
        for (int i = 0; i < 240; i++) {
            // The eye is measured from him, so his own run does not count, only what the camera
            // does beside him.
            const Vector before = body->GetPosition().GetOffset(view.GetViewPosition());
            Step();
            swayed += (body->GetPosition().GetOffset(view.GetViewPosition()) - before).Length();
        }
        EXPECT_LT(swayed, Once) << side;
    }
}

TEST_F(WalkTest, HeRunsFallsAndJumps) {
    ASSERT_NO_FATAL_FAILURE(PutDown(PlaceNamed("green") + Vector{0, 0, 5.5f}, 0));
    const Vector before = Seen();
    Walk({action::MOVE_FORWARD}, 2);
    // Two seconds at 4.6 m/s would be 9.2 m; what he loses in starting must leave at least 7.8.
    EXPECT_NEAR(Seen().y - before.y, 8.5f, 0.7f);
    constexpr uint32_t LeftFootstep = 0x1001;
    const ObjectEffects* const effects = body->GetVisual()->GetEffects();
    EXPECT_TRUE(effects && effects->IsPlaying(LeftFootstep)) << "his steps are heard";
    EXPECT_NEAR(body->GetVelocity().HorizontalLength(), 4.6f, 0.2f);
    Walk({}, 0.5f);
    const float ground = Seen().z;
    Walk({action::JUMP}, 0.1f);
    EXPECT_TRUE(body->IsPlaying(motion::Jump)) << "from where he stands he leaps with all his body";
    Walk({}, 0.3f);
    EXPECT_GT(Seen().z, ground + 0.5f);
    Walk({}, 1);
    EXPECT_NEAR(Seen().z, ground, 0.05f);
    view.Reset(true);
    EXPECT_EQ(ObjectMaintainer::Get()->PlayerID(), InstanceID::Null);
    // A frame must also pass without a player. From the Reset on, body is no longer used.
    Step();
}

TEST_F(WalkTest, AKeyFreesHimFromWhatMayEnd) {
    ASSERT_NO_FATAL_FAILURE(PutDown(PlaceNamed("green"), 0));
    for (const bool mayEnd : {false, true}) {
        BehaviorParams sits(motion::Sit);
        sits.hold = 1;
        sits.clearable = mayEnd;
        ASSERT_TRUE(body->ApplyEffectRecord(sits));
        const Vector begin = Seen();
        Walk({action::MOVE_FORWARD}, 2);
        // One check for both rounds: he stays within a metre when the sitting is not clearable,
        // and gets farther when it is.
        EXPECT_EQ((Seen() - begin).Length() > 1, mayEnd);
        Walk({}, 0.5f);
        (void)body->VisualCommand(motion::Sit);
    }
}

// Up the winding stair of the tower, by keys. The view never drops, and nobody falls into the shaft.
TEST_F(WalkTest, TheCameraFollowsUpTheStairs) {
    constexpr Vector Door{2173.4f, 1173.4f, 0}, Middle{2175, 1175, 0};
    constexpr float Top = 132.5f, Inside = 2.4f, Wide = 2.15f, Ahead = 0.35f, Drop = 0.3f, Stairs = 104, Halfway = 118;
    ASSERT_NO_FATAL_FAILURE(PutDown({2170.7f, 1170.7f, 0}, 45));
    ASSERT_TRUE(GoTo(Door, Frame60));
    const auto eyeHeight = [this] { return view.GetViewPosition().frame.origin.z; };
    float last = eyeHeight();
    bool isInside = false, hasTriedShaft = false;
    for (int patience = 3600; patience > 0 && Seen().z < Top; patience--) {
        const Vector fromMiddle = (Seen() - Middle).Horizontal();
        isInside |= fromMiddle.Length() < Inside;
        // He aims at a point 0.35 radians, about 20 degrees, farther round the stair, clockwise
        // from above. From {2.15, 0} beside the middle the goal is about {2.02, -0.74}.
        const float next = std::atan2(fromMiddle.y, fromMiddle.x) - Ahead;
        if (!hasTriedShaft && Seen().z > Halfway) {
            hasTriedShaft = true;
            // Once, past half of the height, he runs at the middle for two seconds; he may not end
            // more than a metre below Halfway.
            for (int i = 0; i < 120; i++) {
                body->FaceAtOnce(Heading::FromOffset((Middle - Seen()).Horizontal()));
                Hold({action::MOVE_FORWARD});
                Step();
            }
            ASSERT_GT(Seen().z, Halfway - 1);
            last = eyeHeight();
        }
        const Vector goal = isInside ? Middle + Vector{std::cos(next), std::sin(next), 0} * Wide : Middle;
        body->FaceAtOnce(Heading::FromOffset((goal - Seen()).Horizontal()));
        Hold({action::MOVE_FORWARD});
        Step();
        if (Seen().z > Stairs) {
            // Compared with the frame before and not with the highest so far: it forbids a sudden
            // drop of 0.3 m, and below Stairs nothing is judged.
            ASSERT_GT(eyeHeight(), last - Drop) << "at a height of " << Seen().z;
        }
        last = eyeHeight();
    }
    EXPECT_GE(Seen().z, Top);
}

TEST_F(WalkTest, NothingHoldsHimOrThrowsHimUp) {
    // The last number is the least way in metres, measured level, that he must have made after the
    // given seconds.
    constexpr struct {
        const char* where;
        Vector start;
        float heading, seconds, way;
    } Walks[] = {
        {"along the rock of the lower mine", {759, 2018.4f, 0}, 214, 6, 2},
        {"into the upper mine", {902, 2172, 0}, 90, 8, 18},
        {"down a cliff", {1450.2f, 2424, 0}, 170, 10, 50},
    };
    for (const auto& [where, start, heading, seconds, way] : Walks) {
        SCOPED_TRACE(where);
        ASSERT_NO_FATAL_FAILURE(PutDown(start, heading));
        Hold({action::MOVE_FORWARD});
        const Vector begin = Seen();
        float highest = 0;
        for (int i = static_cast<int>(seconds * 60); i > 0; i--) {
            const float before = Seen().z;
            Step();
            // The greatest rise within a single frame. Falling leaves it as it is, so going down a
            // cliff is no fault but being thrown up is.
            highest = std::max(highest, Seen().z - before);
        }
        EXPECT_LT(highest, 0.5f);
        EXPECT_GT((Seen() - begin).HorizontalLength(), way);
    }
}

// The river's bed and the arch hold him.
TEST_F(WalkTest, HeSwimsOutFromUnderABridge) {
    constexpr float Under = 196;
    ASSERT_NO_FATAL_FAILURE(PutDown({1789.1f, 1358.8f, 0}, Under));
    Walk({}, 2);
    Hold({action::MOVE_FORWARD});
    for (int i = 0; i < 240; i++)
        Step();
    const Vector caught = Seen();
    // Right about, from 196 to 16 degrees, with the forward key still down from before.
    body->FaceAtOnce(Heading(Under - 180));
    for (int i = 0; i < 120; i++)
        Step();
    EXPECT_GT((Seen() - caught).Length(), 1);
}

// Each time he walks about a little first, against walls and furniture, and comes to the threshold from elsewhere.
TEST_F(WalkTest, HeGetsInAndOutOfEveryDoor) {
    constexpr double Frames[] = {1.0 / 10, 1.0 / 20, 1.0 / 60, 1.0 / 144};
    constexpr float Before = 1.2f, HighestStep = 2;
    int number = 0, count = 0;
    for (const Door& door : FindDoors()) {
        const Vector outside = door.middle - door.in * Before, inside = door.middle + door.in * Before;
        ASSERT_NO_FATAL_FAILURE(PutDown(outside, 0));
        view.Camera().SetOverhead(true);  // keeping it behind him would take nearly all of the time
        if (HeightAboveLand(door.middle) > HighestStep) continue;  // a gallery
        count++;
        for (const double frame : Frames) {
            for (const auto& [start, goal] : {std::pair(outside, inside), std::pair(inside, outside)}) {
                // 37 shares no factor with 360, so the headings 0, 37, 74 and so on repeat only
                // after 360 pushes.
                Push(static_cast<float>(number++ * 37 % 360), 0.4, frame);
                // The way leads over the threshold itself, so he cannot reach the goal around the
                // door. The second pair begins where the first has ended, inside.
                EXPECT_TRUE(GoTo(start, frame) && GoTo(door.middle, frame) && GoTo(goal, frame))
                    << "caught at " << Seen().x << " " << Seen().y << " " << Seen().z << ", the door is at "
                    << door.middle.x << " " << door.middle.y << ", " << 1 / frame << " pictures a second";
            }
        }
    }
    // Without this the test would pass if no doors were found at all.
    EXPECT_GT(count, 20);
}

}  // namespace
