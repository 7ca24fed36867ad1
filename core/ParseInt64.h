#pragma once

// Number texts with 64 bits, by the rules of the C library's strtoll and strtoull, for texts of both widths.
//
// `end`, where given, becomes the place behind the number, or the start of the text when there is none. A number that
// does not fit gives the nearest limit and sets errno to ERANGE. A minus sign negates unsigned numbers as well, even
// such a limit.

#include <cstdint>

int64_t ParseInt64(const char* text, const char** end = nullptr, int base = 10);
uint64_t ParseUInt64(const char* text, const char** end = nullptr, int base = 10);
int64_t ParseInt64W(const char16_t* text, const char16_t** end = nullptr, int base = 10);
uint64_t ParseUInt64W(const char16_t* text, const char16_t** end = nullptr, int base = 10);
