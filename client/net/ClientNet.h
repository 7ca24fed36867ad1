#pragma once

// The client's end of the game connection. A new one is made for each log-in.
//
// It asks the server to log in until that answers, keeps the connections to the servers that it is referred to, and
// knows which of them is which: server A is the one that runs the game, server B the one that keeps the characters. The
// first that answers is both. When one of the two is lost, everything is.

#include <array>
#include <memory>
#include <vector>

#include "client/net/BlobFlow.h"
#include "client/net/NetAuthenticator.h"
#include "client/net/NetOperationTable.h"
#include "client/net/NetworkListener.h"
#include "platform/SessionKey.h"
#include "transport/SharedNet.h"

// Where the client's own end of the connection lies.
struct LocalBinding {
    wpstring addressMask;      // chooses among the computer's addresses; empty for any
    bool searchesPort = true;  // for a free one, in place of `port`
    uint16_t port = 0;
};

class ClientNet final : public transport::SharedNet, private NetOperationHandler {
public:
    // Without a port it opens a socket of its own when it connects.
    explicit ClientNet(std::unique_ptr<platform::DatagramPort> usedPort = nullptr);
    ~ClientNet() override;

    // Success means that the connection is being made, by Tick.
    [[nodiscard]] NetErrorRecord Connect(uint16_t port, const wpstring& host,
                                         std::unique_ptr<NetAuthenticator> authenticator, const LocalBinding& binding);
    // For whoever could not even begin, when listeners already wait.
    void TellConnectFailed(const NetErrorRecord& why) { Notify(NetEvent::ConnectFailed, 0, 0, why); }
    // Once a frame: reads what came, and answers.
    void Tick();
    // Once a frame, after whatever wants to send something: sends it.
    void Send() { SendPackets(); }
    // Tells every server. Nothing is sent afterwards.
    void DisconnectAll();

    // The player asks to enter the world: listeners hear of it, and the game's messages begin anew.
    void EnterWorld();
    void ResetGlueSequence();
    // Only the server of the characters stays.
    void ResetAfterSwitch();
    // For the next message of a queue.
    uint16_t NextSequence(uint16_t queueId);

    void AddListener(NetworkListener& listener) { listeners.push_back(&listener); }
    void RemoveListener(NetworkListener& listener) { std::erase(listeners, &listener); }
    // Null drops the messages that arrive.
    void SetReceiver(BlobReceiver* whoReceives) { receiver = whoReceives; }

    // 0 when there is none.
    uint16_t ServerA() const { return serverA; }
    uint16_t ServerB() const { return serverB; }
    const platform::SessionKey& GetSessionKey() const { return sessionKey; }
    // The system's number for what went wrong with the connection's keys; 0 when nothing did.
    uint32_t GetCryptoErrorCode() const { return cryptoErrorCode; }

private:
    enum Property { RecipientID, ServerAddr, Authenticator, FailureReason, PropertyCount };

    // Logging in
    NetErrorRecord OpenSocket(uint16_t port, const wpstring& host, const LocalBinding& binding);
    NetErrorRecord InitSessionCrypto();
    void PumpConnectAttempts();
    bool SendLogin();
    void CompleteConnect(const NetErrorRecord& result);
    void OnAttached(NetOperationTable& table) override;
    void OnPublish(uint32_t operation) override;
    void OnStart(uint32_t operation) override;
    void OnStop(uint32_t operation, int32_t code) override;
    void OnComplete(uint32_t operation, int32_t code) override;

    // Connections
    std::unique_ptr<transport::MessageFlow> CreateMessageFlow(transport::Peer& peer) override;
    bool IsExpected(const platform::SocketAddress& address) const override;
    void HandleHeader(const transport::OptionalHeader& header, transport::Peer* peer) override;
    void OnTimeTold(double time) override;
    void HandleRecipientRole(const transport::Peer& peer, uint32_t sequence, uint32_t role);
    void UpdatePeer(transport::Peer& peer) override;
    bool MayLeave(transport::Peer& peer) override;
    void OnStoreFull(transport::Peer& peer) override;
    void OnConnecting(transport::Peer& peer) override;
    void OnConfirmationSent(transport::Peer& peer) override;
    void OnConnected(transport::Peer& peer) override;
    void OnReferralFailed(uint16_t id) override;
    void OnIntervals(transport::Peer& peer, uint32_t count) override;
    void CloseConnection(uint16_t id);
    void Lose();

    // Telling
    void Count(transport::NetTally counter, uint32_t amount) override;
    void TakeSample(transport::Peer& peer);
    // From the last that came to the first. They may come and go meanwhile.
    void ForEachListener(auto tell) {
        const std::vector<NetworkListener*> hearers(listeners.rbegin(), listeners.rend());
        for (NetworkListener* const each : hearers) {
            if (std::ranges::find(listeners, each) != listeners.end()) tell(*each);
        }
    }
    void Notify(NetEvent event, uint32_t a = 0, uint32_t b = 0, const NetErrorRecord& why = {});

    std::unique_ptr<platform::DatagramPort> port;
    std::vector<NetworkListener*> listeners;
    BlobReceiver* receiver = nullptr;
    double lastTurn = 0;

    // The attempt to log in, which the table runs
    NetOperationTable operations;
    std::array<uint32_t, PropertyCount> properties{};
    uint32_t connectOperation = 0;
    bool isConnecting = false;
    platform::SocketAddress loginServer;
    std::unique_ptr<NetAuthenticator> authenticator;
    NetErrorRecord failure;
    uint32_t attempts = 0;
    int64_t lastAttempt = 0;  // calendar seconds

    platform::SessionKey sessionKey;
    uint32_t cryptoErrorCode = 0;

    uint16_t serverA = 0;
    uint16_t serverB = 0;
    bool isSwitching = false;  // the next server of the game comes without its characters
    struct {
        uint32_t sequence = 0;
        bool isValid = false;
    } announcements[2];  // the last one of each role

    uint16_t sequence = 0;
    uint16_t glueSequence = 0;  // of messages about objects
    uint16_t dataSequence = 0;  // and of those about data files

    transport::NetStatSample sample;
    transport::NetStatistics statistics;
    std::vector<RefHandle<NetCounter>> counters;
};
