#pragma once

// A bitmap font: glyphs of one height, cut from one wide picture, found by character.

#include <string_view>
#include <vector>

#include "client/data/DataObject.h"

struct Glyph {
    uint32_t width = 0;  // of its box, and how far the pen moves
    uint16_t code = 0;   // the character
    uint16_t unused = 0;
    uint32_t bitmapX = 0;  // the box's left column; it spans all rows
};

class Font final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::Font;
    static constexpr uint32_t LocalType = data_type::LocalFont;

    explicit Font(uint32_t dataType = Type) : type(dataType) {}

    uint32_t GetType() const override { return type; }
    bool Serialize(PackCursor& cursor) override;
    bool FinishLoad() override;
    void Reset() override;

    // From a picture with a byte of coverage for each pixel, in which the glyphs' boxes lie.
    void SetGlyphs(std::vector<Glyph> boxes, uint32_t height, std::vector<uint8_t> coverage);

    uint32_t GlyphHeight() const { return glyphHeight; }
    uint32_t FixedAdvance() const { return fixedAdvance; }
    bool HasCoverage() const { return byteCoverage != 0; }

    // "?" stands in for a character without a glyph; null when that is missing too.
    const Glyph* FindGlyph(char16_t code) const;
    uint32_t GlyphWidth(char16_t code) const;
    // Of the widest line.
    uint32_t TextWidth(std::u16string_view text) const;
    // Whether every character but line feeds has a glyph of its own.
    bool CanDisplay(std::u16string_view text) const;

    // How much a pixel of the bitmap covers, 0 to 255.
    uint8_t Coverage(uint32_t x, uint32_t y) const {
        if (byteCoverage) return bitmap[size_t{y} * bitmapWidth + x];
        return bitmap[size_t{y} * (bitmapWidth / 8) + x / 8] >> (7 - x % 8) & 1 ? 255 : 0;
    }

private:
    const Glyph* FindOwnGlyph(char16_t code) const;

    const uint32_t type;
    uint32_t glyphHeight = 0;
    uint32_t fixedAdvance = 0;
    uint32_t fourthWord = 0;  // only travels with the record
    uint32_t byteCoverage = 0;
    uint32_t bitmapWidth = 0;
    std::vector<Glyph> glyphs;
    std::vector<uint8_t> bitmap;
    uint16_t minCode = 0;
    std::vector<uint32_t> codeIndex;  // from minCode on, which glyph
};

// With a reference for the caller; null for an id of another type.
RefHandle<Font> GetFontObject(DataID fontId);
// Kept in a cache of those that are drawn with, which holds the reference. Null when there is none.
const Font* GetFont(DataID fontId);
void ReleaseFontCache();
