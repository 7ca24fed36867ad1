#pragma once

// The bodies of optional headers that have more than a number or two, as they stand on the wire.

#include <array>
#include <cstdint>
#include <cstring>
#include <span>

#include "platform/UdpSocket.h"
#include "transport/HeaderKinds.h"

namespace transport {

// What a server gives a client to show again. Zero is none.
using Cookie = uint64_t;

// Port and address stand in the order of the network.
struct WireAddress {
    uint16_t family = 2;
    uint8_t port[2] = {};
    uint8_t host[4] = {};
    uint8_t unused[8] = {};

    static WireAddress Of(const platform::SocketAddress& address) {
        WireAddress wire;
        for (int i = 0; i < 2; i++)
            wire.port[i] = static_cast<uint8_t>(address.port >> (8 - 8 * i));
        for (int i = 0; i < 4; i++)
            wire.host[i] = static_cast<uint8_t>(address.host >> (24 - 8 * i));
        return wire;
    }
    platform::SocketAddress Address() const {
        return {static_cast<uint32_t>(host[0]) << 24 | static_cast<uint32_t>(host[1]) << 16 |
                    static_cast<uint32_t>(host[2]) << 8 | host[3],
                static_cast<uint16_t>(port[0] << 8 | port[1])};
    }
};

struct Referral {
    Cookie cookie = 0;
    WireAddress address;
    uint16_t recipientId = 0;  // by which the server will name itself
    uint8_t flags = 0;         // only the online libraries' servers set any
    uint8_t unused[5] = {};
};

struct ConnectResponse {
    uint32_t unread[2];
    Cookie cookie;
    uint32_t ownId;        // by which the server knows the client
    uint32_t receiveSeed;  // of the key streams, as the client sees them
    uint32_t sendSeed;
    uint32_t unread2;
};
static_assert(sizeof(WireAddress) == 16 && sizeof(Referral) == 32 && sizeof(ConnectResponse) == 32);

// Numbers of packets, as many as the count says.
struct SequenceList {
    uint32_t count = 0;
    std::array<uint32_t, MostListed> numbers;

    std::span<const uint8_t> Bytes() const {
        return {reinterpret_cast<const uint8_t*>(this), (1 + size_t{count}) * sizeof(uint32_t)};
    }
};

// Bodies have the size that their row tells, so all of `Body` is there.
template <class Body>
Body ReadBody(std::span<const uint8_t> bytes) {
    Body body;
    std::memcpy(&body, bytes.data(), sizeof(body));
    return body;
}
template <class Body>
std::span<const uint8_t> BytesOf(const Body& body) {
    return {reinterpret_cast<const uint8_t*>(&body), sizeof(body)};
}

}  // namespace transport
