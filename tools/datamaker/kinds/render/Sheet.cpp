// Shows what recipes of textures look like.

#include <algorithm>
#include <cstdio>

#include "core/document/PFileParser.h"
#include "platform/File.h"
#include "platform/ImageFile.h"
#include "tools/datamaker/Command.h"
#include "tools/datamaker/kinds/render/TextureRecipe.h"

namespace {

// DrawTile fills 252 of the 256 pixels each way; the other 4 stay as they were and part the tiles.
constexpr uint32_t TileSide = 256, TilesInRow = 6;

// The middle of a tile shows the texture's corner, where a seam would be.
void DrawTile(const TextureRecipe& recipe, uint32_t place, platform::Picture& sheet) {
    const uint32_t left = place % TilesInRow * TileSide, top = place / TilesInRow * TileSide;
    // Texture pixels for each sheet pixel along one side, rounded down and at least 1: a side of
    // 1024 gives 4. A side of 600 gives 2, so the tile shows 504 of its pixels.
    const uint32_t longest = std::max(recipe.Width(), recipe.Height()), step = std::max(longest / TileSide, 1u);
    const bool isWhole = recipe.alpha.has_value();
    for (uint32_t y = 0; y < TileSide - 4; y++) {
        for (uint32_t x = 0; x < TileSide - 4; x++) {
            std::byte* const pixel = &sheet.bits[(size_t{top + y} * sheet.width + left + x) * 3];
            if (isWhole && (x * step >= recipe.Width() || y * step >= recipe.Height())) continue;
            const uint32_t offsetX = isWhole ? 0 : recipe.Width() / 2, offsetY = isWhole ? 0 : recipe.Height() / 2;
            float sums[4] = {};
            // Averages a block of step by step pixels, each first laid over a grey of 0.62 by its
            // alpha.
            for (uint32_t i = 0; i < step * step; i++) {
                const size_t at = recipe.color.Place(static_cast<int32_t>(x * step + i % step + offsetX),
                                                     static_cast<int32_t>(y * step + i / step + offsetY));
                const float alpha = recipe.alpha ? std::clamp(recipe.alpha->planes[0][at], 0.0f, 1.0f) : 1;
                for (int plane = 0; plane < 3; plane++)
                    sums[plane] += Between(0.62f, std::clamp(recipe.color.planes[plane][at], 0.0f, 1.0f), alpha);
            }
            // The sheet keeps blue first, the planes red first.
            for (int plane = 0; plane < 3; plane++)
                pixel[2 - plane] = static_cast<std::byte>(sums[plane] / static_cast<float>(step * step) * 255);
        }
    }
}

bool DrawSheet(const Arguments& arguments) {
    const std::string& target = arguments[0];
    // The first argument is the target, so 7 arguments are 6 recipes and need 5 / 6 + 1 = 1 row, 8
    // arguments need 2. The subtraction relies on at least two arguments.
    const auto rows = static_cast<uint32_t>((arguments.size() - 2) / TilesInRow + 1);
    platform::Picture sheet{TileSide * TilesInRow, TileSide * rows, 3, {}};
    sheet.bits.resize(size_t{sheet.width} * sheet.height * 3);
    bool isGood = true;
    for (uint32_t i = 1; i < arguments.size(); i++) {
        PFileNode document;
        PFileParser parser;
        TextureRecipe recipe;
        if (parser.ParseFile(document, arguments[i].c_str()) && recipe.Make(document)) {
            DrawTile(recipe, i - 1, sheet);
            continue;
        }
        // A recipe that fails leaves its tile empty, and the others are still drawn.
        isGood = false;
        if (!document.Diagnostics()) continue;
        for (const PString& message : document.Diagnostics()->messages)
            std::fprintf(stderr, "%s\n", message.Text());
    }
    std::string file;
    // `isGood` stands last so that the picture is written even when a recipe failed; the command
    // still reports failure.
    return platform::EncodePng(sheet.View(), file) && platform::WriteWholeFile(target, file) && isGood;
}

const Command sheet("sheet", "PICTURE RECIPE...", "draws recipes of textures side by side as a PNG", 2, DrawSheet);

}  // namespace
