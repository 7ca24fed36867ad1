/*
 * Runs the receiving side of a turn and the life of connections. ReadPackets fills one shared
 * packet at a time; ProcessPacket finds its peer, has Judge test it, then handles the headers and
 * passes fragments to the peer's MessageFlow. UpdatePeers repeats confirmations and queues
 * acknowledgements and requests, and SendPackets serves the peers that are due. BeginTurn must
 * come first, since it sets the port, the time and the start of the slice. Handlers may add or
 * remove peers, so these are looked up again by id after such calls.
 */
#include "transport/SharedNet.h"

#include <algorithm>

#include "platform/Clock.h"

namespace transport {

namespace {

constexpr uint32_t Slice = 50;  // milliseconds
constexpr double ThirdOfSecond = 0.333333333;

}  // namespace

// --- turns ---

void SharedNet::BeginTurn(platform::DatagramPort* usedPort, double seconds, double peerClock) {
    port = usedPort;
    now = seconds;
    clock = peerClock;
    sliceStart = platform::Ticks();
}

bool SharedNet::IsSliceOver() const {
    return platform::Ticks() - sliceStart >= Slice;
}

bool SharedNet::ReadPackets() {
    while (port && !isStopped && !IsSliceOver()) {
        size_t size = 0;
        platform::SocketAddress from;
        const platform::Arrival arrival = port->Receive(packet->Room(), size, from);
        // An empty port ends the reading as a success; another result without a datagram means
        // that the port failed. Having no port, being stopped or running out of time is no failure
        // either.
        if (arrival != platform::Arrival::Datagram) return arrival == platform::Arrival::Nothing;
        Count(NetTally::BytesReceived, static_cast<uint32_t>(size));
        if (packet->Received(size, from)) {
            ProcessPacket();
        } else {
            Count(NetTally::BadPackets, 1);
            OnFault(PacketFault::TooShort);
        }
    }
    return true;
}

void SharedNet::UpdatePeers() {
    PumpReferrals();
    ForEachPeer([this](Peer& peer) {
        if (IsSliceOver()) return;
        // Whoever hears of it may take the peer away.
        if (peer.state == PeerState::Confirming && now - peer.lastConfirmed > ThirdOfSecond) return Confirm(peer);
        // A peer that is merely known, or still confirming, has nothing to acknowledge, but
        // UpdatePeer sees it all the same.
        if (peer.state == PeerState::Connected || peer.state == PeerState::Closing) Acknowledge(peer);
        UpdatePeer(peer);
    });
}

void SharedNet::SendPackets() {
    ForEachPeer([this](Peer& peer) {
        const bool isReachable =
            peer.state >= PeerState::Connected || (peer.state == PeerState::Confirming && dialect.sendsUnconfirmed);
        // Even with nothing waiting, a peer is served once its nextInterval has passed.
        if (isReachable && (peer.isDue || now > peer.nextInterval)) ServicePeer(peer);
    });
}

// --- receiving ---

void SharedNet::ProcessPacket() {
    const PacketHeader& header = packet->Header();
    if (header.recipientId >= MostPeers) return Count(NetTally::BadPackets, 1);
    Peer* peer = FindPeer(header.recipientId);
    if (peer && peer->address.host != packet->Source().host) return OnFault(PacketFault::Forged);
    // Packets of another connection or an unknown host are dropped without being counted or
    // reported.
    if (peer ? !IsOfConnection(*peer) : !IsKnownHost(packet->Source())) return;
    // A peer known by referral alone has no key stream yet, as HandleConnectResponse starts it. So
    // its packets are judged like a stranger's.
    if (peer && peer->state == PeerState::Known) peer = nullptr;
    if (const PacketFault fault = Judge(peer); fault != PacketFault::None) {
        if (fault == PacketFault::Duplicate) return;
        Count(NetTally::BadPackets, 1);
        return OnFault(fault);
    }

    const bool hasFragments = !packet->Fragments().empty();
    Count(!hasFragments               ? NetTally::HeaderPackets
          : packet->Headers().empty() ? NetTally::FragmentPackets
                                      : NetTally::MixedPackets,
          1);
    if (peer) {
        FollowInterval(*peer);
        // A packet without ConnectResponse shows that the peer goes on from its welcome, so the
        // cookie is dropped and a confirming peer becomes connected. A closing peer keeps its
        // cookie.
        if (peer->state <= PeerState::Connected && !packet->Holds(HeaderKind::ConnectResponse)) {
            peer->cookie = 0;
            if (peer->state == PeerState::Confirming) {
                SetState(*peer, PeerState::Connected);
                OnConnected(*peer);
            }
        }
    }
    // The peer is looked up for each header, because the one before may have made, replaced or
    // removed it.
    for (const OptionalHeader& each : packet->Headers())
        HandleCommonHeader(each, FindPeer(header.recipientId));

    // A header may have made the peer, or closed it.
    peer = FindPeer(header.recipientId);
    if (!peer) return;
    // Who only repeats his welcome does not go on.
    if (peer->state != PeerState::Confirming) peer->lastReceived = now;
    if (hasFragments) peer->messages->Receive(packet->Fragments());
}

// What speaks against a packet. Only one that has nothing against it changes the peer.
PacketFault SharedNet::Judge(Peer* peer) {
    if (const PacketFault fault = packet->Split(dialect); fault != PacketFault::None) return fault;
    const uint32_t sequence = packet->Header().sequence;
    uint32_t key = 0;
    if (!peer) {
        const auto needsPeer = [](const OptionalHeader& each) { return !Has(each.kind, header_property::Unconnected); };
        // A stranger shares no numbers with us, so his packet must have sequence 0, no fragments,
        // and just headers that need no connection.
        if (sequence != 0 || !packet->Fragments().empty() || std::ranges::any_of(packet->Headers(), needsPeer))
            return PacketFault::Unconnected;
    } else if (sequence != 0) {
        switch (peer->received.Look(sequence, packet->IsSequenced(), key)) {
            case ReceivedSequences::Outlook::Duplicate: return PacketFault::Duplicate;
            case ReceivedSequences::Outlook::Implausible: return PacketFault::Implausible;
            case ReceivedSequences::Outlook::Welcome: break;
        }
    }
    // Split must have run, for the content's sum, and Look, for the key. Without a key the word is
    // 0 and changes nothing.
    packet->Unmask(key);
    if (packet->GivenSum() != packet->ContentSum()) return PacketFault::BadChecksum;
    // Comes after the checksum because it moves newest and the key stream for good; a damaged
    // number taken here would make later packets look like duplicates.
    if (peer && sequence != 0) peer->received.Accept(sequence, packet->IsSequenced());
    return PacketFault::None;
}

// Only a new connection may begin with a later iteration; the first with a server begins with any.
bool SharedNet::IsOfConnection(const Peer& peer) const {
    const uint16_t iteration = packet->Header().iteration;
    // FollowInterval counts this size as received bytes, so one beyond the buffer's room is turned
    // away before.
    if (packet->Header().bodySize > LargestReceivedBody) return false;
    // With the peer at iteration 3, a packet of 4 passes if it holds a ConnectResponse, and is
    // dropped otherwise.
    return iteration == peer.iteration || (packet->Holds(HeaderKind::ConnectResponse) &&
                                           (peer.state == PeerState::Known || IsNewer(iteration, peer.iteration)));
}

bool SharedNet::IsKnownHost(const platform::SocketAddress& address) const {
    const auto isThere = [&](const platform::SocketAddress& known) { return known.host == address.host; };
    return IsExpected(address) || std::ranges::any_of(referrals, isThere, &PendingReferral::address) ||
           std::ranges::any_of(active, [&](uint16_t id) { return isThere(peers[id]->address); });
}

void SharedNet::FollowInterval(Peer& peer) {
    const uint16_t interval = packet->Header().flowInterval;
    // An interval is reported when a newer one begins: if 7 follows 5, the report gives the bytes
    // counted under 5, and none is made for 6. A late packet of an older interval counts towards
    // the newest. 0 means that none was seen yet, so there is nothing to report.
    if (peer.itsInterval == 0 || IsNewer(interval, peer.itsInterval)) {
        if (peer.itsInterval != 0) {
            std::array<uint8_t, 6> report;
            std::memcpy(report.data(), &peer.intervalBytes, 4);
            std::memcpy(report.data() + 4, &peer.itsInterval, 2);
            QueueHeader(peer, HeaderKind::FlowReport, report);
        }
        peer.itsInterval = interval;
        peer.intervalBytes = 0;
    }
    peer.intervalBytes += static_cast<uint32_t>(sizeof(PacketHeader)) + packet->Header().bodySize;
}

void SharedNet::HandleCommonHeader(const OptionalHeader& header, Peer* peer) {
    switch (header.kind) {
        case HeaderKind::ConnectResponse: HandleConnectResponse(ReadBody<ConnectResponse>(header.body)); break;
        case HeaderKind::RequestRetransmit:
            if (peer) NoteRetransmitRequest(*peer, header.body);
            break;
        case HeaderKind::AckSequence:
            if (peer) ReleaseAcknowledged(*peer, ReadBody<uint32_t>(header.body));
            break;
        case HeaderKind::RejectRetransmit:
            // The numbers begin behind the first 4 bytes, and the body must consist of whole
            // 4-byte words for the loop to end.
            for (auto list = header.body.subspan(4); peer && !list.empty(); list = list.subspan(4))
                peer->received.GiveUp(ReadBody<uint32_t>(list));
            break;
        case HeaderKind::EchoRequest: {
            // The request's bytes go in front and the rest stays 0. MeasureRoundTrip reads an
            // answer in the same layout: the time of sending, then the time it was held.
            std::array<uint8_t, 8> answer{};
            std::ranges::copy(header.body, answer.begin());
            if (peer) QueueHeader(*peer, HeaderKind::EchoResponse, answer);
            break;
        }
        case HeaderKind::EchoResponse:
            if (peer) MeasureRoundTrip(*peer, header.body);
            break;
        case HeaderKind::TimeSync:
            if (peer) HandleTime(*peer, ReadBody<double>(header.body));
            break;
        default: break;
    }
    // Looked up again, since a ConnectResponse handled above may have put a new peer in the place
    // of the old.
    HandleHeader(header, FindPeer(packet->Header().recipientId));
}

// Clocks follow their peers, and one that was led too far ahead could not count seconds any more.
void SharedNet::HandleTime(Peer& peer, double time) {
    constexpr double Latest = 1e10;  // three hundred years
    // Written as a negation so that a time that is not a number is refused too.
    if (!(time >= 0 && time <= Latest)) return;
    OnTimeTold(time);
    if (clockRunsAhead && clockRunsAhead(time, now))
        QueueHeader(peer, HeaderKind::NetErrorReport, BytesOf(dialect.clockAhead));
}

void SharedNet::MeasureRoundTrip(Peer& peer, std::span<const uint8_t> echo) const {
    if (dialect.echoesMilliseconds) {
        constexpr uint32_t Longest = 3'600'000;
        // Unsigned subtraction stays right when the 32-bit milliseconds wrap. With 180 elapsed and
        // 30 held, the trip is 0.15 seconds; a held time not below the elapsed one, or a trip
        // above an hour, gives 0.
        const auto elapsed = static_cast<uint32_t>(static_cast<uint64_t>(now * 1000)) - ReadBody<uint32_t>(echo);
        const auto held = ReadBody<uint32_t>(echo.subspan(4));
        peer.roundTrip = held < elapsed && elapsed - held <= Longest ? (elapsed - held) * 0.001 : 0;
    } else {
        const float trip = static_cast<float>(now) - ReadBody<float>(echo) - ReadBody<float>(echo.subspan(4));
        peer.roundTrip = trip > 0 ? trip : 0;  // also for what is no number
    }
}

// --- connections ---

void SharedNet::SetState(Peer& peer, PeerState state) {
    peer.state = state;
    peer.stateSince = now;
}

void SharedNet::RemovePeer(uint16_t id) {
    // Ends every reference to the peer. ForEachPeer bears this because it goes by ids and looks
    // each up before its visit.
    std::erase(active, id);
    peers[id].reset();
}

Peer& SharedNet::AddPeer(uint16_t id, const platform::SocketAddress& address) {
    // A known peer stays, with its MessageFlow. Any other gives way to a blank one; RemovePeer
    // also takes the id out of active, so it is not listed twice.
    if (const Peer* const earlier = FindPeer(id); !earlier || earlier->state != PeerState::Known) {
        RemovePeer(id);
        peers[id] = std::make_unique<Peer>();
        active.push_back(id);
    }
    Peer& peer = *peers[id];
    peer.id = id;
    peer.address = address;
    // Counting from now makes the first acknowledgement wait its full pause.
    peer.lastReceived = peer.lastAnswered = peer.lastSampled = peer.nextInterval = now;
    SetState(peer, PeerState::Known);
    if (!peer.messages) peer.messages = CreateMessageFlow(peer);
    return peer;
}

void SharedNet::HandleConnectResponse(const ConnectResponse& response) {
    const PacketHeader& header = packet->Header();
    if (header.recipientId == 0) return;
    const Peer* const earlier = FindPeer(header.recipientId);
    if (earlier && earlier->state != PeerState::Known) {
        // A repeated response of the same iteration must change nothing: starting again would set
        // the numbers and both key streams back in the middle of a connection.
        if (!IsNewer(header.iteration, earlier->iteration)) return;
        OnReplaced(header.recipientId);
    }
    // The server has answered, so PumpReferrals must stop asking it.
    std::erase_if(referrals, [&](const PendingReferral& each) { return each.id == header.recipientId; });

    Peer& peer = AddPeer(header.recipientId, packet->Source());
    peer.ownId = static_cast<uint16_t>(response.ownId);
    peer.iteration = header.iteration;
    peer.itsInterval = header.flowInterval;
    peer.cookie = response.cookie;
    peer.received.Start(response.receiveSeed);
    peer.sendKeys = std::make_unique<IsaacGenerator>(response.sendSeed);
    // A new peer's lastSequence is 1, so the store begins at 2, just as received counts 1 as
    // already here.
    peer.sent.Start(NextSequence(peer.lastSequence));
    SetState(peer, PeerState::Confirming);
    // The peer must outlive this call, as Confirm still uses it.
    OnConnecting(peer);
    Confirm(peer);
}

void SharedNet::Confirm(Peer& peer) {
    peer.lastConfirmed = now;
    platform::SocketAddress place = peer.address;
    // The step is added to a copy, so peer.address keeps the port from which the response came.
    place.port = static_cast<uint16_t>(place.port + dialect.confirmPortStep);
    SendAlone(HeaderKind::ConnectAck, BytesOf(peer.cookie), place, &peer);
    // Must stay last, since the peer may be gone afterwards.
    OnConfirmationSent(peer);
}

void SharedNet::Acknowledge(Peer& peer) {
    constexpr double RequestPause = 0.6, AcknowledgePause = 2;
    // One time serves both kinds of answer: a gap found 0.2 seconds after an acknowledgement waits
    // 0.4 more for its request.
    const double passed = now - peer.lastAnswered;
    SequenceList missing;
    missing.count = static_cast<uint32_t>(peer.received.ListMissing(missing.numbers));
    if (missing.count > 0) {
        if (passed <= RequestPause) return;
        QueueHeader(peer, HeaderKind::RequestRetransmit, missing.Bytes());
    } else {
        if (passed < AcknowledgePause) return;
        // Sent when nothing is missing, so the newest number vouches for those before it as well.
        QueueHeader(peer, HeaderKind::AckSequence, BytesOf(peer.received.Newest()));
    }
    peer.lastAnswered = now;
}

void SharedNet::Refer(const Referral& referral) {
    if (referral.recipientId == 0 || referral.recipientId >= MostPeers) return;
    if (Peer* const peer = FindPeer(referral.recipientId)) {
        // A peer that is not on its way out just gets the new cookie. One that is closing or
        // closed makes room for a fresh connection.
        if (peer->state < PeerState::Closing) {
            peer->cookie = referral.cookie;
            return;
        }
        // Told before the removal, so that the old peer can still be found.
        OnReplaced(referral.recipientId);
        RemovePeer(referral.recipientId);
    }
    // A referral that already waits keeps its tries and its cookie.
    if (std::ranges::find(referrals, referral.recipientId, &PendingReferral::id) != referrals.end()) return;
    // Due at once, so the call below can send the first request without waiting for the next turn.
    referrals.push_back({referral.recipientId, referral.address.Address(), referral.cookie, 0, now});
    PumpReferrals();
}

void SharedNet::PumpReferrals() {
    constexpr uint32_t MostTries = 840;  // 280 seconds
    for (size_t i = referrals.size(); i-- > 0;) {
        PendingReferral& each = referrals[i];
        if (now < each.nextTry) continue;
        // Requests go out while tries is 0 to 840, so the 841st is the last, a third of a second
        // before giving up. Without givesUp they go on.
        if (each.tries > MostTries && givesUp) {
            // Copied because the erasure ends the reference.
            const uint16_t id = each.id;
            referrals.erase(referrals.begin() + static_cast<ptrdiff_t>(i));
            OnReferralFailed(id);
            return;  // which may have changed the list; the others' turn comes
        }
        each.tries++;
        each.nextTry = now + ThirdOfSecond;
        SendAlone(HeaderKind::ReferralConnect, BytesOf(each.cookie), each.address);
    }
}

}  // namespace transport
