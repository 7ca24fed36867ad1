#pragma once

// A client's end of the protocol, as far as the game connection and the online libraries agree: whom it talks to, what
// becomes of each datagram, and when which goes out.
//
// Reliability is the receiver's affair. Whoever misses packets asks for them every 0.6 seconds, and confirms every two
// seconds when nothing is missing; nobody sends again unasked. Datagrams of strangers, damaged and repeated ones change
// nothing.
//
// A turn is ReadPackets, UpdatePeers and SendPackets, all on one thread. No more is read or updated in it than fits
// into its time slice; the rest waits for the next.

#include <algorithm>
#include <functional>
#include <vector>

#include "transport/HeaderBodies.h"
#include "transport/Peer.h"
#include "transport/ReceivedPacket.h"

namespace transport {

enum class NetTally : uint8_t {
    BytesSent,
    BytesReceived,
    BadPackets,
    HeaderPackets,  // sound ones, with optional headers alone,
    MixedPackets,   // with both
    FragmentPackets,
    PacketsSent,
    PacketsResent,
};

class SharedNet {
public:
    static constexpr uint32_t MostPeers = 256;  // ids lie below, and 0 is none

    explicit SharedNet(const Dialect& spoken) : dialect(spoken), packet(std::make_unique<ReceivedPacket>()) {}
    SharedNet(const SharedNet&) = delete;
    SharedNet& operator=(const SharedNet&) = delete;
    virtual ~SharedNet() = default;

    // Null when there is none with this id.
    Peer* FindPeer(uint32_t id) const { return id < MostPeers ? peers[id].get() : nullptr; }
    // Looks at each time that a peer tells beside our own, and finds out whether our clock runs too fast; the peer
    // hears of it then. There is none unless one is set.
    using ClockCheck = std::function<bool(double peerTime, double ownTime)>;
    void SetClockCheck(ClockCheck check) { clockRunsAhead = std::move(check); }
    // For one of its next packets.
    void QueueHeader(Peer& peer, HeaderKind kind, std::span<const uint8_t> body = {});

protected:
    // The port stays the caller's. `clock` is what peers may set their own clocks by.
    void BeginTurn(platform::DatagramPort* port, double now, double clock);
    // False when the port failed.
    bool ReadPackets();
    void UpdatePeers();
    void SendPackets();

    // At once, in a packet outside of any order. Strangers get only what needs no connection.
    bool SendAlone(HeaderKind kind, std::span<const uint8_t> body, const platform::SocketAddress& to,
                   const Peer* peer = nullptr);
    // From now on nothing is sent, and nobody heard.
    void StopSending() {
        isStopped = true;
        referrals.clear();
    }
    bool IsStopped() const { return isStopped; }

    // To a server that expects us. It is asked to connect until it answers or is given up.
    void Refer(const Referral& referral);
    // But for one to that peer.
    void ForgetReferrals(uint16_t except) {
        std::erase_if(referrals, [except](const PendingReferral& each) { return each.id != except; });
    }
    void SetState(Peer& peer, PeerState state);
    // In the place of one that is there. Messages wait for one that was only known, and go to it now.
    Peer& AddPeer(uint16_t id, const platform::SocketAddress& address);
    void RemovePeer(uint16_t id);
    size_t CountPeers() const { return active.size(); }
    template <class Visit>
    void ForEachPeer(Visit visit);

    // What the users of the frame add.

    virtual std::unique_ptr<MessageFlow> CreateMessageFlow(Peer& peer) = 0;
    // Strangers are heard only from the hosts of peers and referrals, and from those that this adds.
    virtual bool IsExpected(const platform::SocketAddress& address) const = 0;
    // After what is common was done. The peer is null for a stranger's.
    virtual void HandleHeader(const OptionalHeader& header, Peer* peer) = 0;
    // In each turn. It may remove the peer.
    virtual void UpdatePeer(Peer& peer) = 0;
    // Whether a peer that we take leave of has all that it should get.
    virtual bool MayLeave(Peer& peer) = 0;
    // A peer that confirms nothing.
    virtual void OnStoreFull(Peer& peer) = 0;

    virtual void OnTimeTold(double /*time*/) {}   // by a peer, in seconds
    virtual void OnConnecting(Peer& /*peer*/) {}  // a server took us in
    virtual void OnConfirmationSent(Peer& /*peer*/) {}
    virtual void OnConnected(Peer& /*peer*/) {}  // it sent its first ordinary packet
    virtual void OnReplaced(uint16_t /*id*/) {}  // the connection goes, and a new one with the same peer comes
    virtual void OnReferralFailed(uint16_t /*id*/) {}
    virtual void OnIntervals(Peer& /*peer*/, uint32_t /*count*/) {}  // half seconds that passed since the last call
    virtual void OnFault(PacketFault /*fault*/) {}                   // of the current packet
    virtual void OnSendFailed() {}                                   // the last error tells why
    virtual void Count(NetTally /*counter*/, uint32_t /*amount*/) {}

    // Whether something that is due with every `step`th half second came with the last `count`.
    static constexpr bool PassesMark(uint32_t before, uint32_t count, uint32_t step) {
        const uint32_t place = (before + count) % step;
        return place == 1 || count >= step || (place != 0 && place < before % step);
    }

    const Dialect& dialect;
    double now = 0;
    bool givesUp = true;  // referrals that lead nowhere
    const ReceivedPacket& Current() const { return *packet; }
    bool IsSliceOver() const;

private:
    struct PendingReferral {
        uint16_t id;
        platform::SocketAddress address;
        Cookie cookie;
        uint32_t tries;
        double nextTry;
    };

    // Receiving
    void ProcessPacket();
    PacketFault Judge(Peer* peer);
    bool IsOfConnection(const Peer& peer) const;
    bool IsKnownHost(const platform::SocketAddress& address) const;
    void HandleCommonHeader(const OptionalHeader& header, Peer* peer);
    void HandleConnectResponse(const ConnectResponse& response);
    void FollowInterval(Peer& peer);
    void HandleTime(Peer& peer, double time);
    void MeasureRoundTrip(Peer& peer, std::span<const uint8_t> echo) const;

    // Answering
    void Confirm(Peer& peer);
    void Acknowledge(Peer& peer);
    void PumpReferrals();

    // Sending
    void ServicePeer(Peer& peer);
    void ReleaseAcknowledged(Peer& peer, uint32_t sequence);
    void NoteRetransmitRequest(Peer& peer, std::span<const uint8_t> list);
    static void Reject(Peer& peer, uint32_t sequence);
    void ResendRequested(Peer& peer);
    void SendRejectList(Peer& peer);
    void PlaceHeader(Peer& peer, const QueuedHeader& header);
    void PlaceHeaders(Peer& peer);
    void PlaceFragments(Peer& peer);
    void TransmitNewPackets(Peer& peer);
    bool SendPacket(Peer& peer, OutgoingPacket& outgoing, uint32_t flags);
    bool SendDatagram(std::span<const uint8_t> datagram, const platform::SocketAddress& to);
    void PassIntervals(Peer& peer);

    platform::DatagramPort* port = nullptr;
    double clock = 0;
    uint32_t sliceStart = 0;  // in ticks
    bool isStopped = false;
    std::array<std::unique_ptr<Peer>, MostPeers> peers;
    std::vector<uint16_t> active;  // ids of those that are there
    std::vector<PendingReferral> referrals;
    ClockCheck clockRunsAhead;
    std::unique_ptr<ReceivedPacket> packet;
    PacketPool pool;
};

// Whatever `visit` does to the peers, those that are still there are visited once.
template <class Visit>
void SharedNet::ForEachPeer(Visit visit) {
    std::array<uint16_t, MostPeers> ids;
    const size_t count = active.size();
    std::copy(active.begin(), active.end(), ids.begin());
    for (size_t i = 0; i < count; i++) {
        if (Peer* const peer = FindPeer(ids[i])) visit(*peer);
    }
}

}  // namespace transport
