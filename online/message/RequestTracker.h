#pragma once

// Requests to the server, each with its answer. A request is an operation; the reply that bears its number ends it, or
// else the connection's end or a failure, with an empty reply. So every request is answered once, and the reply itself
// tells the component's sink.

#include "online/AsyncOperationTable.h"
#include "online/IObject.h"
#include "online/message/MessageSystem.h"

namespace online {

// What the caller gives with a request, to get it back with the reply.
struct LocalBlob {
    uint32_t first = 0;
    uint32_t second = 0;
};

class RequestMessage : public NetMessage {
public:
    using NetMessage::NetMessage;
    void Serialize(OrvelleArchive& archive) override;

    uint32_t requestId = 0;
};

class ReplyMessage : public RequestMessage {
public:
    using RequestMessage::RequestMessage;
    ReplyMessage* AsReply() override { return this; }

    // Tells the component, which knows who wants to hear it. Finished when the server answered; otherwise the fields
    // are as a new message has them.
    virtual void OnCompleted(OperationStatus status, IObject& component) = 0;

    Ref<RequestMessage> request;
    LocalBlob localBlob;
};

class RequestTracker final : public MessageRecipient {
public:
    static constexpr Result Started = 0x00041101;
    static constexpr uint32_t ReplyBits = 0x20100000;

    // Replies are messages whose type has all bits of the family's and of ReplyBits; that of a request is its own with
    // these. Without a family there are no replies.
    RequestTracker(TargetId ownId, TargetId serversId, uint32_t family, MessageSystem& messages, IObject& component,
                   const Ref<HighResClock>& clock);
    ~RequestTracker() override { DropAllRequests(); }

    // Started, or Failure when it could not be sent; the component hears of either.
    Result QueueRequest(const Ref<RequestMessage>& request, const LocalBlob& localBlob = {});
    // Those that have no answer yet. Dropped ones end as cancelled; their callers may send others meanwhile.
    std::vector<uint32_t> Pending() const { return table.Ids(); }
    void Drop(const std::vector<uint32_t>& requests);
    void DropAllRequests() { Drop(Pending()); }

    void Receive(const Delivery& delivery) override;

private:
    struct Request final : AsyncOperation {
        using AsyncOperation::AsyncOperation;
        Ref<RequestMessage> request;
        Ref<ReplyMessage> reply;
        LocalBlob localBlob;
    };
    class Table final : public AsyncOperationTable {
    public:
        using AsyncOperationTable::AsyncOperationTable;
        Request* FindRequest(uint32_t id) const { return static_cast<Request*>(Find(id)); }

    private:
        Ref<AsyncOperation> CreateRecord(uint32_t id) override { return Ref<AsyncOperation>(new Request(id)); }
    };
    class Step;

    void Send(uint32_t id);
    void Complete(uint32_t id, OperationStatus status);

    const TargetId peer;
    const uint32_t replyMask;
    MessageSystem& system;
    IObject& owner;
    Table table;
};

}  // namespace online
