#pragma once

// A rich text as lines on a page of some width: where each line lies, what is drawn there, and which character is
// where. It keeps the places, not the text; lay it out again when the text, the width or the font has changed.

#include <memory>
#include <vector>

#include "platform/win/Geometry.h"
#include "platform/win/controls/RichText.h"

namespace platform {

struct FontObject;

constexpr double TwipsPerInch = 1440;

struct RichLine {
    size_t start;
    size_t end;  // with the blanks and the line feed that end it
    int32_t top;
    int32_t height;
    int32_t ascent;
    int32_t left;
    int32_t stretch;  // pixels that its blanks share, where both edges are straight
};

struct ShownSelection {
    size_t start = 0;
    size_t end = 0;
    bool isShown = false;
};

class RichLayout {
public:
    RichLayout();
    ~RichLayout();

    // `font` is the control's own. Lengths of the text grow with `dotsPerInch`.
    void Lay(const RichText& text, int32_t width, DrawHandle font, double dotsPerInch);

    const std::vector<RichLine>& Lines() const { return lines; }
    int32_t Height() const { return lines.empty() ? 0 : lines.back().top + lines.back().height; }
    size_t LineAt(int32_t y) const;  // the nearest one
    size_t LineOf(size_t place) const;
    int32_t PlaceOf(const RichText& text, size_t line, size_t place) const;  // from the left
    size_t IndexAt(const RichText& text, Point point) const;

    // Lines from `first` to before `last`, with the first line's top at `origin`.
    void Draw(Canvas& canvas, const RichText& text, Point origin, size_t first, size_t last, Color ink,
              const ShownSelection& selection = {}) const;

private:
    struct LookFont;

    void MakeFonts(const RichText& text, DrawHandle ownFont);
    void LayParagraph(const RichText& text, size_t paragraph, int32_t width);
    // Sets where the line lies, from how wide its text is and how wide it could be.
    void AddLine(const RichText& text, RichLine line, ParagraphLook::Align align, int32_t spacing, int32_t free);
    int32_t Pixels(int32_t twips) const;
    int32_t Move(const LookFont& font, const ParagraphLook& look, std::u16string_view text, size_t at, int32_t x) const;
    // Calls `visit` with each character's place in the text, its font, and where it begins and ends.
    template <class Visit>
    void Walk(const RichText& text, const RichLine& line, Visit&& visit) const;
    void DrawLine(Canvas& canvas, const RichText& text, const RichLine& line, Point origin, Color ink,
                  bool usesColors) const;

    std::vector<std::shared_ptr<LookFont>> fonts;  // one for each look
    std::vector<RichLine> lines;
    double scale = 1;  // dots per twip
    int32_t nextTop = 0;
};

}  // namespace platform
