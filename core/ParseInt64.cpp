#include "core/ParseInt64.h"

#include <cerrno>
#include <limits>

#include "platform/Text.h"

namespace {

constexpr int LargestBase = 36;

struct Number {
    uint64_t magnitude = 0;
    bool isNegative = false;
    bool isTooLarge = false;
};

template <class Unit>
int DigitAt(const Unit* text) {
    const int c = *text;
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'z') return c - 'a' + 10;
    if (c >= 'A' && c <= 'Z') return c - 'A' + 10;
    return LargestBase;
}

template <class Unit>
Number ReadNumber(const Unit* text, const Unit** end, int base) {
    Number number;
    if (end) *end = text;
    if (base < 0 || base == 1 || base > LargestBase) return number;

    while (platform::IsSpace(*text))
        text++;
    number.isNegative = *text == '-';
    if (*text == '-' || *text == '+') text++;
    const bool hasPrefix = text[0] == '0' && (text[1] == 'x' || text[1] == 'X') && DigitAt(text + 2) < 16;
    if (base == 0) base = hasPrefix ? 16 : *text == '0' ? 8 : 10;
    if (base == 16 && hasPrefix) text += 2;

    const Unit* const first = text;
    for (int digit; (digit = DigitAt(text)) < base; text++) {
        uint64_t& sum = number.magnitude;
        number.isTooLarge |= __builtin_mul_overflow(sum, static_cast<uint64_t>(base), &sum);
        number.isTooLarge |= __builtin_add_overflow(sum, static_cast<uint64_t>(digit), &sum);
    }
    if (end && text != first) *end = text;
    return number;
}

template <class Unit>
int64_t ReadSigned(const Unit* text, const Unit** end, int base) {
    using Limits = std::numeric_limits<int64_t>;
    const Number number = ReadNumber(text, end, base);
    const uint64_t largest = static_cast<uint64_t>(Limits::max()) + number.isNegative;
    if (number.isTooLarge || number.magnitude > largest) {
        errno = ERANGE;
        return number.isNegative ? Limits::min() : Limits::max();
    }
    return static_cast<int64_t>(number.isNegative ? 0 - number.magnitude : number.magnitude);
}

template <class Unit>
uint64_t ReadUnsigned(const Unit* text, const Unit** end, int base) {
    const Number number = ReadNumber(text, end, base);
    if (number.isTooLarge) errno = ERANGE;
    const uint64_t value = number.isTooLarge ? UINT64_MAX : number.magnitude;
    return number.isNegative ? 0 - value : value;
}

}  // namespace

int64_t ParseInt64(const char* text, const char** end, int base) {
    return ReadSigned(text, end, base);
}

uint64_t ParseUInt64(const char* text, const char** end, int base) {
    return ReadUnsigned(text, end, base);
}

int64_t ParseInt64W(const char16_t* text, const char16_t** end, int base) {
    return ReadSigned(text, end, base);
}

uint64_t ParseUInt64W(const char16_t* text, const char16_t** end, int base) {
    return ReadUnsigned(text, end, base);
}
