/*
 * Pins down Heading, an angle held from 0 up to but not including 360 degrees, through its
 * wrapping, byte form, arithmetic across north and compass names.
 */
#include <gtest/gtest.h>

#include "core/math/Heading.h"

namespace {

TEST(HeadingTest, StaysWithinTheCircle) {
    // In a float, -0.00001 + 360 rounds to exactly 360, which has to wrap once more to 0.
    for (const auto& [value, degrees] : {std::pair(360.0f, 0.0f), {-90, 270}, {725, 5}, {-0.00001f, 0}, {-360, 0}})
        EXPECT_EQ(Heading(value).GetDegrees(), degrees) << value;
    EXPECT_FLOAT_EQ(Heading(1.5707964f, AngleForm::Radians).GetDegrees(), 90);
    EXPECT_EQ(Heading(270).GetSignedDegrees(), -90);
    EXPECT_NEAR(Heading(270).GetSignedRadians(), -1.5707964, 1e-5);
    EXPECT_EQ(Heading(270).AbsAngle().GetDegrees(), 90);

    // A byte counts 255ths of the circle and drops the fraction: 359.9 gives 254.93, hence 254.
    // Read back, 255 is a whole turn, hence 0.
    EXPECT_EQ(Heading(359.9f).ToByte(), 254);
    EXPECT_EQ(Heading(180).ToByte(), 127);
    Heading heading(7);
    heading.SetFromByte(255);
    EXPECT_EQ(heading.GetDegrees(), 0);
}

TEST(HeadingTest, TurnsAndComparesByTheShorterWay) {
    const Heading a(350), b(10);
    // From 350 to 10 is 20 degrees across north, so half way is 360, hence 0.
    EXPECT_EQ(Heading::Interpolate(a, b, 0.5f).GetDegrees(), 0);
    EXPECT_EQ(Heading::Interpolate(b, a, 0.25f).GetDegrees(), 5);
    EXPECT_EQ(Heading::Interpolate(Heading(0), Heading(180), 0.5f).GetDegrees(), 90);
    EXPECT_EQ(Heading::Sum(a, b).GetDegrees(), 0);
    EXPECT_EQ(Heading::Difference(a, b).GetDegrees(), 340);
    EXPECT_TRUE(a.WithinDelta(b, Heading(20.5f)));
    // The gap is exactly 20, and the limit itself no longer counts as within.
    EXPECT_FALSE(a.WithinDelta(b, Heading(20)));
    EXPECT_TRUE(Heading(359.995f).IsZero());
    EXPECT_FALSE(Heading(359.98f).IsZero());
}

TEST(HeadingTest, NamesSixteenPoints) {
    // Points are 22.5 degrees apart. A border such as 11.25 or 33.75 goes to the point with the
    // shorter name.
    const std::pair<float, const char16_t*> points[] = {
        {0, u"N"},      {11.25f, u"N"}, {11.3f, u"NNE"},  {33.7f, u"NNE"},  {33.75f, u"NE"}, {56.25f, u"NE"},
        {78.75f, u"E"}, {90, u"E"},     {112, u"ESE"},    {180, u"S"},      {200, u"SSW"},   {250, u"WSW"},
        {270, u"W"},    {315, u"NW"},   {326.25f, u"NW"}, {348.7f, u"NNW"}, {348.75f, u"N"}, {359.99f, u"N"},
    };
    for (const auto& [degrees, name] : points)
        EXPECT_EQ(Heading(degrees).ToCompassText(), name) << degrees;
}

}  // namespace
