/*
 * Takes a datagram apart into a Packet, and builds one from a Packet and its content. Read goes
 * through the fixed header, the optional headers from the lowest flag bit to the highest, and the
 * fragments, and succeeds when no byte is left over. One field holds the header's sum plus the
 * content's, so Read takes the first off and Write adds it. Session::Accept compares the rest,
 * since a key may still lie over it.
 */
#include "standin/udp/Packet.h"

#include "transport/Constants.h"

namespace standin {

namespace {

constexpr size_t HeaderSize = 20;

// Takes the body of one kind. The reader fails when it is none.
std::span<const uint8_t> TakeBody(Reader& reader, uint32_t kind, Speech speech) {
    const uint8_t* const start = reader.Place();
    switch (kind) {
        case kind::RecipientRole: reader.TakeBytes(speech == Speech::Game ? 8 : 4); break;
        case kind::Referral:
        case kind::ConnectResponse: reader.TakeBytes(32); break;
        case kind::RequestRetransmit:
        case kind::RejectRetransmit: {
            const auto count = reader.Take<uint32_t>();
            if (count > 114) reader.Fail();
            // Fail lets the case run on, so the remainder keeps the length at 114 * 4 = 456 bytes
            // at most even then.
            reader.TakeBytes(size_t{count % 115} * 4);
            break;
        }
        case kind::Disconnect: break;
        case kind::AckSequence:
        case kind::EchoRequest: reader.TakeBytes(4); break;
        case kind::FlowReport: reader.TakeBytes(6); break;
        case kind::LoginRequest: {
            if (speech == Speech::Game) {
                const size_t length = reader.Take<uint16_t>();
                // The length's own two bytes count towards the padding to four: a length of 5
                // gives (5 + 5) / 4 * 4 - 2 = 6, the text and one byte more.
                reader.TakeBytes((length + 2 + 3) / 4 * 4 - 2);
            } else {
                reader.TakeBytes(reader.TakeCompact());
            }
            reader.TakeBytes(reader.Take<uint32_t>());
            break;
        }
        case kind::ReferralConnect:
        case kind::ConnectAck:
        case kind::NetErrorReport:
        case kind::NetErrorDisconnect:
        case kind::PortPing:
        case kind::TimeSync:
        case kind::EchoResponse: reader.TakeBytes(8); break;
        default: reader.Fail();
    }
    if (reader.HasFailed()) return {};
    return {start, reader.Place()};
}

}  // namespace

bool Read(std::span<const uint8_t> datagram, Speech speech, Packet& packet) {
    if (datagram.size() < HeaderSize) return false;
    Bytes own(datagram.begin(), datagram.begin() + HeaderSize);
    // The header is summed with this constant where the sum itself lies, here as in Write.
    std::memcpy(own.data() + 8, &transport::HeaderChecksumConstant, 4);
    Reader reader(datagram);
    packet.sequence = reader.Take<uint32_t>();
    packet.flags = reader.Take<uint32_t>();
    packet.givenSum = reader.Take<uint32_t>() - Sum(own);
    packet.recipient = reader.Take<uint16_t>();
    packet.interval = reader.Take<uint16_t>();
    const size_t size = reader.Take<uint16_t>();
    packet.iteration = reader.Take<uint16_t>();
    if (size != reader.Left()) return false;

    // A bit that TakeBody does not know fails the packet, as nothing tells the length of its body.
    for (uint32_t bit = 0x100; bit != 0; bit <<= 1) {
        if (!(packet.flags & bit)) continue;
        const std::span<const uint8_t> body = TakeBody(reader, bit, speech);
        if (reader.HasFailed()) return false;
        // Summed body by body, since Sum treats the odd bytes at an end differently: after a body
        // of 6 bytes, one sum over everything would not agree.
        packet.contentSum += Sum(body);
        packet.headers.push_back({bit, Bytes(body.begin(), body.end())});
    }
    while (packet.flags & flag::Fragments && reader.Left() > 0) {
        Fragment fragment;
        if (!ReadFragment(reader, speech, fragment, packet.contentSum)) return false;
        packet.fragments.push_back(std::move(fragment));
    }
    return reader.Left() == 0;
}

Bytes Write(const Packet& packet, std::span<const uint8_t> content, uint32_t contentSum) {
    Writer out;
    out.Put(packet.sequence).Put(packet.flags).Put(transport::HeaderChecksumConstant).Put(packet.recipient);
    out.Put(packet.interval).Put(static_cast<uint16_t>(content.size())).Put(packet.iteration);
    const uint32_t sum = Sum(out.bytes) + contentSum;
    std::memcpy(out.bytes.data() + 8, &sum, 4);
    return std::move(out.PutBytes(content).bytes);
}

}  // namespace standin
