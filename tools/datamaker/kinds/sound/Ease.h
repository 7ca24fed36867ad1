#pragma once

#include <algorithm>

// From 0 to 1, slow at both ends.
inline float Ease(float part) {
    part = std::clamp(part, 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}
