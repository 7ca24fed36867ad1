/*
 * Reads a datagram in two passes. Received copies the fixed header out and notes the sender; Split
 * then walks what lies behind it into optional headers and fragments and adds up their sums. The
 * views point into the buffer, so they hold until the next datagram overwrites it.
 */
#include "transport/ReceivedPacket.h"

#include <cstring>

namespace transport {

bool ReceivedPacket::Received(size_t size, const platform::SocketAddress& from) {
    if (size < sizeof(header)) return false;
    std::memcpy(&header, buffer.data(), sizeof(header));
    source = from;
    body = std::span(buffer).subspan(sizeof(header), size - sizeof(header));
    // The header's own part comes off, so that the rest can be held against contentSum.
    givenSum = header.checksum - header.OwnSum();
    headerCount = 0;
    fragments = {};
    return true;
}

PacketFault ReceivedPacket::Split(const Dialect& dialect) {
    std::span<const uint8_t> rest = body;
    bool needsNumber = false, needsRoom = false;
    contentSum = 0;
    // The lowest set bit goes first, and the bodies must lie in that order: flags 0x14 read the
    // body of 0x04, then that of 0x10.
    for (uint32_t kinds = header.flags & packet_flag::Kinds; kinds != 0; kinds &= kinds - 1) {
        const auto kind = static_cast<HeaderKind>(kinds & -kinds);
        const size_t size = HeaderBodySize(kind, rest, dialect.speaker);
        if (size > rest.size()) return PacketFault::BadHeader;
        headers[headerCount++] = {kind, rest.first(size)};
        contentSum += BlockChecksum(rest.data(), size, true);
        rest = rest.subspan(size);
        needsNumber |= !Has(kind, header_property::Transient);
        needsRoom |= Has(kind, header_property::Exclusive);
    }

    fragments = rest;
    uint32_t fragmentCount = 0;
    // Ends at a rest too short for a fragment. Such a rest, or bytes without the Fragments flag,
    // count as extra data below.
    while (header.flags & packet_flag::Fragments && rest.size() >= dialect.smallestFragment) {
        const FragmentSize size = dialect.measure(rest);
        if (size.header == 0 || size.Whole() > rest.size() || ++fragmentCount > dialect.mostFragments)
            return PacketFault::BadFragment;
        contentSum += FragmentSum(rest.data(), size);
        rest = rest.subspan(size.Whole());
    }
    if (!rest.empty()) return PacketFault::ExtraData;
    if (needsRoom && headerCount + fragmentCount > 1) return PacketFault::NotAlone;
    if (IsSequenced() != (needsNumber || fragmentCount > 0) || (IsSequenced() && header.sequence == 0))
        return PacketFault::BadSequenceInfo;
    return PacketFault::None;
}

}  // namespace transport
