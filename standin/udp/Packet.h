#pragma once

// A datagram, taken apart.

#include "standin/udp/Messages.h"

namespace standin {

// The kinds of optional headers.
namespace kind {
constexpr uint32_t RecipientRole = 0x100;
constexpr uint32_t Referral = 0x800;
constexpr uint32_t RequestRetransmit = 0x1000;
constexpr uint32_t RejectRetransmit = 0x2000;
constexpr uint32_t AckSequence = 0x4000;
constexpr uint32_t Disconnect = 0x8000;
constexpr uint32_t LoginRequest = 0x10000;
constexpr uint32_t ReferralConnect = 0x20000;
constexpr uint32_t ConnectResponse = 0x40000;
constexpr uint32_t ConnectAck = 0x80000;
constexpr uint32_t NetErrorReport = 0x100000;
constexpr uint32_t NetErrorDisconnect = 0x200000;
constexpr uint32_t PortPing = 0x400000;
constexpr uint32_t TimeSync = 0x1000000;
constexpr uint32_t EchoRequest = 0x2000000;
constexpr uint32_t EchoResponse = 0x4000000;
constexpr uint32_t FlowReport = 0x8000000;
}  // namespace kind

namespace flag {
constexpr uint32_t Again = 1, Sequenced = 2, Fragments = 4;
}

struct Header {
    uint32_t kind;
    Bytes body;
};

struct Packet {
    uint32_t sequence = 0;
    uint32_t flags = 0;
    uint16_t recipient = 0;
    uint16_t interval = 0;
    uint16_t iteration = 0;
    uint32_t givenSum = 0;  // of the content, by its sender
    uint32_t contentSum = 0;
    std::vector<Header> headers;
    std::vector<Fragment> fragments;  // views of the datagram
};

// False for what is no packet. The content's sum is still to be compared.
bool Read(std::span<const uint8_t> datagram, Speech speech, Packet& packet);

// Of the sequence, flags, ids and content that are given. The content's sum may be masked with a key.
Bytes Write(const Packet& packet, std::span<const uint8_t> content, uint32_t contentSum);

}  // namespace standin
