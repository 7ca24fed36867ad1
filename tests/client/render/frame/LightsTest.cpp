// Which lights fall on whom, and what can be seen.

#include <gmock/gmock.h>

#include "client/render/frame/SceneLights.h"
#include "client/render/frame/ViewFrustum.h"
#include "tests/client/render/Device.h"

namespace {

// Builds lamps at known distances and checks which of them an object receives, in what order, and
// when the device has to be told again. Lights are added to the scene, gathered for a place into
// the object's own set, and then handed to the device together with the sun and the global lights.
// The object's set lives on between gatherings, so changes must be noticed against it. The second
// half tests boxes and doorways against a view, with no device. The two cells differ in their low
// word, which decides between outdoors and indoors.
constexpr uint32_t Outdoors = 0x00000001, Indoors = 0x00000101;

// The lamp stands east of the origin with a range of 10, so distance and brightness alone decide
// its priority for an object there.
RefHandle<Light> Lamp(float distance, float brightness, uint32_t cell = Outdoors) {
    const RefHandle<Light> light = MakeRef<Light>();
    light->position = {distance, 0, 0};
    light->cellId = cell;
    light->range = Waveform(10);
    light->diffuse = {brightness, brightness, brightness, 1};
    light->intensity = Waveform(1);
    return light;
}

TEST(LightTest, FadesAsTheDeviceHasIt) {
    const RefHandle<Light> light = Lamp(0, 0.5f);
    const Light sun;
    EXPECT_FLOAT_EQ(light->GetIntensityAt(0), 1);
    // The value fits 1 / (1 + distance), which never reaches zero; beyond the range it is the
    // priority that becomes 0.
    EXPECT_FLOAT_EQ(light->GetIntensityAt(10), 1.0f / 11);
    // Halfway through a range of 10, half of the brightness 0.5 counts: 0.25.
    EXPECT_FLOAT_EQ(light->GetPriority(5, sun), 0.25f);
    EXPECT_FLOAT_EQ(light->GetPriority(11, sun), 0);
    light->position = {1, 2, 3};
    light->range = Waveform(0.0f);
    const platform::GraphicsLight device = light->ToDeviceLight(Outdoors, sun, {});
    // The device has height as its second axis, so north and up change places.
    EXPECT_THAT(device.position, testing::ElementsAre(1, 3, 2));
    EXPECT_FLOAT_EQ(device.range, Light::LeastRange);
}

class SceneLightsTest : public DeviceTest {
protected:
    // Rebuilds the scene's list but keeps the object's set from the call before. The tests of
    // changes depend on that.
    std::vector<RefHandle<Light>> Gather(const Position& place, const std::vector<RefHandle<Light>>& all) {
        lights.ClearLights();
        for (const RefHandle<Light>& each : all)
            lights.AddLight(each, false);
        lights.GatherLights(place, 1, own);
        return own.lights;
    }
    SceneLights lights;
    ObjectLights own;
    const Position outside{Outdoors, {}}, inside{Indoors, {}};
};

TEST_F(SceneLightsTest, TheMostImportantLightsAreChosenNotTheNearest) {
    const RefHandle<Light> dimAndNear = Lamp(1, 0.1f), brightAndFar = Lamp(5, 1), room = Lamp(0, 1, Indoors),
                           tooFar = Lamp(12, 1);
    // By brightness × (1 - distance / 10), the far lamp has 0.5 and the near one 0.09. The room's
    // lamp is the nearest and still left out, as it is indoors.
    EXPECT_THAT(Gather(outside, {dimAndNear, brightAndFar, room, tooFar}),
                testing::ElementsAre(brightAndFar, dimAndNear));
    EXPECT_THAT(Gather(inside, {dimAndNear, brightAndFar, room, tooFar}), testing::ElementsAre(room));

    std::vector<RefHandle<Light>> seven;
    for (int i = 0; i < 7; i++)
        seven.push_back(Lamp(1, 0.1f * static_cast<float>(i + 1)));
    // Six lights are the most one object gets: brightest first, with the dimmest, seven[0],
    // dropped.
    const std::vector<RefHandle<Light>> six(seven.rbegin(), seven.rend() - 1);
    EXPECT_EQ(Gather(outside, seven), six);
}

TEST_F(SceneLightsTest, WhoStandsStillHearsOfEveryChange) {
    const RefHandle<Light> first = Lamp(1, 0.5f), second = Lamp(2, 0.3f);
    EXPECT_EQ(Gather(outside, {first}).size(), 1u);
    EXPECT_EQ(Gather(outside, {first, second}).size(), 2u) << "a new light";
    const uint32_t stamp = own.stamp;
    EXPECT_EQ(Gather(outside, {first, second}).size(), 2u);
    EXPECT_EQ(own.stamp, stamp) << "nothing changed";
    // With full brightness the second lamp overtakes the first, so a set that was merely kept
    // would have the wrong order.
    second->diffuse = {1, 1, 1, 1};
    second->MarkChanged();
    EXPECT_EQ(Gather(outside, {first, second})[0], second);
    EXPECT_EQ(Gather(outside, {first}).size(), 1u) << "a light that went out";
}

TEST_F(SceneLightsTest, TheDeviceIsToldOnlyOfOtherLights) {
    D3DRenderDevice& device = Create();
    lights.SetSunLight({1, 0, -1}, {1, 1, 1, 1}, 1, {1, 1, 1, 1}, {});
    Gather(outside, {Lamp(1, 0.5f)});
    // Added after Gather, because Gather clears the scene's lights and would take this one away.
    const RefHandle<Light> everywhere = Lamp(1, 0.4f);
    lights.AddLight(everywhere, true);
    for (int i = 0; i < 3; i++)
        lights.SetupObjectLights(device, Outdoors, outside, 1, own);
    EXPECT_EQ(lights.ToldCount(), 1u);
    EXPECT_EQ(device.Lights().size(), 3u) << "the sun, the global light, the object's own";
    EXPECT_GT(lights.ShadowDirection().x, 0.3f) << "away from the sun, whatever lamps are near";
    EXPECT_EQ(lights.GatherAllLights(outside, 1, own).size(), 3u) << "the same, for those who draw themselves";
    lights.SetupObjectLights(device, Outdoors, inside, 1, {});
    EXPECT_EQ(device.Lights().size(), 0u) << "indoors there is no sun";
    lights.ForgetDevice();
    lights.SetupObjectLights(device, Outdoors, inside, 1, {});
    // The three equal setups counted once and going indoors once more. The third comes from
    // ForgetDevice: the same lights must be told again.
    EXPECT_EQ(lights.ToldCount(), 3u);
    lights.SetSunLight({1, 0, -1}, {0.5f, 0.5f, 0.7f, 1}, 0.2f, {1, 1, 1, 1}, {});
    lights.SetupObjectLights(device, Outdoors, outside, 1, own);
    // The lamps stand to the east, so with a weak sun the shadow falls west.
    EXPECT_LT(lights.ShadowDirection().x, -0.5f) << "away from the lamps, by moonlight";
}

// --- what can be seen -----------------------------------------------------------------------------------------------

Polygon Square(float side, float distance) {
    Polygon polygon;
    polygon.SetCorners(
        0, {{-side, distance, -side}, {side, distance, -side}, {side, distance, side}, {-side, distance, side}});
    return polygon;
}

TEST(ViewFrustumTest, BoxesAndDoorways) {
    using enum ViewFrustum::Seen;
    ViewFrustum view;
    view.BuildFromCamera({}, 90, 90, 1);
    EXPECT_EQ(view.ContainsPoints({{-1, 5, -1}, {1, 6, 1}}), Whole);
    // At 90 degrees the view is as wide to each side as it is deep: 4 at depth 5 is inside, 7 at
    // depth 6 is not.
    EXPECT_EQ(view.ContainsPoints({{4, 5, -1}, {7, 6, 1}}), Part);
    EXPECT_EQ(view.ContainsPoints({{-1, -6, -1}, {1, -5, 1}}), Nothing);
    EXPECT_EQ(view.ContainsPoints({{20, 5, -1}, {21, 6, 1}}), Nothing);
    EXPECT_EQ(view.ContainsPoints({{-0.1f, 0.1f, -0.1f}, {0.1f, 0.2f, 0.1f}}), Nothing) << "nearer than anything drawn";

    PolygonProjector clipped;
    EXPECT_TRUE(view.PolygonVisible(Square(1, 3), clipped, true));
    EXPECT_FALSE(view.PolygonVisible(Square(1, -3), clipped, true));
    EXPECT_TRUE(view.PolygonVisible(Square(1, 0), clipped, true)) << "from within the doorway";
    ViewFrustum through;
    ASSERT_TRUE(through.ClipToVantor(view, Square(1, 3), 1));
    EXPECT_EQ(through.ContainsPoints({{-1, 6, -1}, {1, 7, 1}}), Whole);
    // The doorway reaches 1 to each side at depth 3, so about 2.3 at depth 7. This box starts at
    // 5, which the full view would still show.
    EXPECT_EQ(through.ContainsPoints({{5, 6, -1}, {6, 7, 1}}), Nothing);

    Polygon round;
    std::vector<Vector> corners;
    for (int i = 0; i < 32; i++)
        corners.push_back({std::sin(static_cast<float>(i) * 0.19635f), 3, std::cos(static_cast<float>(i) * 0.19635f)});
    round.SetCorners(0, corners);
    // A ring of 32 corners is turned down, so callers must check the result before they use the
    // clipped view.
    EXPECT_FALSE(through.ClipToVantor(view, round, 1));
}

}  // namespace
