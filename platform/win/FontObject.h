#pragma once

// Fonts. A typeface is one font file at one size with the glyphs drawn from it so far; typefaces are shared by all
// fonts that use them and stay until the program ends. A font looks for a character in its own typeface first, then in
// those of other scripts. Where no font is installed it keeps the measures of one, and its glyphs are blank.

#include <memory>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/win/DrawObjects.h"

namespace platform {

struct Glyph {
    int32_t advance = 0;
    Point offset;  // from the pen on the base line to the top left corner
    Size size;
    std::vector<uint8_t> cover;  // 255 is full
};

class Typeface;

struct FontObject : DrawObject {
    explicit FontObject(FontSpec wanted);

    bool CanWrite() const { return !typefaces.empty(); }  // false where no font is installed
    const Glyph& Find(char32_t character) const;
    int32_t Width(std::u16string_view text) const;

    const FontSpec spec;
    FontMetrics metrics;

private:
    Typeface* FindWriter(char32_t character) const;

    int32_t letters;
    Glyph blank;
    mutable std::vector<Typeface*> typefaces;  // its own, then those that were needed for other scripts
    mutable std::unordered_map<char32_t, Typeface*> otherWriters;  // of characters that its own lacks
};

// Takes one character off the front of a text of 16-bit units. Half a pair becomes the replacement character.
char32_t TakeCharacter(std::u16string_view& text);

// Where the pen stands after a character. A tab leads to the next stop: one of `tabs`, after them every eight average
// widths.
int32_t MovePen(const FontObject& font, int32_t x, char32_t character, std::span<const int32_t> tabs = {});

// The units of `text` that make one line of at most `width`: up to the last blank that fits, or as much as fits of a
// long word.
size_t BreakLine(const FontObject& font, std::u16string_view text, int32_t width);

}  // namespace platform
