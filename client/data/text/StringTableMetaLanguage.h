#pragma once

// The marks of the language in which texts for the player are written, on single texts. StringTablePattern.h tells the
// language and reads whole entries.
//
// A text may end in a tag: "sword [n]". Each letter of it is a flag, by which other words of the sentence agree. In
// tags, "M" and "F" stand for all the letters that the language has for the masculine and the feminine. A backslash
// takes the meaning from the mark behind it, and "\q" is a double quote.

#include <optional>
#include <string>
#include <string_view>

#include "core/PString.h"

struct StringTableMetaLanguage {
    static constexpr std::u16string_view WhiteSpace = u" \n\r\t\f";

    static bool IsReservedChar(char16_t c) {
        constexpr std::u16string_view marks = u"[]!{}#\\|^";
        return marks.find(c) != marks.npos;
    }
    static bool IsBlank(char16_t c) { return c == u' ' || c == u'\t'; }
    static bool IsVowel(char16_t c);

    static wpstring Escape(wpstring text);
    static wpstring Unescape(wpstring text);

    // The text without its tag, and the tag's letters as they are written.
    static wpstring StripFlags(wpstring text);
    static void SplitFlags(const wpstring& value, wpstring& text, wpstring& flags);
    // A name with the tag that its gender, its first and its last letter call for: "apples [Fvs]".
    static wpstring MakeItemName(const wpstring& name, bool isMasculine);

    // The place of the first such mark without a backslash before it; npos when there is none.
    static size_t FindUnescaped(std::u16string_view text, char mark);
    static std::u16string_view TrimmedEnd(std::u16string_view text);

    // Raises the first letter, if nothing but spaces and punctuation stands before it. A command or an address stays as
    // it is.
    static void Capitalize(char16_t* text, char16_t* end);
    // Drops white space at the beginning and all but the first blank of each run; answers the new end.
    static char16_t* TrimAndCollapse(char16_t* text, char16_t* end);
};
