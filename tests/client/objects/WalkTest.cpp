// The player's character walks through the sample land, and the camera follows.

#include "client/data/ClientDatabase.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "client/scene/world/WorldCell.h"
#include "client/scene/world/WorldMakers.h"
#include "core/GameClock.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"

namespace {

constexpr double Frame60 = 1.0 / 60;

class Makers final : public WorldMakers {
public:
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink*) override {
        return std::make_unique<ObjectMaintainer>();
    }
};

class WalkTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && view.Init(makers, picture) &&
                    view.Scene().SetRegion(1));
    }

    // Metres from the land's corner.
    void PutDown(const Vector& place, float heading) {
        auto made =
            PlayerBody::Create(MapDataID(single::Traveller, id_map::Singles), MakeInstanceId(InstanceKind::Local, 1));
        ASSERT_TRUE(made);
        body = made.get();
        ObjectMaintainer::Get()->SetPlayer(std::move(made));
        Position position(land_places::Corner, Frame(place, {}));
        ASSERT_TRUE(position.AdjustToOutside());
        position.SetHeading(Heading(heading));
        view.SetTarget(body->GetID());
        view.PlaceTargetAt(*body, position);
        for (int patience = 100000; patience > 0 && !body->IsInWorld(); patience--)
            Step();
        ASSERT_TRUE(body->IsInWorld());
        Walk({}, 1);
    }
    void Step() {
        GameClock::AdvanceTo(GameClock::GameTime() + Frame60);
        database.Service(true);
        view.Update();
    }
    void Walk(const PlayerBody::Motion& motion, float seconds) {
        for (int i = static_cast<int>(seconds * 60); i > 0; i--) {
            body->SetMotion(motion);
            Step();
            if (HasFailure()) return;
            CheckCamera();
        }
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
        query.SetStartRay(
            Ray::Between(head, eye.frame.origin + LandDefs::BlockOffset(body->GetPosition().cellId, eye.cellId)),
            body->GetPosition().cellId);
        EXPECT_TRUE(!TraceLineOfSight(query) || query.result == LOSParameters::Result::Clear);
    }
    Vector Seen() const {
        return body->GetPosition().frame.origin +
               LandDefs::BlockOffset(land_places::Corner, body->GetPosition().cellId);
    }

    platform::StandingClock clock;
    Makers makers;
    ClientDatabase database;
    RenderFrame picture;
    WorldView view;
    PlayerBody* body = nullptr;
};

TEST_F(WalkTest, TheCameraStaysInTheRoomThatHeWalksInto) {
    ASSERT_NO_FATAL_FAILURE(PutDown(PlaceNamed("farm_west") + Vector{1.5f, -8.5f, 1.5f}, 340));
    EXPECT_TRUE(LandDefs::IsOutdoor(view.GetViewPosition().cellId));
    EXPECT_NEAR(body->GetPosition().Distance(view.GetViewPosition()), 5, 1);
    Walk({.ahead = 1}, 1.45f);
    EXPECT_FALSE(LandDefs::IsOutdoor(body->GetPosition().cellId)) << "through the door";
    Walk({.turn = 1}, 3);
    Walk({.ahead = 1, .turn = 0.5f}, 4);
    Walk({.ahead = -1, .turn = -0.3f}, 4);
}

TEST_F(WalkTest, HeRunsFallsAndJumps) {
    ASSERT_NO_FATAL_FAILURE(PutDown(PlaceNamed("green") + Vector{0, 0, 5.5f}, 0));
    const Vector before = Seen();
    Walk({.ahead = 1}, 2);
    EXPECT_NEAR(Seen().y - before.y, 8.5f, 0.7f);
    EXPECT_TRUE(body->TakeStep());
    EXPECT_NEAR(body->GetVelocity().HorizontalLength(), 4.6f, 0.2f);
    Walk({}, 0.5f);
    const float ground = Seen().z;
    for (int frame = 0; frame < 6; frame++) {  // as long as a key is down
        body->Jump();
        Step();
    }
    Walk({}, 0.3f);
    EXPECT_GT(Seen().z, ground + 0.5f);
    Walk({}, 1);
    EXPECT_NEAR(Seen().z, ground, 0.05f);
    view.Reset(true);
    EXPECT_EQ(ObjectMaintainer::Get()->Player(), nullptr);
    Step();
}

}  // namespace
