#pragma once

// A packet on its way: the datagram just as it goes out, being filled, sent, and kept until the peer has it.
//
// The sum of the content is kept as it grows. Once the packet has a number, its key word stays with it: sent again, it
// carries both, whatever became of its content.

#include <array>
#include <memory>
#include <vector>

#include "transport/Dialect.h"
#include "transport/MessageFlow.h"
#include "transport/PacketHeader.h"

namespace transport {

class OutgoingPacket {
public:
    // Of the header, the flags and the size grow with the content; the rest is written when the packet is sent.
    PacketHeader& Header() { return datagram.header; }
    const PacketHeader& Header() const { return datagram.header; }
    std::span<const uint8_t> Datagram() const {
        return {reinterpret_cast<const uint8_t*>(&datagram), sizeof(PacketHeader) + Size()};
    }

    size_t Size() const { return datagram.header.bodySize; }
    bool Holds(HeaderKind kind) const { return Header().flags & BitOf(kind); }
    bool HasHeaders() const { return Header().flags & packet_flag::Kinds; }
    // Whether something of this size may join what is there.
    bool HasRoom(size_t size) const { return !isNumbered && !isExclusive && Size() + size <= LargestBody; }

    // In the place that its kind has. `now` is when the header was asked for.
    void AddHeader(HeaderKind kind, std::span<const uint8_t> body, const Dialect& dialect, double now);
    // The next fragment of the flow.
    void AddFragment(MessageFlow& messages, const Dialect& dialect);
    // Writes the times that it tells anew: `clock` is what the peer may set its own by, echoes count by `now`.
    void Refresh(const Dialect& dialect, double now, double clock);
    // Leaves out what need not arrive, and fragments of messages that newer ones replaced.
    void Strip(const MessageFlow& messages, const Dialect& dialect);

    uint32_t contentSum = 0;
    uint32_t key = 0;
    uint32_t fragmentCount = 0;
    bool isReliable = false;   // needs a number
    bool isNumbered = false;   // has it, and its key
    bool isExclusive = false;  // holds a header that has its packet for itself
    bool isWanted = false;     // the peer asked for it again
    double echoStart = 0;      // when the echo that it answers was received

private:
    std::span<uint8_t> From(size_t at) { return std::span(datagram.body).subspan(at, Size() - at); }

    struct {
        PacketHeader header;
        std::array<uint8_t, LargestBody> body;
    } datagram;
};

// Packets that are done with wait here for their next use, so that a connection that runs takes no memory.
class PacketPool {
public:
    std::unique_ptr<OutgoingPacket> Take();
    void GiveBack(std::unique_ptr<OutgoingPacket> packet) { idle.push_back(std::move(packet)); }

private:
    std::vector<std::unique_ptr<OutgoingPacket>> idle;
};

}  // namespace transport
