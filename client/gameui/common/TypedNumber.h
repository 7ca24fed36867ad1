#pragma once

// What the player types where a number belongs.

#include <charconv>
#include <string_view>

// All of it must be one, without a sign; one that begins with "0x" is told in sixteens.
inline bool ReadTypedNumber(std::string_view text, uint32_t& number) {
    const bool isHex = text.starts_with("0x") || text.starts_with("0X");
    if (isHex) text.remove_prefix(2);
    const char* const end = text.data() + text.size();
    const auto read = std::from_chars(text.data(), end, number, isHex ? 16 : 10);
    return !text.empty() && read.ec == std::errc() && read.ptr == end;
}
