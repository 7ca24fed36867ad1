// Textures from recipes (TEXTURES.md), with all their levels. A relief also makes a normal map, "wall.texture/normal".

#include "client/render/Texture.h"

#include <cmath>

#include "platform/graphics/Pixels.h"
#include "tools/datamaker/kinds/render/TextureLevel.h"
#include "tools/datamaker/kinds/render/TextureRecipe.h"

using platform::PixelCode;

// `pixels` holds width * height numbers with alpha in the highest byte and blue in the lowest. A
// failed conversion gives 0, at which the callers stop.
DataID StoreLevel(DataMaker& maker, const std::string& name, uint32_t width, uint32_t height,
                  std::vector<uint32_t> pixels, PixelCode code) {
    const platform::PixelLayout& layout = *platform::FindPixelLayout(code);
    std::vector<uint8_t> data(platform::PixelBytes(layout, width, height));
    const platform::PixelView from{PixelCode::A8R8G8B8, width, height, size_t{width} * 4,
                                   reinterpret_cast<std::byte*>(pixels.data())};
    if (!platform::ConvertPixels(from, {code, width, height, platform::PixelRowBytes(layout, width),
                                        reinterpret_cast<std::byte*>(data.data())})) {
        return 0;
    }
    Surface surface;
    surface.SetStored(width, height, static_cast<uint32_t>(code), std::move(data));
    return maker.StorePart(name, surface);
}

namespace {

// The shorter side at which the levels end: a texture of 256 by 256 gets seven, from 256 down to
// 4, and so does its normal map.
constexpr uint32_t SmallestSide = 4;

// Red, green, blue and alpha, as much light as they stand for.
struct Level {
    uint32_t width, height;
    std::vector<float> planes[4] = {};
};

// The power of 2.2 is undone in ToPixels. In between, Halve averages light instead of stored
// values: black and white meet at 0.5, which is stored as 186 and not as 128. Alpha is a share and
// not light, so it keeps its values.
Level Brighten(const TextureRecipe& recipe) {
    Level level{recipe.Width(), recipe.Height()};
    for (int i = 0; i < 3; i++) {
        level.planes[i] = recipe.color.planes[i];
        for (float& each : level.planes[i])
            each = std::pow(std::clamp(each, 0.0f, 1.0f), 2.2f);
    }
    level.planes[3] = recipe.alpha ? recipe.alpha->planes[0] : std::vector<float>(recipe.color.Count(), 1.0f);
    return level;
}

// Half as wide and high. What is transparent lends nothing of its colour.
Level Halve(const Level& from) {
    Level level{from.width / 2, from.height / 2};
    for (std::vector<float>& plane : level.planes)
        plane.resize(size_t{level.width} * level.height);
    for (size_t i = 0; i < level.planes[3].size(); i++) {
        // The upper left of the four pixels that become one. For i = 5 in a level 4 wide, made
        // from one 8 wide, it is 1 * 2 * 8 + 1 * 2 = 18: row 2, column 2.
        const size_t corner = i / level.width * 2 * from.width + i % level.width * 2;
        float whole = 0;
        for (const size_t at : {corner, corner + 1, corner + from.width, corner + from.width + 1}) {
            // The small addition keeps `whole` above zero where all four pixels are transparent;
            // their colours then count alike. With alphas 1, 0, 0, 0 the first pixel gives more
            // than 99.9% of the colour, while the new alpha is 0.25.
            const float alpha = from.planes[3][at], weight = alpha + 1e-4f;
            whole += weight;
            level.planes[3][i] += alpha / 4;
            for (int plane = 0; plane < 3; plane++)
                level.planes[plane][i] += from.planes[plane][at] * weight;
        }
        for (int plane = 0; plane < 3; plane++)
            level.planes[plane][i] /= whole;
    }
    return level;
}

// Leaves would thin out with the distance: as many pixels as in the largest level shall pass the alpha test.
void KeepCover(Level& level, float wanted) {
    // A copy, since nth_element changes the order and the level's pixels must stay in place.
    std::vector<float> sorted = level.planes[3];
    // With 1000 pixels of which 0.25 shall pass, the border is number 750 in rising order. The
    // scale lifts its alpha to 0.5, and the pixels from there on pass. If none shall pass, the
    // index would be one past the end, hence the limit.
    const size_t border =
        std::min(static_cast<size_t>((1 - wanted) * static_cast<float>(sorted.size())), sorted.size() - 1);
    std::nth_element(sorted.begin(), sorted.begin() + static_cast<std::ptrdiff_t>(border), sorted.end());
    // The lower bound holds the scale to 10 at most, so a level that is almost empty is not blown
    // up to solid pixels.
    const float scale = 0.5f / std::max(sorted[border], 0.05f);
    for (float& each : level.planes[3])
        each = std::min(each * scale, 1.0f);
}

// Colours spread from what is there to what is transparent, where filters would fetch the background.
void Bleed(std::vector<Level>& levels) {
    // Runs from the second smallest level to the largest, so that each one borrows from a level
    // that is already filled. The smallest stays as it is, and a single level is left alone.
    for (size_t i = levels.size() - 1; i-- > 0;) {
        Level& level = levels[i];
        const Level& smaller = levels[i + 1];
        for (size_t at = 0; at < level.planes[3].size(); at++) {
            // From an alpha of 0.25 on a pixel keeps its own colour; at 0.125 half of it comes
            // from the smaller level, at 0 all of it.
            const float share = std::min(level.planes[3][at] * 4, 1.0f);
            const size_t below = at / level.width / 2 * smaller.width + at % level.width / 2;
            for (int plane = 0; plane < 3; plane++)
                level.planes[plane][at] = Between(smaller.planes[plane][below], level.planes[plane][at], share);
        }
    }
}

std::vector<Level> MakeLevels(const TextureRecipe& recipe) {
    std::vector<Level> levels{Brighten(recipe)};
    while (std::min(levels.back().width, levels.back().height) > SmallestSide)
        levels.push_back(Halve(levels.back()));
    if (!recipe.alpha) return levels;
    // Has to come before KeepCover, which scales the alpha that Bleed takes its shares from.
    Bleed(levels);
    if (recipe.isForAlphaTest) {
        const std::vector<float>& alpha = levels[0].planes[3];
        // The largest level sets the measure and is not scaled itself, so the loop below starts at
        // 1.
        const auto passing = std::ranges::count_if(alpha, [](float each) { return each >= 0.5f; });
        for (size_t i = 1; i < levels.size(); i++)
            KeepCover(levels[i], static_cast<float>(passing) / static_cast<float>(alpha.size()));
    }
    return levels;
}

// Rounds to the nearest. The clamp also keeps a value from spilling into the neighbouring channel
// when the bytes are put together.
uint32_t ToByte(float value) {
    return static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
}

std::vector<uint32_t> ToPixels(const Level& level) {
    std::vector<uint32_t> pixels(level.planes[0].size());
    for (size_t i = 0; i < pixels.size(); i++) {
        pixels[i] = ToByte(level.planes[3][i]) << 24;
        for (int plane = 0; plane < 3; plane++)
            pixels[i] |= ToByte(std::pow(level.planes[plane][i], 1 / 2.2f)) << (16 - 8 * plane);
    }
    return pixels;
}

// The surface's normals, from the way its height changes: red along the picture's width, green along its height, blue
// outwards.
std::vector<uint32_t> ToNormals(const Level& heights) {
    std::vector<uint32_t> pixels(heights.planes[0].size());
    // Holds no heights: it only serves to turn coordinates, also those beyond the edges, into an
    // index.
    const Map place(Map::Kind::Field, heights.width, heights.height);
    // A height of 1 counts as a hundredth of the width, and the neighbours compared are two pixels
    // apart. As the scale follows the width, a slope stays equally steep in smaller levels: half
    // the pixels, twice the difference between neighbours.
    const float scale = static_cast<float>(heights.width) / 100 / 2;
    for (size_t i = 0; i < pixels.size(); i++) {
        const auto x = static_cast<int32_t>(i % heights.width), y = static_cast<int32_t>(i / heights.width);
        const auto at = [&](int32_t dx, int32_t dy) { return heights.planes[0][place.Place(x + dx, y + dy)]; };
        const float dx = (at(1, 0) - at(-1, 0)) * scale, dy = (at(0, 1) - at(0, -1)) * scale;
        const float length = std::sqrt(dx * dx + dy * dy + 1);
        // The normal is (-dx, -dy, 1) made one long and moved from -1..1 to 0..1. Level ground
        // gives the bytes 128, 128, 255.
        pixels[i] = 0xFF000000 | ToByte(0.5f - 0.5f * dx / length) << 16 | ToByte(0.5f - 0.5f * dy / length) << 8 |
                    ToByte(0.5f + 0.5f / length);
    }
    return pixels;
}

bool StoreNormalMap(DataMaker& maker, const TextureRecipe& recipe) {
    Level level{recipe.Width(), recipe.Height(), {recipe.relief->planes[0]}};
    // Equal alphas give equal weights, so Halve takes the plain average of the heights. It also
    // reads planes 1 and 2, which therefore need the full size, although ToNormals looks at plane
    // 0 alone.
    level.planes[3].assign(level.planes[0].size(), 1);
    level.planes[1] = level.planes[2] = level.planes[0];
    std::vector<DataID> ids;
    // The heights are halved, and each level's normals are worked out anew from them, so they come
    // out one long, which averaged normals would not.
    for (; std::min(level.width, level.height) >= SmallestSide; level = Halve(level)) {
        ids.push_back(StoreLevel(maker, platform::Format("normal%u", ids.size()), level.width, level.height,
                                 ToNormals(level), PixelCode::R8G8B8));
        if (!ids.back()) return false;
    }
    Texture normals;
    normals.SetLevels(std::move(ids));
    return maker.StorePart("normal", normals);
}

const SourceKind texture(
    {".texture"},
    [](DataMaker& maker, const Source&) {
        PFileNode* const document = maker.Document();
        TextureRecipe recipe;
        if (!document || !recipe.Make(*document)) return false;
        std::vector<DataID> ids;
        for (const Level& level : MakeLevels(recipe)) {
            // DXT5 has room for graded alpha but takes twice the bytes of DXT1, so opaque textures
            // go without. The ids are gathered from the largest level to the smallest.
            ids.push_back(StoreLevel(maker, platform::Format("level%u", ids.size()), level.width, level.height,
                                     ToPixels(level), recipe.alpha ? PixelCode::Dxt5 : PixelCode::Dxt1));
            if (!ids.back()) return false;
        }
        Texture made;
        made.SetLevels(std::move(ids));
        return maker.Store(made) && (!recipe.relief || StoreNormalMap(maker, recipe));
    },
    SourceKind::Results::Kept);

}  // namespace
