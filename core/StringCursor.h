#pragma once

// A position and a mark in a text, by which it is searched, taken apart and changed. The cursor does not own the text.
// Both places may be set freely, and the text may change under them: whatever lies behind its end counts as the end.

#include <algorithm>
#include <cstdint>

#include "core/PString.h"

template <class Unit>
class BasicStringCursor {
public:
    using String = BasicPString<Unit>;
    using View = typename String::View;

    explicit BasicStringCursor(String& walked) : text(&walked) {}

    uint32_t position = 0;
    uint32_t mark = 0;

    uint32_t Length() const { return text->Length(); }
    // At and behind the end stands a zero.
    const Unit* CharPtr(uint32_t index) const { return text->Text() + std::min(index, Length()); }
    Unit CharAt(uint32_t index) const { return *CharPtr(index); }

    // False when the text was too short for it; the position is then at the end, or the beginning.
    bool Move(int32_t amount);

    // Without regard to case. The position goes to the beginning of what was found and the mark just behind it; a
    // search in vain leaves the position at the end, or the beginning. Backwards, the match ends at or before the
    // position.
    bool Find(const String& wanted, bool backwards = false);
    // The character at the position is the first that is looked at, in both directions.
    bool FindAnyOf(View set, bool backwards = false);
    bool FindChar(Unit wanted, bool backwards = false) { return FindAnyOf(View(&wanted, 1), backwards); }

    String Selection() const { return Slice(*text, std::min(position, mark), std::max(position, mark)); }
    void SplitAt(String& before, String& rest) const;
    void SplitAround(String& before, String& inside, String& after) const;

    // The text ends at the position.
    void Truncate();
    // The text begins at the position.
    void EraseBefore();
    // The position moves behind the insertion, and so does a mark that was not before it.
    void Insert(String inserted);
    // Replaces the text between position and mark. The later of them moves to the end of the replacement.
    void ReplaceRange(String replacement);

private:
    static constexpr uint32_t End = UINT32_MAX;

    static String Slice(const String& from, uint32_t start, uint32_t end) {
        return start < end ? from.Mid(start, end - 1) : String();
    }
    void Splice(uint32_t start, uint32_t end, const String& replacement);

    String* text;
};

using StringCursor = BasicStringCursor<char>;
using WideStringCursor = BasicStringCursor<char16_t>;

extern template class BasicStringCursor<char>;
extern template class BasicStringCursor<char16_t>;
