/*
 * Holds the text of an edit field with its anchor and caret, and answers where places, words and
 * lines begin and end. Changes go through Set, Replace and Undo, which leave `lines` as it was, so
 * Layout has to run again before LineOf, LastPlaceIn or LineText fit the new text. Replace keeps
 * one earlier state, and `wasTyping` lets a run of typed letters share it.
 */
#include "platform/win/EditText.h"

#include <utility>

#include "platform/Text.h"

namespace platform {

namespace {

enum class UnitKind : uint8_t { Blank, Sign, Letter };
UnitKind KindOf(char16_t unit) {
    if (IsSpace(unit)) return UnitKind::Blank;
    return IsPunctuation(unit) ? UnitKind::Sign : UnitKind::Letter;
}

}  // namespace

// The two ends of the text count as sound, which also keeps both reads in range. In "a\r\nb" place
// 2 is inside, places 1 and 3 are not.
bool EditText::IsInside(std::u16string_view text, size_t place) {
    if (place == 0 || place >= text.size()) return false;
    const char16_t before = text[place - 1];
    const char16_t after = text[place];
    const bool inPair = before >= 0xD800 && before <= 0xDBFF && after >= 0xDC00 && after <= 0xDFFF;
    return inPair || (before == u'\r' && after == u'\n');
}

void EditText::Set(std::u16string newText) {
    text = std::move(newText);
    anchor = caret = 0;
    hasUndo = wasTyping = false;
}

void EditText::Select(size_t from, size_t to) {
    // Clamps first, then steps back by one, which is enough because a pair or a break has two
    // units: 2 in "a\r\nb" becomes 1.
    const auto sound = [&](size_t place) {
        place = std::min(place, text.size());
        return IsInside(text, place) ? place - 1 : place;
    };
    anchor = sound(from);
    caret = sound(to);
    // A typed letter after this starts an undo step of its own.
    wasTyping = false;
}

void EditText::Replace(std::u16string_view with, bool canUndo, bool isTyping) {
    const bool continues = isTyping && wasTyping && !HasSelection();
    // Taken before the text changes. Within a run of typing the state from before its first letter
    // stays, so one Undo removes the whole run.
    if (canUndo && !continues) undo = {text, anchor, caret};
    if (!canUndo) ForgetUndo();
    hasUndo = canUndo;
    const size_t start = SelectionStart();
    text.replace(start, SelectionEnd() - start, with);
    anchor = caret = start + with.size();
    wasTyping = isTyping;
}

// Swapping leaves the undone state in `undo`, ready for the next call.
void EditText::Undo() {
    if (!hasUndo) return;
    std::swap(text, undo.text);
    std::swap(anchor, undo.anchor);
    std::swap(caret, undo.caret);
    // Otherwise the next letter would continue the old run and take no new snapshot.
    wasTyping = false;
}

size_t EditText::Next(size_t place) const {
    if (place >= text.size()) return text.size();
    return IsInside(text, place + 1) ? place + 2 : place + 1;
}

// Place 3 in "a\r\nb" leads to 1. When IsInside holds, `place` is at least 2, so the subtraction
// cannot wrap.
size_t EditText::Previous(size_t place) const {
    if (place == 0) return 0;
    return IsInside(text, place - 1) ? place - 2 : place - 1;
}

// Passes the run of one kind, then the blanks behind it: in "ab, cd" 0 leads to 2, and 2 to 4.
size_t EditText::NextWord(size_t place) const {
    if (place >= text.size()) return text.size();
    const UnitKind kind = KindOf(text[place]);
    while (place < text.size() && KindOf(text[place]) == kind && kind != UnitKind::Blank)
        place = Next(place);
    while (place < text.size() && KindOf(text[place]) == UnitKind::Blank)
        place = Next(place);
    return place;
}

size_t EditText::PreviousWord(size_t place) const {
    while (place > 0 && KindOf(text[place - 1]) == UnitKind::Blank)
        place = Previous(place);
    // Only blanks came before, and there is no unit left to look at.
    if (place == 0) return 0;
    const UnitKind kind = KindOf(text[place - 1]);
    while (place > 0 && KindOf(text[place - 1]) == kind)
        place = Previous(place);
    return place;
}

// A place at the end takes the last unit's run. In "ab  cd" place 2 gives the blanks {2, 4} and
// place 6 gives {4, 6}.
std::pair<size_t, size_t> EditText::WordAround(size_t place) const {
    if (text.empty()) return {0, 0};
    const UnitKind kind = KindOf(text[std::min(place, text.size() - 1)]);
    size_t start = std::min(place, text.size() - 1);
    size_t end = start;
    while (start > 0 && KindOf(text[start - 1]) == kind)
        --start;
    while (end < text.size() && KindOf(text[end]) == kind)
        ++end;
    return {start, end};
}

void EditText::Layout(const FontObject& font, int32_t width, bool oneLine) {
    lines.clear();
    if (oneLine) {
        lines.push_back({0, text.size()});
        return;
    }
    const std::u16string_view whole(text);
    size_t start = 0;
    while (true) {
        const size_t end = std::min(whole.find(u'\n', start), whole.size());
        // With `end > start` the unit looked at belongs to this line, so `textEnd` cannot fall
        // before `start`.
        const size_t textEnd = end > start && end < whole.size() && whole[end - 1] == u'\r' ? end - 1 : end;
        // Runs at least once, so an empty line gets its entry: at width 0 "ab\r\n\r\nc" gives {0,
        // 2}, {4, 0}, {6, 1}. BreakLine takes at least one character of a text that isn't empty,
        // so the loop ends.
        do {
            const std::u16string_view rest = whole.substr(start, textEnd - start);
            const size_t length = width > 0 ? BreakLine(font, rest, width) : rest.size();
            lines.push_back({start, length});
            start += length;
        } while (start < textEnd);
        if (end == whole.size()) return;
        start = end + 1;
    }
}

size_t EditText::LineOf(size_t place) const {
    // Finds the first line that starts beyond `place` and steps back one. The first line starts at
    // 0, so there is one to step back to. A place where two wrapped lines meet belongs to the
    // later.
    const auto after = std::upper_bound(lines.begin(), lines.end(), place,
                                        [](size_t wanted, const EditLine& line) { return wanted < line.start; });
    return static_cast<size_t>(after - lines.begin()) - 1;
}

size_t EditText::LastPlaceIn(size_t line) const {
    const size_t end = lines[line].start + lines[line].length;
    // With lines {0, 6} and {6, 3} place 6 already belongs to the second, so the first ends at the
    // place before. After a line break the next start lies further on.
    const bool isWrapped = line + 1 < lines.size() && lines[line + 1].start == end;
    return isWrapped ? Previous(end) : end;
}

}  // namespace platform
