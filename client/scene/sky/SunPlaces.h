#pragma once

// The places of the sun for which the hills' shadows are known. The land keeps a bit for each but the middle one, which
// stands for no shadows at all: so it is at night.

#include <algorithm>

#include "core/math/Vector.h"

// The ways of the rays.
constexpr Vector SunPlaces[] = {
    {-0.45f, 0.13f, -0.32f}, {-0.36f, 0.12f, -0.44f}, {-0.28f, 0.12f, -0.57f}, {-0.14f, 0.06f, -0.58f}, {0, 0, 0},
    {0.11f, -0.05f, -0.59f}, {0.22f, -0.1f, -0.6f},   {0.33f, -0.11f, -0.49f}, {0.4f, -0.12f, -0.38f}};
constexpr uint32_t PlaceWithoutShadows = 4;

inline uint32_t NearestSunPlace(const Vector& rays) {
    const auto nearness = [&rays](const Vector& place) { return place.Normalized().Dot(rays); };
    return static_cast<uint32_t>(std::ranges::max_element(SunPlaces, {}, nearness) - SunPlaces);
}
// The sun is seldom at one of them: how much it is at the first, and else at the second.
struct SunShare {
    uint32_t first = PlaceWithoutShadows, second = PlaceWithoutShadows;
    float share = 1;

    bool operator==(const SunShare&) const = default;
};
inline SunShare BetweenSunPlaces(const Vector& rays) {
    constexpr uint32_t Last = std::size(SunPlaces) - 1;
    const uint32_t nearest = NearestSunPlace(rays);
    SunShare best{nearest, nearest, 1};
    if (nearest == PlaceWithoutShadows) return best;
    const Vector from = SunPlaces[nearest].Normalized(), way = rays.Normalized() - from;
    for (const int step : {-1, 1}) {
        int other = static_cast<int>(nearest) + step;
        if (other == static_cast<int>(PlaceWithoutShadows)) other += step;
        if (other < 0 || other > static_cast<int>(Last)) continue;
        const Vector to = SunPlaces[other].Normalized() - from;
        const float share = 1 - std::clamp(way.Dot(to) / to.LengthSquared(), 0.0f, 1.0f);
        if (share < best.share) best = {nearest, static_cast<uint32_t>(other), share};
    }
    return best;
}
// Of a vertex's layer bits; not for the place without shadows.
constexpr uint32_t SunlightBit(uint32_t place) {
    return 1u << (place > PlaceWithoutShadows ? place - 1 : place);
}
