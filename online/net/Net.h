#pragma once

// The online libraries' end of their connections, on a thread of its own. It logs in, goes to the servers that it is
// referred to, and knows which of them is the current one; its owner hears of it through two queues.

#include <atomic>

#include "online/HighResClock.h"
#include "online/Thread.h"
#include "online/net/BlobQueue.h"
#include "online/net/NetQueues.h"
#include "online/net/PerfCounter.h"
#include "online/net/SessionCipher.h"
#include "transport/ClientSocket.h"
#include "transport/SharedNet.h"

namespace online {

struct ConnectParameters {
    PSString server;  // "host", "host:port" or "host,others:port"
    uint16_t defaultPort = 0;
    transport::SocketBinding binding;
    SmartBuffer loginData;  // required
    SmartBuffer key;        // for the session's cipher; empty for none
    PSString versionSuffix;
};

class Net final : public Thread, private transport::SharedNet {
public:
    // Where messages can be sent, beside the ids of servers.
    static constexpr uint16_t CurrentServer = 0xFFFA, CurrentServerToo = 0xFFFB, ServerOfTarget = 0xFFFC,
                              AllButTarget = 0xFFFE;

    // Without a port it opens a socket of its own when it connects. The cipher may be null.
    Net(NetQueues& ownersQueues, Ref<SessionCipher> sessionCipher,
        std::unique_ptr<platform::DatagramPort> usedPort = nullptr);
    ~Net() override;

    // On the owner's thread, before it starts this one. The log-in begins with it.
    [[nodiscard]] ErrorId Connect(const ConnectParameters& parameters);
    // The owner's, after it put something into the queue.
    void Wake();
    // Packets with parts of messages that have come. From any thread.
    uint32_t CountFragmentPackets() const { return fragmentPackets; }
    // One turn of the thread. Whether there was anything to do.
    bool Iterate();

    using SharedNet::SetClockCheck;
    // Whether silent servers and missing messages are ever given up.
    void AllowDrops(bool allow);

private:
    enum Counter {
        Iterations,
        Latency,
        BytesSent,
        BytesReceived,
        BadRate,
        BadTotal,
        Resent,
        Sent,
        Read,
        Connections,
        BlobsTaken,
        CounterCount
    };

    uint32_t Run() override;
    void OnStopRequested() override { Wake(); }

    // The owner's messages
    void Handle(StartLogin);
    void Handle(ShutDown);
    void Handle(CloseOthers);
    void Handle(const ClosePeer& message);
    void Handle(const AdjustClock& message);
    void Handle(const Ref<NetBlob>& blob);
    bool SendTo(transport::Peer* peer, const Ref<NetBlob>& blob);

    // Logging in
    void PumpLogin();
    void FailLogin(const ErrorId& why);

    // Connections
    std::unique_ptr<transport::MessageFlow> CreateMessageFlow(transport::Peer& peer) override;
    bool IsExpected(const platform::SocketAddress& address) const override;
    void HandleHeader(const transport::OptionalHeader& header, transport::Peer* peer) override;
    void OnTimeTold(double time) override;
    void HandleReferral(const transport::Referral& referral);
    void HandleSwitch(uint16_t id, uint32_t ordinal);
    void HandleFarewell(transport::Peer& peer, const ErrorId& why);
    void UpdatePeer(transport::Peer& peer) override;
    bool MayLeave(transport::Peer& peer) override;
    void OnStoreFull(transport::Peer& peer) override;
    void OnConnecting(transport::Peer& peer) override;
    void OnConfirmationSent(transport::Peer& peer) override;
    void OnConnected(transport::Peer& peer) override;
    void OnReplaced(uint16_t id) override;
    void OnReferralFailed(uint16_t id) override;
    void RequestClose(transport::Peer& peer, const ErrorId& why);
    void Close(uint16_t id, const ErrorId& why);

    // Telling
    void Deliver(Ref<NetBlob> blob);
    void Post(ThreadMessage message) { queues.toOwner.Push(std::move(message)); }
    void PostEvent(NetEventKind kind, uint32_t a = 0, uint32_t b = 0) { Post(NetworkEvent{kind, a, b}); }
    void Count(transport::NetTally tally, uint32_t amount) override;
    void OnFault(transport::PacketFault fault) override;
    void OnSendFailed() override;
    void TakeSample(transport::Peer& peer);

    NetQueues& queues;
    const Ref<SessionCipher> cipher;
    std::unique_ptr<platform::DatagramPort> port;
    platform::UdpSocket* socket = nullptr;  // the port, when it is one of our own
    HighResClock clock;
    FragmentAssembler assembler;
    Ref<PerfCounter> counters[CounterCount];
    uint32_t iteration = 0;
    bool isBusy = false;
    bool mayDrop = true;
    double lastTurn = 0;
    std::atomic<uint32_t> fragmentPackets = 0;

    PSString version;
    PSString serverName;
    uint16_t defaultPort = 0;
    SmartBuffer loginData;
    platform::SocketAddress loginServer;
    bool isConnecting = false;
    uint32_t attempts = 0;
    double lastAttempt = 0;

    uint16_t current = 0;  // the server that counts; 0 for none
    uint32_t lastSwitch = 0;
    bool hasSwitched = false;
    std::map<uint16_t, ErrorId> leaving;  // why we take leave of a server

    transport::NetStatSample sample;
    transport::NetStatistics statistics;
};

}  // namespace online
