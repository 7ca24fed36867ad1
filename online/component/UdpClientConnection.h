#pragma once

// A lasting connection. The network thread keeps it and logs in; here is its owner's side, which makes messages of what
// comes and tells how connecting and closing ended. Whether a log-in succeeded is the server's word: a message after
// the connection stands.

#include <map>
#include <memory>

#include "online/component/Transport.h"
#include "online/net/BlobFragment.h"
#include "online/net/Net.h"

namespace online {

class UdpClientConnection final : public Transport, private MessageSystem {
public:
    UdpClientConnection(const ComponentSetup& setup, TransportOwner& transportOwner, IObject& component)
        : UdpClientConnection(setup, transportOwner, component, Ref(new HighResClock)) {}
    ~UdpClientConnection() override { StopNet(); }

    Result Initialize(const PSWideString& iniPath, const PSWideString& section) override;
    Result Connect(const PSString& host, uint32_t port, const Ref<OEAuthenticator>& authenticator) override;
    Result Update() override;
    Result Disconnect() override;
    void DropPendingWork() override { tracker->DropAllRequests(); }
    void Close() override;
    uint32_t CountReceived() const override {
        return net ? net->CountFragmentPackets() * BlobFragHeader::FragmentSize : 0;
    }
    MessageSystem& Messages() override { return *this; }
    RequestTracker& Requests() override { return *tracker; }

private:
    enum class State : uint8_t { New, Closed, Connecting, Connected, Closing };

    UdpClientConnection(const ComponentSetup& setup, TransportOwner& transportOwner, IObject& component,
                        const Ref<HighResClock>& connectionClock);

    Result SendDirect(const Ref<NetMessage>& message, const MessageEnvelope& envelope) override;
    Result SendType5(const Ref<NetMessage>& message, const MessageEnvelope& envelope) override;
    BlobID MakeBlobId(const NetMessage& message, const MessageEnvelope& envelope, uint64_t target);

    // What the network thread tells
    void Handle(const NetworkEvent& event);
    void Handle(const AdjustClock& told);
    void Handle(const ConnectionClosed& closed) { lastClosure = closed.why; }
    void Handle(const Ref<NetBlob>& blob);
    template <class Other>
    void Handle(const Other&) {}

    void FinishConnect(Result result);
    void OnAllGone();
    void StopNet();

    TransportOwner& owner;
    const PSString name;
    const SmartBuffer serverKey;
    const Ref<RequestTracker> tracker;
    ServerPlace server;
    State state = State::New;
    double verdictDue = 0;  // when the server must have said whether we are in

    ErrorId lastClosure;  // why the last connection ended

    NetQueues queues;
    std::unique_ptr<Net> net;
    std::map<uint64_t, uint16_t> sequences;  // of ordered messages, for each target that has its own order
};

}  // namespace online
