/*
 * Tests texts against lists of forbidden patterns and against classes of characters, and brings
 * names into their usual form. FindTabooWord first normalizes the text, then tries the patterns of
 * one list in turn. CheckCharacters and NormalizeName work without the lists.
 */
#include "client/data/names/TabooTable.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/data/text/StringTableMetaLanguage.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "platform/Text.h"

namespace {

const DataClass tabooTable(TabooTable::Type, NewDataObject<TabooTable>);

// "B a.D" becomes "bad" for Letters and "ba.d" for AllButSpaces. Patterns are not treated like
// this, so one with a capital letter cannot fit.
std::u16string NormalizeText(const wpstring& text, TabooTable::Part part) {
    std::u16string normalized(text.AsView());
    std::erase_if(normalized, [part](char16_t c) {
        return (part == TabooTable::Part::Letters && !platform::IsAlpha(c)) ||
               (part == TabooTable::Part::AllButSpaces && platform::IsSpace(c));
    });
    std::ranges::transform(normalized, normalized.begin(), [](char16_t c) { return platform::ToLower(c); });
    return normalized;
}

// The text is read once and never again from an earlier place, so that "*aab" does not fit "aaab". The lists are
// written for that. Both texts end with a zero.
bool WildcardMatch(const char16_t* text, const char16_t* pattern) {
    const char16_t* star = nullptr;
    for (;;) {
        if (*pattern == u'*') {
            star = pattern++;
            // Goes to the first place where the character behind the star fits. With nothing
            // behind the star, that is the end of the text.
            for (; *text != *pattern; text++) {
                if (*text == 0) return false;
            }
        }
        while (*pattern == *text) {
            if (*text++ == 0) return true;
            if (*++pattern == u'*') break;
        }
        if (*pattern == u'*') continue;
        // Without a star before it, a mismatch is final. Otherwise the pattern begins again at the
        // last star, with the text where it stands; each such round has used up at least one
        // character, so the loop ends.
        if (!star) return false;
        pattern = star;
    }
}

}  // namespace

RefHandle<TabooTable> TabooTable::Fetch() {
    return FetchData<TabooTable>(MapDataID(single::TabooWords, id_map::Singles));
}

TabooResult TabooTable::FindTabooWord(const wpstring& text, uint32_t list, Part part, wpstring& pattern) const {
    const Patterns* const patterns = lists.Find(list);
    // A list that does not exist forbids nothing.
    if (!patterns) return TabooResult::Fine;
    const std::u16string normalized = NormalizeText(text, part);
    for (const wpstring& each : *patterns) {
        if (!WildcardMatch(normalized.c_str(), each.Text())) continue;
        pattern = each;
        return TabooResult::Refused;
    }
    return TabooResult::Fine;
}

TabooResult TabooTable::CheckCharacters(const wpstring& text, bool isLenient, const CharacterClass& allowed) {
    constexpr std::u16string_view marks = u"%@[]";
    const auto isRefused = [&](char16_t c) {
        // Strictly, each character must be allowed. Leniently, only the marks are refused, and
        // only if they are not allowed: '!' passes either way, '%' does not.
        return !allowed.IsAllowed(c) && (!isLenient || marks.find(c) != marks.npos);
    };
    return text.IsEmpty() || std::ranges::any_of(text.AsView(), isRefused) ? TabooResult::Refused : TabooResult::Fine;
}

bool TabooTable::NormalizeName(const wpstring& text, wpstring& out) {
    const std::u16string_view trimmed = StringTableMetaLanguage::TrimmedEnd(text.AsView());
    std::u16string name(trimmed);
    name.resize(StringTableMetaLanguage::TrimAndCollapse(name.data(), name.data() + name.size()) - name.data());
    bool isInWord = false;
    for (char16_t& c : name) {
        // A letter is a capital unless another letter stands before it: "o'NEIL" becomes "O'Neil".
        c = isInWord ? platform::ToLower(c) : platform::ToUpper(c);
        isInWord = platform::IsAlpha(c);
    }
    out = wpstring(name);
    // True when the name had to be changed; `out` is set in both cases and must be another object
    // than `text`.
    return out.NotEquals(text);
}
