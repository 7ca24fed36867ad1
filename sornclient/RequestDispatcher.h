#pragma once

// Sends requests to the log-in service, and finds for each answer who waits for it. A request is open until its answer
// comes, or its time is up, or nobody will answer any more; whichever is first takes it out before its handler hears
// of it, so every handler hears once.
//
// Open requests stand in the order in which they were sent, which is that in which their time is up.

#include <memory>

#include "online/OEHashTable.h"
#include "online/message/MessageSystem.h"
#include "sornclient/Envelopes.h"
#include "sornclient/LoginMessage.h"

namespace online {

class ResultHandler : public Counted {
public:
    virtual void OnResponse(LoginMessage& message) = 0;
    virtual void OnFailure(LoginMessage& message, Result result) = 0;
};

class RequestDispatcher final : public MessageRecipient {
public:
    static constexpr TargetId OwnId = TargetId::Endpoint(LoginService.low + 1);
    static constexpr uint32_t Patience = 60'000;  // milliseconds

    RequestDispatcher();

    // Where messages go; null for nowhere.
    void SetChannel(MessageSystem* system) { channel = system; }

    Result SendRequest(const Ref<LoginMessage>& message, const Ref<ResultHandler>& handler);
    // InvalidArgument when no such request is open.
    Result CompleteRequest(const Uuid& id);
    Result FailRequest(const Uuid& id, Result result);
    Ref<LoginMessage> FindRequest(const Uuid& id) const;
    // Ends those whose time was up at that tick.
    void ExpireRequests(uint32_t now);
    // Ends all that are open now. Their handlers may send others.
    void DropRequests(Result result);

    void Receive(const Delivery& delivery) override;
    Result Send(const Ref<NetMessage>& message, TargetId target, TargetId peer);

private:
    struct OpenRequest : SharedHeapObject, OEHashNode<OpenRequest, Uuid> {
        using OEHashNode::OEHashNode;
        uint32_t sent = 0;  // the tick
        Ref<LoginMessage> message;
        Ref<ResultHandler> handler;
    };
    struct HashOfId {
        uint32_t operator()(const Uuid& id) const { return id.first; }
    };

    Result HandleResponse(const ResponseEnvelope& envelope);
    Result HandleRequest(const RequestEnvelope& envelope, const Delivery& delivery);

    MessageSystem* channel = nullptr;
    OEHashTable<OpenRequest, Uuid, HashOfId> open{32};
};

}  // namespace online
