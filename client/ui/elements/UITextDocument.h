#pragma once

// The characters of a text, each with its font and colour, and the lines into which they break.
//
// The characters lie one behind another in an array, 8 bytes each; what many of them share stands once in a table of
// styles. What a line holds follows from the character at which it begins and from those behind, as far as the search
// for its end looked. So a change spoils only the lines that looked at it, and the next layout takes all others as they
// are: a log of chat that loses a line at its top and gets one at its end costs two lines.

#include <cstdint>
#include <string_view>
#include <vector>

#include "client/render/Font.h"
#include "core/PString.h"
#include "core/math/RGBAColor.h"

struct UITextStyle {
    RefHandle<Font> font;
    RGBAColor color;
    bool isOutlined = false;

    friend bool operator==(const UITextStyle&, const UITextStyle&) = default;
};

struct UIGlyph {
    char16_t character;
    uint16_t advance;
    uint16_t style;   // its place in the table
    uint16_t breaks;  // what it means for the breaking of lines
};

struct UITextLine {
    uint32_t start = 0;  // its first character
    uint32_t end = 0;    // the first one behind it
    uint32_t seen = 0;   // the first one that it does not depend on; behind the text for a line that ends with it
    int32_t width = 0;
    int32_t height = 0;
    int32_t top = 0;
};

class UITextDocument {
public:
    // Sums over all characters fit into 32 bits.
    static constexpr uint32_t MostChars = 65535;
    static constexpr int32_t LargestGlyph = 32767;

    struct Format {
        int32_t width = 0;  // where lines break
        bool isOneLine = false;
        // Of a line without characters. With a height there is such a line behind a line feed that ends the text, for
        // the caret; without one there is not.
        int32_t emptyLineHeight = 0;

        friend bool operator==(const Format&, const Format&) = default;
    };

    // When it is full, the oldest characters go or, without trimming, the new ones do not come in.
    void SetLimit(uint32_t maxChars, bool trimsFromTop);
    bool TrimsFromTop() const { return trimFromTop; }
    uint32_t Limit() const { return limit; }

    uint32_t Length() const { return static_cast<uint32_t>(glyphs.size()) - first; }
    char16_t CharacterAt(uint32_t index) const { return At(index).character; }
    int32_t AdvanceAt(uint32_t index) const { return At(index).advance; }
    const UITextStyle& StyleAt(uint32_t index) const { return styles[At(index).style].style; }
    wpstring GetText(uint32_t begin, uint32_t end) const;
    wpstring GetText() const { return GetText(0, Length()); }

    // Answers the place behind the new text.
    uint32_t Insert(uint32_t at, std::u16string_view text, const UITextStyle& style);
    void Erase(uint32_t begin, uint32_t end);
    void Clear();

    void LayOut(const Format& format);
    // Of the last layout. There is always a line then.
    const std::vector<UITextLine>& Lines() const { return lines; }
    int32_t Width() const { return widest; }
    int32_t Height() const { return lines.empty() ? 0 : lines.back().top + lines.back().height; }
    // The line that holds the character, or the end of the text.
    uint32_t LineOf(uint32_t index) const;
    // The line at that distance from the top; the first one above the text, the last one below.
    uint32_t LineAtHeight(int32_t y) const;
    // The advances from the beginning of its line.
    int32_t OffsetInLine(uint32_t index) const;

    // Where the caret goes by words, which blanks and line feeds part.
    uint32_t WordBefore(uint32_t index) const;
    uint32_t WordAfter(uint32_t index) const;

private:
    struct StyleEntry {
        UITextStyle style;
        int32_t height;
    };

    const UIGlyph& At(uint32_t index) const { return glyphs[first + index]; }
    uint16_t FindStyle(const UITextStyle& style);
    void DropUnusedStyles();
    UITextLine MakeLine(uint32_t start) const;
    bool IsBlank(uint32_t index) const;

    std::vector<UIGlyph> glyphs;
    uint32_t first = 0;  // what was trimmed from the top lies before, until it is worth moving the rest
    std::vector<StyleEntry> styles;
    uint32_t limit = MostChars;
    bool trimFromTop = false;

    Format format;
    std::vector<UITextLine> lines;  // after a change only those that it did not spoil, in order
    std::vector<UITextLine> spare;
    int32_t widest = 0;
};
