/*
 * Holds what both ends must compute alike: compact numbers, the sum of a run of bytes, and the key
 * words that mask a packet's sum. A KeyBook stirs its table once from the seed, then appends
 * blocks of words as higher places are asked for. Session keeps one for each direction.
 */
#include "standin/udp/Wire.h"

namespace standin {

// The top bits of the first byte tell the length: 0 for one byte, 10 for two, 11 for four. So 300
// is 0x81 0x2C, read as 1 << 8 | 0x2C.
uint32_t Reader::TakeCompact() {
    const uint32_t first = Take<uint8_t>();
    if (first < 0x80) return first;
    const uint32_t second = Take<uint8_t>();
    if (first < 0xC0) return (first & 0x3F) << 8 | second;
    return (first & 0x3F) << 24 | second << 16 | Take<uint16_t>();
}

Writer& Writer::PutCompact(uint32_t value) {
    if (value < 0x80) return Put(static_cast<uint8_t>(value));
    if (value < 0x4000) {
        Put(static_cast<uint8_t>(value >> 8 | 0x80));
        return Put(static_cast<uint8_t>(value));
    }
    Put(static_cast<uint8_t>(value >> 24 | 0xC0));
    Put(static_cast<uint8_t>(value >> 16));
    return Put(static_cast<uint16_t>(value));
}

uint32_t Sum(std::span<const uint8_t> bytes) {
    uint32_t sum = static_cast<uint32_t>(bytes.size()) << 16;
    Reader reader(bytes);
    while (reader.Left() >= 4)
        sum += reader.Take<uint32_t>();
    // Odd bytes fill a word from the top: 01 02 adds 0x01020000 to the length's 0x00020000, which
    // makes 0x01040000.
    for (int shift = 24; reader.Left() > 0; shift -= 8)
        sum += static_cast<uint32_t>(reader.Take<uint8_t>()) << shift;
    return sum;
}

// The published way to begin with a table of zeros: eight numbers are stirred, and the table is filled from them twice.
KeyBook::KeyBook(uint32_t seed) : a(seed), b(seed), c(seed) {
    uint32_t s[8];
    for (uint32_t& each : s)
        each = 0x9E3779B9;
    const auto stir = [&s] {
        s[0] ^= s[1] << 11, s[3] += s[0], s[1] += s[2];
        s[1] ^= s[2] >> 2, s[4] += s[1], s[2] += s[3];
        s[2] ^= s[3] << 8, s[5] += s[2], s[3] += s[4];
        s[3] ^= s[4] >> 16, s[6] += s[3], s[4] += s[5];
        s[4] ^= s[5] << 10, s[7] += s[4], s[5] += s[6];
        s[5] ^= s[6] >> 4, s[0] += s[5], s[6] += s[7];
        s[6] ^= s[7] << 8, s[1] += s[6], s[7] += s[0];
        s[7] ^= s[0] >> 9, s[2] += s[7], s[0] += s[1];
    };
    for (int i = 0; i < 4; i++)
        stir();
    // The second pass takes in what the first left, so the end of the table also affects its
    // beginning.
    for (int pass = 0; pass < 2; pass++) {
        for (size_t i = 0; i < memory.size(); i += 8) {
            for (size_t j = 0; j < 8; j++)
                s[j] += memory[i + j];
            stir();
            for (size_t j = 0; j < 8; j++)
                memory[i + j] = s[j];
        }
    }
}

// Words are kept, not used up, since packets come out of order and a repeated one needs its old
// key. Index 300 in a new book generates two blocks.
uint32_t KeyBook::Word(size_t index) {
    while (index >= words.size())
        Generate();
    return words[index];
}

// 256 words at a time, which are handed out from the last to the first.
void KeyBook::Generate() {
    uint32_t results[256];
    b += ++c;
    for (uint32_t i = 0; i < 256; i++) {
        const uint32_t x = memory[i];
        switch (i % 4) {
            case 0: a ^= a << 13; break;
            case 1: a ^= a >> 6; break;
            case 2: a ^= a << 2; break;
            default: a ^= a >> 16; break;
        }
        a += memory[(i + 128) % 256];
        // The entry is replaced before the next line looks into the table, so that look may
        // already find the new value.
        const uint32_t y = memory[i] = memory[x / 4 % 256] + a + b;
        results[i] = b = memory[y / 1024 % 256] + x;
    }
    // Reversed, so Word(0) is results[255] of the first block and Word(256) that of the second.
    words.insert(words.end(), std::rbegin(results), std::rend(results));
}

}  // namespace standin
