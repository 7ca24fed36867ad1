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
// Of a vertex's layer bits; not for the place without shadows.
constexpr uint32_t SunlightBit(uint32_t place) {
    return 1u << (place > PlaceWithoutShadows ? place - 1 : place);
}
