#include "tools/datamaker/kinds/land/HillShadows.h"

#include <array>
#include <cmath>

#include "client/scene/sky/SunPlaces.h"

namespace {

// The shadow's upper edge, over every vertex: whatever is lower is dark. It falls with the sun's rays, from vertex to
// vertex, along the axis that the rays follow more closely.
LandField ShadowHeights(const LandField& heights, const Vector& rays) {
    const LandGrid& grid = heights.grid;
    LandField shadow(grid, -1e9f);
    const bool isEast = std::fabs(rays.x) > std::fabs(rays.y);
    const int32_t length = isEast ? grid.rows : grid.columns, width = isEast ? grid.columns : grid.rows;
    const float along = isEast ? rays.x : rays.y, aside = (isEast ? rays.y : rays.x) / std::fabs(along);
    const float fall = -rays.z / std::fabs(along) * grid.spacing;
    const int32_t first = along > 0 ? 0 : length - 1, step = along > 0 ? 1 : -1;
    const auto top = [&](int32_t row, int32_t place) {
        const int32_t x = isEast ? row : place, y = isEast ? place : row;
        return std::max(heights.At(x, y), shadow.At(x, y));
    };
    for (int32_t row = first + step; row >= 0 && row < length; row += step) {
        for (int32_t place = 0; place < width; place++) {
            const float from = std::clamp(static_cast<float>(place) - aside, 0.0f, static_cast<float>(width - 1));
            const auto before = std::min(static_cast<int32_t>(from), width - 2);
            const float height =
                std::lerp(top(row - step, before), top(row - step, before + 1), from - static_cast<float>(before));
            shadow.At(isEast ? row : place, isEast ? place : row) = height - fall;
        }
    }
    return shadow;
}

}  // namespace

std::vector<uint8_t> FindSunlight(const LandField& heights, const DydData& day) {
    constexpr int Hours = 192;
    constexpr float LowestSun = 0.05f;  // below, everything lies in some shadow, and there is hardly any light
    std::array<std::vector<Vector>, std::size(SunPlaces)> rays;
    for (int i = 0; i < Hours; i++) {
        LightRecord light;
        Vector direction;
        day.GetLight(static_cast<float>(i) / Hours, light, direction);
        if (-direction.z > LowestSun) rays[NearestSunPlace(direction)].push_back(direction);
    }

    std::vector<uint8_t> lit(heights.values.size());
    for (uint32_t place = 0; place < rays.size(); place++) {
        if (place == PlaceWithoutShadows) continue;
        const auto& hours = rays[place].empty() ? rays[place] = {SunPlaces[place].Normalized()} : rays[place];
        // Lit is what has the sun at two of three times of these hours.
        std::vector<uint8_t> times(lit.size());
        for (const size_t part : {1, 3, 5}) {
            const LandField shadow = ShadowHeights(heights, hours[hours.size() * part / 6]);
            for (size_t i = 0; i < times.size(); i++)
                times[i] += heights.values[i] >= shadow.values[i] - 0.5f;
        }
        for (size_t i = 0; i < times.size(); i++)
            lit[i] |= static_cast<uint8_t>(times[i] >= 2 ? SunlightBit(place) : 0);
    }
    return lit;
}
