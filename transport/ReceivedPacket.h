#pragma once

// A datagram as it was received, and what it holds. There is one for each end of the wire, used again for every
// datagram: headers and fragments are views of its buffer.

#include <array>

#include "platform/UdpSocket.h"
#include "transport/Dialect.h"
#include "transport/PacketHeader.h"

namespace transport {

enum class PacketFault : uint8_t {
    None,
    TooShort,         // for a packet's header
    BadHeader,        // an unknown kind of optional header, or a body that is cut short
    BadFragment,      // or too many of them
    ExtraData,        // behind the last fragment
    NotAlone,         // an exclusive header in company
    BadSequenceInfo,  // numbered without need, or in need of a number
    Unconnected,      // from a stranger, with what only a peer may send
    Implausible,      // a number far from all that were expected
    BadChecksum,
    Duplicate,  // sound, but here before
    Forged,     // with a peer's id, from another host
};

struct OptionalHeader {
    HeaderKind kind;
    std::span<const uint8_t> body;
};

class ReceivedPacket {
public:
    // Room for the next datagram. Received tells how much of it was used; false when that is no packet.
    std::span<uint8_t> Room() { return buffer; }
    [[nodiscard]] bool Received(size_t size, const platform::SocketAddress& from);

    // Takes the content apart, and holds its parts against each other.
    [[nodiscard]] PacketFault Split(const Dialect& dialect);
    // Of a packet that was split: takes the key word of its number off the sum that its sender gave. Without one it is
    // 0.
    void Unmask(uint32_t key) { givenSum ^= key; }
    uint32_t GivenSum() const { return givenSum; }
    uint32_t ContentSum() const { return contentSum; }

    const PacketHeader& Header() const { return header; }
    const platform::SocketAddress& Source() const { return source; }
    bool IsSequenced() const { return header.flags & packet_flag::Sequenced; }
    bool Holds(HeaderKind kind) const { return header.flags & BitOf(kind); }
    std::span<const OptionalHeader> Headers() const { return {headers.data(), headerCount}; }
    // One behind the other.
    std::span<const uint8_t> Fragments() const { return fragments; }

private:
    PacketHeader header;
    platform::SocketAddress source;
    std::span<const uint8_t> body;
    uint32_t givenSum = 0;  // of the content, as the sender reckoned it
    uint32_t contentSum = 0;
    std::array<OptionalHeader, std::size(HeaderRows)> headers;
    size_t headerCount = 0;
    std::span<const uint8_t> fragments;
    std::array<uint8_t, LargestReceivedBody> buffer;
};

}  // namespace transport
