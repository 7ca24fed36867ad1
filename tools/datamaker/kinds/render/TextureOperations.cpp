// The operations of recipes, a row each; TEXTURES.md tells what they do.

#include "tools/datamaker/kinds/render/TextureOperations.h"

#include <cmath>

namespace {

// Of a map that has one number for each pixel, or of whose numbers the first counts.
const std::vector<float>& First(const Map& map) {
    return map.planes[0];
}

// Joins two maps of equal size pixel by pixel. One colour among them makes the result a colour,
// with the other map as grey; otherwise only the first plane is worked on and the result is a
// plain field, even if both were pieces.
template <class Function>
Map Combine(Map a, Map b, const Function& function) {
    if (a.kind == Map::Kind::Color || b.kind == Map::Kind::Color) {
        a = ToColor(std::move(a));
        b = ToColor(std::move(b));
    } else {
        a.kind = Map::Kind::Field;
    }
    for (int plane = 0; plane < a.Planes(); plane++) {
        for (size_t i = 0; i < a.Count(); i++)
            a.planes[plane][i] = function(a.planes[plane][i], b.planes[plane][i]);
    }
    return a;
}

template <class Function>
Map Change(Map map, const Function& function) {
    // Only the first number of pieces is changed, so the result can no longer pass as pieces.
    // Colours have the function applied to each channel.
    if (map.kind == Map::Kind::Pieces) map.kind = Map::Kind::Field;
    for (int plane = 0; plane < map.Planes(); plane++) {
        for (float& each : map.planes[plane])
            each = function(each);
    }
    return map;
}

// Light from the upper left, and shade in what lies deep.
Map Light(Map color, const Map& height, float strength, float depth) {
    color = ToColor(std::move(color));
    const auto side = static_cast<float>(color.width);
    // Both radii follow the width, so that a recipe looks alike at different sizes: at 512 they
    // are 0.8 pixels, against noise in the slopes, and 12.8 pixels, for the surroundings that tell
    // what lies deep.
    const Map soft = Blur(height, side / 512 * 0.8f), wide = Blur(height, side / 40);
    // Grows with the width because the same slope, spread over more pixels, differs less from one
    // to the next.
    const float slopeScale = strength * side / 200;
    for (uint32_t y = 0; y < color.height; y++) {
        for (uint32_t x = 0; x < color.width; x++) {
            const auto at = [&](int32_t dx, int32_t dy) {
                return First(soft)[soft.Place(static_cast<int32_t>(x) + dx, static_cast<int32_t>(y) + dy)];
            };
            // Positive where the ground rises to the right and downwards, that is, where it faces
            // the light.
            const float slope = (at(1, 0) - at(-1, 0) + 1.4f * (at(0, 1) - at(0, -1))) * slopeScale;
            const size_t i = size_t{y} * color.width + x;
            // Below zero where a pixel lies lower than its surroundings. With a height of 0.2
            // among 0.5 and a depth of 0.6 the factor is 1 - 0.3 * 0.6 = 0.82.
            const float hollow = First(height)[i] - First(wide)[i];
            // The quotient stays between -1 and 1, so however steep the slope, the light stays
            // between 0.5 and 1.5.
            const float lit = 1 + 0.5f * slope / std::sqrt(1 + slope * slope);
            const float factor = lit * (1 + depth * std::clamp(hollow, -1.0f, 0.5f));
            for (std::vector<float>& plane : color.planes)
                plane[i] *= factor;
        }
    }
    return color;
}

Grain ReadGrain(RecipeCall& call) {
    Grain grain;
    grain.across = call.NextCount(4);
    // Unless it is given, `down` follows from the picture's shape, so that the cells are about
    // square: 8 across in 512 by 256 pixels make 4 down. Flat pictures still get 1.
    grain.down = call.NextCount(std::max(grain.across * call.Height() / call.Width(), 1u));
    grain.octaves = static_cast<uint32_t>(call.Get("octaves", 5, 1, 10));
    grain.roughness = call.Get("rough", 0.5f, 0, 1);
    grain.seed = call.Seed();
    return grain;
}

Map MakeRows(RecipeCall& call, const Courses& standard) {
    Courses courses = standard;
    // Not read with NextCount, which refuses 0: here 0 means one piece without an end.
    courses.across = static_cast<uint32_t>(call.NextNumber(static_cast<float>(standard.across), 0, 256));
    courses.down = call.NextCount(standard.down);
    courses.shift = call.Get("shift", standard.shift, 0, 1);
    courses.variety = call.Get("variety", standard.variety, 0, 0.95f);
    courses.gap = call.Get("gap", standard.gap, 0, 1);
    courses.roundness = call.Get("round", standard.roundness, 0, 1);
    courses.seed = call.Seed();
    return MakeCourses(call.Width(), call.Height(), courses);
}

// `litter` comes in with the operation's own standards, and what the call gives replaces them. The
// shape is not asked for, so a "shape" given to one of these operations is reported when the call
// ends.
Map Scatter(RecipeCall& call, Litter litter) {
    litter.count = call.NextCount(litter.count, 200000);
    litter.length = call.Get("length", litter.length, 0.1f, 100);
    litter.slimness = call.Get("slim", litter.slimness, 0.2f, 200);
    litter.variety = call.Get("variety", litter.variety, 0, 1);
    litter.direction = call.Get("turn", litter.direction, -360, 360);
    litter.spread = call.Get("spread", litter.spread, 0, 180);
    litter.bend = call.Get("bend", litter.bend, 0, 2);
    litter.isWhole = call.Get("whole", 0, 0, 1) != 0;
    litter.seed = call.Seed();
    // The map has to live until MakeLitter returns, since `litter` holds no more than a pointer to
    // it.
    const std::optional<Map> density = call.GetMap("where");
    litter.density = density ? &*density : nullptr;
    return MakeLitter(call.Width(), call.Height(), litter);
}

// Unlike Scatter this asks for the shape, so that a tuft can be made of leaves, for example. It
// knows no "turn" or "where"; the call reports them.
Growth ReadGrowth(RecipeCall& call, Growth growth) {
    growth.count = call.NextCount(growth.count, 2000);
    growth.shape = call.GetShape(growth.shape);
    growth.length = call.Get("length", growth.length, 1, 100);
    growth.slimness = call.Get("slim", growth.slimness, 0.2f, 200);
    growth.variety = call.Get("variety", growth.variety, 0, 1);
    growth.spread = call.Get("spread", growth.spread, 0, 180);
    growth.bend = call.Get("bend", growth.bend, 0, 2);
    growth.seed = call.Seed();
    return growth;
}

// TextureOperation::Find looks a row up by its name. A row takes what it needs from the call, and
// the order in which it takes operands is their order in the recipe. A parameter that a row asks
// for must also stand in ParameterNames of RecipeCall.cpp, or it is taken for an operand and Find
// does not see it.
constexpr TextureOperation Operations[] = {
    // Patterns.
    {"noise", [](RecipeCall& call) { return MakeNoise(call.Width(), call.Height(), ReadGrain(call)); }},
    {"ridges", [](RecipeCall& call) { return MakeRidges(call.Width(), call.Height(), ReadGrain(call)); }},
    {"stripes",
     [](RecipeCall& call) {
         const auto across = call.NextNumber(8, -512, 512), down = call.NextNumber(0, -512, 512);
         Map map(Map::Kind::Field, call.Width(), call.Height());
         for (size_t i = 0; i < map.Count(); i++) {
             const float u = static_cast<float>(i % map.width) / static_cast<float>(map.width),
                         v = static_cast<float>(i / map.width) / static_cast<float>(map.height);
             // Rounding keeps whole waves between the edges. With 8 across and 256 pixels a wave
             // is 32 pixels long and reaches 1 at pixel 8. Signs choose the way slanted stripes
             // lean, and two zeros give an even 0.5.
             map.planes[0][i] = 0.5f + 0.5f * std::sin(6.28319f * (std::round(across) * u + std::round(down) * v));
         }
         return map;
     }},
    {"stones",
     [](RecipeCall& call) {
         // The standards that count for recipes are those given below; some differ from the ones
         // in Heap, such as 0.9 for the disorder.
         Heap heap;
         heap.across = call.NextCount(6);
         heap.down = call.NextCount(std::max(heap.across * call.Height() / call.Width(), 1u));
         heap.disorder = call.Get("disorder", 0.9f, 0, 1);
         heap.variety = call.Get("variety", 0.4f, 0, 1);
         heap.gap = call.Get("gap", 0.08f, 0, 1);
         heap.roundness = call.Get("round", 0.3f, 0.01f, 2);
         heap.seed = call.Seed();
         return MakeStones(call.Width(), call.Height(), heap);
     }},
    {"bricks", [](RecipeCall& call) { return MakeRows(call, {.across = 4, .down = 8, .variety = 0.1f}); }},
    {"planks",
     [](RecipeCall& call) {
         return MakeRows(call, {.across = 2, .down = 6, .variety = 0.7f, .gap = 0.04f, .roundness = 0.08f});
     }},
    {"box",
     [](RecipeCall& call) {
         // Recipes give the sides in hundredths, MakeBox wants parts of 1: 10 20 90 80 becomes
         // 0.1, 0.2, 0.9, 0.8. Operands left out stretch the box to the picture's edges.
         const float left = call.NextNumber(0, 0, 100) / 100, top = call.NextNumber(0, 0, 100) / 100,
                     right = call.NextNumber(100, 0, 100) / 100, bottom = call.NextNumber(100, 0, 100) / 100;
         return MakeBox(call.Width(), call.Height(), {left, top, right, bottom}, call.Get("round", 1, 0, 50) / 100);
     }},
    // Things that lie about.
    {"blades",
     [](RecipeCall& call) {
         return Scatter(call, {.shape = Shape::Blade, .count = 4000, .length = 7, .slimness = 12});
     }},
    {"leaves",
     [](RecipeCall& call) {
         return Scatter(call, {.shape = Shape::Leaf, .count = 600, .length = 5, .slimness = 2, .bend = 0.15f});
     }},
    {"needles",
     [](RecipeCall& call) {
         return Scatter(call, {.shape = Shape::Needle, .count = 4000, .length = 4, .slimness = 25});
     }},
    {"pebbles",
     [](RecipeCall& call) {
         return Scatter(
             call, {.shape = Shape::Pebble, .count = 800, .length = 4, .slimness = 1.3f, .variety = 0.6f, .bend = 0});
     }},
    {"flowers", [](RecipeCall& call) { return Scatter(call, {.shape = Shape::Flower, .count = 60, .length = 2.5f}); }},
    {"twigs",
     [](RecipeCall& call) { return Scatter(call, {.shape = Shape::Twig, .count = 60, .length = 16, .slimness = 30}); }},
    // Things that grow, for pictures with holes.
    {"tuft", [](RecipeCall& call) { return MakeTuft(call.Width(), call.Height(), ReadGrowth(call, {})); }},
    {"branch",
     [](RecipeCall& call) {
         return MakeBranch(
             call.Width(), call.Height(),
             ReadGrowth(
                 call,
                 {.shape = Shape::Leaf, .count = 9, .length = 28, .slimness = 2.2f, .variety = 0.25f, .spread = 55}));
     }},
    // Numbers.
    {"add",
     [](RecipeCall& call) {
         // A single operand comes back unchanged and keeps its kind, since Combine does not run
         // then.
         Map sum = call.Next();
         while (call.HasNext())
             sum = Combine(std::move(sum), call.Next(), [](float a, float b) { return a + b; });
         return sum;
     }},
    {"subtract",
     [](RecipeCall& call) {
         // Fetched in a statement of its own: C++ leaves open which argument of a function is
         // worked out first, and two calls of Next side by side could swap the operands.
         Map first = call.Next();
         return Combine(std::move(first), call.Next(), [](float a, float b) { return a - b; });
     }},
    {"multiply",
     [](RecipeCall& call) {
         Map product = call.Next();
         while (call.HasNext())
             product = Combine(std::move(product), call.Next(), [](float a, float b) { return a * b; });
         return product;
     }},
    {"highest",
     [](RecipeCall& call) {
         Map best = call.Next();
         while (call.HasNext())
             best = Combine(std::move(best), call.Next(), [](float a, float b) { return std::max(a, b); });
         return best;
     }},
    {"lowest",
     [](RecipeCall& call) {
         Map best = call.Next();
         while (call.HasNext())
             best = Combine(std::move(best), call.Next(), [](float a, float b) { return std::min(a, b); });
         return best;
     }},
    {"invert", [](RecipeCall& call) { return Change(call.Next(), [](float value) { return 1 - value; }); }},
    {"power",
     [](RecipeCall& call) {
         Map map = call.Next();
         const float exponent = call.NextNumber(2, 0.01f, 100);
         // A negative number to a broken power would be NaN, so it counts as 0.
         return Change(std::move(map), [=](float value) { return std::pow(std::max(value, 0.0f), exponent); });
     }},
    {"levels",
     [](RecipeCall& call) {
         Map map = call.Next();
         const float from = call.NextNumber(0, -100, 100), to = call.NextNumber(1, -100, 100);
         // `to` may lie below `from`; the scale is then negative and the result turned round: from
         // 0.7 to 0.3, a value of 0.3 gives 1. Bounds that almost meet give a scale of 10000, a
         // hard step, instead of a division by zero.
         const float scale = 1 / (std::abs(to - from) < 1e-4f ? 1e-4f : to - from);
         return Change(std::move(map), [=](float value) { return Smooth((value - from) * scale); });
     }},
    {"range",
     [](RecipeCall& call) {
         Map map = call.Next();
         const float from = call.NextNumber(0, -100, 100), to = call.NextNumber(1, -100, 100);
         // The counterpart of "levels": 0 becomes `from` and 1 becomes `to`, so 0.5 in a range
         // from 0.2 to 0.6 gives 0.4.
         return Change(std::move(map), [=](float value) { return Between(from, to, value); });
     }},
    {"mix",
     [](RecipeCall& call) {
         // Variables declared in one statement are set from left to right, so the operands keep
         // their order.
         Map from = call.Next(), to = call.Next();
         const Map share = call.Next();
         if (from.kind == Map::Kind::Color || to.kind == Map::Kind::Color) {
             from = ToColor(std::move(from));
             to = ToColor(std::move(to));
         }
         for (int plane = 0; plane < from.Planes(); plane++) {
             for (size_t i = 0; i < from.Count(); i++) {
                 float& value = from.planes[plane][i];
                 // The share decides for each pixel: 0 leaves `from`, 1 gives `to`. If `from` has
                 // more planes than `to`, the last plane of `to` serves for the rest.
                 value = Between(value, to.planes[std::min(plane, to.Planes() - 1)][i],
                                 std::clamp(First(share)[i], 0.0f, 1.0f));
             }
         }
         return from;
     }},
    // Shapes.
    {"blur",
     [](RecipeCall& call) {
         const Map map = call.Next();
         // The radius is given in hundredths of the width, so 1 means 5.12 pixels at a width of
         // 512.
         return Blur(map, call.Length(call.NextNumber(1, 0, 20)));
     }},
    {"warp",
     [](RecipeCall& call) {
         const Map map = call.Next(), by = call.Next();
         const float strength = call.Length(call.NextNumber(3, 0, 100));
         // Pixels are fetched from other places of `map`, so the result needs a map of its own. A
         // row writes just its own pixels and does not depend on the other rows.
         Map out = map;
         ForEachRow(map.height, [&](uint32_t row) {
             for (uint32_t column = 0; column < map.width; column++) {
                 const auto x = static_cast<int32_t>(column), y = static_cast<int32_t>(row);
                 // The same noise, looked at elsewhere, moves the other way.
                 const float dx = First(by)[by.Place(x, y)] - 0.5f;
                 const float dy = First(by)[by.Place(x + static_cast<int32_t>(by.width) * 3 / 8,
                                                     y + static_cast<int32_t>(by.height) * 5 / 8)] -
                                  0.5f;
                 for (int plane = 0; plane < map.Planes(); plane++) {
                     out.planes[plane][size_t{row} * map.width + column] = map.Sample(
                         plane, static_cast<float>(x) + 2 * strength * dx, static_cast<float>(y) + 2 * strength * dy);
                 }
             }
         });
         return out;
     }},
    {"repeat",
     [](RecipeCall& call) {
         const Map map = call.Next();
         const auto across = static_cast<int32_t>(call.NextCount(2, 64)),
                    down = static_cast<int32_t>(call.NextCount(static_cast<uint32_t>(across), 64));
         // Only one pixel in `across` or `down` is taken below, and fine detail would break up
         // into specks without this blur. Two repeats give a radius of 0.8 pixels.
         const Map soft = Blur(map, 0.4f * static_cast<float>(std::max(across, down)));
         Map out = map;
         for (int plane = 0; plane < map.Planes(); plane++) {
             for (size_t i = 0; i < map.Count(); i++) {
                 out.planes[plane][i] = soft.planes[plane][map.Place(static_cast<int32_t>(i % map.width) * across,
                                                                     static_cast<int32_t>(i / map.width) * down)];
             }
         }
         return out;
     }},
    {"upright",
     [](RecipeCall& call) {  // what lay across stands, and the other way round
         const Map map = call.Next();
         Map out = map;
         for (int plane = 0; plane < map.Planes(); plane++) {
             for (uint32_t y = 0; y < map.height; y++) {
                 for (uint32_t x = 0; x < map.width; x++)
                     out.planes[plane][size_t{y} * map.width + x] =
                         map.planes[plane][size_t{x * map.height / map.width} * map.width + y * map.width / map.height];
             }
         }
         return out;
     }},
    // Colours.
    {"ramp",
     [](RecipeCall& call) {
         Map map = call.Next();
         std::vector<Map> colors;
         std::vector<float> places;
         while (call.HasNext()) {
             // -1 marks a stop without a place. It must be there before NextStop runs, which
             // writes through the reference to it.
             places.push_back(-1);
             colors.push_back(ToColor(call.NextStop(places.back())));
         }
         // Without any stop, Next reports the missing operand and gives a map to go on with, so
         // that the loops below find at least one.
         if (colors.empty()) colors.push_back(ToColor(call.Next())), places.push_back(0);
         for (size_t i = 0; i < places.size(); i++) {
             // Stops without a place, or with a negative one, go where even spacing puts them:
             // three of them lie at 0, 0.5 and 1. A single stop lies at 0, and the lower bound
             // avoids dividing by zero.
             if (places[i] < 0)
                 places[i] = static_cast<float>(i) / static_cast<float>(std::max<size_t>(places.size() - 1, 1));
         }
         Map out(Map::Kind::Color, map.width, map.height);
         for (size_t i = 0; i < map.Count(); i++) {
             const float value = First(map)[i];
             size_t stop = 0;
             // Finds the pair of stops around the value and expects places in rising order. With
             // 0, 0.5, 1 and a value of 0.7 it ends at stop 1, and the share is 0.2 / 0.5 = 0.4.
             while (stop + 2 < places.size() && value > places[stop + 1])
                 stop++;
             const size_t after = std::min(stop + 1, places.size() - 1);
             const float length = places[after] - places[stop];
             // Two stops at the same place make a hard edge, and a single stop is its own
             // neighbour; both have a length of 0 and must not be divided by it.
             const float share = length > 0 ? std::clamp((value - places[stop]) / length, 0.0f, 1.0f) : 0;
             // Stops are whole maps, read at the same pixel, so a stop can be a texture as well as
             // an even colour.
             for (int plane = 0; plane < 3; plane++)
                 out.planes[plane][i] = Between(colors[stop].planes[plane][i], colors[after].planes[plane][i], share);
         }
         return out;
     }},
    {"light",
     [](RecipeCall& call) {
         Map color = call.Next();
         const Map height = call.Next();
         const float strength = call.NextNumber(1, 0, 100);
         return Light(std::move(color), height, strength, call.Get("deep", 0.6f, 0, 5));
     }},
};

}  // namespace

// Gives nullptr for a name that is in no row, so the caller has to test the result.
const TextureOperation* TextureOperation::Find(const PFileNode& node) {
    const auto* const found =
        std::ranges::find_if(Operations, [&](const TextureOperation& each) { return node.ValueIs(each.name); });
    return found == std::end(Operations) ? nullptr : found;
}

// Grey from the first plane; whatever else pieces hold is overwritten. A colour passes through
// unchanged. The map is taken by value, so callers that move theirs in spare a copy.
Map ToColor(Map map) {
    if (map.kind == Map::Kind::Color) return map;
    map.kind = Map::Kind::Color;
    map.planes[1] = map.planes[2] = map.planes[0];
    return map;
}
