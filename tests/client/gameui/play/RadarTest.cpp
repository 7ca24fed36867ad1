// Who is near, and where north is: as the player turns, everything on his radar turns the other way.

#include <cmath>
#include <numbers>

#include "client/glue/calls/SelectionCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/render/frame/TexturedQuad.h"
#include "tests/client/gameui/play/PlayTest.h"

namespace {

constexpr InstanceID Neighbour{0x100000007};

// The neighbour is selected before each test, because FindSelected knows him by the ring around
// the selected one.
class RadarTest : public PlayTest {
protected:
    void SetUp() override {
        PlayTest::SetUp();
        // Kept before anybody is moved, so that every Stand counts from the same spot and no
        // errors add up.
        home = PlayerWeenie()->GetWorldObject()->GetPosition();
        weenie_call::Select(PlayerWeenie(), Neighbour);
    }
    // So far from home, and looking there.
    void Stand(InstanceID who, float bearing, float distance, float heading) {
        // Bearings go clockwise from north in degrees, which is why the sine goes to x and the
        // cosine to y: 90 at a distance of 30 puts him 30 further along x, and 0 puts him 30
        // further along y.
        const float angle = bearing * std::numbers::pi_v<float> / 180;
        Position place = home;
        place.frame.origin += Vector{std::sin(angle) * distance, std::cos(angle) * distance, 0};
        place.SetHeading(Heading(heading));
        WorldObject& object = *ObjectMaintainer::Get()->FindWorldObject(who);
        EXPECT_TRUE(object.PlaceAt(place, true));
        object.FaceAtOnce(Heading(heading));
    }
    // The middle of the ring around whom he has selected, from the middle of the radar; up is ahead of him.
    static platform::Point FindSelected() {
        UIElement& field = Find("RadarField");
        Surface& picture = *field.GetRootLayer()->Picture();
        const platform::Point center{field.GetIntProperty(UIName("RadarCenter_X")),
                                     field.GetIntProperty(UIName("RadarCenter_Y"))};
        RGBAColor color, found;
        uint32_t shape = 0;
        (void)weenie_call::GetNameColor(ObjectMaintainer::Get()->GetWeenieObject(Neighbour), color, shape);
        // Each channel may be off by less than 0.01. The picture is read first, so a pixel that
        // cannot be read ends the test before an older value in found is compared.
        const auto has = [&](int32_t x, int32_t y) {
            return SurfaceRect(picture).GetPixel(x, y, found) && std::fabs(found.r - color.r) < 0.01f &&
                   std::fabs(found.g - color.g) < 0.01f && std::fabs(found.b - color.b) < 0.01f;
        };
        // Starting at 3 keeps the arms of the cross below, three pixels to each side, from going
        // under zero.
        for (int32_t y = 3; y < 150; y++) {
            for (int32_t x = 3; x < 150; x++) {
                // One pixel of that color is not enough: the middle and four points around it must
                // all have it. Rows count downwards, so y is turned over: with the center at 75,
                // 75, a match at 75, 45 gives 0, 30, straight ahead.
                if (has(x, y) && has(x - 3, y) && has(x + 3, y) && has(x, y - 3) && has(x, y + 3))
                    return {x - center.x, center.y - y};
            }
        }
        // No match looks like the center itself, which the test's check for a distance above 30
        // turns into a failure.
        return {0, 0};
    }

    Position home;
};

TEST_F(RadarTest, TurnsTheRightWayInEveryQuarter) {
    constexpr float Away = 30;
    for (int heading = 0; heading < 360; heading += 45) {
        // Starting at 10 keeps him off the lines straight ahead and to the sides. With bearing 10
        // and heading 90 he is expected at 280; a radar that turned the wrong way would have him
        // at 100.
        for (int bearing = 10; bearing < 360; bearing += 90) {
            Stand(ObjectMaintainer::Get()->PlayerID(), 0, 0, static_cast<float>(heading));
            Stand(Neighbour, static_cast<float>(bearing), Away, 0);
            RunFrame();
            RunFrame();
            const platform::Point seen = FindSelected();
            const int degrees = static_cast<int>(std::lround(
                Heading::FromDirection(static_cast<float>(seen.x), static_cast<float>(seen.y)).GetDegrees()));
            const int expected = (bearing - heading + 360) % 360, off = std::abs(degrees - expected);
            // The shorter way round the circle counts: 355 against 10 is off by 345, which is 15,
            // and still too much.
            EXPECT_LE(std::min(off, 360 - off), 3) << "he looks to " << heading << ", the guard stands at " << bearing;
            EXPECT_GT(std::hypot(seen.x, seen.y), 30);
        }
        EXPECT_NEAR(Find("HeadingField").GetRootLayer()->Angles()[2], heading, 1);
        const auto middle = [](const char* element) {
            const platform::PixelRect area = Find(element).GetRootLayer()->Area();
            return area.Corner() + platform::Point{area.Width() / 2, area.Height() / 2};
        };
        const platform::Point north = middle("NorthField") - middle("HeadingField");
        // The screen's y grows downwards, hence the minus. For heading 90 the sign is expected at
        // 270, on the left.
        EXPECT_NEAR(Heading::FromDirection(static_cast<float>(north.x), static_cast<float>(-north.y)).GetDegrees(),
                    (360 - heading) % 360, 2);
    }

    // And a picture that is turned by so much has its upper end where north is then: on the left of who looks east.
    DynamicTexture ring;
    ASSERT_TRUE(ring.Create(100, 100, true));
    TexturedQuad quad;
    quad.SetTexture(&ring);
    quad.SetScreenRect(100, 100, 100, 100);
    quad.SetRotation(0, 0, 90);
    platform::Point place;
    // This point is three pixels inside the left edge and halfway down. Turned back by 90 degrees,
    // it must hit the picture at about 50, 3, the middle of its upper end.
    ASSERT_TRUE(quad.HitTestClip(PixelToClip(103, 150, 1024, 768), place));
    EXPECT_NEAR(place.x, 50, 2);
    EXPECT_NEAR(place.y, 3, 2);
}

TEST_F(RadarTest, StaysAtItsSideOfTheScreen) {
    const auto place = [] { return Find("RadarField").GetRootLayer()->Area(); };
    const auto changeScreen = [this](uint32_t width, uint32_t height) {
        WindowSettings window{.width = width, .height = height};
        DeviceSettings settings;
        ASSERT_TRUE(RenderDevice::Recreate(window, settings));
        RunFrame();
    };
    EXPECT_EQ(place().right, 1016);
    changeScreen(800, 600);
    // The gap shrinks with the screen: 8 pixels of 1024 are about 6 of 800.
    EXPECT_NEAR(place().right, 794, 2);
    EXPECT_NEAR(place().top, 6, 2);

    // Where the player puts it, it is still when he has another screen, and when he comes back.
    Find("RadarField").MoveTo(20, 440);
    changeScreen(1024, 768);
    // The place is scaled as well: 20 of 800 is 25.6 of 1024.
    EXPECT_NEAR(place().left, 26, 2);
    EXPECT_GT(place().bottom, 768 - 24);
}

}  // namespace
