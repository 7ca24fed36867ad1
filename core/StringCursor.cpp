/*
 * Moves a position and a mark through a text and edits it between them. Edits build a new text
 * from slices of the old one and then adjust both places, so that they keep pointing at the same
 * characters where those survive.
 */
#include "core/StringCursor.h"

#include "core/TextHelpers.h"

template <class Unit>
bool BasicStringCursor<Unit>::Move(int32_t amount) {
    // In 64 bits the sum can neither wrap nor lose its sign: position 3 moved by -5 gives -2,
    // which is clamped to 0 and reported as false.
    const int64_t target = int64_t{position} + amount;
    position = static_cast<uint32_t>(std::clamp<int64_t>(target, 0, Length()));
    return position == target;
}

template <class Unit>
bool BasicStringCursor<Unit>::Find(const String& wanted, bool backwards) {
    // An empty text is found at once; position and mark stay where they are.
    if (wanted.IsEmpty()) return true;
    position = std::min(position, Length());
    const uint32_t last = backwards ? 0 : Length();
    // Too little text stands before the position for a match, and the subtraction below would wrap
    // around.
    if (backwards && position < wanted.Length()) {
        position = 0;
        return false;
    }
    // The latest start whose match still ends at the old position: from 5, a text of two letters
    // is first tried at 3.
    if (backwards) position -= wanted.Length();
    while (!StartsWithNoCase(CharPtr(position), wanted.Text())) {
        // Tested after the comparison, so that a match at the very beginning still counts when
        // searching backwards.
        if (position == last) return false;
        position += backwards ? -1 : 1;
    }
    mark = position + wanted.Length();
    return true;
}

template <class Unit>
bool BasicStringCursor<Unit>::FindAnyOf(View set, bool backwards) {
    const View all = text->AsView();
    // A position behind the end finds nothing forwards, while backwards the search starts at the
    // last character. The mark is left alone.
    const size_t found = backwards ? all.find_last_of(set, position) : all.find_first_of(set, position);
    const bool isFound = found != View::npos;
    position = isFound ? static_cast<uint32_t>(found) : backwards ? 0 : Length();
    return isFound;
}

template <class Unit>
void BasicStringCursor<Unit>::SplitAt(String& before, String& rest) const {
    const String whole(*text);  // a result may go into the text itself
    before = Slice(whole, 0, position);
    rest = Slice(whole, position, End);
}

template <class Unit>
void BasicStringCursor<Unit>::SplitAround(String& before, String& inside, String& after) const {
    const String whole(*text);
    const auto [start, end] = std::minmax({position, mark});
    before = Slice(whole, 0, start);
    inside = Slice(whole, start, end);
    after = Slice(whole, end, End);
}

template <class Unit>
void BasicStringCursor<Unit>::Truncate() {
    *text = Slice(*text, 0, position);
    mark = std::min(mark, position);
}

template <class Unit>
void BasicStringCursor<Unit>::EraseBefore() {
    *text = Slice(*text, position, End);
    // The mark loses as much as was cut off, but stops at zero: with position 5, a mark at 8
    // becomes 3 and one at 2 becomes 0.
    mark -= std::min(mark, position);
    position = 0;
}

template <class Unit>
void BasicStringCursor<Unit>::Insert(String inserted) {
    position = std::min(position, Length());
    Splice(position, position, inserted);
    // Must come before the position moves, as it compares with the place of insertion: three
    // letters put in at 4 move a mark from 4 to 7.
    if (mark >= position) mark += inserted.Length();
    position += inserted.Length();
}

template <class Unit>
void BasicStringCursor<Unit>::ReplaceRange(String replacement) {
    position = std::min(position, Length());
    mark = std::min(mark, Length());
    const uint32_t start = std::min(position, mark);
    // A reference, so that the last line moves whichever place is later. Position 2, mark 6 and a
    // replacement of three letters leave the mark at 5. When both are equal, the mark is the one
    // that moves.
    uint32_t& later = position > mark ? position : mark;
    Splice(start, later, replacement);
    later = start + replacement.Length();
}

template <class Unit>
void BasicStringCursor<Unit>::Splice(uint32_t start, uint32_t end, const String& replacement) {
    String changed = Slice(*text, 0, start);
    changed.AppendString(replacement);
    changed.AppendString(Slice(*text, end, End));
    *text = std::move(changed);
}

// The header declares these two as instantiated elsewhere, which is here; the member definitions
// above are visible in this file alone.
template class BasicStringCursor<char>;
template class BasicStringCursor<char16_t>;
