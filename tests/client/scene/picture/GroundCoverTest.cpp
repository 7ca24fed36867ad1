// Rain over the sample's village.

#include "client/data/ClientDatabase.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/picture/Precipitation.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/world/WorldCell.h"
#include "client/scene/world/WorldMakers.h"
#include "core/GameClock.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"

namespace {

class Makers final : public WorldMakers {
public:
    std::unique_ptr<LandscapeGrid> CreateLandscape() override { return std::make_unique<LandscapeDrawObject>(); }
};

class RainTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && scene.Init(makers) && scene.SetRegion(1));
        bool hasArrived = true;
        do {
            database.Service(true);
            scene.UpdateViewer(At(1618, 1326), std::exchange(hasArrived, false));
            scene.Update();
        } while (scene.IsLoading());
    }
    // Metres from the land's corner.
    static Position At(float x, float y) {
        Position place(0x09090001, Frame({x, y, 48}, {}));
        EXPECT_TRUE(place.AdjustToOutside());
        return place;
    }
    const LandscapeDrawObject& Land() { return static_cast<const LandscapeDrawObject&>(scene.Landscape()); }

    platform::StandingClock clock;
    Makers makers;
    ClientDatabase database;
    SceneBase scene;
    Precipitation rain;
};

TEST_F(RainTest, EndsOnRoofsAndOnWater) {
    bool isWater = true;
    Position house = At(1618, 1326), meadow = At(1630, 1310), river = At(1740, 1480);
    ASSERT_TRUE(rain.FindLanding(Land(), house, isWater));
    EXPECT_FALSE(isWater);
    ASSERT_TRUE(rain.FindLanding(Land(), meadow, isWater));
    EXPECT_FALSE(isWater);
    EXPECT_GT(house.frame.origin.z, meadow.frame.origin.z + 3) << "a house is higher than that";
    EXPECT_EQ(Land().FindBlock(house.cellId)->FindIndoorCellAt(house.frame.origin), 0u);
    ASSERT_TRUE(rain.FindLanding(Land(), river, isWater));
    EXPECT_TRUE(isWater);
    EXPECT_NEAR(river.frame.origin.z, 32 + 8.95f, 0.1f);
    Position nowhere = At(5, 5);
    EXPECT_FALSE(rain.FindLanding(Land(), nowhere, isWater)) << "that land is not loaded";
}

TEST_F(RainTest, FallsAsHardAsTheDaySays) {
    const Position viewer = At(1630, 1310);
    for (const auto& [intensity, drops] : {std::pair(0.5f, 1250u), {1.5f, 2500u}, {-1.0f, 0u}}) {
        GameClock::AdvanceTo(GameClock::GameTime() + 0.1);
        rain.Update(Land(), viewer, {6, 1, 0}, intensity);
        EXPECT_EQ(rain.Count(), drops);
    }
}

}  // namespace
