/*
 * Breaks a rich text into lines of a given width, finds places in those lines and draws them. Lay
 * sets the scale, makes the fonts, and sends one paragraph after another to LayParagraph, which
 * chooses where lines end; AddLine then stacks them from nextTop downward. Lookups and drawing go
 * through Walk, which measures again with the same Move, so hits, marks and letters agree. They
 * need the same text that was last laid, since lines and fonts are kept by index into it.
 */
#include "platform/win/controls/RichLayout.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

#include "platform/win/Display.h"
#include "platform/win/FontObject.h"

namespace platform {

namespace {

constexpr char16_t LineBreak = 0x2028;    // ends a line, not the paragraph
constexpr int32_t TabStep = 720;          // twips, where a paragraph names no stops
constexpr int32_t UsualLetters = 13;      // pixels at 96 dots an inch, where the control's font tells no height
constexpr size_t MostFonts = 100;         // further looks are written as the first
// Leaves as much room again below the largest int32_t, so a line's height can still be added to
// such a top.
constexpr int32_t LowestPlace = 1 << 30;  // what would lie below lies there

// UTF-16 writes a character beyond 0xFFFF as a high half and a low half; measuring and breaking
// keep the two together.
constexpr bool IsHighHalf(char16_t unit) {
    return unit >= 0xD800 && unit <= 0xDBFF;
}
constexpr bool IsLowHalf(char16_t unit) {
    return unit >= 0xDC00 && unit <= 0xDFFF;
}
// Scripts that are written without blanks break anywhere.
constexpr bool MayBreakAfter(char16_t unit) {
    // The blank is not among them, because LayParagraph lets blanks hang over the edge, while
    // these signs must fit.
    return unit == u'-' || unit == u'\t' || unit == 0x2013 || unit == 0x2014 || (unit >= 0x2E80 && unit < 0xD800);
}

}  // namespace

// The widths of common letters are asked for once: a long text is measured letter by letter.
struct RichLayout::LookFont {
    // The handle is declared before the font, so it exists when FindObject looks it up. A width of
    // -1 means not asked for yet.
    explicit LookFont(const FontSpec& spec) : handle(CreateFont(spec)), font(FindObject<FontObject>(handle)) {
        widths.fill(-1);
    }
    // The destructor deletes the handle, so a copy would delete it a second time.
    LookFont(const LookFont&) = delete;
    LookFont& operator=(const LookFont&) = delete;
    ~LookFont() { DeleteObject(handle); }

    int32_t WidthAt(std::u16string_view text, size_t at) const {
        const char16_t unit = text[at];
        if (unit < widths.size()) {
            if (widths[unit] < 0) widths[unit] = font->Find(unit).advance;
            return widths[unit];
        }
        if (IsLowHalf(unit) && at > 0 && IsHighHalf(text[at - 1])) return 0;  // told by the first half
        // Two units hold any one character. A half without its partner comes here too and is
        // measured alone.
        std::u16string_view rest = text.substr(at, 2);
        return font->Find(TakeCharacter(rest)).advance;
    }

    const DrawHandle handle;
    const std::shared_ptr<FontObject> font;
    mutable std::array<int32_t, 256> widths;
};

RichLayout::RichLayout() = default;
RichLayout::~RichLayout() = default;

// At 96 dots an inch, 720 twips become 48 pixels. Sums such as left + first are formed in twips,
// so they are rounded once.
int32_t RichLayout::Pixels(int32_t twips) const {
    return static_cast<int32_t>(std::lround(twips * scale));
}

// Fills fonts in the order of text.Looks(), because the other methods index it by a run's look. It
// reads scale, which Lay must have set.
void RichLayout::MakeFonts(const RichText& text, DrawHandle ownFont) {
    FontSpec own;
    DescribeFont(ownFont, own);
    const double dotsPerInch = scale * TwipsPerInch;
    // The own font's height is taken as pixels of the display. With a display scale of 1.5, a
    // target of 144 dots an inch gives a factor of 1, and a page of 600 dots gives 600 / 144.
    const double ownScale = dotsPerInch / (96 * GetDisplayMetrics().scale);
    own.height = own.height == 0 ? -static_cast<int32_t>(std::lround(UsualLetters * dotsPerInch / 96))
                                 : static_cast<int32_t>(std::lround(own.height * ownScale));
    // Looks that differ in colour alone share a font.
    std::map<std::tuple<std::string, int32_t, int32_t, bool, bool, bool>, std::shared_ptr<LookFont>> made;
    fonts.clear();
    for (const CharacterLook& look : text.Looks()) {
        FontSpec spec = own;
        if (look.face != 0) spec.face = text.Faces()[look.face];
        // A half point is 1/144 inch: 24 of them at 96 dots an inch give 16 pixels. The lower
        // bound of 1 keeps a small size from rounding to 0.
        if (look.halfPoints != 0)
            spec.height = -std::max(1, static_cast<int32_t>(std::lround(look.halfPoints / 144.0 * dotsPerInch)));
        if (look.bold) spec.weight = 700;
        spec.italic |= look.italic;
        spec.underline |= look.underline;
        spec.strikeOut |= look.strikeOut;
        const std::tuple key(spec.face, spec.height, spec.weight, spec.italic, spec.underline, spec.strikeOut);
        // An entry is pushed here too, or later looks would no longer match their fonts. The front
        // exists, as MostFonts fonts have been made by now.
        if (made.size() >= MostFonts && !made.contains(key)) {
            fonts.push_back(fonts.front());
            continue;
        }
        std::shared_ptr<LookFont>& font = made[key];
        if (!font) font = std::make_shared<LookFont>(spec);
        fonts.push_back(font);
    }
}

// Answers where the character at `at` ends when it begins at x.
int32_t RichLayout::Move(const LookFont& font, const ParagraphLook& look, std::u16string_view text, size_t at,
                         int32_t x) const {
    if (text[at] != u'\t') return x + font.WidthAt(text, at);
    // The first stop beyond x wins, so the stops must be in ascending order.
    for (const int32_t tab : look.tabs) {
        if (Pixels(tab) > x) return Pixels(tab);
    }
    // The text behind a list's mark begins where the other lines do.
    if (look.first < 0 && Pixels(look.left) > x) return Pixels(look.left);
    // The next multiple strictly beyond x: with a step of 48, both 48 and 50 lead to 96. The bound
    // of 1 prevents a division by zero at a tiny scale.
    const int32_t step = std::max(1, Pixels(TabStep));
    return (x / step + 1) * step;
}

// Even an empty text has one paragraph and so gets one line, which IndexAt relies on.
void RichLayout::Lay(const RichText& text, int32_t width, DrawHandle font, double dotsPerInch) {
    scale = dotsPerInch / TwipsPerInch;
    MakeFonts(text, font);
    lines.clear();
    nextTop = 0;
    for (size_t paragraph = 0; paragraph < text.Paragraphs().size(); ++paragraph)
        LayParagraph(text, paragraph, width);
}

// Takes characters until one does not fit, then goes back to the last break. With letters of 10
// pixels, blanks of 5 and a room of 40, the d of "ab cd" would end at 45; the line ends behind the
// blank, at index 3, with inkEnd 20 and 20 pixels free.
void RichLayout::LayParagraph(const RichText& text, size_t paragraph, int32_t width) {
    const std::u16string& units = text.Text();
    const std::vector<TextRun>& runs = text.Runs();
    const ParagraphLook& look = text.ParagraphLooks()[text.Paragraphs()[paragraph].look];
    const bool isLast = paragraph + 1 == text.Paragraphs().size();
    const size_t next = isLast ? units.size() : text.Paragraphs()[paragraph + 1].start;
    const size_t end = isLast ? next : next - 1;  // without the line feed
    const int32_t room = width - Pixels(look.right);
    nextTop += Pixels(look.before);
    size_t start = text.Paragraphs()[paragraph].start;
    size_t run = text.RunAt(start);
    bool isFirst = true;
    // Runs at least once, so an empty paragraph has a line. A LineBreak at a paragraph's end
    // leaves an empty line behind it.
    do {
        const int32_t left = std::clamp(Pixels(look.left + (isFirst ? look.first : 0)), 0, std::max(0, room - 1));
        int32_t x = left;
        int32_t inkEnd = left;  // without blanks at the end
        size_t at = start;
        size_t lastBreak = start;
        int32_t inkAtBreak = left;
        bool isFull = false;
        bool isBroken = false;
        while (at < end && !isFull && !isBroken) {
            while (run + 1 < runs.size() && runs[run + 1].start <= at)
                ++run;
            const LookFont& font = *fonts[runs[run].look];
            const size_t runEnd = run + 1 < runs.size() ? std::min(end, runs[run + 1].start) : end;
            for (; at < runEnd; ++at) {
                const char16_t unit = units[at];
                if (unit == LineBreak) {
                    isBroken = true;
                    ++at;
                    break;
                }
                const int32_t after = Move(font, look, units, at, x);
                // A blank never fills the line, and inkEnd stays before it, so blanks at the end
                // do not count in alignment.
                if (unit == u' ') {
                    x = after;
                    lastBreak = at + 1;
                    inkAtBreak = inkEnd;
                    continue;
                }
                // A line takes its first character even when that is too wide; otherwise the loop
                // would not move on.
                if (after > room && at > start && !IsLowHalf(unit)) {
                    isFull = true;
                    break;
                }
                x = inkEnd = after;
                if (MayBreakAfter(unit)) {
                    lastBreak = at + 1;
                    inkAtBreak = inkEnd;
                }
            }
        }
        // Without a break the word is cut where it stands. The break may lie in an earlier run
        // than the overflow, hence the new lookup.
        if (isFull && lastBreak > start) {
            at = lastBreak;
            inkEnd = inkAtBreak;
            run = text.RunAt(at);
        }
        const bool isEnd = !isFull && !isBroken;
        using Align = ParagraphLook::Align;
        // Only a line that was filled is stretched; one ended by a LineBreak or by the paragraph
        // stays at the left.
        const Align align = look.align == Align::Both && !isFull ? Align::Left : look.align;
        AddLine(text, {start, isEnd ? next : at, 0, 0, 0, left, 0}, align, look.spacing, room - inkEnd);
        start = at;
        isFirst = false;
        if (isEnd) break;
    } while (true);
    nextTop = std::min(nextTop + Pixels(look.after), LowestPlace);
}

void RichLayout::AddLine(const RichText& text, RichLine line, ParagraphLook::Align align, int32_t spacing,
                         int32_t free) {
    const std::vector<TextRun>& runs = text.Runs();
    int32_t descent = 0;
    for (size_t run = text.RunAt(line.start); run < runs.size(); ++run) {
        // The second condition lets an empty line take its height from the run at its start.
        if (runs[run].start >= line.end && runs[run].start > line.start) break;
        const FontMetrics& metrics = fonts[runs[run].look]->font->metrics;
        line.ascent = std::max(line.ascent, metrics.ascent);
        descent = std::max(descent, metrics.descent);
    }
    // An ascent and descent of 20 together, at a spacing of 360, give 30. The ascent is not
    // scaled, so the extra space lies below the text.
    line.height = (line.ascent + descent) * spacing / 240;
    line.top = nextTop;
    using Align = ParagraphLook::Align;
    // Text wider than the room makes `free` negative; it then stays at its indent.
    if (align == Align::Right) line.left += std::max(0, free);
    if (align == Align::Center) line.left += std::max(0, free / 2);
    if (align == Align::Both) line.stretch = std::max(0, free);
    nextTop = std::min(nextTop + line.height, LowestPlace);
    lines.push_back(line);
}

size_t RichLayout::LineAt(int32_t y) const {
    const auto below =
        std::upper_bound(lines.begin(), lines.end(), y, [](int32_t at, const RichLine& line) { return at < line.top; });
    return below == lines.begin() ? 0 : static_cast<size_t>(below - lines.begin()) - 1;
}

// A place where one line ends and the next begins belongs to the next.
size_t RichLayout::LineOf(size_t place) const {
    const auto behind = std::upper_bound(lines.begin(), lines.end(), place,
                                         [](size_t at, const RichLine& line) { return at < line.start; });
    return behind == lines.begin() ? 0 : static_cast<size_t>(behind - lines.begin()) - 1;
}

// Goes through a line's characters without the line feed or LineBreak that ends it, and stops when
// `visit` answers false.
template <class Visit>
void RichLayout::Walk(const RichText& text, const RichLine& line, Visit&& visit) const {
    const std::u16string& units = text.Text();
    const std::vector<TextRun>& runs = text.Runs();
    const ParagraphLook& look = text.ParagraphLooks()[text.Paragraphs()[text.ParagraphAt(line.start)].look];
    size_t end = line.end;
    while (end > line.start && (units[end - 1] == u'\n' || units[end - 1] == LineBreak))
        --end;
    size_t inkEnd = end;
    while (inkEnd > line.start && units[inkEnd - 1] == u' ')
        --inkEnd;
    const auto blanks = static_cast<int32_t>(std::count(units.begin() + static_cast<ptrdiff_t>(line.start),
                                                        units.begin() + static_cast<ptrdiff_t>(inkEnd), u' '));
    int32_t passed = 0;
    int32_t x = line.left;
    size_t run = text.RunAt(line.start);
    for (size_t at = line.start; at < end; ++at) {
        while (run + 1 < runs.size() && runs[run + 1].start <= at)
            ++run;
        const LookFont& font = *fonts[runs[run].look];
        int32_t after = Move(font, look, units, at, x);
        if (line.stretch > 0 && at < inkEnd && units[at] == u' ') {
            // Differences of running totals lose no pixel to rounding: 10 over 3 blanks gives 3, 3
            // and 4. The divisor is at least 1 here, since this blank was counted.
            after += line.stretch * (passed + 1) / blanks - line.stretch * passed / blanks;
            ++passed;
        }
        if (!visit(at, font, run, x, after)) return;
        x = after;
    }
}

int32_t RichLayout::PlaceOf(const RichText& text, size_t line, size_t place) const {
    int32_t x = lines[line].left;
    Walk(text, lines[line], [&](size_t at, const LookFont&, size_t, int32_t, int32_t after) {
        if (at >= place) return false;
        x = after;
        return true;
    });
    return x;
}

// The middle of a character decides: between 10 and 20, an x of 14 answers the place before it and
// 15 the place behind it.
size_t RichLayout::IndexAt(const RichText& text, Point point) const {
    const RichLine& line = lines[LineAt(point.y)];
    size_t index = line.start;
    Walk(text, line, [&](size_t at, const LookFont&, size_t, int32_t before, int32_t after) {
        if (point.x < (before + after) / 2) return false;
        index = at + 1;
        return true;
    });
    // At the end of a line that goes on, the place before its last blank is the one that lies there.
    const bool goesOn = index == line.end && index > line.start && index < text.Text().size();
    return goesOn ? index - 1 : index;
}

// Gathers neighbouring characters of one run into a piece and writes it with one call, with all
// baselines at line.ascent.
void RichLayout::DrawLine(Canvas& canvas, const RichText& text, const RichLine& line, Point origin, Color ink,
                          bool usesColors) const {
    const std::u16string& units = text.Text();
    struct Piece {
        size_t start;
        size_t end;
        int32_t x;
        size_t run;
        const LookFont* font;
    } piece{line.start, line.start, line.left, 0, nullptr};
    const auto draw = [&] {
        if (piece.end == piece.start) return;
        const Color color = text.Looks()[text.Runs()[piece.run].look].color;
        canvas.SetValue(CanvasValue::TextColor, usesColors && color != NoColor ? color : ink);
        canvas.Select(piece.font->handle);
        canvas.Text({origin.x + piece.x, origin.y + line.ascent - piece.font->font->metrics.ascent},
                    std::u16string_view(units).substr(piece.start, piece.end - piece.start));
    };
    Walk(text, line, [&](size_t at, const LookFont& font, size_t run, int32_t before, int32_t) {
        // Tabs and stretched blanks are wider than their signs, so they are not written. They
        // leave an empty piece, which makes the next character start a new one at its own x.
        const bool leavesGap = units[at] == u'\t' || (line.stretch > 0 && units[at] == u' ');
        if (run != piece.run || !piece.font || piece.end != at || leavesGap) {
            draw();
            piece = {at, at, before, run, &font};
        }
        piece.end = leavesGap ? at : at + 1;
        return true;
    });
    draw();
}

// `last` must not exceed the number of lines. Tops count from that of `first`, so a later page
// also begins at `origin`.
void RichLayout::Draw(Canvas& canvas, const RichText& text, Point origin, size_t first, size_t last, Color ink,
                      const ShownSelection& selection) const {
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    for (size_t i = first; i < last; ++i) {
        const RichLine& line = lines[i];
        const Point place{origin.x, origin.y + line.top - lines[first].top};
        DrawLine(canvas, text, line, place, ink, true);
        // A line outside the selection gets the same place for both ends and is passed over.
        const size_t from = std::clamp(selection.start, line.start, line.end);
        const size_t to = std::clamp(selection.end, line.start, line.end);
        if (!selection.isShown || from == to) continue;
        const PixelRect mark{place.x + PlaceOf(text, i, from), place.y, place.x + PlaceOf(text, i, to),
                             place.y + line.height};
        canvas.Save();
        canvas.ClipTo(mark);
        canvas.Fill(mark, GetSystemColor(SystemColor::Highlight));
        // The whole line is written again under the clip, so its letters fall exactly on those
        // drawn before.
        DrawLine(canvas, text, line, place, GetSystemColor(SystemColor::HighlightText), false);
        canvas.Restore();
    }
}

}  // namespace platform
