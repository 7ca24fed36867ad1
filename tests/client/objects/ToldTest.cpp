// What the server tells of the player's own object and of others, as his view follows it.

#include <gtest/gtest.h>

#include "client/data/ClientDatabase.h"
#include "client/objects/PlayerReports.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "core/GameClock.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/objects/ObjectMakers.h"

namespace {

class ToldTest : public Sandbox {
protected:
    static constexpr InstanceID Other{7};

    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && view.Init(makers, picture) &&
                    view.Scene().SetRegion(1));
        green = PlaceNamed("green");
        player = MakeLocalPlayer();
        ASSERT_TRUE(player);
        view.SetTarget(player->GetID());
        view.PlaceTargetAt(*player, At(green));
        Run(3);
        ASSERT_TRUE(player->IsInWorld());
    }
    void Run(double seconds) {
        constexpr double Frame = 1.0 / 20;
        for (; seconds > Frame / 2; seconds -= Frame) {
            clock.Pass(Frame);
            GameClock::Update();
            database.Service(true);
            view.Update();
        }
    }
    // Metres from the land's corner. Somebody falls from there.
    static Position At(const Vector& place) {
        constexpr float Above = 60;
        Position position(land_places::Corner, Frame(place + Vector{0, 0, Above}, {}));
        (void)position.AdjustToOutside();
        return position;
    }
    static ObjectMaintainer& Objects() { return *ObjectMaintainer::Get(); }
    static void Tell(InstanceID id, const Vector& place) {
        auto body = std::make_unique<CreateObjectBody>();
        body->id = id;
        body->visual.parent = 0x1F000002;  // guard.vd
        body->physics.position = At(place);
        body->weenie.SetHeaderWord1(1);
        NetBlob message;
        EXPECT_TRUE(Objects().CreateFromMessage(message, std::move(body)));
    }

    platform::StandingClock clock;
    ObjectMakers makers;
    ClientDatabase database;
    RenderFrame picture;
    WorldView view;
    WorldObject* player = nullptr;
    Vector green;
};

// He is seen where his carrier is, and tells nobody that he walks. When that one has gone, he stands there.
TEST_F(ToldTest, ThePlayerIsCarriedUntilHisCarrierGoes) {
    Tell(Other, green + Vector{0, 6, 0});
    Run(3);
    WorldObject* const boat = Objects().FindWorldObject(Other);
    ASSERT_TRUE(boat && player->AttachTo(boat, WorldObject::NoPoint));
    PlayerReports reports;
    reports.Begin(player);
    for (int i = 0; i < 10; i++) {
        EXPECT_TRUE(boat->PlaceAt(At(green + Vector{0, 6.0f + static_cast<float>(i), 0}), true));
        Run(0.1);
        EXPECT_TRUE(player->IsAttached() && !player->IsInWorld());
        EXPECT_LT(player->GetPosition().Distance(view.GetViewPosition()), 8);
        EXPECT_FALSE(reports.NextMovement(*player, 1, false));
    }
    const Position last = boat->GetPosition();
    Objects().DeleteObject(Other);
    Run(0.1);
    EXPECT_TRUE(player->IsInWorld());
    EXPECT_LT(player->GetPosition().Distance(last), 3);
}

TEST_F(ToldTest, ThePlayerIsWhereTheServerTellsHimAnew) {
    const Vector there = green + Vector{0, -900, 0};
    Tell(player->GetID(), there);
    Run(30);
    ASSERT_TRUE(player->IsInWorld());
    EXPECT_LT((player->GetPosition().GetOffset(At(there))).HorizontalLength(), 3);
}

}  // namespace
