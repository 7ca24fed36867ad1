#pragma once

// A compass direction in degrees: north, the way of y, is 0 and east, the way of x, is 90. What is computed lies in
// [0, 360); what was unpacked or stored by Set stands as it came.

#include "core/math/Vector.h"

enum class AngleForm { Degrees = 0, Radians = 1 };

class Heading {
public:
    Heading() = default;
    explicit Heading(float value, AngleForm form = AngleForm::Degrees) { SetValue(value, form); }
    // Where a way of x and y leads.
    static Heading FromDirection(float x, float y);
    // The same from above, and 0 for what leads nowhere.
    static Heading FromOffset(const Vector& offset);

    void SetDegrees(float value);
    void SetValue(float value, AngleForm form) {
        SetDegrees(form == AngleForm::Radians ? value * DegreesPerRadian : value);
    }
    void Set(float value) { degrees = value; }
    // 255 stands for the full circle.
    void SetFromByte(uint8_t byte) { SetDegrees(static_cast<float>(byte) * 0.003921569f * 360); }
    uint8_t ToByte() const { return static_cast<uint8_t>(WholePart(degrees * 0.0027777778f * 255, 0, 255)); }

    float GetDegrees() const { return degrees; }
    float GetRadians() const { return degrees * RadiansPerDegree; }
    // In (-180, 180].
    float GetSignedDegrees() const { return degrees > 180 ? degrees - 360 : degrees; }
    float GetSignedRadians() const;

    static Heading Sum(const Heading& a, const Heading& b) { return Heading(a.degrees + b.degrees); }
    static Heading Difference(const Heading& a, const Heading& b) { return Heading(a.degrees - b.degrees); }
    // From a to b by the shorter way; half a circle turns to the right.
    static Heading Interpolate(const Heading& a, const Heading& b, float t) {
        return Heading(a.degrees + t * Difference(b, a).GetSignedDegrees());
    }
    // 0 to 180.
    Heading AbsAngle() const { return Heading(std::fabs(GetSignedDegrees())); }

    bool WithinDelta(const Heading& other, const Heading& limit) const {
        return Difference(*this, other).AbsAngle().degrees < limit.degrees;
    }
    bool IsWithin(const Heading& limit) const { return WithinDelta(Heading(), limit); }
    bool IsEqual(const Heading& other) const { return WithinDelta(other, Heading(Tolerance, AngleForm::Radians)); }
    bool IsZero() const { return IsEqual(Heading()); }

    // One of the sixteen points: "N", "NNE", "NE", ...
    wpstring ToCompassText() const;

    bool Serialize(PackCursor& cursor) { return PackUInt32(cursor, degrees); }

private:
    float degrees = 0;
};
