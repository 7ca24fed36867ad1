#pragma once

// Texts that are one number from end to end, but for blanks before it. Integers may be decimal, hexadecimal after "0x"
// or octal after "0". A number too large for its type is refused as well. On false `out` is untouched.

#include <cstdint>

#include "core/PString.h"

[[nodiscard]] bool ReadWholeNumber(const PString& text, int32_t& out);
[[nodiscard]] bool ReadWholeNumber(const PString& text, uint32_t& out);
[[nodiscard]] bool ReadWholeNumber(const PString& text, int64_t& out);
[[nodiscard]] bool ReadWholeNumber(const PString& text, uint64_t& out);
[[nodiscard]] bool ReadWholeNumber(const PString& text, float& out);
[[nodiscard]] bool ReadWholeNumber(const PString& text, double& out);
