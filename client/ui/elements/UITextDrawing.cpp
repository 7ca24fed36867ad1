// How a text is drawn: only lines and letters that the piece touches.

#include <algorithm>

#include "client/input/ImeSupport.h"
#include "client/render/Surface.h"
#include "client/ui/elements/UIText.h"

// DrawOverlay reads the lines without laying them out, so that has to be done here, before the
// pieces are drawn.
void UIText::OnDrawStart() {
    UIElement::OnDrawStart();
    LayOutText();
}

void UIText::DrawOverlay(const UIDrawPart& part) {
    constexpr int32_t Outline = 1;
    UIElement::DrawOverlay(part);
    if (document.Lines().empty()) return;
    SurfaceRect target = part.Target();
    const platform::Point corner = part.CornerInTarget();
    // Turns the piece's upper edge into a height within the text, less one row, because the
    // outline of a line just above still reaches into the piece. With corner.y -100, a top margin
    // of 4 and no scroll it asks for height 95.
    const auto first = document.Lines().begin() + document.LineAtHeight(scroll.y - margins.top - corner.y - Outline);
    // Relies on the lines being in order downwards: the first whose outline starts below the piece
    // ends the drawing.
    const auto last = std::find_if(first, document.Lines().end(), [&](const UITextLine& line) {
        return LinePlace(line).y + corner.y - Outline >= part.clip.Height();
    });
    // When the surface cannot be locked, the selection and the caret are left out as well.
    if (!target.Lock(false)) return;
    for (auto line = first; line != last; ++line) {
        DrawLine(target, *line, LinePlace(*line) + corner, true);
        DrawLine(target, *line, LinePlace(*line) + corner, false);
    }
    target.Unlock();
    for (auto line = first; line != last && !selection.IsEmpty(); ++line) {
        const platform::PixelRect selected = PartOf(*line, selection.First(), selection.Last()) + corner;
        if (!selected.IsEmpty()) target.SetMaskBits(selected, part.picture.Format().masks[3]);
    }
    if (!isEditable || !IsActive()) return;
    if (isCaretVisible) target.FillRect(style.color, CaretRect() + corner);
    // What an input method still composes is underlined.
    const ImeSupport::Composed composed = ImeSupport::GetComposed();
    // The caret stands inside what is composed, so the beginning lies composed.cursor characters
    // before it, but never before 0, where the unsigned index would wrap. With caret 12, cursor 3
    // and length 5, characters 9 to 13 are underlined.
    const uint32_t begin = caret - std::min(caret, static_cast<uint32_t>(composed.cursor));
    for (auto line = first; line != last && composed.length > 0; ++line) {
        platform::PixelRect under = PartOf(*line, begin, begin + static_cast<uint32_t>(composed.length)) + corner;
        // This gives even an empty rectangle a height of one, so the test below has to ask for the
        // width.
        under.top = under.bottom - 1;
        if (under.Width() > 0) target.FillRect(style.color, under);
    }
}

// The outlines come first, so that no letter's darkens another one.
void UIText::DrawLine(SurfaceRect& target, const UITextLine& line, platform::Point place, bool isOutline) const {
    constexpr RGBAColor Black{0, 0, 0, 1};
    const auto width = static_cast<int32_t>(target.Width());
    int32_t x = place.x, moved = 0;
    // A letter that starts exactly at the width is still visited, since its outline begins one
    // pixel further left.
    for (uint32_t i = line.start; i < line.end && x <= width; i++) {
        const char16_t character = document.CharacterAt(i);
        const UITextStyle& look = document.StyleAt(i);
        const int32_t left = x;
        x += document.AdvanceAt(i);
        // x is already the right end of this character here. At 0 the letter itself is out of
        // sight, but its outline may fill column 0.
        if (x < 0 || character == u'\n' || character == u' ' || (isOutline && !look.isOutlined)) continue;
        if (!isOutline) {
            target.DrawGlyph(left, place.y, *look.font, character, look.color, SurfaceRect::BlendAlpha, moved);
            continue;
        }
        for (const int32_t dy : {-1, 0, 1}) {
            for (const int32_t dx : {-1, 0, 1}) {
                if (dx || dy) target.DrawGlyph(left + dx, place.y + dy, *look.font, character, Black, 0, moved);
            }
        }
    }
}

// Where the line has characters of that range; empty when it has none.
platform::PixelRect UIText::PartOf(const UITextLine& line, uint32_t begin, uint32_t end) const {
    // Both ranges exclude their end, so a range that only touches the line gives an empty
    // rectangle.
    begin = std::max(begin, line.start);
    end = std::min(end, line.end);
    if (begin >= end) return {};
    const platform::Point place = LinePlace(line);
    const int32_t left = place.x + document.OffsetInLine(begin);
    int32_t right = left;
    for (uint32_t i = begin; i < end; i++)
        right += document.AdvanceAt(i);
    return {left, place.y, right, place.y + line.height};
}

// One pixel wide and told from the element's corner; callers add the piece's corner or the screen
// place. Empty as long as there are no lines.
platform::PixelRect UIText::CaretRect() const {
    if (document.Lines().empty()) return {};
    const UITextLine& line = document.Lines()[document.LineOf(caret)];
    const platform::Point place = LinePlace(line) + platform::Point{document.OffsetInLine(caret), 0};
    return platform::PixelRect::Of(place, {1, line.height});
}
