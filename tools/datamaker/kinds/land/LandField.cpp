/*
 * Reads a field between its vertices, tells its slope and smooths it, treating whatever lies
 * beyond the edge as the edge itself.
 */
#include "tools/datamaker/kinds/land/LandField.h"

#include <cmath>

float LandField::Between(float x, float y) const {
    const float row = std::clamp((x - grid.corner.x) / grid.spacing, 0.0f, static_cast<float>(grid.rows - 1));
    const float column = std::clamp((y - grid.corner.y) / grid.spacing, 0.0f, static_cast<float>(grid.columns - 1));
    // The last cell is used for the far edge, so that i + 1 exists: with 5 rows, row 4 gives i = 3
    // and u = 1. It takes at least two rows and two columns.
    const int32_t i = std::min(static_cast<int32_t>(row), grid.rows - 2);
    const int32_t j = std::min(static_cast<int32_t>(column), grid.columns - 2);
    const float u = row - static_cast<float>(i), v = column - static_cast<float>(j);
    return std::lerp(std::lerp(At(i, j), At(i + 1, j), u), std::lerp(At(i, j + 1), At(i + 1, j + 1), u), v);
}

float LandField::SlopeAt(int32_t x, int32_t y) const {
    const float east = (Clamped(x + 1, y) - Clamped(x - 1, y)) / (2 * grid.spacing);
    const float north = (Clamped(x, y + 1) - Clamped(x, y - 1)) / (2 * grid.spacing);
    // This is the squared tangent, and t / (1 + t) turns it into the squared sine: a rise of 1 in
    // 1 gives 0.5.
    const float rise = east * east + north * north;
    return rise / (1 + rise);
}

// One pass along each axis gives the mean of the whole square with fewer reads: 10 instead of 25
// for a reach of 2.
LandField LandField::Blurred(int32_t reach) const {
    LandField once(grid), twice(grid);
    const float share = 1 / static_cast<float>(2 * reach + 1);
    for (int32_t x = 0; x < grid.rows; x++) {
        for (int32_t y = 0; y < grid.columns; y++) {
            for (int32_t i = -reach; i <= reach; i++)
                once.At(x, y) += Clamped(x + i, y) * share;
        }
    }
    for (int32_t x = 0; x < grid.rows; x++) {
        for (int32_t y = 0; y < grid.columns; y++) {
            for (int32_t i = -reach; i <= reach; i++)
                twice.At(x, y) += once.Clamped(x, y + i) * share;
        }
    }
    return twice;
}
