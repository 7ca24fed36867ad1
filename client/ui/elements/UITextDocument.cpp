/*
 * Holds the glyphs of a text, decides where its lines break, and answers questions about lines,
 * offsets and words. An insert or erase changes the glyphs at once, but throws out only the lines
 * whose search reached the change and shifts those behind it. LayOut then walks from the top,
 * takes over kept lines that still begin at the right place and has MakeLine build the rest. Until
 * it has run, the list of lines can have gaps, so line numbers, heights and offsets need a LayOut
 * after the last change.
 */
#include "client/ui/elements/UITextDocument.h"

#include <algorithm>

namespace {

// --- where lines may break ------------------------------------------------------------------------------------------

constexpr uint16_t Blank = 1;
// A flag of its own, because a line feed forces a break behind it, while a blank only permits one.
constexpr uint16_t LineEnd = 2;
constexpr uint16_t Hyphen = 4;
constexpr uint16_t Wide = 8;      // of East-Asian scripts, which have no blanks
constexpr uint16_t Closing = 16;  // never begins a line
constexpr uint16_t Opening = 32;  // never ends one

bool IsWide(char16_t c) {
    return (c >= 0x1100 && c <= 0x11FF) || (c >= 0x3000 && c <= 0xD7AF) || (c >= 0xF900 && c <= 0xFAFF) ||
           (c >= 0xFF00 && c <= 0xFFDC);
}

uint16_t BreaksOf(char16_t c) {
    switch (c) {
        case u' ':
        case u'\t':
        case u'\r': return Blank;
        case u'\n': return LineEnd;
        case u'-': return Hyphen;
        case u'!':
        case u')':
        case u',':
        case u'.':
        case u'?': return Closing;
        case u'(': return Opening;
        case 0x3001:
        case 0x3002:
        case 0x30FC:
        case 0xFF01:
        case 0xFF09:
        case 0xFF1F:
        case 0xFF70:
        case 0xFF9E:
        case 0xFF9F: return Wide | Closing;
        case 0xFF08: return Wide | Opening;
        default: return IsWide(c) ? Wide : 0;
    }
}

// Closing and Opening veto any place but the one behind a line feed: between a hyphen and a comma
// there is no break. A blank allows one before itself, not behind; MakeLine then moves the end
// past it.
bool CanBreakBetween(uint16_t before, uint16_t after) {
    if (before & LineEnd) return true;
    const bool isPlace = after & Blank || before & Hyphen || (before | after) & Wide;
    return isPlace && !(after & Closing) && !(before & Opening);
}

// The cap keeps sums in a signed 32-bit integer: 65535 characters of 32767 pixels make 2147385345.
uint16_t Limited(uint32_t pixels) {
    return static_cast<uint16_t>(std::min<uint32_t>(pixels, UITextDocument::LargestGlyph));
}

}  // namespace

// --- characters -----------------------------------------------------------------------------------------------------

void UITextDocument::SetLimit(uint32_t maxChars, bool trimsFromTop) {
    // Text that is already longer stays until the next Insert applies the new limit.
    limit = std::min(maxChars, MostChars);
    trimFromTop = trimsFromTop;
}

wpstring UITextDocument::GetText(uint32_t begin, uint32_t end) const {
    wpstring text;
    end = std::min(end, Length());
    if (begin >= end) return text;
    char16_t* out = text.Allocate(end - begin);
    for (uint32_t i = begin; i < end; i++)
        *out++ = CharacterAt(i);
    return text;
}

uint32_t UITextDocument::Insert(uint32_t at, std::u16string_view text, const UITextStyle& style) {
    at = std::min(at, Length());
    if (text.empty() || limit == 0) return at;
    const size_t wanted = Length() + text.size();
    auto tooMany = static_cast<uint32_t>(wanted > limit ? wanted - limit : 0);
    // With limit 10, a full text and 5 characters put in at 2, tooMany is 5. The 2 old characters
    // before the place go, then the first 3 new ones, which leaves 2 new and 8 old. The place
    // moves along, so the answer counts in the shortened text.
    if (trimFromTop) {
        // As if each character came alone: what lies before it goes first, new ones too.
        const uint32_t before = std::min(tooMany, at);
        Erase(0, before);
        at -= before;
        tooMany -= before;
        // One new character is kept back from the trimming; if there is still too much, old
        // characters behind the place make room.
        const uint32_t ofNew = std::min(tooMany, static_cast<uint32_t>(text.size()) - 1);
        text.remove_prefix(ofNew);
        Erase(at, at + tooMany - ofNew);
    } else {
        text = text.substr(0, text.size() - std::min<size_t>(tooMany, text.size()));
        if (text.empty()) return at;
    }

    // This may renumber the styles of the glyphs already there, so the index is fetched before the
    // new glyphs are written.
    const uint16_t styleIndex = FindStyle(style);
    const auto count = static_cast<uint32_t>(text.size());
    auto glyph = glyphs.insert(glyphs.begin() + first + at, count, UIGlyph{});
    for (const char16_t c : text) {
        const uint32_t advance = c == u'\n' ? 1 : style.font ? style.font->GlyphWidth(c) : 0;
        *glyph++ = {c, Limited(advance), styleIndex, BreaksOf(c)};
    }

    // A line that begins exactly at the place is only shifted, since its own characters stay the
    // same. The last line has looked one past the end, so appending spoils it as well.
    std::erase_if(lines, [at](const UITextLine& line) { return line.start < at && at < line.seen; });
    for (auto line = lines.rbegin(); line != lines.rend() && line->start >= at; ++line) {
        line->start += count;
        line->end += count;
        line->seen += count;
    }
    return at + count;
}

void UITextDocument::Erase(uint32_t begin, uint32_t end) {
    end = std::min(end, Length());
    if (begin >= end) return;
    const uint32_t count = end - begin;
    if (begin == 0) {
        first += count;
        // Trimming at the top mostly just moves "first"; the rest is copied down only once more
        // than half of the array is dead, which keeps a log that loses a little at a time cheap.
        if (first > glyphs.size() / 2) {
            glyphs.erase(glyphs.begin(), glyphs.begin() + first);
            first = 0;
        }
    } else {
        const auto from = glyphs.begin() + first + begin;
        glyphs.erase(from, from + count);
    }

    std::erase_if(lines, [begin, end](const UITextLine& line) { return line.start < end && begin < line.seen; });
    for (auto line = lines.rbegin(); line != lines.rend() && line->start >= end; ++line) {
        line->start -= count;
        line->end -= count;
        line->seen -= count;
    }
}

void UITextDocument::Clear() {
    glyphs.clear();
    first = 0;
    styles.clear();
    lines.clear();
}

uint16_t UITextDocument::FindStyle(const UITextStyle& style) {
    constexpr size_t Many = 1024;
    // Searched from the back, so the styles added last are found first.
    const auto found =
        std::find_if(styles.rbegin(), styles.rend(), [&style](const StyleEntry& each) { return each.style == style; });
    if (found != styles.rend()) return static_cast<uint16_t>(styles.rend() - found - 1);
    // Packing walks over all glyphs, so it waits until the table would have to grow anyway.
    if (styles.size() >= Many && styles.size() == styles.capacity()) DropUnusedStyles();
    styles.push_back({style, style.font ? Limited(style.font->GlyphHeight()) : 0});
    return static_cast<uint16_t>(styles.size() - 1);
}

// There are never more styles than characters.
void UITextDocument::DropUnusedStyles() {
    constexpr uint16_t Unused = 0xFFFF;
    // Maps old places to new ones in order of first use: glyphs with styles 5, 5, 2 get 0, 0, 1.
    // Trimmed glyphs before "first" keep stale numbers, which nothing reads.
    std::vector<uint16_t> places(styles.size(), Unused);
    std::vector<StyleEntry> used;
    for (size_t i = first; i < glyphs.size(); i++) {
        uint16_t& place = places[glyphs[i].style];
        if (place == Unused) {
            place = static_cast<uint16_t>(used.size());
            used.push_back(styles[glyphs[i].style]);
        }
        glyphs[i].style = place;
    }
    styles = std::move(used);
}

// --- lines ----------------------------------------------------------------------------------------------------------

// A word that is wider than the room is never cut. The blank at which a line breaks ends it and takes no room, so the
// next one begins with a word; only what is seen makes a line too long.
UITextLine UITextDocument::MakeLine(uint32_t start) const {
    const UIGlyph* const text = glyphs.data() + first;
    const uint32_t length = Length();
    // An end equal to the start means that no place to break has been found yet.
    UITextLine line{.start = start, .end = start};
    int32_t width = 0, seenWidth = 0, height = 0;
    // No 16-bit style number equals this one, so the first glyph always sets the height.
    uint32_t before = 0, style = MostChars + 1;
    for (uint32_t i = start; i < length; i++) {
        const UIGlyph& glyph = text[i];
        const bool isSeen = !(glyph.breaks & (Blank | LineEnd));
        // Each place to break is noted as the end so far, with the size of what lies before it.
        // With glyphs of 10 pixels and a room of 40, "ab cd" notes end 3 and width 20 at the
        // blank; "d" reaches 50, and the line returns with that end.
        if ((before | glyph.breaks) && i > start && !format.isOneLine && CanBreakBetween(before, glyph.breaks)) {
            const bool isNewLine = before & LineEnd;
            line.end = glyph.breaks & Blank && !isNewLine ? i + 1 : i;
            // Blanks at the end count only as far as the room goes.
            line.width = std::max(seenWidth, std::min(width, format.width));
            line.height = height;
            line.seen = i + 1;
            if (isNewLine) return line;
        }
        width += glyph.advance;
        if (isSeen) {
            seenWidth = width;
            // Without an earlier place to break, the search runs on, so the width can exceed the
            // room.
            if (width > format.width && line.end > start) {
                line.seen = i + 1;
                return line;
            }
        }
        if (glyph.style != style) {
            style = glyph.style;
            height = std::max(height, styles[style].height);
        }
        before = glyph.breaks;
    }
    line.end = length;
    line.width = format.isOneLine ? width : std::max(seenWidth, std::min(width, format.width));
    line.height = start == length ? format.emptyLineHeight : height;
    // One past the end, so that Insert at the end finds this line dependent on it.
    line.seen = length + 1;
    return line;
}

void UITextDocument::LayOut(const Format& newFormat) {
    if (format != newFormat) lines.clear();
    format = newFormat;
    const uint32_t length = Length();
    const bool opensLastLine =
        format.emptyLineHeight > 0 && !format.isOneLine && length > 0 && CharacterAt(length - 1) == u'\n';
    // The old lines become the source to copy from, and both arrays keep their memory.
    std::swap(lines, spare);
    lines.clear();
    widest = 0;
    int32_t top = 0;
    auto old = spare.begin();
    // An empty text still gets one line. For a text that ends with a line feed, the loop goes on
    // until a line begins at the very end.
    for (uint32_t start = 0; lines.empty() || start < length || (opensLastLine && lines.back().start < length);) {
        // Both lists are ordered by start, so one pass is enough; old lines at which no new line
        // begins are passed over.
        while (old != spare.end() && old->start < start)
            ++old;
        const bool stands = old != spare.end() && old->start == start;
        UITextLine& line = lines.emplace_back(stands ? *old : MakeLine(start));
        // Set for kept lines too, since lines above them may have come, gone or changed height.
        line.top = top;
        top += line.height;
        widest = std::max(widest, line.width);
        start = line.end;
    }
}

// An index at a break belongs to the line that begins there. Without lines the answer is 0, so a
// caller has to check before using it as an index.
uint32_t UITextDocument::LineOf(uint32_t index) const {
    const auto behind = std::partition_point(lines.begin(), lines.end(),
                                             [index](const UITextLine& line) { return line.start <= index; });
    return behind == lines.begin() ? 0 : static_cast<uint32_t>(behind - lines.begin() - 1);
}

uint32_t UITextDocument::LineAtHeight(int32_t y) const {
    const auto found = std::partition_point(lines.begin(), lines.end(),
                                            [y](const UITextLine& line) { return line.top + line.height <= y; });
    const auto place = static_cast<uint32_t>(found - lines.begin());
    return found == lines.end() && place > 0 ? place - 1 : place;
}

int32_t UITextDocument::OffsetInLine(uint32_t index) const {
    int32_t offset = 0;
    if (lines.empty()) return offset;
    for (uint32_t i = lines[LineOf(index)].start; i < std::min(index, Length()); i++)
        offset += AdvanceAt(i);
    return offset;
}

// --- words ----------------------------------------------------------------------------------------------------------

bool UITextDocument::IsBlank(uint32_t index) const {
    return At(index).breaks & (Blank | LineEnd);
}

// Skips blanks first, then the word: in "ab cd", 5 leads to 3 and 3 to 0. A hyphen does not part
// words here, though a line may break behind it.
uint32_t UITextDocument::WordBefore(uint32_t index) const {
    index = std::min(index, Length());
    while (index > 0 && IsBlank(index - 1))
        index--;
    while (index > 0 && !IsBlank(index - 1))
        index--;
    return index;
}

// The other order, word first and then blanks, so it stops where the next word begins: in "ab cd",
// 0 leads to 3.
uint32_t UITextDocument::WordAfter(uint32_t index) const {
    const uint32_t length = Length();
    while (index < length && !IsBlank(index))
        index++;
    while (index < length && IsBlank(index))
        index++;
    return index;
}
