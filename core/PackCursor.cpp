/*
 * Packs and unpacks strings and element counts through a cursor, with one function for both
 * directions. A string is its length, then its scrambled units, then the cursor's alignment.
 * Lengths and counts that are read are checked against the remaining bytes before they are relied
 * on.
 */
#include "core/PackCursor.h"

#include <algorithm>

#include "core/Constants.h"

namespace {

constexpr uint16_t LongLength = 0xFFFF;

uint64_t SwapHalves(uint64_t bytes) {
    constexpr uint64_t low = 0x0F0F0F0F0F0F0F0F;
    return (bytes & low) << 4 | (bytes >> 4 & low);
}

// Swapping the halves of text and words alike lets one loop do both directions.
template <bool wordsAreSwapped>
void Scramble(void* text, size_t bytes) {
    auto* at = static_cast<uint8_t*>(text);
    size_t word = 0;
    for (; bytes >= 4; at += 4, bytes -= 4, word = (word + 1) % std::size(ScrambleWords)) {
        uint32_t four;
        std::memcpy(&four, at, 4);
        const uint64_t mask = ScrambleWords[word];
        four = static_cast<uint32_t>(SwapHalves(four) ^ (wordsAreSwapped ? SwapHalves(mask) : mask));
        std::memcpy(at, &four, 4);
    }
    // The last one to three bytes get no mask, and swapping twice restores them.
    std::transform(at, at + bytes, at, [](uint8_t byte) { return static_cast<uint8_t>(SwapHalves(byte)); });
}

// 65534 takes just the short form; from 65535 on, the marker comes first and the full length
// follows.
bool PackLength(PackCursor& cursor, uint32_t& length) {
    uint16_t shortLength = static_cast<uint16_t>(std::min<uint32_t>(length, LongLength));
    if (!PackUInt16(cursor, shortLength)) return false;
    if (shortLength == LongLength) return PackUInt32(cursor, length);
    length = shortLength;
    return true;
}

template <class Unit>
bool PackText(PackCursor& cursor, BasicPString<Unit>& text) {
    uint32_t length = text.Length();
    if (!PackLength(cursor, length)) return false;
    const size_t bytes = size_t{length} * sizeof(Unit);

    if (cursor.IsUnPacking()) {
        if (static_cast<int64_t>(bytes) > cursor.Remaining()) return false;
        if (length == 0) {
            text.Clear();
        } else {
            // A fresh buffer, so other strings that shared the old text keep it.
            Unit* units = text.Allocate(length);
            cursor.Copy(units, bytes);
            UnscrambleText(units, bytes);
        }
    } else {
        const bool fits = cursor.Mode() == PackMode::Pack && static_cast<int64_t>(bytes) <= cursor.Remaining();
        // Taken before Copy moves the cursor. Scrambling is done in the output, since the string's
        // buffer may be shared.
        uint8_t* const written = fits ? const_cast<uint8_t*>(cursor.Next()) : nullptr;
        cursor.Copy(const_cast<Unit*>(text.Text()), bytes);
        if (fits) ScrambleText(written, bytes);
    }
    cursor.Align();
    return true;
}

}  // namespace

void ScrambleText(void* text, size_t bytes) {
    Scramble<false>(text, bytes);
}
void UnscrambleText(void* text, size_t bytes) {
    Scramble<true>(text, bytes);
}

bool PackString(PackCursor& cursor, PString& text) {
    return PackText(cursor, text);
}
bool PackWideString(PackCursor& cursor, wpstring& text) {
    return PackText(cursor, text);
}

// The product is taken in 64 bits: 0x40000000 elements of 4 bytes would be 0 in 32.
bool PackCount(PackCursor& cursor, uint32_t& count, uint32_t smallestElement) {
    return PackUInt32(cursor, count) &&
           (!cursor.IsUnPacking() || int64_t{count} * smallestElement <= cursor.Remaining());
}
