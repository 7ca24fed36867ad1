#include "platform/Number.h"

#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>

namespace platform {

namespace {

// Reads with 64 bits, which are enough to see that a 32-bit limit is crossed: strtoll itself stops at its own limits.
int64_t ParseWithin(const char* text, int base, int64_t least, int64_t most, int64_t ifBelow, NumberEnd* stop) {
    const bool isBase = base == 0 || (base >= 2 && base <= 36);
    char* end = const_cast<char*>(text);
    const int64_t value = isBase ? std::strtoll(text, &end, base) : 0;
    const bool overflow = value < least || value > most;
    if (stop) *stop = {end, overflow};
    if (!overflow) return value;
    return value < least ? ifBelow : most;
}

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

// from_chars tells neither a huge number from a tiny one nor gives the nearest value; strtod does.
template <class Real>
Real OutOfRange(const char* text) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    if constexpr (std::is_same_v<Real, float>) return strtof_l(text, nullptr, plain);
    return static_cast<Real>(strtod_l(text, nullptr, plain));
}

template <class Real>
Real ParseReal(const char* text, NumberEnd* stop) {
    const char* first = text + std::strspn(text, " \t\n\v\f\r");
    const bool negative = *first == '-';
    if (negative || *first == '+') first++;

    // A sign may not follow another, and "inf" and "nan" are words.
    const bool isNumber = IsDigit(*first) || (*first == '.' && IsDigit(first[1]));
    if (!isNumber) {
        if (stop) *stop = {text, false};
        return 0;
    }

    Real value = 0;
    const auto [end, error] = std::from_chars(first, first + std::strspn(first, "0123456789.eE+-"), value);
    if (error == std::errc::result_out_of_range) value = OutOfRange<Real>(first);
    if (stop) *stop = {end, std::isinf(value)};
    return negative ? -value : value;
}

}  // namespace

int32_t ParseInt32(const char* text, int base, NumberEnd* stop) {
    using Limits = std::numeric_limits<int32_t>;
    return static_cast<int32_t>(ParseWithin(text, base, Limits::min(), Limits::max(), Limits::min(), stop));
}

uint32_t ParseUInt32(const char* text, int base, NumberEnd* stop) {
    constexpr int64_t Most = std::numeric_limits<uint32_t>::max();
    return static_cast<uint32_t>(ParseWithin(text, base, -Most, Most, Most, stop));
}

double ParseDouble(const char* text, NumberEnd* stop) {
    return ParseReal<double>(text, stop);
}

float ParseFloat(const char* text, NumberEnd* stop) {
    return ParseReal<float>(text, stop);
}

}  // namespace platform
