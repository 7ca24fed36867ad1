#pragma once

// A camera: where it stands, and how much it sees. One that moves stands between two places.

#include "client/data/properties/PropertyCollection.h"
#include "core/math/Position.h"

struct CameraView {
    bool isOrthographic = false;
    Position target;
    Position previous;
    Position current;
    float nearDistance = 0.1f;
    float farDistance = 2000;
    float fieldOfView = 65;  // from bottom to top, in degrees
    float orthographicHeight = 1;

    // Places it between the two, 0 to 1.
    void Interpolate(float fraction) { current.Interpolate(previous, target, fraction); }
    // As properties. Stops at the first that has no place there.
    [[nodiscard]] bool Describe(PropertyCollection& out) const;
    // What is not told stays as it is.
    [[nodiscard]] bool ReadFrom(const PropertyCollection& properties);
};
