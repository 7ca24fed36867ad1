#pragma once

// Numbers as texts of scripts, and back.

#include <cstdint>

#include "core/PString.h"

template <class... Values>
wpstring FormatValue(const char16_t* format, Values... values) {
    wpstring text;
    text.Format(format, values...);
    return text;
}

inline wpstring ValueText(int32_t value) {
    return FormatValue(u"%ld", value);
}
inline wpstring ValueText(uint32_t value) {
    return FormatValue(u"%lu", value);
}
inline wpstring ValueText(int64_t value) {
    return FormatValue(u"%I64d", value);
}
inline wpstring ValueText(uint64_t value) {
    return FormatValue(u"%I64u", value);
}
inline wpstring ValueText(double value) {
    return FormatValue(u"%lf", value);
}
inline wpstring HexText(uint32_t value) {
    return FormatValue(u"0x%08X", value);
}
inline wpstring HexText(uint64_t value) {
    return FormatValue(u"0x%016I64X", value);
}
// Four groups of four digits, the highest first.
wpstring GroupsText(uint64_t value);

template <class Value>
wpstring ConcatValue(const wpstring& text, Value value, bool valueFirst) {
    return valueFirst ? wpstring::Concat(ValueText(value), text) : wpstring::Concat(text, ValueText(value));
}

// Integers may be decimal, hexadecimal behind "0x" or octal behind "0". What follows the number does not matter; a text
// without one gives 0.
int32_t TextToInt(const wpstring& text);
uint32_t TextToUInt(const wpstring& text);
int64_t TextToInt64(const wpstring& text);
uint64_t TextToUInt64(const wpstring& text);
double TextToDouble(const wpstring& text);

// Whether the whole text is one number that fits. An empty text is.
bool IsLongText(const wpstring& text);
bool IsUnsignedText(const wpstring& text);
bool IsInt64Text(const wpstring& text);
bool IsUInt64Text(const wpstring& text);
bool IsDoubleText(const wpstring& text);
