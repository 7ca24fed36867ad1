// The sending half of SharedNet: how headers and messages become packets, and which of them go again.

#include <algorithm>

#include "transport/SharedNet.h"

namespace transport {

namespace {

// A peer believes no number that lies more than 32767 ahead, so no more may be on their way.
constexpr uint32_t MostUnconfirmed = 30000;
// Headers go even then, or two full ends would wait for each other. A peer that confirms none of them is lost.
constexpr uint32_t MostStored = 32496;
// So many, and what the peer sends is read before the next.
constexpr size_t MostInTurn = 64;
// Probes and answers to them, that wait for one peer. With them the store stays below its places, whatever is asked.
constexpr size_t MostProbes = 2 * MostInTurn;
static_assert(MostStored + 2 * MostProbes < SentPacketStore::Places);

constexpr std::array<uint32_t, 2> NoError{};

}  // namespace

void SharedNet::QueueHeader(Peer& peer, HeaderKind kind, std::span<const uint8_t> body) {
    const bool isFull = peer.headers.size() + peer.pending.size() >= MostProbes || peer.sent.Length() > MostStored;
    if (BitOf(kind) >= FirstProbe && isFull) return;
    const auto place = std::ranges::upper_bound(peer.headers, kind, {}, &QueuedHeader::kind);
    QueuedHeader& header = *peer.headers.insert(place, {kind, static_cast<uint16_t>(body.size()), now, {}});
    std::ranges::copy(body, header.body.begin());
    peer.isDue = true;
}

void SharedNet::ServicePeer(Peer& peer) {
    peer.isDue = false;
    ResendRequested(peer);
    SendRejectList(peer);
    TransmitNewPackets(peer);
    if (peer.state == PeerState::Closing && MayLeave(peer)) {
        const auto isFarewell = [](const auto& each) { return each->Holds(HeaderKind::NetErrorDisconnect); };
        if (std::ranges::any_of(peer.pending, isFarewell)) {
            SetState(peer, PeerState::Closed);  // nothing can be sent, and the patience is over
        } else {
            QueueHeader(peer, HeaderKind::NetErrorDisconnect, BytesOf(NoError));
        }
    }
    PassIntervals(peer);
}

// --- what the peer has, and lacks ---

void SharedNet::ReleaseAcknowledged(Peer& peer, uint32_t sequence) {
    if (!IsNewer(peer.sent.End(), sequence)) return;  // never sent
    peer.sent.ReleaseBefore(dialect.keepsAcknowledged ? sequence : sequence + 1, pool);
}

// The list is ascending and begins with the oldest that is missing, so whatever lies before and between has arrived.
void SharedNet::NoteRetransmitRequest(Peer& peer, std::span<const uint8_t> list) {
    uint32_t arrived = peer.sent.Oldest();
    for (list = list.subspan(4); !list.empty(); list = list.subspan(4)) {
        const auto sequence = ReadBody<uint32_t>(list);
        if (!IsNewer(peer.sent.End(), sequence)) break;  // never sent
        for (; IsNewer(sequence, arrived); arrived++)
            peer.sent.Release(arrived, pool);
        if (arrived == sequence) arrived++;
        if (OutgoingPacket* const held = peer.sent.Find(sequence)) {
            if (!held->isWanted) peer.wanted.push_back(sequence);
            held->isWanted = true;
        } else {
            Reject(peer, sequence);
        }
    }
    peer.isDue = true;
}

void SharedNet::Reject(Peer& peer, uint32_t sequence) {
    SequenceList& list = peer.rejected;
    const auto end = list.numbers.begin() + list.count;
    // What finds no room is asked for again.
    if (list.count < MostListed && std::find(list.numbers.begin(), end, sequence) == end)
        list.numbers[list.count++] = sequence;
}

void SharedNet::ResendRequested(Peer& peer) {
    uint32_t count = 0;
    for (const uint32_t sequence : peer.wanted) {
        OutgoingPacket* const held = peer.sent.Find(sequence);
        if (!held) continue;  // it arrived meanwhile
        held->isWanted = false;
        held->Strip(*peer.messages, dialect);
        if (held->Header().flags == 0) {
            Reject(peer, sequence);
        } else if (SendPacket(peer, *held, packet_flag::Retransmission)) {
            count++;
        }
    }
    peer.wanted.clear();
    if (count) Count(NetTally::PacketsResent, count);
}

void SharedNet::SendRejectList(Peer& peer) {
    if (peer.rejected.count == 0) return;
    QueueHeader(peer, HeaderKind::RejectRetransmit, peer.rejected.Bytes());
    peer.rejected.count = 0;
}

// --- new packets ---

// Headers join the first packets that hold headers already, and may be the first in one more.
void SharedNet::PlaceHeader(Peer& peer, const QueuedHeader& header) {
    const std::span<const uint8_t> body = std::span(header.body).first(header.size);
    std::vector<std::unique_ptr<OutgoingPacket>>& pending = peer.pending;
    if (!Has(header.kind, header_property::Exclusive)) {
        for (const std::unique_ptr<OutgoingPacket>& each : pending) {
            if (!each->Holds(header.kind) && each->HasRoom(header.size))
                return each->AddHeader(header.kind, body, dialect, header.queued);
            if (!each->HasHeaders() || Has(header.kind, header_property::BatchEnd)) break;
        }
    }
    const bool isFirstNumbered = !pending.empty() && pending.front()->isNumbered;
    const auto place = pending.insert(pending.begin() + isFirstNumbered, pool.Take());
    (*place)->AddHeader(header.kind, body, dialect, header.queued);
}

void SharedNet::PlaceHeaders(Peer& peer) {
    auto end = peer.headers.begin();
    while (end != peer.headers.end()) {
        PlaceHeader(peer, *end);
        if (Has(end++->kind, header_property::BatchEnd)) break;
    }
    peer.headers.erase(peer.headers.begin(), end);
}

// Each fragment goes into the first packet that has room. Messages are cut no faster than packets may leave.
void SharedNet::PlaceFragments(Peer& peer) {
    constexpr size_t SmallestFragment = 12;
    std::vector<std::unique_ptr<OutgoingPacket>>& pending = peer.pending;
    const auto isFull = [&](size_t place, size_t size) {
        return !pending[place]->HasRoom(size) || pending[place]->fragmentCount >= dialect.mostFragments;
    };
    size_t firstOpen = 0;
    while (const uint32_t size = peer.messages->NextSize()) {
        while (firstOpen < pending.size() && isFull(firstOpen, SmallestFragment))
            firstOpen++;
        size_t place = firstOpen;
        while (place < pending.size() && isFull(place, size))
            place++;
        if (place == pending.size()) {
            if (place >= MostInTurn || peer.sent.Length() + place >= MostUnconfirmed) return;
            pending.push_back(pool.Take());
        }
        pending[place]->AddFragment(*peer.messages, dialect);
    }
}

void SharedNet::TransmitNewPackets(Peer& peer) {
    PlaceHeaders(peer);
    PlaceFragments(peer);
    const bool probesWait = peer.state <= PeerState::Connected || !dialect.flushesProbes;
    size_t sent = 0;
    for (; sent < peer.pending.size(); sent++) {
        OutgoingPacket& outgoing = *peer.pending[sent];
        // Times and reports wait for company.
        const uint32_t content = outgoing.Header().flags & (packet_flag::Fragments | packet_flag::Kinds);
        if (probesWait && (content & (FirstProbe - 1)) == 0 && sent + 1 == peer.pending.size()) break;
        if (!SendPacket(peer, outgoing, 0)) break;
        if (outgoing.Holds(HeaderKind::NetErrorDisconnect)) SetState(peer, PeerState::Closed);
        if (outgoing.isReliable) {
            peer.sent.Add(std::move(peer.pending[sent]));
        } else {
            pool.GiveBack(std::move(peer.pending[sent]));
        }
    }
    peer.pending.erase(peer.pending.begin(), peer.pending.begin() + static_cast<ptrdiff_t>(sent));
    if (peer.sent.Length() > MostStored) OnStoreFull(peer);
    peer.isDue |= !peer.headers.empty() || peer.messages->NextSize() != 0;
}

// --- datagrams ---

bool SharedNet::SendPacket(Peer& peer, OutgoingPacket& outgoing, uint32_t flags) {
    outgoing.Refresh(dialect, now, clock);
    PacketHeader& header = outgoing.Header();
    if (outgoing.isReliable) {
        if (!outgoing.isNumbered) {
            header.sequence = peer.lastSequence = NextSequence(peer.lastSequence);
            outgoing.key = peer.sendKeys->Next();
            outgoing.isNumbered = true;
        }
        flags |= packet_flag::Sequenced;
    } else {
        header.sequence = peer.lastSequence;
    }
    header.flags |= flags;
    header.recipientId = peer.ownId;
    header.flowInterval = peer.interval;
    header.iteration = peer.iteration;
    header.checksum = header.OwnSum() + (outgoing.contentSum ^ outgoing.key);
    return SendDatagram(outgoing.Datagram(), peer.address);
}

bool SharedNet::SendAlone(HeaderKind kind, std::span<const uint8_t> body, const platform::SocketAddress& to,
                          const Peer* peer) {
    using namespace header_property;
    const uint8_t properties = RowOf(kind).properties;
    constexpr uint8_t Loose = Transient | Exclusive;
    if ((properties & (Loose | Refresh | NeverAlone)) != Loose || (!peer && !(properties & Unconnected)) ||
        body.size() > LargestReceivedBody - sizeof(PacketHeader)) {
        return false;
    }
    PacketHeader header;
    header.flags = BitOf(kind);
    header.bodySize = static_cast<uint16_t>(body.size());
    if (peer) {
        header.recipientId = peer->ownId;
        header.iteration = peer->iteration;
    }
    header.checksum = header.OwnSum() + BlockChecksum(body.data(), body.size(), true);
    std::vector<uint8_t> datagram(sizeof(header) + body.size());
    std::memcpy(datagram.data(), &header, sizeof(header));
    std::ranges::copy(body, datagram.begin() + sizeof(header));
    return SendDatagram(datagram, to);
}

bool SharedNet::SendDatagram(std::span<const uint8_t> datagram, const platform::SocketAddress& to) {
    if (isStopped || !port) return false;
    if (!port->Send(to, datagram)) {
        OnSendFailed();
        return false;
    }
    Count(NetTally::BytesSent, static_cast<uint32_t>(datagram.size()));
    Count(NetTally::PacketsSent, 1);
    return true;
}

// --- half seconds ---

// Every sixth tells the time and asks for an echo.
void SharedNet::PassIntervals(Peer& peer) {
    constexpr double Interval = 0.5;
    constexpr uint32_t Probe = 6;
    uint32_t count = 0;
    for (; now > peer.nextInterval; count++)
        peer.nextInterval += Interval;
    if (count == 0) return;
    if (PassesMark(peer.interval, count, Probe)) {
        QueueHeader(peer, HeaderKind::TimeSync, BytesOf(now));
        QueueHeader(peer, HeaderKind::EchoRequest, BytesOf(0));
    }
    OnIntervals(peer, count);
    peer.interval = static_cast<uint16_t>(peer.interval + count);
}

}  // namespace transport
