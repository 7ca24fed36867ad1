/*
 * Adds up 32-bit words, first in two vectors of four, then singly, then the last bytes; since the
 * sum wraps, the order of adding makes no difference.
 */
#include "transport/BlockChecksum.h"

#include <cstring>

namespace {

using FourWords [[gnu::vector_size(16)]] = uint32_t;

template <class Words>
void AddNext(Words& sum, const uint8_t*& bytes) {
    Words next;
    // A copy, because the bytes need not be aligned for a word.
    std::memcpy(&next, bytes, sizeof(next));
    sum += next;
    bytes += sizeof(next);
}

}  // namespace

uint32_t BlockChecksum(const void* bytes, size_t length, bool withLength) {
    if (!bytes) return 0;
    const auto* at = static_cast<const uint8_t*>(bytes);
    uint32_t sum = withLength ? static_cast<uint32_t>(length) << 16 : 0;

    // Every packet goes through here, most of them large. Two sums at a time do not wait for each other.
    constexpr size_t Stride = 2 * sizeof(FourWords);
    if (length >= Stride) {
        FourWords even{}, odd{};
        for (; length >= Stride; length -= Stride) {
            AddNext(even, at);
            AddNext(odd, at);
        }
        even += odd;
        sum += even[0] + even[1] + even[2] + even[3];
    }
    for (; length >= sizeof(sum); length -= sizeof(sum))
        AddNext(sum, at);
    // Fewer than four bytes are left here. The first goes to the top: 01 02 adds 0x01020000.
    for (size_t i = 0; i < length % sizeof(sum); i++)
        sum += static_cast<uint32_t>(at[i]) << (24 - 8 * i);
    return sum;
}
