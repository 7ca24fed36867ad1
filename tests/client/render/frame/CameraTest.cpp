// Where places of the world appear, without any device.

#include <gmock/gmock.h>
#include <array>

#include "client/render/frame/FrameView.h"

namespace {

// Runs one point through several projections of the same eye, compares the results with values
// worked out by hand, and goes back from the screen to the world. Then it cuts a view at a water
// plane and asks for the screen bounds of boxes and shapes. SetCamera comes first on a view, since
// the projections, the cut and the visibility tests build on the camera it sets.
TEST(FrameViewTest, EveryProjectionHasEastOnTheRightAndHeightsAbove) {
    CameraView camera;
    camera.current.frame.origin = {10, 20, 30};
    camera.fieldOfView = 90;
    camera.orthographicHeight = 10;
    // Perspective depth for a near plane at 0.1 and a far plane at 2000, 5 ahead of the eye: 0.98
    // × 1.00005, about 0.98005.
    const float depth = (5 - 0.1f) / 5 * 2000 / (2000 - 0.1f);
    const struct {
        const char* name;
        std::function<void(FrameView&)> set;
        Vector seen;  // what lies 1 to the east, 5 to the north, and 2 above
    } cases[] = {
        {"perspective", [](FrameView&) {}, {0.2f, 0.4f, depth}},
        {"the same window",
         [](FrameView& view) { view.SetWindow(-0.1f, 0.1f, 0.1f, -0.1f, 0.1f, 2000); },
         {0.2f, 0.4f, depth}},
        {"the upper right quarter",
         [](FrameView& view) { view.SetWindow(0, 0.1f, 0.1f, 0, 0.1f, 2000); },
         {-0.6f, -0.2f, depth}},
        {"orthographic", [](FrameView& view) { view.SetOrthographic(0, 10, 10, 1); }, {0.2f, 0.4f, 0.5f}},
        {"a box",
         [](FrameView& view) {
             // The corners count from the eye as right, up and ahead. So 1 of 0 to 2 and 2 of 0 to
             // 4 are both the middle, and 5 of 20 ahead is depth 0.25.
             view.SetOrthographicBox({0, 0, 0}, {2, 4, 20});
         },
         {0, 0, 0.25f}},
    };
    for (const auto& [name, set, seen] : cases) {
        FrameView view;
        view.SetCamera(camera);
        set(view);
        Vector out;
        EXPECT_TRUE(view.ProjectPoint({11, 25, 32}, out)) << name;
        EXPECT_NEAR(out.x, seen.x, 1e-4) << name;
        EXPECT_NEAR(out.y, seen.y, 1e-4) << name;
        EXPECT_NEAR(out.z, seen.z, 1e-4) << name;
        EXPECT_FALSE(view.ProjectPoint({11, 15, 32}, out)) << name << ": behind the eye";

        // The direction needs no unit length: dividing by way.y walks the ray just as far as north
        // 25, where the point was.
        const Vector from = view.UnprojectPoint({seen.x, seen.y}), way = view.UnprojectDirection({seen.x, seen.y});
        const Vector back = from + way * ((25 - from.y) / way.y);
        EXPECT_NEAR(back.x, 11, 1e-3) << name;
        EXPECT_NEAR(back.z, 32, 1e-3) << name;
    }

    // From below, the world above the water: places and their order stay, what is below lies before all depths.
    FrameView above;
    above.SetCamera(camera);
    // Counted from the eye, the first three are 1, 2 and 10 times {1, 5, 2}, so they share a pixel
    // and differ in depth alone. The last lies below the cut at height 31.
    const Vector points[] = {{11, 25, 32}, {12, 30, 34}, {20, 70, 50}, {11, 25, 30.5f}};
    Vector before[4], after[4];
    for (int i = 0; i < 4; i++)
        EXPECT_TRUE(above.ProjectPoint(points[i], before[i]));
    above.CutBehind({{0, 0, 1}, -31});
    for (int i = 0; i < 4; i++) {
        EXPECT_TRUE(above.ProjectPoint(points[i], after[i]));
        EXPECT_NEAR(after[i].x, before[i].x, 1e-6);
        EXPECT_NEAR(after[i].y, before[i].y, 1e-6);
        EXPECT_EQ(after[i].z > 0 && after[i].z < 1, i < 3) << i;
    }
    EXPECT_LT(after[0].z, after[1].z);
    EXPECT_LT(after[1].z, after[2].z) << "along one line of sight";
    above.SetCamera(camera);
    above.CutBehind({{0, 0, 1}, -29});
    EXPECT_TRUE(above.ProjectPoint(points[0], after[0]));
    EXPECT_EQ(after[0].z, before[0].z) << "the eye is above as well";

    FrameView view;
    view.SetCamera(camera);
    ClipPoint least, most;
    EXPECT_TRUE(view.IsBoxVisible({{9, 25, 29}, {11, 26, 31}}, least, most));
    EXPECT_NEAR(least.x, -0.2f, 1e-4);
    EXPECT_NEAR(most.y, 0.2f, 1e-4);
    EXPECT_TRUE(view.IsBoxVisible({{0, 0, 0}, {100, 100, 100}}, least, most)) << "from within";
    EXPECT_EQ(least.x, -1);
    EXPECT_FALSE(view.IsBoxVisible({{9, 0, 29}, {11, 10, 31}}, least, most)) << "behind";
    EXPECT_FALSE(view.IsBoxVisible({{90, 25, 29}, {91, 26, 31}}, least, most)) << "beside";
    // Corners behind the eye must not widen the bounds, or this box would seem to reach across the
    // screen.
    EXPECT_FALSE(view.IsBoxVisible({{90, 0, 29}, {91, 26, 31}}, least, most)) << "beside, and reaching behind";

    const auto floor = [](float from, float to) {
        return std::array<Vector, 4>{{{9, from, 29}, {11, from, 29}, {11, to, 29}, {9, to, 29}}};
    };
    EXPECT_TRUE(view.IsShapeVisible(floor(0, 30), least, most)) << "from behind to ahead";
    // The strip lies 1 beneath the eye: its near part runs out at the bottom edge, and its far
    // edge, 10 ahead, stands at -1 / 10.
    EXPECT_EQ(least.y, -1);
    EXPECT_NEAR(most.y, -0.1f, 1e-4);
    EXPECT_FALSE(view.IsShapeVisible(floor(0, 19), least, most)) << "behind";
}

}  // namespace
