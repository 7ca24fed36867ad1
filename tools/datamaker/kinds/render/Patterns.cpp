/*
 * Computes height, shade and cover maps from a few measures and, where chance plays a part, a seed
 * that gives the same picture each time. Noise, stones, courses and Blur work out every pixel on
 * its own and share the rows among threads through ForEachRow. Litter, tufts and branches instead
 * make one Piece after another and hand it to Drawing, which lays it over what is there, so their
 * order shows in the result. Grids taken modulo their size, together with Map::Place, let patterns
 * go on over the edges.
 */
#include "tools/datamaker/kinds/render/Patterns.h"

#include <atomic>
#include <cmath>
#include <thread>

float Map::Sample(int plane, float x, float y) const {
    // With floor instead of a cast, the shares stay between 0 and 1 left of the map as well: x =
    // -0.25 gives left = -1 and fx = 0.75, and Place turns column -1 into the last one.
    const float left = std::floor(x), top = std::floor(y), fx = x - left, fy = y - top;
    const auto column = static_cast<int32_t>(left), row = static_cast<int32_t>(top);
    const std::vector<float>& values = planes[plane];
    return Between(Between(values[Place(column, row)], values[Place(column + 1, row)], fx),
                   Between(values[Place(column, row + 1)], values[Place(column + 1, row + 1)], fx), fy);
}

// Threads draw row numbers from one shared counter, so a slow row does not hold up the rest. Rows
// run at the same time and in no fixed order: `work` may write only what belongs to its own row.
// It must not throw, as an exception leaving a helper thread ends the program.
void ForEachRow(uint32_t rows, const std::function<void(uint32_t row)>& work) {
    std::atomic<uint32_t> next = 0;
    const auto run = [&] {
        for (uint32_t row; (row = next++) < rows;)
            work(row);
    };
    std::vector<std::thread> helpers;
    // The caller works too, so 8 processors get 7 helpers. hardware_concurrency may return 0, and
    // then the caller does all rows alone.
    for (uint32_t i = 1; i < std::min(std::thread::hardware_concurrency(), 8u); i++)
        helpers.emplace_back(run);
    run();
    for (std::thread& each : helpers)
        each.join();
}

// --- noise ----------------------------------------------------------------------------------------------------------

namespace {

// A slope at each corner of a grid that repeats after `across` and `down` squares; about -1 to 1.
float GradientNoise(float x, float y, uint32_t across, uint32_t down, uint32_t seed) {
    // The casts need x and y that are not negative.
    const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
    const float fx = x - static_cast<float>(column), fy = y - static_cast<float>(row);
    const auto corner = [&](uint32_t dx, uint32_t dy) {
        static constexpr float slopes[8][2] = {{1, 0},  {0.707f, 0.707f},   {0, 1},  {-0.707f, 0.707f},
                                               {-1, 0}, {-0.707f, -0.707f}, {0, -1}, {0.707f, -0.707f}};
        // The modulo makes the corners behind the last square those of the first, so there is no
        // seam: with `across` 4, column 3 and dx 1 give corner 0. The top three bits of the mix
        // choose one of the eight slopes.
        const float* const slope =
            slopes[Chance::Mix((column + dx) % across + Chance::Mix((row + dy) % down + seed)) >> 29];
        return slope[0] * (fx - static_cast<float>(dx)) + slope[1] * (fy - static_cast<float>(dy));
    };
    // The first and second derivatives are 0 at both ends, so neighbouring squares join without a
    // crease.
    const auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    const float u = fade(fx), v = fade(fy);
    return 1.5f * Between(Between(corner(0, 0), corner(1, 0), u), Between(corner(0, 1), corner(1, 1), u), v);
}

// Adds up grids of noise, each with twice the squares and `roughness` times the weight of the one
// before. `fold` reshapes each octave before it is added, not the sum.
template <class Fold>
Map MakeOctaves(uint32_t width, uint32_t height, const Grain& grain, const Fold& fold) {
    Map map(Map::Kind::Field, width, height);
    ForEachRow(height, [&](uint32_t row) {
        for (uint32_t column = 0; column < width; column++) {
            float sum = 0, whole = 0, share = 1;
            uint32_t across = grain.across, down = grain.down;
            // Squares smaller than a pixel cannot be shown, so the doubling ends there: at a width
            // of 256, an `across` of 64 leaves room for 64, 128 and 256, however many octaves are
            // wanted.
            for (uint32_t i = 0; i < grain.octaves && across <= width && down <= height; i++) {
                // At width 256 and `across` 4, column 64 lies at 1.0 in the grid and column 255
                // just below 4. Each octave has its own seed, so that it does not repeat the
                // slopes of the coarser one.
                sum += share * fold(GradientNoise(static_cast<float>(column * across) / static_cast<float>(width),
                                                  static_cast<float>(row * down) / static_cast<float>(height), across,
                                                  down, grain.seed + i));
                whole += share;
                share *= grain.roughness;
                across *= 2;
                down *= 2;
            }
            // Dividing by the sum of the weights keeps the range of `fold`. Without a single
            // octave the map is an even 0.5.
            map.planes[0][size_t{row} * width + column] = whole > 0 ? sum / whole : 0.5f;
        }
    });
    return map;
}

}  // namespace

Map MakeNoise(uint32_t width, uint32_t height, const Grain& grain) {
    // Noise of 0 becomes 0.5, and beyond about 0.81 either way it is cut off at 0 or 1.
    return MakeOctaves(width, height, grain, [](float value) { return std::clamp(0.5f + 0.62f * value, 0.0f, 1.0f); });
}

Map MakeRidges(uint32_t width, uint32_t height, const Grain& grain) {
    return MakeOctaves(width, height, grain, [](float value) {
        // Ridges run where the noise passes through 0: they are 1 there and 0 from about 0.71 on.
        // The square narrows them.
        const float crest = std::max(0.0f, 1 - 1.4f * std::abs(value));
        return crest * crest;
    });
}

// --- pieces that fill the plane -------------------------------------------------------------------------------------

Map MakeStones(uint32_t width, uint32_t height, const Heap& heap) {
    Map map(Map::Kind::Pieces, width, height);
    struct Stone {
        float x, y, weight, shade;
    };
    // With two more on each side, which are those of the other side.
    const uint32_t gridWidth = heap.across + 4;
    std::vector<Stone> grid;
    for (uint32_t row = 0; row < heap.down + 4; row++) {
        for (uint32_t column = 0; column < gridWidth; column++) {
            // Columns 0 and 1 stand for the last two stones, column 2 for the first. Adding 2 *
            // across keeps the unsigned number from falling below 0. Chance takes u and v, not
            // column and row, so a copy has the place, weight and shade of its stone.
            const uint32_t u = (column + 2 * heap.across - 2) % heap.across, v = (row + 2 * heap.down - 2) % heap.down;
            const auto chance = [&](uint32_t which) { return Chance::Of(u, v, heap.seed * 8 + which); };
            grid.push_back({static_cast<float>(column) - 1.5f + (chance(0) - 0.5f) * heap.disorder * 0.9f,
                            static_cast<float>(row) - 1.5f + (chance(1) - 0.5f) * heap.disorder * 0.9f,
                            (chance(2) - 0.5f) * heap.variety, chance(3)});
        }
    }
    ForEachRow(height, [&](uint32_t row) {
        for (uint32_t column = 0; column < width; column++) {
            const float x =
                (static_cast<float>(column) + 0.5f) / static_cast<float>(width) * static_cast<float>(heap.across);
            const float y =
                (static_cast<float>(row) + 0.5f) / static_cast<float>(height) * static_cast<float>(heap.down);
            // The 5 by 5 stones from here on have the pixel's own square in their middle: square 0
            // reads columns 0 to 4, and column 2 is its stone.
            const Stone* const corner = &grid[static_cast<uint32_t>(y) * gridWidth + static_cast<uint32_t>(x)];
            Stone stones[25];
            float nearest = 1e9f;
            int own = 0;
            for (int i = 0; i < 25; i++) {
                stones[i] = corner[static_cast<uint32_t>(i / 5) * gridWidth + static_cast<uint32_t>(i % 5)];
                const float dx = x - stones[i].x, dy = y - stones[i].y;
                // The weight comes off the squared distance, so a heavier stone takes more room
                // while the borders stay straight.
                const float distance = dx * dx + dy * dy - stones[i].weight;
                if (distance < nearest) {
                    nearest = distance;
                    own = i;
                }
            }
            // How far it is to the border with each neighbour. Near corners several count, which rounds them.
            float closeness = 0;
            constexpr float sharpness = 14;
            for (int i = 0; i < 25; i++) {
                if (i == own) continue;
                const float sx = stones[i].x - stones[own].x, sy = stones[i].y - stones[own].y;
                const float apart = std::sqrt(sx * sx + sy * sy);
                const float dx = x - stones[i].x, dy = y - stones[i].y;
                // With equal weights, stones at 0 and 1 and a pixel at 0.3, this is (0.49 - 0.09)
                // / 2 = 0.2, the distance to the line halfway between them.
                const float border = (dx * dx + dy * dy - stones[i].weight - nearest) / (2 * apart);
                if (border < 0.7f) closeness += std::exp(-sharpness * border);
            }
            // A soft minimum: one neighbour at 0.2 gives about 0.2, two give 0.15. The small
            // addend keeps the logarithm finite when no neighbour is near; the result is then
            // about 0.82.
            const float border = -std::log(closeness + 1e-5f) / sharpness;
            const size_t at = size_t{row} * width + column;
            const float inside = border - heap.gap / 2;
            const float dome = std::clamp(inside / heap.roundness, 0.0f, 1.0f);
            // The profile of a quarter circle, steep at the rim and level on top: halfway up the
            // rim the height is already 0.87.
            map.planes[Map::Height][at] = std::sqrt(dome * (2 - dome));
            map.planes[Map::Shade][at] = stones[own].shade;
            map.planes[Map::Cover][at] = Smooth(0.5f + inside / 0.04f);
        }
    });
    return map;
}

Map MakeCourses(uint32_t width, uint32_t height, const Courses& courses) {
    Map map(Map::Kind::Pieces, width, height);
    const bool isEndless = courses.across == 0;
    const auto whole = static_cast<int32_t>(std::max(courses.across, 1u));
    const auto across = static_cast<float>(whole), down = static_cast<float>(courses.down);
    // Turns widths of pieces into heights of courses, so that gaps and rims are equally broad on
    // all sides: 512 by 512 pixels with 4 across and 8 down give 128 / 64 = 2.
    const float stretch = static_cast<float>(width) / across / (static_cast<float>(height) / down);
    ForEachRow(height, [&](uint32_t row) {
        const float y = (static_cast<float>(row) + 0.5f) / static_cast<float>(height) * down;
        const auto course = static_cast<uint32_t>(y);
        const float fy = y - static_cast<float>(course);
        const auto joint = [&](int32_t piece) {  // where a piece begins
            // The remainder of a negative number is negative, hence the second step: piece -1 of 4
            // becomes 3. Piece 4 has the joint of piece 0, one whole width further, so the course
            // closes at the edge.
            const auto which = static_cast<uint32_t>((piece % whole + whole) % whole);
            const float own = Chance::Of(which, course, courses.seed * 4) - 0.5f;
            return static_cast<float>(piece) + own * courses.variety;
        };
        // Strongly varied courses begin anywhere; otherwise every second one is moved by `shift`.
        const float offset = courses.variety > 0.6f ? Chance::Of(course, 7, courses.seed) * across
                                                    : static_cast<float>(course % 2) * courses.shift;
        for (uint32_t column = 0; column < width; column++) {
            const float x = (static_cast<float>(column) + 0.5f) / static_cast<float>(width) * across + offset;
            auto piece = static_cast<int32_t>(std::floor(x));
            // A joint lies up to variety / 2 from its whole number, so with a variety up to 1 the
            // guess is at most one piece off. After a step back the second test fails, as it asks
            // for the same joint again.
            if (x < joint(piece)) piece--;
            if (x >= joint(piece + 1)) piece++;
            // In parts of a row's height.
            const float side = isEndless ? 1e3f : std::min(x - joint(piece), joint(piece + 1) - x) * stretch,
                        edge = std::min(fy, 1 - fy);
            const float border = std::min(side, edge) - courses.gap / 2;
            const float round = std::max(courses.roundness, 0.01f);
            // How deep the pixel is in the rim: 0 on the flat part, 1 at the gap, more beyond it.
            // Taking both as one length rounds the corners: 0.8 and 0.8 make 1.13, so the height
            // there is 0.
            const float cx = std::clamp(1 - (side - courses.gap / 2) / round, 0.0f, 1.5f),
                        cy = std::clamp(1 - (edge - courses.gap / 2) / round, 0.0f, 1.5f);
            const float rounded = 1 - std::sqrt(cx * cx + cy * cy);
            const size_t at = size_t{row} * width + column;
            const auto which = static_cast<uint32_t>((piece % whole + whole) % whole);
            const float dome = std::clamp(rounded, 0.0f, 1.0f);
            map.planes[Map::Height][at] = std::sqrt(dome * (2 - dome));
            map.planes[Map::Shade][at] = Chance::Of(which, course, courses.seed * 4 + 1);
            // The border is turned into pixels here, so the soft edge is two pixels wide at any
            // size of the map.
            map.planes[Map::Cover][at] = Smooth(0.5f + border * static_cast<float>(height) / down / 2);
        }
    });
    return map;
}

Map MakeBox(uint32_t width, uint32_t height, const Box& box, float roundness) {
    Map map(Map::Kind::Pieces, width, height);
    const auto w = static_cast<float>(width), h = static_cast<float>(height);
    for (size_t i = 0; i < map.Count(); i++) {
        const float x = static_cast<float>(i % width) + 0.5f, y = static_cast<float>(i / width) + 0.5f;
        // In pixels to the nearest side, and negative outside the box, where the height is 0 and
        // the cover ends within half a pixel.
        const float inside = std::min({x - box.left * w, box.right * w - x, y - box.top * h, box.bottom * h - y});
        map.planes[Map::Height][i] = Smooth(inside / std::max(roundness * w, 1.0f));
        map.planes[Map::Shade][i] = 0.5f;
        map.planes[Map::Cover][i] = std::clamp(inside + 0.5f, 0.0f, 1.0f);
    }
    return map;
}

// --- pieces that lie over one another -------------------------------------------------------------------------------

namespace {

// A thing to be drawn: where its foot is, where it points, in pixels and radians.
struct Piece {
    // Angle 0 points up and greater ones turn clockwise. `bend` is how far the tip is moved
    // sideways, as a share of the length; `level` scales the height of the whole piece.
    Shape shape = Shape::Blade;
    float x = 0, y = 0, angle = 0, length = 0, width = 0, bend = 0, shade = 0, level = 0;
};

// How much a shape covers at a place in its own axes, along from 0 to 1 and sideways in parts of its width, and how
// high it rises there.
float HalfWidthAt(Shape shape, float along) {
    // Blades widen over their first sixth, then taper to a point. Leaves are widest at about 0.4
    // of their length, and the 0.015 leaves them a thin stalk where the sine is 0.
    switch (shape) {
        case Shape::Blade: return 0.5f * std::pow(1 - along, 0.7f) * (0.6f + 0.4f * std::min(1.0f, along * 6));
        case Shape::Leaf: return 0.5f * std::sin(3.1416f * std::pow(along, 0.75f)) + 0.015f;
        case Shape::Needle:
        case Shape::Twig: return 0.5f * (1 - 0.6f * along);
        case Shape::Pebble:
        case Shape::Flower: return std::sqrt(std::max(0.0f, 0.25f - (along - 0.5f) * (along - 0.5f)));
    }
    return 0;
}

float RiseAt(Shape shape, float along, float side) {  // side: -1 to 1 from edge to edge
    const float round = std::sqrt(std::max(0.0f, 1 - side * side));
    switch (shape) {
        case Shape::Leaf: {
            // Nine veins to a leaf; the share of `side` slants them towards the tip on both
            // halves.
            const float veins = 0.5f + 0.5f * std::cos((along * 9 - std::abs(side) * 1.6f) * 6.28f);
            return 0.55f + 0.35f * std::min(1.0f, std::abs(side) * 2.5f) - 0.12f * veins;
        }
        case Shape::Blade: return 0.45f + 0.55f * along * round;
        case Shape::Flower: return 0.7f;
        default: return round;
    }
}

// Lays pieces over one another on a map that it only refers to, so the map must outlive it. Draw
// walks the pixels around a piece and hands those it covers to Put. Pieces drawn later lie on top.
class Drawing {
public:
    Drawing(Map& target, bool wrapsAround) : map(target), wraps(wrapsAround) {}

    void Draw(const Piece& piece) {
        if (piece.shape == Shape::Flower) return DrawFlower(piece);
        const float sine = std::sin(piece.angle), cosine = std::cos(piece.angle);
        // The box around the piece has to hold its sideways bow too, or a bent tip would be cut
        // off.
        const float reach = piece.width + std::abs(piece.bend) * piece.length;
        const float ends[2] = {piece.x + sine * piece.length, piece.y - cosine * piece.length};
        const auto low = [reach](float a, float b) {
            return static_cast<int32_t>(std::floor(std::min(a, b) - reach - 1));
        };
        const auto high = [reach](float a, float b) {
            return static_cast<int32_t>(std::ceil(std::max(a, b) + reach + 1));
        };
        for (int32_t y = low(piece.y, ends[1]); y <= high(piece.y, ends[1]); y++) {
            for (int32_t x = low(piece.x, ends[0]); x <= high(piece.x, ends[0]); x++) {
                const float dx = static_cast<float>(x) + 0.5f - piece.x, dy = static_cast<float>(y) + 0.5f - piece.y;
                // From 0 at the foot to 1 at the tip; the length must not be 0.
                const float along = (dx * sine - dy * cosine) / piece.length;
                if (along < 0 || along > 1) continue;
                // The middle line is a parabola: with bend 0.2 and length 100 it is 5 pixels aside
                // halfway and 20 at the tip.
                const float side = dx * cosine + dy * sine - piece.bend * along * along * piece.length;
                const float half = HalfWidthAt(piece.shape, along) * piece.width;
                // The first factor softens the edge over one pixel, the second fades what is
                // thinner than a pixel: in the middle, half = 0.25 gives 0.75 * 0.5 = 0.375.
                const float cover = std::clamp(half - std::abs(side) + 0.5f, 0.0f, 1.0f) * std::min(1.0f, half * 2);
                if (cover <= 0) continue;
                // The limit of 0.3 keeps a pointed end from dividing by 0.
                Put(x, y, cover, piece,
                    RiseAt(piece.shape, along, std::clamp(side / std::max(half, 0.3f), -1.0f, 1.0f)));
            }
        }
    }

private:
    // `length` spans the whole flower, and all petals have their foot in its middle. They are
    // leaves, so Draw does not come back here.
    void DrawFlower(const Piece& piece) {
        constexpr int petals = 5;
        for (int i = 0; i < petals; i++) {
            Piece petal = piece;
            petal.shape = Shape::Leaf;
            petal.angle = piece.angle + 6.2832f * static_cast<float>(i) / petals;
            petal.length = piece.length / 2;
            petal.width = piece.length / 3;
            petal.bend = 0;
            Draw(petal);
        }
        Piece heart = piece;
        heart.shape = Shape::Pebble;
        heart.length = heart.width = piece.length / 4;
        // A piece starts at its foot, so the heart steps back by half its length to lie around the
        // middle. It comes last to cover the feet of the petals.
        heart.x -= std::sin(piece.angle) * heart.length / 2;
        heart.y += std::cos(piece.angle) * heart.length / 2;
        heart.bend = 0;
        heart.shade = 0;
        Draw(heart);
    }

    void Put(int32_t x, int32_t y, float cover, const Piece& piece, float rise) {
        if (!wraps && (x < 0 || y < 0 || x >= static_cast<int32_t>(map.width) || y >= static_cast<int32_t>(map.height)))
            return;
        const size_t at = map.Place(x, y);
        const auto mix = [cover](float& value, float wanted) { value = Between(value, wanted, cover); };
        const float before = map.planes[Map::Cover][at];
        mix(map.planes[Map::Height][at], piece.level * (0.45f + 0.55f * rise));
        // The shade of a bare pixel means nothing yet. Mixing with it would pull soft edges
        // towards 0, so the first piece sets it whole.
        if (before < 0.01f) {
            map.planes[Map::Shade][at] = piece.shade;
        } else {
            mix(map.planes[Map::Shade][at], piece.shade);
        }
        // Only what is still bare can be covered: 0.5 over 0.5 gives 0.75. This comes last, as the
        // shade depends on the cover from before.
        map.planes[Map::Cover][at] = before + (1 - before) * cover;
    }

    Map& map;
    const bool wraps;
};

constexpr float Radians = 0.0174533f;

}  // namespace

Map MakeLitter(uint32_t width, uint32_t height, const Litter& litter) {
    Map map(Map::Kind::Pieces, width, height);
    // Pieces go on at the opposite edge unless they must be whole; then those that would reach
    // over an edge are left out below.
    Drawing drawing(map, !litter.isWhole);
    Chance chance(litter.seed);
    const auto w = static_cast<float>(width), h = static_cast<float>(height);
    for (uint32_t i = 0; i < litter.count; i++) {
        Piece piece{.shape = litter.shape};
        // A place is kept with the chance that `density` gives there. After twelve refusals x
        // stays -1 and the piece is skipped, so there may be fewer than `count`. `density` is read
        // at this map's places and must have its size.
        for (int tries = 0; tries < 12; tries++) {
            piece.x = chance.Next() * w;
            piece.y = chance.Next() * h;
            const float wanted = chance.Next();
            if (!litter.density ||
                wanted <
                    litter.density->planes[0][map.Place(static_cast<int32_t>(piece.x), static_cast<int32_t>(piece.y))])
                break;
            piece.x = -1;
        }
        // Lengths are hundredths of the map's width: 10 at 512 pixels gives 51.2 before the
        // variety.
        piece.length = litter.length / 100 * w * (1 + litter.variety * chance.Next(-1, 1));
        piece.width = piece.length / litter.slimness;
        piece.angle = (litter.direction + litter.spread * chance.Next(-1, 1)) * Radians;
        piece.bend = litter.bend * chance.Next(-1, 1);
        piece.shade = chance.Next();
        // Pieces drawn later also lie higher: of four, the first has 0.51 and the last 1.
        piece.level = 0.35f + 0.65f * static_cast<float>(i + 1) / static_cast<float>(litter.count);
        if (piece.x < 0) continue;
        if (litter.isWhole) {
            const float ex = piece.x + std::sin(piece.angle) * piece.length,
                        ey = piece.y - std::cos(piece.angle) * piece.length;
            const float room = piece.width / 2 + std::abs(piece.bend) * piece.length + 1;
            const auto isIn = [room](float value, float length) { return value > room && value < length - room; };
            if (!isIn(ex, w) || !isIn(ey, h) || !isIn(piece.x, w) || !isIn(piece.y, h)) continue;
        }
        drawing.Draw(piece);
    }
    return map;
}

Map MakeTuft(uint32_t width, uint32_t height, const Growth& growth) {
    Map map(Map::Kind::Pieces, width, height);
    Drawing drawing(map, false);
    Chance chance(growth.seed);
    const auto w = static_cast<float>(width), h = static_cast<float>(height);
    for (uint32_t i = 0; i < growth.count; i++) {
        // `place` sets the foot between 0.16 and 0.84 of the width, steers lean and bend, and
        // shortens the outermost blades by a quarter.
        const float place = chance.Next(-1, 1);  // blades lean outwards
        Piece piece{.shape = growth.shape};
        piece.length = growth.length / 100 * h * (1 - growth.variety * chance.Next()) * (1 - 0.25f * std::abs(place));
        // Taken from the full length, so that a short blade is not thinner as well.
        piece.width = growth.length / 100 * h / growth.slimness * chance.Next(0.7f, 1.2f);
        piece.angle = growth.spread * (0.7f * place + 0.3f * chance.Next(-1, 1)) * Radians;
        piece.bend = growth.bend * (0.6f * place + 0.4f * chance.Next(-1, 1)) * 0.5f;
        piece.x = w * (0.5f + 0.34f * place);
        piece.y = h;
        piece.shade = chance.Next();
        piece.level = 0.35f + 0.65f * static_cast<float>(i + 1) / static_cast<float>(growth.count);
        drawing.Draw(piece);
    }
    return map;
}

Map MakeBranch(uint32_t width, uint32_t height, const Growth& growth) {
    Map map(Map::Kind::Pieces, width, height);
    Drawing drawing(map, false);
    Chance chance(growth.seed);
    const auto w = static_cast<float>(width), h = static_cast<float>(height);
    const float length = h * 0.92f, bend = growth.bend * chance.Next(-0.3f, 0.3f);
    Piece stem{.shape = Shape::Twig,
               .x = w / 2,
               .y = h,
               .angle = 0,
               .length = length,
               .width = std::max(2.0f, h / 60),
               .bend = bend,
               .shade = 0,
               .level = 0.5f};
    // Drawn first, so that the leaves lie over it. Its shade of 0 is below that of the leaves,
    // which starts at 0.15.
    drawing.Draw(stem);
    for (uint32_t i = 0; i < growth.count * 2 + 1; i++) {
        const bool isTip = i == growth.count * 2;
        // Leaves come in pairs: with a count of 5, the first pair is at 0.6 / 5 * 0.95 = 0.11 and
        // the last at 0.87, before chance moves them. With a count of 0 only the tip is left, and
        // nothing is divided by 0.
        const float along = isTip ? 0.97f
                                  : (static_cast<float>(i / 2) + 0.6f + chance.Next(-0.25f, 0.25f)) /
                                        static_cast<float>(growth.count) * 0.95f;
        const float side = i % 2 ? 1.0f : -1.0f;
        Piece leaf{.shape = growth.shape};
        // Short at the foot, longest below the middle, short at the tip.
        const float size = std::sin(3.1416f * std::pow(0.12f + 0.8f * along, 0.8f));
        leaf.length = growth.length / 100 * h * size * (1 - growth.variety * chance.Next());
        leaf.width = leaf.length / growth.slimness;
        leaf.angle = isTip ? 0 : side * (growth.spread + 12 * chance.Next(-1, 1)) * Radians;
        // The sign against the side lets the leaves of both sides curve towards the tip when
        // `growth.bend` is positive.
        leaf.bend = -side * growth.bend * 0.3f;
        // The same parabola that Draw uses for the stem, so the leaves stay attached to it when it
        // bends.
        leaf.x = w / 2 + bend * along * along * length;
        leaf.y = h - along * length;
        leaf.shade = chance.Next(0.15f, 1);
        leaf.level = 0.6f + 0.4f * along;
        drawing.Draw(leaf);
    }
    return map;
}

// --- blurring -------------------------------------------------------------------------------------------------------

namespace {

// Each pixel becomes the mean of `weights` around it.
void BlurLine(const float* from, float* to, uint32_t count, size_t step, const std::vector<float>& weights) {
    // The middle weight belongs to the pixel itself. The mask below wraps the line and needs a
    // `count` that is a power of two. `from` and `to` must differ, as later pixels still read
    // earlier ones.
    const auto reach = static_cast<uint32_t>(weights.size() / 2);
    for (uint32_t i = 0; i < count; i++) {
        float sum = 0;
        for (uint32_t j = 0; j < weights.size(); j++)
            sum += weights[j] * from[((i + j - reach) & (count - 1)) * step];
        to[i * step] = sum;
    }
}

// Wide ones take a running mean three times, which comes close to a bell.
void BlurLineWide(const float* from, float* to, uint32_t count, size_t step, uint32_t reach) {
    std::vector<float> line(count), next(count);
    for (uint32_t i = 0; i < count; i++)
        line[i] = from[i * step];
    const float share = 1 / static_cast<float>(2 * reach + 1);
    for (int round = 0; round < 3; round++) {
        // The sum moves along by adding one value and dropping another, so the cost does not grow
        // with `reach`. A double keeps the rounding of this long chain small.
        double sum = 0;
        for (uint32_t i = 0; i < 2 * reach + 1; i++)
            sum += line[(i - reach) & (count - 1)];
        for (uint32_t i = 0; i < count; i++) {
            next[i] = static_cast<float>(sum) * share;
            sum += line[(i + reach + 1) & (count - 1)] - line[(i - reach) & (count - 1)];
        }
        line.swap(next);
    }
    for (uint32_t i = 0; i < count; i++)
        to[i * step] = line[i];
}

}  // namespace

Map Blur(const Map& map, float radius) {
    constexpr float wide = 4;
    std::vector<float> weights;
    float whole = 0;
    // The weights reach two radii to each side, so a radius of 1.5 gives 7 of them. A radius of 0
    // gives a single one, and the map comes back unchanged.
    for (float i = -std::ceil(radius * 2); i <= std::ceil(radius * 2); i++) {
        weights.push_back(std::exp(-i * i / std::max(2 * radius * radius, 0.01f)));
        whole += weights.back();
    }
    for (float& each : weights)
        each /= whole;
    const auto blur = [&](const float* from, float* to, uint32_t count, size_t step) {
        // The limit keeps the window shorter than the line: 64 pixels allow a reach of 31, which
        // is 63 pixels. Three means with a reach of 8 spread by about 8.5, so both ways of
        // blurring agree on what a radius is.
        if (radius > wide)
            return BlurLineWide(from, to, count, step, std::min(static_cast<uint32_t>(radius), count / 2 - 1));
        BlurLine(from, to, count, step, weights);
    };
    // Rows go into `between` and columns from there into `out`, which costs far less than a square
    // of weights for each pixel. The columns need all rows finished, and ForEachRow returns only
    // then.
    Map out = map, between = map;
    for (int plane = 0; plane < map.Planes(); plane++) {
        ForEachRow(map.height, [&](uint32_t row) {
            const size_t at = size_t{row} * map.width;
            blur(&map.planes[plane][at], &between.planes[plane][at], map.width, 1);
        });
        ForEachRow(map.width, [&](uint32_t column) {
            blur(&between.planes[plane][column], &out.planes[plane][column], map.height, map.width);
        });
    }
    return out;
}
