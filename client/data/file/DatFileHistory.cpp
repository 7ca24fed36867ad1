/*
 * Collects numbers in a vector and packs them as a count followed by single values and runs. Add
 * only appends and clears isSorted; the sorting waits for Normalize, which Serialize calls before
 * packing and Add calls when the vector is full. Unpacking takes the values in whatever order the
 * stream has, so it leaves isSorted false too.
 */
#include "client/data/file/DatFileHistory.h"

#include <algorithm>

namespace {

constexpr uint32_t ShortestRun = 3;
constexpr uint32_t ValueBits = 0x7FFFFFFF;
constexpr uint32_t ValueSign = 0x40000000;

}  // namespace

void DatFileHistory::Add(int32_t value) {
    if (values.size() == MostValues) Normalize();
    if (values.size() == MostValues) return;
    values.push_back(value);
    isSorted = false;
}

void DatFileHistory::Normalize() {
    if (isSorted) return;
    std::sort(values.begin(), values.end());
    values.erase(std::unique(values.begin(), values.end()), values.end());
    isSorted = true;
}

bool DatFileHistory::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) return UnPackRuns(cursor);
    Normalize();
    PackRuns(cursor);
    return true;
}

void DatFileHistory::PackRuns(PackCursor& cursor) {
    auto count = static_cast<uint32_t>(values.size());
    PackUInt32(cursor, count);
    for (uint32_t i = 0, length; i < count; i += length) {
        length = 1;
        // 5, 6, 7, 8 become the words 4 (the count), 0xFFFFFFFC and 5, while 5, 6 alone stay
        // single words. A value with a smaller one before it is above the minimum, so subtracting
        // 1 from it cannot overflow.
        while (i + length < count && values[i + length] - 1 == values[i + length - 1])
            length++;
        uint32_t word = static_cast<uint32_t>(values[i]);
        if (length >= ShortestRun) {
            uint32_t run = 0 - length;
            PackUInt32(cursor, run);
        } else {
            word &= ValueBits;
            length = 1;
        }
        PackUInt32(cursor, word);
    }
}

bool DatFileHistory::UnPackRuns(PackCursor& cursor) {
    uint32_t count = 0;
    if (!PackUInt32(cursor, count) || count > MostValues) return false;
    // Filled apart, so that a failure leaves the old values as they were.
    std::vector<int32_t> read;
    while (read.size() < count) {
        uint32_t word = 0, length = 1;
        if (!PackUInt32(cursor, word)) return false;
        if (word & ~ValueBits) {
            length = 0 - word;
            if (!PackUInt32(cursor, word)) return false;
            if (length == ~ValueBits) length = 0;  // a run of nothing
        } else if (word & ValueSign) {
            // -2 was packed as 0x7FFFFFFE; bit 30 is set, so the top bit is put back: 0xFFFFFFFE.
            word |= ~ValueBits;
        }
        if (length > count - read.size()) return false;
        for (; length > 0; length--)
            read.push_back(static_cast<int32_t>(word++));
    }
    values = std::move(read);
    isSorted = false;
    return true;
}
