#pragma once

// Text of 16-bit units, and case and class of characters. The C library's wide characters have 32 bits here and its
// 8-bit tables follow the locale, so neither is used: letters are those of code page 1252 in 8 bits, and of Latin,
// Greek and Cyrillic in 16; Hangul, kana and Han count as letters without case. While another page is the process's
// own, 8-bit letters are the ASCII ones: other bytes may be half a character.

#include <cstddef>
#include <cstdint>

namespace platform {

size_t TextLength(const char16_t* text);
// Compare as unsigned units; below 0, 0 or above 0.
int CompareText(const char16_t* a, const char16_t* b);
const char16_t* FindText(const char16_t* text, const char16_t* wanted);
const char16_t* FindUnit(const char16_t* text, char16_t unit);

char ToLower(char c);
char ToUpper(char c);
char16_t ToLower(char16_t c);
char16_t ToUpper(char16_t c);

int CompareNoCase(const char* a, const char* b);
int CompareNoCase(const char16_t* a, const char16_t* b);

bool IsSpace(char c);
bool IsSpace(char16_t c);
bool IsDigit(char16_t c);
bool IsAlpha(char16_t c);
bool IsPunctuation(char16_t c);

}  // namespace platform
