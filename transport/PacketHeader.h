#pragma once

// What every datagram begins with, and how numbers that wrap are compared.
//
//     header          20 bytes
//     optional headers  one for each kind whose bit stands in the flags, in the order of the bits (HeaderKinds.h)
//     fragments       pieces of messages, if the flags say so; their form is the dialect's
//
// Numbers are little-endian. The checksum is the header's own sum plus the content's; the content's sum of a sequenced
// packet is XORed with a key word first, which only the two ends know: each number has its word of the sender's key
// stream, drawn in the order of the numbers.

#include <cstdint>

#include "transport/BlockChecksum.h"
#include "transport/Constants.h"

namespace transport {

struct PacketHeader {
    uint32_t sequence = 0;  // the packet's number; of one that has none, the last number that its sender gave
    uint32_t flags = 0;     // packet_flag, and the kinds of optional headers
    uint32_t checksum = 0;
    uint16_t recipientId = 0;   // by which the receiver knows the sender
    uint16_t flowInterval = 0;  // the sender's count of half seconds
    uint16_t bodySize = 0;      // of what follows
    uint16_t iteration = 0;     // which of the connections that these two had

    // With the constant in the place of the checksum.
    uint32_t OwnSum() const {
        PacketHeader summed = *this;
        summed.checksum = HeaderChecksumConstant;
        return BlockChecksum(&summed, sizeof(summed), true);
    }
};
static_assert(sizeof(PacketHeader) == 20);

namespace packet_flag {
constexpr uint32_t Retransmission = 1;
constexpr uint32_t Sequenced = 2;  // must arrive, so it has a number of its own
constexpr uint32_t Fragments = 4;
constexpr uint32_t Kinds = 0xFFFFFF00;
}  // namespace packet_flag

constexpr uint32_t LargestBody = 464;  // that is sent; up to LargestReceivedBody are read
constexpr uint32_t LargestReceivedBody = 65504;

// Newer is what lies within half of all numbers ahead.
constexpr bool IsNewer(uint16_t a, uint16_t b) {
    return a != b && static_cast<uint16_t>(a - b) < 0x8000;
}
constexpr bool IsNewer(uint32_t a, uint32_t b) {
    return a != b && a - b < 0x80000000;
}
// No packet has the number 0.
constexpr uint32_t NextSequence(uint32_t sequence) {
    return sequence == 0xFFFFFFFF ? 1 : sequence + 1;
}

}  // namespace transport
