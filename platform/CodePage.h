#pragma once

// Conversion between 8-bit text in a code page and 16-bit text.
//
// Code page 0 is the process's own page: 1252 unless SetDefaultCodePage says otherwise. In page 1252 every byte
// survives the way to 16 bits and back; the five undefined bytes map to the control character of the same value. Bytes
// that are no character in their page become U+FFFD.

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace platform {

unsigned DefaultCodePage();
void SetDefaultCodePage(unsigned codePage);  // an unknown page changes nothing

bool IsCodePageKnown(unsigned codePage);
// Whether a byte begins a two-byte character in the code page (932, 936, 949 and 950 have such bytes).
bool IsLeadByte(unsigned codePage, unsigned char byte);

// Converts a text and answers the number of units that the whole result has. With an empty `out` nothing is written: so
// a caller measures. 0 is a failure, told by LastError (or an empty text); an `out` that is too short is one.
size_t ToWide(unsigned codePage, std::string_view text, std::span<char16_t> out);

// The same in the other direction. A character that the page lacks becomes "?", and `usedDefault`, where given, tells
// so; but nothing tells it of the seven-bit pages (50220 and the like).
size_t ToNarrow(unsigned codePage, std::u16string_view text, std::span<char> out, bool* usedDefault = nullptr);

// Whole texts, for callers that need no measuring. What cannot be converted comes back empty.
std::u16string Widen(std::string_view text, unsigned codePage = 0);
std::string Narrow(std::u16string_view text, unsigned codePage = 0);
std::u16string FromUtf8(std::string_view text);
std::string ToUtf8(std::u16string_view text);

}  // namespace platform
