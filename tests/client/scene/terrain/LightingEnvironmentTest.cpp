// Light and fog of a place, in a region of 3 x 3 blocks whose north-eastern corner has mist.

#include <gtest/gtest.h>

#include "client/scene/land/BmdData.h"
#include "client/scene/land/FgdData.h"
#include "client/scene/land/LndData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/terrain/LightingEnvironment.h"
#include "tests/support/MemoryDatabase.h"

namespace {

constexpr DataID Region = 0x0F000001, Landscape = 0x36000001, Profiles = 0x17000001, Waters = 0x16000001;
constexpr DataID Map = 0x19000001;
constexpr uint32_t Cell = 0x01010001;

class LightingEnvironmentTest : public testing::Test {
protected:
    LightingEnvironmentTest() {
        LndData landscape;
        database.Put(Landscape, landscape);
        BmdData map;
        // The bytes are the keys of both fog profiles and waters. The north-eastern block has 1,
        // the mist; the middle one has 2, which has water but the same fog as 0.
        map.Resize(3, 3);
        map.SetByte(2, 2, 1);
        map.SetByte(1, 1, 2);
        database.Put(Map, map);

        FgdData profiles;
        profiles.profileMap = Map;
        profiles.entries.records.resize(3);
        for (uint32_t i = 0; i < 3; i++) {
            FogProfileEntry& entry = profiles.entries.records[i];
            entry.key = i;
            entry.profile.fog.end = i == 1 ? 100 : 500;
            entry.profile.slots[LightingProfile::SunIntensity].mode = BlendMode::Product;
            entry.profile.light.sunIntensity = i == 1 ? 0.5f : 1;
        }
        database.Put(Profiles, profiles);

        WtdData waters;
        waters.typeMap = waters.levelMap = Map;
        WaterTypeEntry& water = waters.entries.records.emplace_back();
        water.key = 2;
        // Down to a depth of 1 the fog ends at 40, and from 5 on at 20. Between them it is
        // blended.
        water.layers.resize(2);
        water.layers[0].depth = 1;
        water.layers[0].profile.fog.end = 40;
        water.layers[1].depth = 5;
        water.layers[1].profile.fog.end = 20;
        database.Put(Waters, waters);

        RgnData region;
        region.landscape = Landscape;
        region.blocksX = region.blocksY = 3;
        region.List(RegionList::FogProfiles) = {{0, Profiles}};
        region.List(RegionList::Waters) = {{0, Waters}};
        database.Put(Region, region);
        (void)RgnData::SetCurrent(Region);
    }
    // The current region is static and would otherwise outlive the database it came from.
    ~LightingEnvironmentTest() override { RgnData::ClearCurrent(); }

    static Position At(float x, float y, float z = 10) { return {Cell, Frame({x, y, z}, {})}; }

    MemoryDatabase database;
    LightingEnvironment environment;
};

TEST_F(LightingEnvironmentTest, ProfilesBlendOverTheBlock) {
    environment.SetViewerCell(At(0, 0), nullptr);
    EXPECT_TRUE(environment.Update(At(0, 0)));
    EXPECT_FLOAT_EQ(environment.Fog().end, 500);
    EXPECT_FALSE(environment.Update(At(0.9f, 0)));
    EXPECT_TRUE(environment.Update(At(96, 96)));
    // In the middle of the block four profiles count alike: (500 + 500 + 500 + 100) / 4 = 400.
    EXPECT_FLOAT_EQ(environment.Fog().end, 400);
    EXPECT_TRUE(environment.Update(At(999, 999))) << "beyond the edge it is as on it";
    EXPECT_FLOAT_EQ(environment.Fog().end, 100);
    EXPECT_FLOAT_EQ(environment.Light().sunIntensity, 0.5f);
    EXPECT_FLOAT_EQ(environment.Sun().z, -0.5f);
}

TEST_F(LightingEnvironmentTest, WaterHasFogByDepth) {
    // The plane is z - 10 = 0, so the surface is at a height of 10.
    const Plane surface{{0, 0, 1}, -10};
    environment.SetViewerCell(At(0, 0, 11), &surface);
    (void)environment.Update(At(0, 0, 11));
    EXPECT_FLOAT_EQ(environment.Fog().end, 500);
    // At 7 the depth is 3, halfway between the layers at 1 and 5, which gives 30. At 0.5 the first
    // layer holds alone and at 9 the last; at 11 the eye is out of the water.
    constexpr struct { float height, end; } cases[] = {{9.5f, 40}, {7, 30}, {1, 20}, {11, 500}};
    for (const auto& [height, end] : cases) {
        // The fog is emptied first, so that none from the case before can pass for the result.
        environment.SetFog({});
        (void)environment.Update(At(0, 0, height));
        EXPECT_FLOAT_EQ(environment.Fog().end, end) << height;
    }
    // Without a plane the place counts as dry, however low it is.
    environment.SetViewerCell(At(0, 0, 9), nullptr);
    (void)environment.Update(At(0, 0, 9));
    EXPECT_FLOAT_EQ(environment.Fog().end, 500);
    environment.SetViewerCell(At(0, 0, 9), &surface);
    (void)environment.Update(At(0, 0, 9));
    EXPECT_FALSE(environment.Update(At(0, 0, 7)));
    EXPECT_FLOAT_EQ(environment.Fog().end, 30) << "it changes with each of his movements, and the light does not";
    // The way is measured from the last place where Update said true, not from the last call: 2
    // from 9 down to 7 was too little, 2.6 down to 6.4 is enough, though the last move was just
    // 0.6.
    EXPECT_TRUE(environment.Update(At(0, 0, 6.4f)));
}

}  // namespace
