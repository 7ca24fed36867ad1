// Rain over the sample's village.

#include "client/data/ClientDatabase.h"
#include "client/objects/world/PlainObjects.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/picture/Precipitation.h"
#include "client/scene/picture/WaterEffects.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/world/WorldCell.h"
#include "core/GameClock.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"

namespace {

// The rain asks a landscape that is drawn, and Land() casts to that class without a check, so the
// scene must be given one here.
class Makers final : public PlainMakers {
public:
    std::unique_ptr<LandscapeGrid> CreateLandscape() override { return std::make_unique<LandscapeDrawObject>(); }
};

// Opens the sample's data and waits until the land around one farm is loaded. Time goes on only
// where a test advances it. Members end in reverse order, so the scene goes before the database
// and the makers that it was set up with.
class RainTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && scene.Init(makers) && scene.SetRegion(1));
        // True for the first turn alone: the viewer arrives once, and the turns after it only let
        // the loading go on.
        bool hasArrived = true;
        do {
            database.Service(true);
            scene.UpdateViewer(At("farm_west"), std::exchange(hasArrived, false));
            scene.Update();
        } while (scene.IsLoading());
    }
    // Metres to the east and the north of what is called so.
    static Position At(const char* name, float east = 0, float north = 0) {
        const Vector middle = PlaceNamed(name);
        // The place is measured from the land's corner at first; AdjustToOutside then finds the
        // outdoor cell that it lies in.
        Position place(land_places::Corner, Frame({middle.x + east, middle.y + north, 48}, {}));
        EXPECT_TRUE(place.AdjustToOutside());
        return place;
    }
    const LandscapeDrawObject& Land() { return static_cast<const LandscapeDrawObject&>(scene.Landscape()); }

    platform::StandingClock clock;
    Makers makers;
    ClientDatabase database;
    SceneBase scene;
    RenderFrame frame;
    Precipitation rain;
    WaterEffects effects;
};

TEST_F(RainTest, EndsOnRoofsAndOnWater) {
    // Begins as true, so that the first false must have been written by the call.
    bool isWater = true;
    Position house = At("farm_west"), meadow = At("farm_west", 12, -16), river = At("river");
    // FindLanding moves the position it is given to where the drop ends. The heights compared
    // below are therefore those of the landings and not those of At().
    ASSERT_TRUE(rain.FindLanding(Land(), house, isWater));
    EXPECT_FALSE(isWater);
    ASSERT_TRUE(rain.FindLanding(Land(), meadow, isWater));
    EXPECT_FALSE(isWater);
    EXPECT_GT(house.frame.origin.z, meadow.frame.origin.z + 3) << "a house is higher than that";
    // No room is found at the landing, so the drop ended on the roof and not on a floor beneath
    // it.
    EXPECT_EQ(Land().FindBlock(house.cellId)->FindIndoorCellAt(house.frame.origin), 0u);
    ASSERT_TRUE(rain.FindLanding(Land(), river, isWater));
    EXPECT_TRUE(isWater);
    EXPECT_NEAR(river.frame.origin.z, 32 + 8.95f, 0.1f);
    Position nowhere = At("wood");
    EXPECT_FALSE(rain.FindLanding(Land(), nowhere, isWater)) << "that land is not loaded";
}

TEST_F(RainTest, FallsAsHardAsTheDaySays) {
    const Position viewer = At("farm_west", 12, -16);
    // The intensity is held between 0 and 1, and 1 means 2500 drops. A half gives 1250, 1.5 gives
    // no more than 1 does, and a negative one gives none.
    for (const auto& [intensity, drops] : {std::pair(0.5f, 1250u), {1.5f, 2500u}, {-1.0f, 0u}}) {
        // A single step is enough for the number to follow the intensity, up as well as down.
        GameClock::AdvanceTo(GameClock::GameTime() + 0.1);
        rain.Update(Land(), viewer, {6, 1, 0}, intensity, effects);
        EXPECT_EQ(rain.Count(), drops);
    }
}

TEST_F(RainTest, SplashesWhereItLandsAndLeavesRingsOnWater) {
    // Lets it rain for 40 steps of 0.05 s, two seconds in all, and counts what is there after the
    // last. Clearing first keeps the meadow's splashes out of the river's numbers.
    const auto fall = [this](const Position& viewer) {
        effects.Clear();
        frame.SetCameraPosition(viewer);
        for (int i = 0; i < 40; i++) {
            GameClock::AdvanceTo(GameClock::GameTime() + 0.05);
            effects.Begin(frame);
            rain.Update(Land(), viewer, {1, 0, 0}, 1, effects);
        }
        return std::pair(effects.Count(WaterEffects::Splashes), effects.Count(WaterEffects::Rings));
    };
    const auto [onGround, noRings] = fall(At("farm_west", 12, -16));
    EXPECT_GT(onGround, 20u);
    EXPECT_EQ(noRings, 0u);
    EXPECT_GT(fall(At("river")).second, 20u);
}

TEST_F(RainTest, ThingsStirTheWaterThatTheyStandIn) {
    // Something of middling size is sought among what stands around the meadow, so that the test
    // depends on no fixed id in the sample.
    DrawList standing;
    standing.drawsEverything = true;
    const Position meadow = At("farm_west", 12, -16), river = At("river");
    frame.SetCameraPosition(meadow);
    for (LandscapeBlock* const block : scene.Landscape().Window())
        block->CollectDrawables(standing, {frame.Frustum(), meadow, 1}, true, false);
    const auto isMiddling = [](const DrawItem& each) {
        // Tall enough to rise out of water a metre deep, and low enough to vanish in water ten
        // metres deep.
        const BBox box = each.object->GetScaledBox();
        return each.distance < 60 && box.max.z > 2 && box.max.z < 5 && box.max.x < 3;
    };
    const auto found = std::ranges::find_if(standing.objects, isMiddling);
    ASSERT_NE(found, standing.objects.end());
    const DataID setup = found->object->GetLikeness().setup;
    PlainObjects objects;

    // The river's surface lies at 40.95. A thing at 40 stands in it with its top in the air, one
    // at 30 is wholly below it, and one at 42 hangs above it and stirs nothing.
    const struct {
        Position place;
        float height, rain;
        bool isMoving;
        bool splashes, bubbles, rings;
    } cases[] = {{meadow, 45, 0, false, false, false, false}, {meadow, 45, 1, false, true, false, false},
                 {river, 40, 0, false, false, false, true},   {river, 40, 0, true, false, true, true},
                 {river, 30, 1, true, false, true, false},    {river, 42, 0.3f, true, false, false, false}};
    for (const auto& each : cases) {
        Position place = each.place;
        place.frame.origin.z = each.height;
        // The thing is never moved afterwards. What isMoving hands over at its creation is the
        // only difference between the two cases at 40.
        const auto thing = WorldObject::CreateFromDID(&objects, setup, InstanceID::Null, each.isMoving, false);
        thing->SetPosition(place);
        (void)thing->UpdateViewDistance(place);  // it is drawn there
        // The camera looks from close by. Only the origin changes, so place.cellId below is still
        // the thing's own cell.
        place.frame.origin += {6, 6, 3};
        frame.SetCameraPosition(place);
        effects.Clear();
        // The largest number seen at once in ten seconds. Effects come and go, so a look after the
        // last step alone could miss them.
        uint32_t most[WaterEffects::KindCount] = {};
        for (int i = 0; i < 200; i++) {
            GameClock::AdvanceTo(GameClock::GameTime() + 0.05);
            effects.Begin(frame);
            effects.AddThings(frame, scene.Landscape(), {{place.cellId, thing.get(), 9, false, 1}}, each.rain,
                              {0, 0, -1});
            for (const auto kind : {WaterEffects::Splashes, WaterEffects::Bubbles, WaterEffects::Rings})
                most[kind] = std::max(most[kind], effects.Count(kind));
        }
        const auto name = testing::Message() << each.height << ", rain " << each.rain;
        EXPECT_EQ(most[WaterEffects::Splashes] > 0, each.splashes) << name;
        EXPECT_EQ(most[WaterEffects::Bubbles] > 0, each.bubbles) << name;
        EXPECT_EQ(most[WaterEffects::Rings] > 0, each.rings) << name;
    }
}

}  // namespace
