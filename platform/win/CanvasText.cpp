/*
 * Measures and draws text with the selected font. Text is the base: it places one run by the
 * alignment value, paints the background if that is opaque, then blends the glyphs and adds lines.
 * LayTabbed splits at tabs and calls it for each piece that is not empty, or only measures.
 * DrawText removes the "&" marks, splits the text into lines and places each through LayTabbed
 * within saved settings. Glyphs are written straight to the surface, so Text applies the clip and
 * widens `touched` itself.
 */
#include <string>

#include "platform/win/CanvasState.h"

namespace platform {

namespace {

constexpr uint32_t AlignRight = 2;
constexpr uint32_t AlignCenter = 6;
constexpr uint32_t AlignBottom = 8;
constexpr uint32_t AlignBaseLine = 24;

// Draws where `canvas` is given, and answers the width. Tabs lead to the next stop.
int32_t LayTabbed(Canvas* canvas, const FontObject& font, Point at, std::u16string_view text,
                  std::span<const int32_t> tabs) {
    int32_t x = 0;
    while (true) {
        // Without a further tab this is npos, so substr takes the whole rest and the loop ends
        // after it. `x` counts from `at`, which makes the result a width.
        const size_t tab = text.find(u'\t');
        const std::u16string_view piece = text.substr(0, tab);
        if (canvas && !piece.empty()) canvas->Text(at + Point{x, 0}, piece);
        x += font.Width(piece);
        if (tab == text.npos) return x;
        x = MovePen(font, x, U'\t', tabs);
        text.remove_prefix(tab + 1);
    }
}

struct TextLine {
    std::u16string_view text;
    size_t start;  // in the whole text
};

// Text without its "&" marks, and the last marked letter.
struct PlainText {
    std::u16string text;
    size_t marked = std::u16string::npos;

    PlainText(std::u16string_view source, bool hasMarks) {
        for (size_t i = 0; i < source.size(); ++i) {
            // "&File" becomes "File" with mark 0, "a&&b" becomes "a&b" without a mark, and a lone
            // "&" at the end is dropped.
            if (hasMarks && source[i] == u'&') {
                if (++i == source.size()) break;
                if (source[i] != u'&') marked = text.size();
            }
            text += source[i];
        }
    }
};

// The lines are views into `text`, so that text must outlive them.
std::vector<TextLine> SplitLines(const FontObject& font, std::u16string_view text, int32_t width, uint32_t flags) {
    if (flags & draw_text::SingleLine) return {{text, 0}};
    std::vector<TextLine> lines;
    size_t start = 0;
    while (true) {
        const size_t end = std::min(text.find(u'\n', start), text.size());
        std::u16string_view paragraph = text.substr(start, end - start);
        // Lets a line that ends in "\r\n" look the same as one that ends in "\n".
        if (paragraph.ends_with(u'\r')) paragraph.remove_suffix(1);
        // Runs at least once, so an empty paragraph still gives a line: "a\n\nb" has three lines
        // and "a\n" two. BreakLine must take at least one character from a paragraph that is not
        // empty, or this would not end.
        do {
            const size_t length = flags & draw_text::WordBreak ? BreakLine(font, paragraph, width) : paragraph.size();
            lines.push_back({paragraph.substr(0, length), static_cast<size_t>(paragraph.data() - text.data())});
            paragraph.remove_prefix(length);
        } while (!paragraph.empty());
        if (end == text.size()) return lines;
        start = end + 1;
    }
}

int32_t WidthWithoutEndBlanks(const FontObject& font, std::u16string_view text) {
    // A blank left at the end by word wrapping would push centred and right-aligned lines to the
    // left. Text of blanks alone has width 0.
    const size_t last = text.find_last_not_of(u' ');
    return LayTabbed(nullptr, font, {}, text.substr(0, last == text.npos ? 0 : last + 1), {});
}

void DrawGlyph(Surface& surface, const PixelRect& part, Point corner, const Glyph& glyph, uint32_t pixel) {
    const PixelRect common = Intersect(part, PixelRect::Of(corner, glyph.size));
    for (int32_t y = common.top; y < common.bottom; ++y) {
        uint32_t* const row = surface.Row(y);
        // Shifted back by corner.x so that the surface's x can be the index. With the corner at
        // (100,50) and a glyph 8 wide, row 52 starts at 16 - 100, and cover[103] is byte 19.
        const uint8_t* const cover = glyph.cover.data() + (y - corner.y) * glyph.size.width - corner.x;
        for (int32_t x = common.left; x < common.right; ++x) {
            if (cover[x] != 0) row[x] = Blend(row[x], pixel, cover[x]);
        }
    }
}

}  // namespace

FontMetrics Canvas::Metrics() const {
    return state->now.fontObject->metrics;
}

Size Canvas::TextExtent(std::u16string_view text) const {
    const FontObject& font = *state->now.fontObject;
    return {font.Width(text), font.metrics.height};
}

size_t Canvas::TextFit(std::u16string_view text, int32_t width) const {
    std::u16string_view rest = text;
    while (!rest.empty()) {
        const size_t before = rest.size();
        width -= state->now.fontObject->Find(TakeCharacter(rest)).advance;
        // The answer counts code units up to the last whole character that fits. Three characters
        // 5 wide in a width of 12 leave 7, 2 and -3, so the first two fit.
        if (width < 0) return text.size() - before;
    }
    return text.size();
}

void Canvas::Text(Point at, std::u16string_view text) {
    const FontObject& font = *state->now.fontObject;
    const uint32_t align = state->Value(CanvasValue::TextAlign);
    const int32_t width = font.Width(text);
    // The centre value contains the bit for right, and the base line value the bit for bottom. The
    // wider values must therefore be tested first and as a whole.
    if ((align & AlignCenter) == AlignCenter) {
        at.x -= width / 2;
    } else if (align & AlignRight) {
        at.x -= width;
    }
    if ((align & AlignBaseLine) == AlignBaseLine) {
        at.y -= font.metrics.ascent;
    } else if (align & AlignBottom) {
        at.y -= font.metrics.height;
    }
    const PixelRect box = PixelRect::Of(at, {width, font.metrics.height});
    const Color color = state->Value(CanvasValue::TextColor);
    if (state->Value(CanvasValue::BackMode) == Opaque) Fill(box, state->Value(CanvasValue::BackColor));
    if (state->target.surface) {
        // The pen stands on the base line in surface pixels, whereas `at` and `box` stay in canvas
        // coordinates for Fill, which adds the shift itself.
        Point pen = Point{at.x, at.y + font.metrics.ascent} + state->Shift();
        while (!text.empty()) {
            const Glyph& glyph = font.Find(TakeCharacter(text));
            const PixelRect place = PixelRect::Of(pen + glyph.offset, glyph.size);
            for (const PixelRect& part : state->now.clip.Parts()) {
                if (Intersect(part, place).IsEmpty()) continue;
                DrawGlyph(*state->target.surface, part, place.Corner(), glyph, ToPixel(color));
                state->touched = Around(state->touched, Intersect(part, place));
            }
            pen.x += glyph.advance;
        }
    }
    // A sixteenth of the height and at least one pixel: a height of 32 gives 2, and 20 gives 1.
    const int32_t thick = std::max(1, font.metrics.height / 16);
    const int32_t base = at.y + font.metrics.ascent;
    if (font.spec.underline) Fill({box.left, base + thick, box.right, base + 2 * thick}, color);
    if (font.spec.strikeOut)
        Fill({box.left, base - font.metrics.ascent / 3, box.right, base - font.metrics.ascent / 3 + thick}, color);
}

Size Canvas::TabbedText(Point at, std::u16string_view text, std::span<const int32_t> tabs) {
    const FontObject& font = *state->now.fontObject;
    return {LayTabbed(this, font, at, text, tabs), font.metrics.height};
}

int32_t Canvas::DrawText(std::u16string_view source, PixelRect& rect, uint32_t flags) {
    const FontObject& font = *state->now.fontObject;
    const PlainText plain(source, !(flags & draw_text::NoPrefix));
    const std::vector<TextLine> lines = SplitLines(font, plain.text, rect.Width(), flags);
    const int32_t lineHeight = font.metrics.height;
    const int32_t height = lineHeight * static_cast<int32_t>(lines.size());

    // Measuring draws nothing and changes only the right and bottom of `rect`. The old width still
    // decides where words wrap, as the lines are already split.
    if (flags & draw_text::Measure) {
        int32_t width = 0;
        for (const TextLine& line : lines)
            width = std::max(width, WidthWithoutEndBlanks(font, line.text));
        rect.right = rect.left + width;
        rect.bottom = rect.top + height;
        return height;
    }
    // Protects the caller's clip and alignment, which are changed below; no path may leave before
    // the Restore at the end.
    Save();
    if (!(flags & draw_text::NoClip)) ClipTo(rect);
    // The places are worked out here from left and top. Any other alignment would make Text shift
    // each piece once more.
    SetValue(CanvasValue::TextAlign, 0);
    int32_t y = rect.top;
    // Middle and Bottom have an effect on a single line only; several lines start at the top.
    if (flags & draw_text::SingleLine) {
        if (flags & draw_text::Middle) y += (rect.Height() - height) / 2;
        if (flags & draw_text::Bottom) y = rect.bottom - height;
    }
    for (const TextLine& line : lines) {
        std::u16string text(line.text);
        int32_t width = WidthWithoutEndBlanks(font, text);
        if ((flags & draw_text::EndEllipsis) && width > rect.Width()) {
            const std::u16string dots = u"\u2026";
            // Room for the dots is taken off first: in a width of 50 with dots 8 wide, the text
            // gets 42. The width is measured anew because Center and Right need that of the
            // shortened text.
            text = text.substr(0, TextFit(text, rect.Width() - font.Width(dots))) + dots;
            width = font.Width(text);
        }
        int32_t x = rect.left;
        if (flags & draw_text::Center) x += (rect.Width() - width) / 2;
        if (flags & draw_text::Right) x = rect.right - width;
        LayTabbed(this, font, {x, y}, text, {});
        // `marked` counts in the whole text, so the line's start is taken off: mark 7 in a line
        // that starts at 5 is its letter 2.
        const size_t marked = plain.marked - line.start;  // wraps to something large when it is before the line
        if (plain.marked != plain.text.npos && marked < text.size() && !(flags & draw_text::HidePrefix)) {
            const int32_t left = x + font.Width(std::u16string_view(text).substr(0, marked));
            const int32_t right = left + font.Width(std::u16string_view(text).substr(marked, 1));
            const int32_t base = y + font.metrics.ascent + 1;
            Fill({left, base, right, base + std::max(1, lineHeight / 16)}, state->Value(CanvasValue::TextColor));
        }
        y += lineHeight;
    }
    Restore();
    // The height of all lines, even when they reach beyond `rect`.
    return height;
}

}  // namespace platform
