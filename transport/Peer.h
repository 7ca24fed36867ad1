#pragma once

// The other end of a connection: all that is known of it, a line a field. What is done with it is told in SharedNet.h.

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "platform/UdpSocket.h"
#include "transport/HeaderBodies.h"
#include "transport/IsaacGenerator.h"
#include "transport/MessageFlow.h"
#include "transport/ReceivedSequences.h"
#include "transport/SentPacketStore.h"

namespace transport {

enum class PeerState : uint8_t {
    Known = 2,       // by a referral alone
    Confirming = 4,  // our confirmation is repeated until it answers with an ordinary packet
    Connected = 5,
    Closing = 6,  // what is left is sent, then the farewell
    Closed = 7,   // the farewell was sent
};

// An optional header that waits for a packet.
struct QueuedHeader {
    HeaderKind kind;
    uint16_t size;
    double queued;
    std::array<uint8_t, LargestBody> body;
};

struct Peer {
    // Who it is
    uint16_t id = 0;                  // by which we know it; its packets bear it
    uint16_t ownId = 0;               // by which it knows us; ours bear it
    uint16_t iteration = 0;           // which of our connections this is
    platform::SocketAddress address;  // its packets may come from any port there
    PeerState state = PeerState::Known;
    Cookie cookie = 0;  // to show when we come back

    // When, in seconds of our clock
    double stateSince = 0;
    double lastReceived = 0;
    double lastConfirmed = 0;  // our last confirmation of the connection
    double lastAnswered = 0;   // our last acknowledgement or request
    double lastSampled = 0;    // for the statistics
    double roundTrip = 0;      // as last measured; 0 before

    // What it sends
    ReceivedSequences received;
    uint16_t itsInterval = 0;    // the newest of its half seconds
    uint32_t intervalBytes = 0;  // what came in that

    // What we send, in this order: headers and messages are put into packets, packets get numbers and go out, and stay
    // in the store until it has them
    std::vector<QueuedHeader> headers;
    std::unique_ptr<MessageFlow> messages;  // also joins what it sends
    std::vector<std::unique_ptr<OutgoingPacket>> pending;
    std::unique_ptr<IsaacGenerator> sendKeys;
    uint32_t lastSequence = 1;  // that we gave
    SentPacketStore sent;
    std::vector<uint32_t> wanted;  // sent before, and asked for again
    SequenceList rejected;         // asked for, and no longer there
    uint16_t interval = 1;         // our count of half seconds
    double nextInterval = 0;
    bool isDue = false;          // something waits to be sent
    uint32_t farewellAfter = 0;  // the last packet that it should have before we leave; 0: not settled
};

}  // namespace transport
