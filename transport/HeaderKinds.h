#pragma once

// The optional headers: small records by which the two ends of a connection steer it. One row a kind tells all that is
// common to them; what a kind does is told where it is handled.

#include <bit>
#include <cstdint>
#include <span>

namespace transport {

enum class HeaderKind : uint32_t {
    RecipientRole = 0x100,
    ServerAddress = 0x200,
    BareNotice = 0x400,
    Referral = 0x800,
    RequestRetransmit = 0x1000,
    RejectRetransmit = 0x2000,
    AckSequence = 0x4000,
    Disconnect = 0x8000,
    LoginRequest = 0x10000,
    ReferralConnect = 0x20000,
    ConnectResponse = 0x40000,
    ConnectAck = 0x80000,
    NetErrorReport = 0x100000,
    NetErrorDisconnect = 0x200000,
    PortPing = 0x400000,
    TimeSync = 0x1000000,
    EchoRequest = 0x2000000,
    EchoResponse = 0x4000000,
    FlowReport = 0x8000000,
};
// Packets with nothing but kinds from here on wait for company.
constexpr uint32_t FirstProbe = static_cast<uint32_t>(HeaderKind::TimeSync);

namespace header_property {
constexpr uint8_t Transient = 0x01;    // need not arrive
constexpr uint8_t Exclusive = 0x02;    // has its packet for itself
constexpr uint8_t Unconnected = 0x04;  // also between two that have no connection
constexpr uint8_t Refresh = 0x08;      // tells a time, which is written anew for each sending
constexpr uint8_t NeverAlone = 0x10;   // goes only with a connection's other packets
constexpr uint8_t BatchEnd = 0x20;     // the last to be taken in its round; joins no packet but the first
}  // namespace header_property

// The two users of the frame.
enum class Speaker : uint8_t { Game, Online };

struct HeaderRow {
    const char* name;
    uint8_t properties;
    uint8_t size[2];  // of the body, as each speaker writes it
};
constexpr uint8_t Unspoken = 0xFF;   // sizes: a kind that a speaker does not know,
constexpr uint8_t Counted = 0xFE;    // a list of numbers behind its length,
constexpr uint8_t WithTexts = 0xFD;  // a text, then bytes behind their length
constexpr uint32_t MostListed = 114;

extern const HeaderRow HeaderRows[20];  // by the bits, from RecipientRole on

constexpr uint32_t BitOf(HeaderKind kind) {
    return static_cast<uint32_t>(kind);
}
// For any of the bits that have a row.
inline const HeaderRow& RowOf(HeaderKind kind) {
    return HeaderRows[std::countr_zero(BitOf(kind)) - 8];
}
inline bool Has(HeaderKind kind, uint8_t property) {
    return RowOf(kind).properties & property;
}

// The size of the body that `bytes` begin with. More than there are when it is cut short, no body of this kind, or the
// speaker does not know the kind.
size_t HeaderBodySize(HeaderKind kind, std::span<const uint8_t> bytes, Speaker speaker);

}  // namespace transport
