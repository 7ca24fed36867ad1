/*
 * Converts between directions, compass degrees and compass names, with SetDegrees bringing
 * computed angles into one circle.
 */
#include "core/math/Heading.h"

Heading Heading::FromDirection(float x, float y) {
    // Two and a half pi: atan2 counts from east to the left, a compass from north to the right.
    // East gives 450 - 0, which wraps to 90; the extra circle keeps the difference positive.
    constexpr double FullCircleAndEast = 7.85398163397448279;
    return Heading(static_cast<float>(FullCircleAndEast - std::atan2(y, static_cast<double>(x))), AngleForm::Radians);
}

Heading Heading::FromOffset(const Vector& offset) {
    const float length = offset.HorizontalLength();
    return length < Tolerance ? Heading() : FromDirection(offset.x / length, offset.y / length);
}

void Heading::SetDegrees(float value) {
    degrees = std::fmod(value, 360.0f);
    if (degrees >= 0) return;
    degrees += 360;
    if (degrees >= 360) degrees = 0;  // a hair below north
}

float Heading::GetSignedRadians() const {
    const float radians = GetRadians();
    return radians > 3.141592653589793 ? radians - 6.2831855f : radians;
}

wpstring Heading::ToCompassText() const {
    // Rounding 350 / 22.5 gives 16, which the remainder turns back into north.
    static constexpr const char16_t* Points[] = {u"N", u"NNE", u"NE", u"ENE", u"E", u"ESE", u"SE", u"SSE",
                                                 u"S", u"SSW", u"SW", u"WSW", u"W", u"WNW", u"NW", u"NNW"};
    // Halfway between two points it is the one of fewer letters: an even one, as rounding has it.
    return Points[WholePart(std::nearbyint(Heading(degrees).degrees / 22.5f), 0, 16) % 16];
}
