#pragma once

// Small jobs on texts.

#include <cstdint>
#include <span>

#include "core/List.h"
#include "core/PString.h"
#include "platform/Text.h"

inline wpstring ToWideString(const PString& text) {
    return text.ToWide();
}
inline PString ToNarrowString(const wpstring& text) {
    return text.ToNarrow();
}
// The narrow form, which ends with a line feed.
PString EnsureTrailingNewline(const wpstring& text);

template <class Unit>
bool StartsWithNoCase(const Unit* text, const Unit* prefix) {
    while (*prefix && platform::ToLower(*text) == platform::ToLower(*prefix))
        text++, prefix++;
    return *prefix == 0;
}

// The whole text, without regard to case. "*" stands for any characters and "?" for one; but at the end of the text,
// "?" stands for none as well.
bool WildcardMatch(const char* text, const char* pattern);

// Appends the pieces between separators. Two separators in a row have an empty piece between them; nothing follows the
// last.
void SplitString(const PString& text, char separator, StringList& out);

// Cuts the text into lines of `width` characters, each of which ends with a line feed. Width 0 leaves it as it is.
void WrapFixedWidth(PString& text, uint32_t width);
void StripNewlines(PString& text);

// The text as a name in source code: "_" for whatever a name cannot hold, and in front of a digit.
PString MakeIdentifier(const PString& text);

// Null when the character stands nowhere but behind the escape character.
const char16_t* WideStrChrUnescaped(const char16_t* text, char16_t wanted, char16_t escape);

void BytesToHex(std::span<const uint8_t> bytes, PString& out);
// Two digits a byte; an odd last one is a byte of its own. False at the first that is no number, or when the room is
// full; `length` is what was written in any case.
[[nodiscard]] bool HexToBytes(const PString& text, std::span<uint8_t> room, uint32_t& length);
