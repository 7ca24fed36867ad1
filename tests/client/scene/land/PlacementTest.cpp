/*
 * Checks where a described thing comes to stand on a plane of ground, how it is turned and how
 * large it becomes. Where one fixed outcome is wanted, the lower and the upper bound of a range
 * are set to the same value, so that the draw has nothing left to decide.
 */
#include <gtest/gtest.h>

#include "client/scene/land/PlacementDesc.h"

namespace {

constexpr Plane Flat{{0, 0, 1}, -10};  // at a height of 10
// The water stands at 12 and so 2 above the ground, the depth that the rules below are measured
// against.
constexpr Plane Water{{0, 0, 1}, -12};

TEST(PlacementTest, StandsOnItsGround) {
    Frame frame({5, 5, 0}, {});
    Vector scale{1, 1, 1};
    // The frame and the scale outlive each call. The heights expected below, 10, then 12, then
    // 9.5, show that z is set anew and not added to.
    const auto place = [&](const PlacementDesc& desc, const Plane* water) {
        return desc.Place(3, 4, 5, PlacementDesc::Draw::Random, Flat, water, frame, {1, 1, 1}, scale);
    };
    PlacementDesc desc;
    EXPECT_TRUE(place(desc, nullptr));
    EXPECT_EQ(frame.origin, (Vector{5, 5, 10}));
    EXPECT_FALSE(place(desc, &Water)) << "it would stand under water";
    desc.belowWater.mode = HeightRule::Mode::AtLeast;
    EXPECT_TRUE(place(desc, &Water));
    // A depth of 2 lies outside 3 to 9.
    desc.waterDepth = {HeightRule::Mode::Between, 3, 9};
    EXPECT_FALSE(place(desc, &Water));

    PlacementDesc floating;
    floating.heightMode = PlacementDesc::HeightMode::Water;
    EXPECT_FALSE(place(floating, nullptr));
    EXPECT_TRUE(place(floating, &Water));
    EXPECT_EQ(frame.origin.z, 12);

    PlacementDesc sunk;
    // The draw can only give -0.5, so the thing would end at 9.5, half a unit in the ground. That
    // is refused until belowGround allows as much as 1.
    sunk.offsetMin.z = sunk.offsetMax.z = -0.5f;
    EXPECT_FALSE(place(sunk, nullptr));
    sunk.belowGround.max = 1;
    EXPECT_TRUE(place(sunk, nullptr));
    EXPECT_EQ(frame.origin.z, 9.5f);

    PlacementDesc reed;  // as high as the water is deep
    reed.scaleMode = PlacementDesc::ScaleMode::ToSurface;
    reed.belowWater.mode = HeightRule::Mode::AtLeast;
    reed.fitDivisor = 4;
    // The depth of 2 divided by 4 gives the scale of 0.5. Without water there is no depth to fit
    // to.
    EXPECT_TRUE(place(reed, &Water));
    EXPECT_EQ(scale.z, 0.5f);
    EXPECT_FALSE(place(reed, nullptr));
}

TEST(PlacementTest, TurnsWithTheGround) {
    PlacementDesc desc;
    desc.headingMin = desc.headingMax = 90;
    Frame frame;
    Vector scale;
    const Plane slope{Vector{0, -1, 2}.Normalized(), 0};  // rises to the north
    const auto headingOf = [&] {
        frame = {};
        EXPECT_TRUE(desc.Place(1, 2, 3, PlacementDesc::Draw::Lowest, slope, nullptr, frame, {1, 1, 1}, scale));
        return frame.GetHeading().GetDegrees();
    };
    EXPECT_NEAR(headingOf(), 90, 0.01f);
    // Uphill is north here, so 90 counted from there is the same as 90 counted from north.
    desc.headingFromSlope = 1;  // from uphill on
    EXPECT_NEAR(headingOf(), 90, 0.01f);
    desc.headingFromSlope = 0;
    desc.headingMin = desc.headingMax = 0;
    desc.alignToGround = 1;
    headingOf();
    EXPECT_TRUE(frame.GetUp().IsEqual(slope.normal));
}

TEST(PlacementTest, VariesItsSize) {
    PlacementDesc desc;
    desc.scaleMin = desc.scaleMax = {2, 2, 2};
    for (uint32_t mode = 0; mode <= 9; mode++) {
        desc.scaleMode = static_cast<PlacementDesc::ScaleMode>(mode);
        Vector scale{1, 2, 3};
        EXPECT_TRUE(desc.ApplyScale(1, 2, scale, 3)) << mode;
        EXPECT_EQ(scale, (Vector{2, 4, 6})) << mode;
    }
    desc.scaleMax = {3, 3, 3};
    Vector scale{1, 1, 1};
    // The loop has left mode 9 in place. With equal bounds it could be applied, but with 2 to 3 it
    // would need a slope, which this call does not get.
    EXPECT_FALSE(desc.ApplyScale(1, 2, scale, 3)) << "by the slope alone";
    desc.scaleMode = PlacementDesc::ScaleMode::Whole;
    EXPECT_TRUE(desc.ApplyScale(1, 2, scale, 3));
    EXPECT_TRUE(scale.x >= 2 && scale.x <= 3 && scale.x == scale.y && scale.y == scale.z);

    float low = 0, high = 0;
    EXPECT_FALSE(desc.HeadingRange(350, low, high));
    desc.headingWindow = 30;
    EXPECT_TRUE(desc.HeadingRange(350, low, high));
    // From 350, 30 to either side is 320 and 380, and the latter is wrapped to 20. So low may be
    // greater than high.
    EXPECT_EQ(std::pair(low, high), std::pair(320.0f, 20.0f));
}

}  // namespace
