// Bitmap fonts, drawn from the typefaces of the system:
//
//     family [ "Liberation Sans" ]                  # or "Liberation Serif" or "Liberation Mono"
//     size [ 18 ]                                   # of the letters, in pixels
//     characters [ 0x20 [ 0x7E ] 0xA0 [ 0xFF ] ]    # from one to another; without the other, one alone
//
// A character that the family lacks comes from "DejaVu Sans".

#include "client/render/Font.h"

#include "core/document/KeywordBlockParser.h"
#include "platform/win/FontObject.h"
#include "tools/datamaker/DataMaker.h"

namespace {

struct FontSource {
    platform::FontSpec typeface;
    std::u16string characters;
};

bool ReadFamily(FontSource& font, PFileNode& node) {
    constexpr const char* families[] = {"Liberation Sans", "Liberation Serif", "Liberation Mono"};
    font.typeface.face = node.GetChildString(0).Text();
    if (std::ranges::find(families, font.typeface.face) != std::end(families)) return true;
    return node.ReportError("there is no family \"%s\"", font.typeface.face), false;
}

bool ReadSize(FontSource& font, PFileNode& node) {
    uint32_t size = 0;
    const bool isGood = node.GetChild(0)->GetUInt(size) && size > 0 && size <= 500;
    font.typeface.height = -static_cast<int32_t>(size);
    if (!isGood) node.ReportError("a size is a number from 1 to 500");
    return isGood;
}

bool ReadCharacters(FontSource& font, PFileNode& node) {
    for (const RefHandle<PFileNode>& from : node.Children()) {
        uint32_t first = 0, last = 0;
        PFileNode& to = from->ChildCount() ? *from->GetChild(0) : *from;
        if (!from->GetUInt(first) || !to.GetUInt(last) || first > last || last > 0xFFFF)
            return from->ReportError("these are no characters"), false;
        for (uint32_t code = first; code <= last; code++)
            font.characters += static_cast<char16_t>(code);
    }
    return true;
}

// The glyphs lie side by side. Accents may reach higher than the typeface's lines, and a letter that reaches over its
// neighbours takes more room than it does in print.
void DrawGlyphs(const platform::FontObject& typeface, std::u16string_view characters, Font& font) {
    int32_t above = typeface.metrics.ascent, below = typeface.metrics.descent;
    uint32_t width = 0;
    std::vector<Glyph> boxes;
    for (const char16_t code : characters) {
        const platform::Glyph& drawn = typeface.Find(code);
        above = std::max(above, -drawn.offset.y);
        below = std::max(below, drawn.offset.y + drawn.size.height);
        const int32_t left = std::min(drawn.offset.x, 0);
        const int32_t right = std::max(drawn.offset.x + drawn.size.width, drawn.advance);
        boxes.push_back({.width = static_cast<uint32_t>(right - left), .code = code, .bitmapX = width});
        width += boxes.back().width;
    }
    const auto height = static_cast<uint32_t>(above + below);
    std::vector<uint8_t> coverage(size_t{width} * height);
    for (const Glyph& box : boxes) {
        const platform::Glyph& drawn = typeface.Find(box.code);
        const size_t x = box.bitmapX + static_cast<size_t>(std::max(drawn.offset.x, 0));
        const auto top = static_cast<size_t>(above + drawn.offset.y), rowBytes = static_cast<size_t>(drawn.size.width);
        for (size_t y = 0; y * rowBytes < drawn.cover.size(); y++)
            std::copy_n(&drawn.cover[y * rowBytes], rowBytes, &coverage[(top + y) * width + x]);
    }
    font.SetGlyphs(std::move(boxes), height, std::move(coverage));
}

bool FillFont(DataMaker& maker, PFileNode& document, Font& font) {
    constexpr KeywordRules needed{.isRequired = true, .leastNodes = 1, .mostNodes = 1};
    KeywordBlockParser<FontSource> parser;
    parser.AddKeyword("family", ReadFamily, needed);
    parser.AddKeyword("size", ReadSize, needed);
    parser.AddKeyword("characters", ReadCharacters, {.isRequired = true, .leastNodes = 1});
    FontSource wanted;
    if (!parser.Parse(document, wanted)) return false;

    const platform::FontObject typeface(wanted.typeface);
    if (!typeface.CanWrite()) return maker.Fail("the typefaces are not installed");
    DrawGlyphs(typeface, wanted.characters, font);
    return true;
}

const RecordKind<Font> font(FillFont);

}  // namespace
