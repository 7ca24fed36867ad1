#pragma once

// What the frame's two users say each in their own way. Their fragments begin with different headers; the frame only
// needs to know where one ends.

#include <array>
#include <cstdint>
#include <span>

#include "transport/BlockChecksum.h"
#include "transport/HeaderKinds.h"

namespace transport {

struct FragmentSize {
    uint32_t header = 0;  // 0: these bytes begin with no sound fragment
    uint32_t data = 0;

    uint32_t Whole() const { return header + data; }
};

struct Dialect {
    Speaker speaker;
    uint32_t mostFragments;     // in one packet
    uint32_t smallestFragment;  // fewer bytes are none
    bool keepsAcknowledged;     // whether the packet that an acknowledgement names is held until the next one
    bool echoesMilliseconds;    // or seconds, as a float
    bool sendsUnconfirmed;      // whether messages may go before the server's first ordinary packet
    uint16_t confirmPortStep;   // from the port of a server to the one that takes confirmations
    FragmentSize (*measure)(std::span<const uint8_t> bytes);
    std::array<uint32_t, 2> clockAhead{};  // the error by which a server is told that our clock runs too fast
    bool flushesProbes = false;            // whether times and reports go alone when a connection ends
};

// What a fragment adds to the sum of its packet's content.
inline uint32_t FragmentSum(const uint8_t* fragment, const FragmentSize& size) {
    return BlockChecksum(fragment, size.header, true) + BlockChecksum(fragment + size.header, size.data, true);
}

}  // namespace transport
