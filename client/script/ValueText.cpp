/*
 * Reads numbers out of script texts and tells whether a text is one. 32-bit integers and doubles
 * are parsed from an 8-bit copy, 64-bit integers from the text itself. The tests use the same
 * parsers as the conversions, but also look at where parsing ended and whether the value fitted.
 */
#include "client/script/ValueText.h"

#include <algorithm>
#include <cerrno>
#include <string>

#include "core/ParseInt64.h"
#include "platform/Number.h"

namespace {

// For readers of 8-bit text. Units that are no ASCII end a number, as "?" does.
std::string AsciiText(const wpstring& text) {
    // One char for each unit, so positions stay the same.
    std::string ascii(text.Length(), '?');
    std::transform(text.AsView().begin(), text.AsView().end(), ascii.begin(),
                   [](char16_t unit) { return unit < 128 ? static_cast<char>(unit) : '?'; });
    return ascii;
}

template <class Parse>
bool IsNumber(const wpstring& text, Parse&& parse) {
    const std::string ascii = AsciiText(text);
    platform::NumberEnd stop;
    parse(ascii.c_str(), &stop);
    // Parsing has to reach the ending zero: "12x" stops at the x and is no number, though
    // TextToInt makes 12 of it.
    return *stop.end == 0 && !stop.overflow;
}

template <class Parse>
bool IsNumber64(const wpstring& text, Parse&& parse) {
    const char16_t* end = nullptr;
    // A parser that succeeds need not reset errno, so an ERANGE left from earlier would make a
    // good number fail.
    errno = 0;
    parse(text.Text(), &end, 0);
    return *end == 0 && errno != ERANGE;
}

}  // namespace

wpstring GroupsText(uint64_t value) {
    // The cast keeps the lowest 16 bits after the shift: 0x0001000200030004 gives
    // "0001:0002:0003:0004".
    const auto group = [value](int shift) { return static_cast<uint16_t>(value >> shift); };
    return FormatValue(u"%04X:%04X:%04X:%04X", group(48), group(32), group(16), group(0));
}

int32_t TextToInt(const wpstring& text) {
    return platform::ParseInt32(AsciiText(text).c_str(), 0);
}
uint32_t TextToUInt(const wpstring& text) {
    return platform::ParseUInt32(AsciiText(text).c_str(), 0);
}
int64_t TextToInt64(const wpstring& text) {
    return ParseInt64W(text.Text(), nullptr, 0);
}
uint64_t TextToUInt64(const wpstring& text) {
    return ParseUInt64W(text.Text(), nullptr, 0);
}
double TextToDouble(const wpstring& text) {
    return platform::ParseDouble(AsciiText(text).c_str());
}

bool IsLongText(const wpstring& text) {
    return IsNumber(text, [](const char* ascii, platform::NumberEnd* stop) { platform::ParseInt32(ascii, 0, stop); });
}
bool IsUnsignedText(const wpstring& text) {
    return IsNumber(text, [](const char* ascii, platform::NumberEnd* stop) { platform::ParseUInt32(ascii, 0, stop); });
}
bool IsInt64Text(const wpstring& text) {
    return IsNumber64(text, ParseInt64W);
}
bool IsUInt64Text(const wpstring& text) {
    return IsNumber64(text, ParseUInt64W);
}
bool IsDoubleText(const wpstring& text) {
    return IsNumber(text, [](const char* ascii, platform::NumberEnd* stop) { platform::ParseDouble(ascii, stop); });
}
