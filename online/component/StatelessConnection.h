#pragma once

// A connection without a connection: every message is a post of its own to the server's /stateless, enciphered with a
// key of its own, which goes with it for the server alone. The server's answer may bring a message. "Connected" means
// that it took the credentials and granted a session for some time, which is renewed before it ends.

#include <map>
#include <vector>

#include "online/component/HttpWorker.h"
#include "online/component/Transport.h"

namespace online {

class StatelessConnection final : public Transport, private MessageSystem, private WorkerResultSink {
public:
    StatelessConnection(const ComponentSetup& setup, TransportOwner& transportOwner, IObject& component);

    Result Initialize(const PSWideString& iniPath, const PSWideString& section) override;
    Result Connect(const PSString& host, uint32_t port, const Ref<OEAuthenticator>& authenticator) override;
    Result Update() override;
    Result Disconnect() override;
    void DropPendingWork() override;
    void Close() override;
    uint32_t CountReceived() const override { return worker.CountReceived(); }
    MessageSystem& Messages() override { return *this; }
    RequestTracker& Requests() override { return *tracker; }

private:
    enum class State : uint8_t { Connecting = 2, Connected = 3, Closed = 7 };
    enum class Purpose : uint8_t { Connect, Renewal, Message };
    struct Post {
        Purpose purpose;
        Ref<CryptKey> key;
    };
    struct Session {
        int64_t expiry = 0;  // seconds since 1970
        int64_t renewal = 0;
    };
    struct Answer {
        SmartBuffer session;
        SmartBuffer message;
    };

    Result SendDirect(const Ref<NetMessage>& message, const MessageEnvelope& envelope) override;
    Result SendType5(const Ref<NetMessage>& message, const MessageEnvelope& envelope) override;
    Result SendPost(Purpose purpose, const SmartBuffer& payload);

    void OnData(const SmartBuffer& data, uint32_t id, Result result) override;
    void OnError(Result result, uint32_t id) override;
    bool ReadSession(const SmartBuffer& block);
    Result ReadMessage(const SmartBuffer& block);
    void FinishConnect(Result result);
    void Fail(const char* why, Result result);
    std::vector<uint32_t> DropPosts();
    void EndRenewal();
    void KeepSession(int64_t now);

    TransportOwner& owner;
    const PSString name;
    const SmartBuffer serverKey;
    HttpWorker worker;
    Ref<RequestTracker> tracker;
    ServerPlace server;
    PSWideString url;

    Ref<CryptProvider> provider;
    Ref<OEAuthenticator> authenticator;
    State state = State::Closed;
    uint32_t verdicts = 0;  // how often connecting has ended
    bool isLost = false;    // and its owner knows
    Session session;        // none while its expiry is 0

    std::map<uint32_t, Post> posts;  // that have no answer yet
    uint32_t lastPost = 0;
    bool isRenewing = false;
    std::vector<SmartBuffer> waiting;  // messages for the renewed session
};

}  // namespace online
