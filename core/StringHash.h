#pragma once

// The 32-bit hash by which names of UI elements, properties, messages and string tokens are compared. Most names are
// known when the program is written, and are then hashed by the compiler:
//
//     constexpr uint32_t IntroScreen = StringHash("intro");
//
// It is not the hash that a PString caches for the hash tables.

#include <bit>
#include <cstdint>
#include <functional>
#include <string_view>

// Of the text as `read` sees its letters.
template <class Unit, class Read = std::identity>
constexpr uint32_t HashName(std::basic_string_view<Unit> text, Read read = {}) {
    uint32_t hash = 0;
    int rotation = 0;
    for (const Unit each : text) {
        hash ^= std::rotr(static_cast<uint32_t>(read(each) & 0x7F) << 25, rotation);
        rotation = (rotation + 7) & 31;
    }
    return hash;
}

constexpr uint32_t StringHash(const char* text) {
    return text ? HashName(std::string_view(text)) : 0;
}
constexpr uint32_t StringHashW(const char16_t* text) {
    return text ? HashName(std::u16string_view(text)) : 0;
}
