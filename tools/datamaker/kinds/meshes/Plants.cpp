// What grows. Leaves are pictures on small cards, lit as if the crown were one soft body.

#include <algorithm>
#include <cmath>
#include <functional>

#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/meshes/MeshBuilder.h"
#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

constexpr float GoldenAngle = 2.39996f;

Vector Around(float angle) {
    return {std::cos(angle), std::sin(angle), 0};
}

// The middle of a bent path between three places.
Vector Bent(const Vector& a, const Vector& b, const Vector& c, float t) {
    return a * ((1 - t) * (1 - t)) + b * (2 * t * (1 - t)) + c * (t * t);
}

struct Crown {
    Vector middle, half;

    Vector NormalAt(const Vector& p) const {
        const Vector out = p - middle;
        return (Vector{out.x / half.x, out.y / half.y, out.z / half.z} + Vector{0, 0, 0.35f}).Normalized();
    }
    // Deep in it there is less light.
    float ShadeAt(const Vector& p) const {
        const Vector out = p - middle;
        const float depth = Vector{out.x / half.x, out.y / half.y, out.z / half.z}.Length();
        return std::clamp(0.42f + 0.5f * depth + 0.12f * out.z / half.z, 0.4f, 1.0f);
    }
};

// From its foot along a way; `side` is half of its width.
struct Card {
    Vector foot, way, side, tint;
    float light;
};

// The outermost first: they hide the others, which then need not be painted.
void DrawCards(MeshBuilder& builder, const Crown& crown, std::vector<Card>& cards) {
    std::ranges::stable_sort(cards, std::greater<>(), [&](const Card& each) {
        return (each.foot + each.way * 0.5f - crown.middle).HorizontalLengthSquared();
    });
    for (const Card& each : cards) {
        builder.BeginShape();
        builder.brush.tint = each.tint;
        builder.Grid(1, 1, [&](float x, float y) {
            const Vector p = each.foot + each.way * y + each.side * (2 * x - 1);
            return Corner{p, x, 1 - y, crown.ShadeAt(p) * each.light, crown.NormalAt(p)};
        });
    }
}

// tree [ 13 0.2                      # height, radius of the stem
//        crown [ 6 3.5 ]             # width, and the height at which it begins
//        top [ 0.25 ]                # how wide it is above, 1 is as wide as in its middle; 0 makes a cone
//        leaves [ birch-leaves.mi ]  branches [ 30 ]  cards [ 4 1.5 ]    # on each branch, and how large
//        rise [ 35 ] droop [ 0.2 ]   # degrees, and by how much of their length branches hang down
//        twigs                       # cards lie along their branches, of which they are pictures; above these stand up
//        bend [ 1 0 ] stems [ 1 ] seed [ 2 ] ]
const ShapeWord tree("tree", [](ShapeText& text, MeshBuilder& builder, DataMaker& maker) {
    const float high = text.Number(0, 10), radius = text.Number(1, 0.2f);
    const std::vector<float> crownText = text.List("crown"), cardText = text.List("cards"),
                             bendText = text.List("bend");
    const float wide = crownText.size() > 0 ? crownText[0] : high / 2,
                from = crownText.size() > 1 ? crownText[1] : high / 3;
    const float cards = cardText.size() > 0 ? cardText[0] : 4, size = cardText.size() > 1 ? cardText[1] : 1.4f;
    const Vector bend = bendText.size() == 2 ? Vector{bendText[0], bendText[1], 0} : Vector();
    const float top = text.Value("top", 0.4f), rise = text.Value("rise", 35) * RadiansPerDegree;
    const float droop = text.Value("droop", 0.2f), branches = text.Value("branches", 26);
    const bool hasTwigs = text.Has("twigs");
    const DataID leaves = MaterialOf(text, "leaves", builder, maker);
    const Vector leafTint = text.Point("leaf_tint", {1, 1, 1});
    const auto stems = static_cast<uint32_t>(text.Value("stems", 1));
    const Brush bark = builder.brush;
    Brush leaf = bark;
    leaf.material = leaves;
    leaf.isSolid = false;
    leaf.rough = 0;

    const uint32_t level = builder.Level();
    const float fewer = level == 0 ? 1 : level == 1 ? 0.5f : hasTwigs ? 0.5f : 0.2f;
    const float larger = level == 0 ? 1 : level == 1 ? 1.36f : hasTwigs ? 1.1f : 2.1f;
    builder.Seed(static_cast<uint32_t>(text.Value("seed", 1)));
    for (uint32_t stem = 0; stem < stems; stem++) {
        const Vector lean =
            bend + (stems > 1 ? Around(static_cast<float>(stem) * GoldenAngle) * (high * 0.12f) : Vector());
        const Vector wave = Around(builder.Random(0, 6.28f)) * (high * 0.02f);
        const auto trunk = [&](float t) {
            return lean * (t * t) + wave * std::sin(t * 7) * t + Vector{0, 0, high * 0.97f * t};
        };
        const auto thick = [&](float t) {
            return radius * ((1 - t) * 0.92f + 0.05f + 0.5f * std::exp(-t * high * 2.5f));
        };
        std::vector<TubePoint> path{{{0, 0, -0.4f}, radius * 1.6f}};
        const uint32_t pieces = level == 0 ? 9 : level == 1 ? 5 : 2;
        for (uint32_t i = 0; i <= pieces; i++) {
            const float t = std::pow(static_cast<float>(i) / static_cast<float>(pieces), 1.3f);
            path.push_back({trunk(t), thick(t)});
        }
        builder.brush = bark;
        builder.BeginShape();
        DrawTube(builder, path, builder.Sides(9));

        const Crown crown{trunk((from / high + 1) / 2), {wide / 2, wide / 2, (high - from) / 2}};
        const auto count = static_cast<uint32_t>(std::max(4.0f, branches * std::sqrt(fewer)));
        const auto cardCount = static_cast<uint32_t>(std::max(1.0f, std::round(cards * std::sqrt(fewer))));
        std::vector<Card> foliage;
        for (uint32_t i = 0; i < count; i++) {
            const float h = (static_cast<float>(i) + builder.Random(0.1f, 0.9f)) / static_cast<float>(count);
            const float t = (from + (high - from) * h * 0.97f) / high;
            // Widest a little below the middle, or, as a cone, at its foot.
            const float belly =
                top > 0 ? std::sqrt(std::max(0.0f, 1 - std::pow(std::fabs(h - 0.4f) / 0.62f, 2.2f))) : 1 - h;
            const float reach =
                wide / 2 * std::max(0.1f, top * 0.5f + (1 - top * 0.5f) * belly) * builder.Random(0.8f, 1.1f);
            const Vector out = Around(static_cast<float>(i) * GoldenAngle + builder.Random(-0.3f, 0.3f));
            const Vector start = trunk(t * (top > 0 ? 0.94f : 1));
            const Vector bow = start + out * (reach * 0.55f) + Vector{0, 0, reach * 0.6f * std::tan(rise)};
            const float lift = hasTwigs ? 2.2f * h * h * h : 0;
            const Vector end = start + out * reach + Vector{0, 0, reach * (std::tan(rise) * 0.8f - droop + lift)};
            if (level < 2 && reach > 0.5f && !hasTwigs) {
                builder.brush = bark;
                builder.brush.isSolid = false;
                builder.BeginShape();
                const float foot = std::min(thick(t) * 0.55f, 0.03f + reach * 0.025f);
                const TubePoint arm[] = {{start, foot}, {Bent(start, bow, end, 0.5f), foot * 0.6f}, {end, 0.008f}};
                DrawTube(builder, arm, level == 0 ? 5 : 3);
            }
            const float warm = builder.Random(0, 1);
            const Vector tint = leafTint.ScaledBy({1 - 0.1f * warm, 1 - 0.04f * warm, 1 - 0.22f * warm});
            for (uint32_t j = 0; j < cardCount; j++) {
                const float light = builder.Random(0.86f, 1.08f), scale = size * larger * builder.Random(0.8f, 1.2f);
                if (hasTwigs) {
                    // From the stem outwards, flat, with a second one that stands on it.
                    const float s = static_cast<float>(j) / static_cast<float>(cardCount);
                    const Vector foot = Bent(start, bow, end, s * 0.8f);
                    const float fan = cardCount > 1 ? (j % 2 ? 0.5f : -0.5f) * s : 0;
                    const Vector way = ((end - start).Normalized() + Vector{-out.y, out.x, 0} * fan).Normalized() *
                                       std::max(reach * (1 - s * 0.5f), 0.4f) * (level == 2 ? 1.15f : 1.0f);
                    const Vector side =
                        way.Cross({0, 0, 1}).Normalized() * (std::min(scale, reach * 0.75f + 0.25f) / 2);
                    const Vector upright = way.Cross(side).Normalized() * side.Length();
                    if (level == 2) {  // from afar one does for both
                        foliage.push_back({foot, way, side * 0.5f + upright * (i % 2 ? 0.95f : -0.95f), tint, light});
                        continue;
                    }
                    foliage.push_back({foot, way, side + Vector{0, 0, builder.Random(-0.1f, 0.1f)}, tint, light});
                    foliage.push_back({foot, way, upright * 0.7f, tint, light * 0.9f});
                    continue;
                }
                const float s =
                    0.35f + 0.65f * (static_cast<float>(j) + builder.Random(0.2f, 1)) / static_cast<float>(cardCount);
                const Vector at =
                    Bent(start, bow, end, s) +
                    Vector{builder.Random(-0.3f, 0.3f), builder.Random(-0.3f, 0.3f), builder.Random(-0.35f, 0.2f)} *
                        size;
                const Vector way =
                    (Around(builder.Random(0, 6.28f)) * 0.7f + Vector{0, 0, builder.Random(0.5f, 1)}).Normalized();
                const Vector side = way.Cross(Around(builder.Random(0, 6.28f)) + Vector{0, 0, 0.3f}).Normalized();
                foliage.push_back({at - way * (scale / 2), way * scale, side * (scale / 2), tint, light});
            }
        }
        builder.brush = leaf;
        DrawCards(builder, crown, foliage);
    }
    builder.brush = bark;
});

// tuft [ 8 1 0.5  lean [ 50 ] spread [ 0.1 ] pieces [ 3 ] ]: so many cards from the ground, their length and width, how far
// they lean out in degrees, how far apart they stand, and in how many pieces each bends.
const ShapeWord tuft("tuft", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    const float length = text.Number(1, 1), width = text.Number(2, 0.5f);
    const float lean = text.Value("lean", 15) * RadiansPerDegree, spread = text.Value("spread", 0.2f);
    const auto pieces = static_cast<uint32_t>(text.Value("pieces", 3));
    builder.Seed(static_cast<uint32_t>(text.Value("seed", 1)));
    builder.brush.isSolid = false;
    const uint32_t level = builder.Level();
    const auto count = std::max(2u, static_cast<uint32_t>(text.Number(0, 6)) >> level);
    for (uint32_t i = 0; i < count; i++) {
        const float angle = static_cast<float>(i) * GoldenAngle + builder.Random(-0.2f, 0.2f);
        const Vector out = Around(angle), side{-out.y, out.x, 0};
        const Vector foot = out * (spread * std::sqrt(static_cast<float>(i) / static_cast<float>(count)));
        const float size = builder.Random(0.8f, 1.15f), wide = width * size * (1 + 0.4f * static_cast<float>(level));
        const float light = builder.Random(0.88f, 1.05f);
        builder.BeginShape();
        builder.Grid(1, level == 0 ? pieces : 1, [&](float x, float y) {
            // It bends over more and more.
            const float bow = lean * (0.5f + 0.7f * y);
            const Vector p = foot + (out * std::sin(bow) + Vector{0, 0, std::cos(bow)}) * (length * size * y) +
                             side * (wide * (x - 0.5f));
            return Corner{p, x, 1 - y, light * (0.6f + 0.4f * y), (out * 0.35f + Vector{0, 0, 1}).Normalized()};
        });
    }
});

}  // namespace
