#pragma once

// Number texts with 32-bit limits. The C library's `long` has 64 bits here and would take 4294967296 without an error.

#include <cstdint>

namespace platform {

// The result of reading a number: where reading stopped (the start when there was no digit) and whether it ran over.
struct NumberEnd {
    const char* end = nullptr;
    bool overflow = false;
};

// The rules of strtol and strtoul with 32-bit limits: base 0 knows 0x and 0; an overflow gives the nearest limit;
// "-1" as unsigned is 4294967295 without an overflow.
int32_t ParseInt32(const char* text, int base = 10, NumberEnd* stop = nullptr);
uint32_t ParseUInt32(const char* text, int base = 10, NumberEnd* stop = nullptr);
// strtod with "." for the decimal point, whatever the locale. "inf", "nan" and hexadecimal digits are no numbers, so
// that no text from outside brings a value that compares with nothing.
double ParseDouble(const char* text, NumberEnd* stop = nullptr);
float ParseFloat(const char* text, NumberEnd* stop = nullptr);

}  // namespace platform
