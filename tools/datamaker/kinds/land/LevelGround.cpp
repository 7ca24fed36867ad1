/*
 * Finds the vertices under each thing that has rooms and gives them one height. Places that share
 * a vertex are first joined into one, since levelling them in turn would let the second tilt the
 * ground of the first. Heights are read only after the joining is done.
 */
#include "tools/datamaker/kinds/land/LevelGround.h"

#include <cmath>
#include <numbers>
#include <set>

namespace {

using Vertices = std::set<size_t>;

// The corners of all squares that the thing stands on.
Vertices Under(const Thing& thing, const Thing::Spot& spot, const LandGrid& grid) {
    constexpr float Step = 1, Margin = 0.5f;
    Vertices vertices;
    const float turn = spot.heading * std::numbers::pi_v<float> / 180;
    // A thing without a length is as long as it is wide. Wide 4 and length 10 give 5.5 and 2.5 to
    // each side, margin included.
    const float alongX = (thing.length > 0 ? thing.length : thing.wide) / 2 + Margin, alongY = thing.wide / 2 + Margin;
    for (float x = -alongX; x < alongX + Step; x += Step) {
        for (float y = -alongY; y < alongY + Step; y += Step) {
            // The loops run one step past the end and are cut back here, so the far edge is
            // sampled even when the size is no whole number of steps.
            const float right = std::min(x, alongX), ahead = std::min(y, alongY);
            // The heading turns clockwise from north: at 90 degrees, ahead points east and right
            // points south.
            const float east = spot.x + right * std::cos(turn) + ahead * std::sin(turn);
            const float north = spot.y - right * std::sin(turn) + ahead * std::cos(turn);
            // Rounded down rather than toward 0, or a place just outside the corner would count as
            // row 0.
            const auto row = static_cast<int32_t>(std::floor((east - grid.corner.x) / grid.spacing));
            const auto column = static_cast<int32_t>(std::floor((north - grid.corner.y) / grid.spacing));
            if (!grid.Has(row, column) || !grid.Has(row + 1, column + 1)) continue;
            for (const int32_t i : {0, 1}) {
                for (const int32_t j : {0, 1})
                    vertices.insert(grid.Index(row + i, column + j));
            }
        }
    }
    return vertices;
}

}  // namespace

void LevelGround(const std::vector<Thing>& things, const LandGrid& grid, std::vector<uint8_t>& heights) {
    // Neighbours that share a vertex stand on one level.
    std::vector<Vertices> places;
    for (const Thing& thing : things) {
        if (thing.rooms.IsEmpty() || thing.HasOnlyRooms()) continue;
        for (const Thing::Spot& spot : thing.spots) {
            Vertices place = Under(thing, spot, grid);
            // Places in the list never share a vertex with each other. So one pass is enough: what
            // the new place gains from one of them cannot touch another already passed over.
            std::erase_if(places, [&](Vertices& other) {
                const bool isShared = std::ranges::any_of(other, [&](size_t each) { return place.contains(each); });
                if (isShared) place.merge(other);
                return isShared;
            });
            places.push_back(std::move(place));
        }
    }
    for (const Vertices& place : places) {
        std::vector<uint8_t> all;
        for (const size_t vertex : place)
            all.push_back(heights[vertex]);
        std::ranges::sort(all);
        // The middle height, which one steep corner does not pull along: 3, 4, 4, 9 become 4,
        // where the mean would be 5. Being one of the heights there, it is a valid index.
        for (const size_t vertex : place)
            heights[vertex] = all[all.size() / 2];
    }
}
