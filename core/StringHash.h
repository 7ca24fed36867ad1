#pragma once

// The 32-bit hash by which names of UI elements, properties, messages and string tokens are compared. Most names are
// known when the program is written, and are then hashed by the compiler:
//
//     constexpr uint32_t IntroScreen = StringHash("intro");
//
// It is not the hash that a PString caches for the hash tables.

#include <bit>
#include <cstdint>

template <class Unit>
constexpr uint32_t HashName(const Unit* text) {
    if (!text) return 0;
    uint32_t hash = 0;
    int rotation = 0;
    for (; *text; text++) {
        hash ^= std::rotr(static_cast<uint32_t>(*text & 0x7F) << 25, rotation);
        rotation = (rotation + 7) & 31;
    }
    return hash;
}

constexpr uint32_t StringHash(const char* text) {
    return HashName(text);
}
constexpr uint32_t StringHashW(const char16_t* text) {
    return HashName(text);
}
