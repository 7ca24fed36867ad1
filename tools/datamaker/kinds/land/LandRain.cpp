/*
 * Each drop falls at a chance place, rolls down the blended slope one vertex at a time, and trades
 * earth with the field as it goes. Ground changes the field in place, so a later drop runs over
 * what earlier ones have cut and filled. The drops must therefore fall one after another: another
 * order, or one more call of Chance, makes another land of the same seed.
 */
#include "tools/datamaker/kinds/land/LandRain.h"

#include <cmath>

namespace {

struct Drop {
    float x, y;  // in vertices
    float dx = 0, dy = 0;
    float speed = 1, water = 1, earth = 0;
};

class Chance {
public:
    explicit Chance(uint32_t seed) : state(seed * 2654435761u + 1) {}
    float Below(int32_t end) {
        // Unsigned overflow wraps, which the sequence relies on. The upper 24 bits fit a float
        // exactly, so the result starts at 0 and stays below the end.
        state = state * 1664525u + 1013904223u;
        return static_cast<float>(state >> 8) / 16777216.0f * static_cast<float>(end);
    }

private:
    uint32_t state;
};

class Ground {
public:
    explicit Ground(LandField& field) : heights(field) {}

    struct Spot {
        float height, risingX, risingY;
    };
    // Blends the four vertices around, so x and y must be at least 0 and below the last row and
    // column. With 10 at i and 14 at i + 1 for both j, a u of 0.25 gives a height of 11 that rises
    // by 4 a vertex along x.
    Spot At(float x, float y) const {
        const auto i = static_cast<int32_t>(x), j = static_cast<int32_t>(y);
        const float u = x - static_cast<float>(i), v = y - static_cast<float>(j);
        const float a = heights.At(i, j), b = heights.At(i + 1, j), c = heights.At(i, j + 1),
                    d = heights.At(i + 1, j + 1);
        return {std::lerp(std::lerp(a, b, u), std::lerp(c, d, u), v), std::lerp(b - a, d - c, v),
                std::lerp(c - a, d - b, u)};
    }
    // On the four vertices around.
    void Leave(float x, float y, float earth) {
        const auto i = static_cast<int32_t>(x), j = static_cast<int32_t>(y);
        const float u = x - static_cast<float>(i), v = y - static_cast<float>(j);
        // The four shares add up to 1, so as much earth arrives as was left: with u 0.25 and v 0.5
        // they are 0.375, 0.125, 0.375 and 0.125.
        heights.At(i, j) += earth * (1 - u) * (1 - v);
        heights.At(i + 1, j) += earth * u * (1 - v);
        heights.At(i, j + 1) += earth * (1 - u) * v;
        heights.At(i + 1, j + 1) += earth * u * v;
    }
    // From a wider round, so that no drop digs a hole.
    void Take(float x, float y, float earth) {
        constexpr int32_t Reach = 2;
        constexpr float Radius = 2.5f;
        const auto i = static_cast<int32_t>(x), j = static_cast<int32_t>(y);
        float weights[2 * Reach + 1][2 * Reach + 1], total = 0;
        for (int32_t a = -Reach; a <= Reach; a++) {
            for (int32_t b = -Reach; b <= Reach; b++) {
                const float away = std::hypot(static_cast<float>(i + a) - x, static_cast<float>(j + b) - y);
                float& weight = weights[a + Reach][b + Reach];
                // Vertices off the land weigh nothing, and dividing by the total spreads their
                // part over the others. The total is above 0, as the vertex at i, j is nearer than
                // the radius.
                weight = heights.grid.Has(i + a, j + b) ? std::max(Radius - away, 0.0f) : 0;
                total += weight;
            }
        }
        for (int32_t a = -Reach; a <= Reach; a++) {
            for (int32_t b = -Reach; b <= Reach; b++) {
                const float weight = weights[a + Reach][b + Reach];
                if (weight > 0) heights.At(i + a, j + b) -= earth * weight / total;
            }
        }
    }

private:
    LandField& heights;
};

}  // namespace

void LetItRain(LandField& heights, uint32_t drops, uint32_t seed) {
    constexpr int MostSteps = 48;
    constexpr float Inertia = 0.12f, Capacity = 5, Settling = 0.25f, Digging = 0.3f, Drying = 0.03f, Pull = 0.35f;
    const int32_t rows = heights.grid.rows, columns = heights.grid.columns;
    Ground ground(heights);
    Chance chance(seed);
    for (; drops > 0; drops--) {
        Drop drop{chance.Below(rows - 1), chance.Below(columns - 1)};
        for (int step = 0; step < MostSteps; step++) {
            const Ground::Spot spot = ground.At(drop.x, drop.y);
            drop.dx = drop.dx * Inertia - spot.risingX * (1 - Inertia);
            drop.dy = drop.dy * Inertia - spot.risingY * (1 - Inertia);
            const float length = std::hypot(drop.dx, drop.dy);
            // On level ground there is no direction, and dividing by the length would spoil the
            // place.
            if (length < 1e-4f) break;
            drop.dx /= length;
            drop.dy /= length;
            const float x = drop.x + drop.dx, y = drop.y + drop.dy;
            // Ground::At needs a vertex beyond the drop on both axes. Written with a not, the test
            // also ends a drop whose place is no number.
            if (!(x >= 0 && x < static_cast<float>(rows - 1) && y >= 0 && y < static_cast<float>(columns - 1))) break;

            const float rise = ground.At(x, y).height - spot.height;
            // A fall of 2 at speed 1 with water 1 has room for 2 * 5 / 10 = 1, so an empty drop
            // digs 0.3 there.
            const float room = std::max(-rise, 0.05f) * drop.speed * drop.water * Capacity / 10;
            if (rise > 0 || drop.earth > room) {
                // Uphill, the drop fills the dip behind it, but no higher than the next place and
                // with no more than it carries.
                const float left = rise > 0 ? std::min(rise, drop.earth) : (drop.earth - room) * Settling;
                drop.earth -= left;
                ground.Leave(drop.x, drop.y, left);
            } else {
                // Never more than the fall itself, or the drop would dig a pit below the place it
                // goes to.
                const float taken = std::min((room - drop.earth) * Digging, -rise);
                drop.earth += taken;
                ground.Take(drop.x, drop.y, taken);
            }
            // Falling speeds the drop up and rising slows it. The 0.01 keeps the root real and the
            // speed at 0.1 or more.
            drop.speed = std::sqrt(std::max(drop.speed * drop.speed - rise * Pull, 0.01f));
            drop.speed = std::min(drop.speed, 6.0f);
            drop.water *= 1 - Drying;
            drop.x = x;
            drop.y = y;
        }
    }
}
