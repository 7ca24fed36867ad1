#pragma once

// Numbers that the client shares with the servers, the data files and the makers of both. Whoever talks to another
// world's servers changes them here.

#include <cstdint>

// XORed over packed texts, one word after the other.
inline constexpr uint32_t ScrambleWords[16] = {
    0x6A3D91C7, 0x1F84E25B, 0xB9C05E16, 0x47F2A38D, 0xD16B0C94, 0x2CE8795F, 0x935A46E1, 0x7E0DB3A8,
    0x05C7F86E, 0xE8315D42, 0x5B964FD3, 0xAC7A20B9, 0x34DF1B75, 0xF1628CAE, 0x8D49E703, 0x60B57A1C,
};
