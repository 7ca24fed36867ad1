#pragma once

// Colours as properties. They are held as quaternions: red, green, blue and alpha stand in the places of w, x, y and z.

#include "client/data/properties/BasePropertyValue.h"
#include "core/math/RGBAColor.h"

inline bool GetColor(const BasePropertyValue& value, RGBAColor& out) {
    Quaternion held;
    if (!value.Get(held)) return false;
    out = {held.w, held.x, held.y, held.z};
    return true;
}
inline bool SetColor(BasePropertyValue& value, const RGBAColor& color) {
    return value.Set(Quaternion{color.r, color.g, color.b, color.a});
}
