/*
 * Sends requests and matches each reply to its request by number. QueueRequest makes a record and
 * starts its one step, which sends the message; Receive puts the reply into the record and moves
 * the step on; Complete then hands a reply to the component. Failed and cancelled requests take
 * the same way out, with an empty reply made for them.
 */
#include "online/message/RequestTracker.h"

#include "online/message/MessageLog.h"

namespace online {

void RequestMessage::Serialize(OrvelleArchive& archive) {
    NetMessage::Serialize(archive);
    archive.Fields(requestId);
}

// The one step of a request: sent on entering, answered by the reply.
class RequestTracker::Step final : public AsyncStep {
public:
    explicit Step(RequestTracker& stepsTracker) : AsyncStep(1000), tracker(stepsTracker) {}

    void Enter(uint32_t id) override { tracker.Send(id); }
    void OnOperationCompleted(uint32_t id, OperationStatus status) override { tracker.Complete(id, status); }

private:
    RequestTracker& tracker;
};

RequestTracker::RequestTracker(TargetId ownId, TargetId serversId, uint32_t family, MessageSystem& messages,
                               IObject& component, const Ref<HighResClock>& clock)
    : MessageRecipient(ownId),
      peer(serversId),
      replyMask(family ? family | ReplyBits : 0),
      system(messages),
      owner(component),
      table(clock) {
    table.AddStep(Ref<AsyncStep>(new Step(*this)));
}

Result RequestTracker::QueueRequest(const Ref<RequestMessage>& request, const LocalBlob& localBlob) {
    if (!request) return NullPointer;
    // A request that cannot be sent is answered at once, and whoever hears of it may let go of the component.
    const Ref holder = Ref<IObject>::Share(&owner);
    const uint32_t id = table.NewOperation();
    Request* const record = table.FindRequest(id);
    if (!record) return OutOfMemory;
    // The number and the record must be complete before Start, because the step sends at once and
    // a failure already ends in Complete, which reads the record.
    request->requestId = id;
    record->request = request;
    record->localBlob = localBlob;
    return table.Start(id) == OperationStatus::Running ? Started : Failure;
}

void RequestTracker::Send(uint32_t id) {
    MessageEnvelope envelope;
    envelope.way = MessageEnvelope::Way::Remote;
    envelope.target = RequestService;
    // The tracker's own id; the plain name is the request's number here.
    envelope.senderId = this->id;
    envelope.peer = peer;
    // A reference of its own keeps the request for the log line below, whatever becomes of the
    // record during sending.
    const Ref<RequestMessage> request = table.FindRequest(id)->request;
    const Result result = system.HandleMessage(this, request, envelope);
    if (!Failed(result)) return;
    ReportMessage("Request %u of type 0x%08x was not sent: 0x%08x", id, request->type, result);
    table.Complete(id, OperationStatus::Failed);
}

// Works on a list of numbers made beforehand, so requests that are queued while others are
// cancelled are left alone.
void RequestTracker::Drop(const std::vector<uint32_t>& requests) {
    for (const uint32_t each : requests)
        table.Cancel(each);
}

void RequestTracker::Receive(const Delivery& delivery) {
    ReplyMessage* const reply = delivery.message->AsReply();
    // A mask of 0 would match every type, so it is tested by itself.
    if (!reply || replyMask == 0 || (reply->type & replyMask) != replyMask) {
        delivery.message->Handle(this, delivery);
        return;
    }
    Request* const record = table.FindRequest(reply->requestId);
    if (!record || record->reply) return ReportMessage("An answer to request %u came too late", reply->requestId);
    // With a family of 0x01000000 the mask is 0x21100000, and a request of type 0x01000005 takes
    // only a reply of type 0x21100005. Another type fails the request, and as it is not stored,
    // Complete makes an empty reply.
    if (reply->type != (record->request->type | replyMask)) {
        ReportMessage("Request %u of type 0x%08x was answered by type 0x%08x", record->id, record->request->type,
                      reply->type);
        table.Complete(record->id, OperationStatus::Failed);
        return;
    }
    // Stored before the step moves on: Complete looks here, and a second reply is recognized by
    // it.
    record->reply = Ref<ReplyMessage>::Share(reply);
    table.Run(record->id, AsyncOperationTable::NextStep);
}

void RequestTracker::Complete(uint32_t id, OperationStatus status) {
    const Request& record = *table.FindRequest(id);
    Ref<ReplyMessage> reply = record.reply;
    if (!reply) {
        // The empty reply comes from the factory table, so the reply type of every request has to
        // be registered.
        const Ref<NetMessage> empty = NetMessage::Create(record.request->type | replyMask);
        reply = Ref<ReplyMessage>::Share(empty ? empty->AsReply() : nullptr);
        if (!reply) return;
    }
    reply->requestId = id;
    reply->localBlob = record.localBlob;
    reply->request = record.request;
    reply->OnCompleted(status, owner);
}

}  // namespace online
