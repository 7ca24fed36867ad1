/*
 * Works on single texts: escapes marks and takes the escapes away, splits off or makes the tag at
 * the end, and tidies a finished line. Escape, Unescape and the tag functions answer with new
 * strings, while Capitalize and TrimAndCollapse change a buffer in place and never make it longer.
 */
#include "client/data/text/StringTableMetaLanguage.h"

#include <algorithm>
#include <cstring>

#include "platform/Text.h"

namespace {

// Most texts have no mark at all, and the C library looks at many bytes at once.
size_t FindMark(std::u16string_view text, char mark, size_t from = 0) {
    const std::u16string_view rest = text.substr(from);
    // The search is for one byte, which may also be half of another character, as 0x5B is in
    // U+5B57. So a hit proves nothing and the exact search must follow, but a miss is certain.
    const bool mayBeThere = !rest.empty() && std::memchr(rest.data(), mark, rest.size() * sizeof(char16_t));
    return mayBeThere ? text.find(static_cast<char16_t>(mark), from) : text.npos;
}

}  // namespace

bool StringTableMetaLanguage::IsVowel(char16_t c) {
    constexpr std::u16string_view vowels = u"AEIOUaeiouÀÁÄÈÉÖÚÜàáäèéöùü";
    return vowels.find(c) != vowels.npos;
}

wpstring StringTableMetaLanguage::Escape(wpstring text) {
    const auto marks = std::ranges::count_if(text.AsView(), IsReservedChar);
    if (marks == 0) return text;
    wpstring escaped;
    // The marks are counted first because each takes one unit more: "a[b" needs 3 + 1 units.
    char16_t* out = escaped.Allocate(text.Length() + static_cast<uint32_t>(marks));
    for (const char16_t c : text.AsView()) {
        if (IsReservedChar(c)) *out++ = u'\\';
        *out++ = c;
    }
    return escaped;
}

wpstring StringTableMetaLanguage::Unescape(wpstring text) {
    if (FindMark(text.AsView(), '\\') == std::u16string_view::npos) return text;
    std::u16string plain;
    plain.reserve(text.Length());
    const std::u16string_view units = text.AsView();
    for (size_t at = 0; at < units.size(); at++) {
        if (units[at] != u'\\') {
            plain += units[at];
        } else if (++at < units.size()) {
            // The unit behind a backslash is taken whatever it is, so an escaped backslash yields
            // one backslash. A single backslash at the very end disappears.
            plain += units[at] == u'q' ? u'"' : units[at];
        }
    }
    return wpstring(plain);
}

size_t StringTableMetaLanguage::FindUnescaped(std::u16string_view text, char mark) {
    size_t found = FindMark(text, mark);
    while (found != text.npos && found > 0 && text[found - 1] == u'\\')
        found = FindMark(text, mark, found + 1);
    return found;
}

std::u16string_view StringTableMetaLanguage::TrimmedEnd(std::u16string_view text) {
    // For a text of nothing but white space the search gives npos, and npos + 1 is 0, so the
    // result is empty.
    return text.substr(0, text.find_last_not_of(WhiteSpace) + 1);
}

wpstring StringTableMetaLanguage::StripFlags(wpstring text) {
    const size_t tag = FindUnescaped(text.AsView(), '[');
    if (tag != std::u16string_view::npos) text = wpstring(TrimmedEnd(text.AsView().substr(0, tag)));
    return text;
}

void StringTableMetaLanguage::SplitFlags(const wpstring& value, wpstring& text, wpstring& flags) {
    const wpstring whole = value;  // either output may be the value itself
    const size_t tag = whole.AsView().find(u'[');
    if (tag == std::u16string_view::npos) {
        text = whole;
        flags.Clear();
        return;
    }
    const std::u16string_view inTag = whole.AsView().substr(tag + 1);
    text = wpstring(TrimmedEnd(whole.AsView().substr(0, tag)));
    // Without a closing bracket the rest of the text is the tag: "sword [n" gives "n".
    flags = wpstring(inTag.substr(0, inTag.find(u']')));
}

wpstring StringTableMetaLanguage::MakeItemName(const wpstring& name, bool isMasculine) {
    // The old tag goes first, or its bracket would be taken for the last letter of the name.
    // "James [F]" made masculine becomes "James [Ms]".
    wpstring tagged = StripFlags(name);
    tagged.Trim(wpstring(WhiteSpace));
    const std::u16string_view bare = tagged.AsView();
    std::u16string tag = isMasculine ? u" [M" : u" [F";
    if (!bare.empty() && IsVowel(bare.front())) tag += u'v';
    if (!bare.empty() && (bare.back() == u's' || bare.back() == u'S')) tag += u's';
    tag += u']';
    tagged.Append(tag);
    return tagged;
}

void StringTableMetaLanguage::Capitalize(char16_t* text, char16_t* end) {
    const auto isSkipped = [](char16_t c) {
        // These end the search although they are punctuation. They have no capital form, so
        // "/tell" stays, while "(eva" becomes "(Eva".
        if (c == u'/' || c == u'@' || c == u'\\') return false;
        return platform::IsSpace(c) || platform::IsPunctuation(c) || c == u'¿' || c == u'¡';
    };
    char16_t* const first = std::find_if_not(text, end, isSkipped);
    if (first != end) *first = platform::ToUpper(*first);
}

char16_t* StringTableMetaLanguage::TrimAndCollapse(char16_t* text, char16_t* end) {
    const auto isSpace = [](char16_t c) { return WhiteSpace.find(c) != WhiteSpace.npos; };
    end = std::copy(std::find_if_not(text, end, isSpace), end, text);
    // Most are letters, which the first comparison tells.
    const auto areBlanks = [](char16_t a, char16_t b) { return a <= u' ' && IsBlank(a) && IsBlank(b); };
    // Keeps the first of neighbouring blanks, so a space before a tab remains a space. Line breaks
    // are no blanks here and stay, as does one blank at the end.
    return std::unique(text, end, areBlanks);
}
