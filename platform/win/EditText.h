#pragma once

// The text of an edit field: what is selected, what can be undone, and how it breaks into lines.
//
// Places are indexes of 16-bit units and never lie within a surrogate pair or a line break. Lines cover the text
// without a gap: each begins where the one before it ended, its break included.

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "platform/win/FontObject.h"

namespace platform {

struct EditLine {
    size_t start = 0;
    size_t length = 0;  // without the line break
};

class EditText {
public:
    const std::u16string& Text() const { return text; }
    size_t Caret() const { return caret; }
    size_t SelectionStart() const { return std::min(anchor, caret); }
    size_t SelectionEnd() const { return std::max(anchor, caret); }
    bool HasSelection() const { return anchor != caret; }
    std::u16string Selected() const { return text.substr(SelectionStart(), SelectionEnd() - SelectionStart()); }

    void Set(std::u16string newText);
    void Select(size_t from, size_t to);  // the caret stands at `to`
    void MoveCaret(size_t to, bool extend) { Select(extend ? anchor : to, to); }
    // Puts a text in the place of the selection. Typed letters that follow each other are undone together.
    void Replace(std::u16string_view with, bool canUndo, bool isTyping = false);
    bool CanUndo() const { return hasUndo; }
    void ForgetUndo() { hasUndo = false; }
    void Undo();  // a second one does again what the first undid

    // Whether a place lies within a surrogate pair or a line break.
    static bool IsInside(std::u16string_view text, size_t place);
    size_t Next(size_t place) const;
    size_t Previous(size_t place) const;
    size_t NextWord(size_t place) const;
    size_t PreviousWord(size_t place) const;
    std::pair<size_t, size_t> WordAround(size_t place) const;

    // `width` 0: lines end at line breaks only. `oneLine` knows no line breaks either.
    void Layout(const FontObject& font, int32_t width, bool oneLine);
    const std::vector<EditLine>& Lines() const { return lines; }
    size_t LineOf(size_t place) const;
    // The last place that belongs to a line. Where the text has been wrapped, its end is the next one's beginning.
    size_t LastPlaceIn(size_t line) const;
    std::u16string_view LineText(size_t line) const {
        return std::u16string_view(text).substr(lines[line].start, lines[line].length);
    }

private:
    struct Earlier {
        std::u16string text;
        size_t anchor = 0;
        size_t caret = 0;
    };

    std::u16string text;
    size_t anchor = 0;
    size_t caret = 0;
    Earlier undo;
    bool hasUndo = false;
    bool wasTyping = false;
    std::vector<EditLine> lines{EditLine{}};
};

}  // namespace platform
