/*
 * Builds a packet's body in place, with optional headers in the order of their bits and fragments
 * behind them, and keeps the flags, the size and the content's sum in step with each change.
 * Headers and fragments are added while there is room; Refresh and Strip later rewrite what is
 * already there. The pool hands out used packets again with their fields reset.
 */
#include "transport/OutgoingPacket.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace transport {

namespace {

// Calls `visit` with each optional header's kind, place and size, for as long as it answers true.
template <class Visit>
void ForEachHeader(uint32_t flags, std::span<const uint8_t> body, const Dialect& dialect, Visit visit) {
    size_t at = 0;
    // Takes the lowest bit first and clears it after each turn, which is the order in which the
    // bodies stand: 0x4100 gives 0x100, then 0x4000.
    for (uint32_t kinds = flags & packet_flag::Kinds; kinds != 0; kinds &= kinds - 1) {
        const auto kind = static_cast<HeaderKind>(kinds & -kinds);
        const size_t size = HeaderBodySize(kind, body.subspan(at), dialect.speaker);
        if (!visit(kind, at, size)) return;
        at += size;
    }
}

// As an echo tells it: a float of seconds, or whole milliseconds that wrap.
void WriteTime(uint8_t* place, double seconds, const Dialect& dialect) {
    // The detour over 64 bits makes the value wrap: 4294968 seconds are 4294968000 ms, which
    // leaves 704.
    const uint32_t word = dialect.echoesMilliseconds ? static_cast<uint32_t>(static_cast<uint64_t>(seconds * 1000))
                                                     : std::bit_cast<uint32_t>(static_cast<float>(seconds));
    std::memcpy(place, &word, sizeof(word));
}

}  // namespace

// Ask HasRoom first: the body is written without a test of the space left.
void OutgoingPacket::AddHeader(HeaderKind kind, std::span<const uint8_t> body, const Dialect& dialect, double now) {
    size_t place = 0;
    ForEachHeader(Header().flags, From(0), dialect, [&](HeaderKind other, size_t at, size_t size) {
        if (other > kind) return false;
        place = at + size;
        return true;
    });
    const std::span<uint8_t> behind = From(place);
    // Later headers and any fragments move up, so headers may still be added after fragments.
    std::memmove(behind.data() + body.size(), behind.data(), behind.size());
    std::copy(body.begin(), body.end(), behind.data());
    Header().flags |= BitOf(kind);
    Header().bodySize = static_cast<uint16_t>(Size() + body.size());
    contentSum += BlockChecksum(behind.data(), body.size(), true);
    isReliable |= !Has(kind, header_property::Transient);
    isExclusive |= Has(kind, header_property::Exclusive);
    if (kind == HeaderKind::EchoResponse) echoStart = now;
}

void OutgoingPacket::AddFragment(MessageFlow& messages, const Dialect& dialect) {
    const uint32_t whole = messages.NextSize();
    uint8_t* const place = datagram.body.data() + Size();
    messages.WriteNext(place);
    contentSum += FragmentSum(place, dialect.measure({place, whole}));
    Header().flags |= packet_flag::Fragments;
    Header().bodySize = static_cast<uint16_t>(Size() + whole);
    fragmentCount++;
    isReliable = true;
}

void OutgoingPacket::Refresh(const Dialect& dialect, double now, double clock) {
    // The kinds with Refresh have the highest bits, so smaller flags cannot hold one.
    if (Header().flags < FirstProbe) return;
    ForEachHeader(Header().flags, From(0), dialect, [&](HeaderKind kind, size_t at, size_t size) {
        if (!Has(kind, header_property::Refresh)) return true;
        uint8_t* const body = datagram.body.data() + at;
        // Taking out the old bytes' sum and adding the new one's spares summing the whole content;
        // unsigned numbers make this exact even when they wrap.
        contentSum -= BlockChecksum(body, size, true);
        switch (kind) {
            case HeaderKind::TimeSync: std::memcpy(body, &clock, sizeof(clock)); break;
            case HeaderKind::EchoRequest: WriteTime(body, now, dialect); break;
            // The first four bytes stay as they were given; behind them goes the time that the
            // echo has waited here.
            default: WriteTime(body + 4, now - echoStart, dialect); break;
        }
        contentSum += BlockChecksum(body, size, true);
        return true;
    });
}

void OutgoingPacket::Strip(const MessageFlow& messages, const Dialect& dialect) {
    // Built up from nothing, so Sequenced and Retransmission fall away as well and must be set
    // again for sending.
    uint32_t flags = 0;
    size_t at = 0, kept = 0;
    contentSum = fragmentCount = 0;
    const auto keep = [&](size_t from, size_t size) {
        uint8_t* const place = datagram.body.data() + kept;
        // What is kept never moves towards the end, so it cannot overwrite bytes still to be read.
        // With AckSequence (4 bytes) before TimeSync (8), the first is dropped and the second
        // moves from 4 to 0.
        std::memmove(place, datagram.body.data() + from, size);
        kept += size;
        return place;
    };
    ForEachHeader(Header().flags, From(0), dialect, [&](HeaderKind kind, size_t from, size_t size) {
        at = from + size;
        if (Has(kind, header_property::Transient)) return true;
        flags |= BitOf(kind);
        contentSum += BlockChecksum(keep(from, size), size, true);
        return true;
    });
    // The visitor above moved `at` past dropped headers too, so it stands at the first fragment.
    for (FragmentSize size; at < Size(); at += size.Whole()) {
        size = dialect.measure(From(at));
        if (messages.IsSuperseded(From(at).first(size.Whole()))) continue;
        flags |= packet_flag::Fragments;
        contentSum += FragmentSum(keep(at, size.Whole()), size);
        fragmentCount++;
    }
    Header().flags = flags;
    Header().bodySize = static_cast<uint16_t>(kept);
}

std::unique_ptr<OutgoingPacket> PacketPool::Take() {
    if (idle.empty()) return std::make_unique_for_overwrite<OutgoingPacket>();
    OutgoingPacket* const used = idle.back().release();
    idle.pop_back();
    // Constructing anew in the old storage resets the fields that have initial values, but does
    // not clear the body.
    return std::unique_ptr<OutgoingPacket>(new (used) OutgoingPacket);
}

}  // namespace transport
