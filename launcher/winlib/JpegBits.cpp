/*
 * Turns the code counts and symbols of a JPEG table into lookups for decoding. Build hands out
 * codes in rising order and fills a direct table for the short ones, derives from it a table of
 * whole coefficients, and keeps limits by which ReadLong finds the longer codes.
 */
#include "launcher/winlib/JpegBits.h"

#include <algorithm>

namespace launcher {

bool JpegCodes::Build(std::span<const uint8_t, 16> counts, std::span<const uint8_t> newSymbols) {
    *this = {};
    if (newSymbols.size() > symbols.size()) return false;
    std::copy(newSymbols.begin(), newSymbols.end(), symbols.begin());
    uint32_t code = 0;
    int32_t place = 0;
    for (int length = 1; length <= 16; ++length) {
        const uint32_t count = counts[static_cast<size_t>(length) - 1];
        if (code + count > 1u << length) return false;
        symbolOf[static_cast<size_t>(length)] = place - static_cast<int32_t>(code);
        for (uint32_t i = 0; i < count && length <= DirectBits; ++i) {
            // The 3-bit code 4 owns the entries 512 to 639: whatever the 7 bits behind it are, a
            // peek of 10 bits finds it.
            const uint32_t first = (code + i) << (DirectBits - length);
            const auto entry = static_cast<uint16_t>(length << 8 | symbols[static_cast<size_t>(place) + i]);
            std::fill_n(direct.begin() + first, 1 << (DirectBits - length), entry);
        }
        code += count;
        place += static_cast<int32_t>(count);
        codeEnd[static_cast<size_t>(length)] = code << (16 - length);
        code <<= 1;
    }
    for (uint32_t bits = 0; bits < direct.size(); ++bits) {
        const int length = direct[bits] >> 8, size = direct[bits] & 15, whole = length + size;
        if (length == 0 || size == 0 || whole > DirectBits) continue;
        // The value's bits stand right behind the code: with length 3 and size 2, bits >> 5 & 3
        // picks them, and 01 gives -2.
        const int32_t value = JpegValue(bits >> (DirectBits - whole) & ((1u << size) - 1), size);
        if (value < INT8_MIN || value > INT8_MAX) continue;
        coefficients[bits] = {static_cast<int8_t>(value), static_cast<uint8_t>(direct[bits] >> 4 & 15),
                              static_cast<uint8_t>(whole)};
    }
    isSet = true;
    return true;
}

int JpegCodes::ReadLong(JpegBits& bits) const {
    const uint32_t next = bits.Peek(16);
    for (int length = DirectBits + 1; length <= 16; ++length) {
        // The limits are aligned to the top of 16 bits, so the first length whose limit lies above
        // the peeked bits is the code's own.
        if (next >= codeEnd[static_cast<size_t>(length)]) continue;
        bits.Skip(length);
        const int32_t place = static_cast<int32_t>(next >> (16 - length)) + symbolOf[static_cast<size_t>(length)];
        return symbols[static_cast<size_t>(place) & 0xFF];
    }
    return -1;
}

}  // namespace launcher
