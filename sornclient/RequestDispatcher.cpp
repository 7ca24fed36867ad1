/*
 * Carries requests both ways between this end and the log-in service. SendRequest wraps a message
 * in an envelope under a fresh id and keeps it in the table of open requests. Receive sorts what
 * arrives by type: answers are matched to that table by id, and requests from the other end go to
 * the registered services. Requests leave the table through CompleteRequest or FailRequest, and
 * expiry and dropping use the latter. Nothing here watches the clock, so ExpireRequests has to be
 * called regularly.
 */
#include "sornclient/RequestDispatcher.h"

#include "online/OrvelleLog.h"
#include "platform/Clock.h"
#include "sornclient/ClassRegistry.h"
#include "sornclient/ISornClient.h"

namespace online {

namespace {

// To whoever sent a request.
class ReplyToSender final : public Responder {
public:
    // Holds a reference to the dispatcher and copies the ids out of the delivery, so a handler can
    // answer after Receive has returned. A null sender id is taken for the log-in service.
    ReplyToSender(RequestDispatcher& sendersDispatcher, const Delivery& delivery)
        : dispatcher(Ref<RequestDispatcher>::Share(&sendersDispatcher)),
          server(TargetId::Service(delivery.sender)),
          peer(delivery.senderId.IsNull() ? LoginService : delivery.senderId) {}

    Result SendResponse(LoginMessage& message) override {
        const Ref envelope(new ResponseEnvelope);
        if (!envelope) return OutOfMemory;
        envelope->requestId = message.GetMessageId();
        envelope->response = message.GetResponse();
        return dispatcher->Send(envelope, server, peer);
    }
    Result SendFailure(LoginMessage& message, Result result) override {
        return SendFailure(message.GetMessageId(), result);
    }
    Result SendFailure(const Uuid& id, Result result) {
        const Ref envelope(new FailureEnvelope);
        if (!envelope) return OutOfMemory;
        envelope->requestId = id;
        envelope->result = result;
        return dispatcher->Send(envelope, server, peer);
    }

private:
    const Ref<RequestDispatcher> dispatcher;
    const TargetId server, peer;
};

}  // namespace

RequestDispatcher::RequestDispatcher() : MessageRecipient(OwnId) {
    NetMessage::Register<RequestEnvelope>();
    NetMessage::Register<ResponseEnvelope>();
    NetMessage::Register<FailureEnvelope>();
    NetMessage::Register<ErrorReplyMessage>();
}

Result RequestDispatcher::Send(const Ref<NetMessage>& message, TargetId target, TargetId peer) {
    // SendRequest passes this failure on and opens nothing.
    if (!channel) return Failure;
    message->SetHighPriority(true);  // enciphers it: some of them carry passwords or tickets
    MessageEnvelope envelope;
    envelope.way = MessageEnvelope::Way::Remote;
    envelope.target = target;
    envelope.senderId = id;
    envelope.peer = peer;
    return channel->HandleMessage(this, message, envelope);
}

// --- requests of ours ---

Result RequestDispatcher::SendRequest(const Ref<LoginMessage>& message, const Ref<ResultHandler>& handler) {
    if (!message || !handler) return NullPointer;
    Uuid requestId;
    if (!Uuid::Create(requestId)) return Failure;
    message->SetMessageId(requestId);
    const Ref envelope(new RequestEnvelope);
    // Made before the sending, so that a lack of memory shows while nothing has gone out yet.
    std::unique_ptr<OpenRequest> request(new OpenRequest(requestId));
    if (!envelope || !request) return OutOfMemory;
    envelope->requestId = requestId;
    envelope->messageClass = message->GetClassId();
    envelope->request = message->GetRequest();
    // The request is opened only after this succeeds. On failure the caller has the result, and
    // the handler hears nothing.
    if (const Result result = Send(envelope, RequestService, LoginService); Failed(result)) return result;
    request->sent = platform::Ticks();
    request->message = message;
    request->handler = handler;
    if (!open.Insert(request.get())) return Failure;
    (void)request.release();  // the table's now
    return Ok;
}

Result RequestDispatcher::CompleteRequest(const Uuid& requestId) {
    // Taken out before the handler runs, so the handler may send or end requests without meeting
    // this one again, and a second answer with the same id gets InvalidArgument. The entry keeps
    // message and handler alive until the call is over.
    const std::unique_ptr<OpenRequest> request(open.Remove(requestId));
    if (!request) return InvalidArgument;
    request->handler->OnResponse(*request->message);
    return Ok;
}

Result RequestDispatcher::FailRequest(const Uuid& requestId, Result result) {
    const std::unique_ptr<OpenRequest> request(open.Remove(requestId));
    if (!request) return InvalidArgument;
    request->handler->OnFailure(*request->message, result);
    return Ok;
}

Ref<LoginMessage> RequestDispatcher::FindRequest(const Uuid& requestId) const {
    const OpenRequest* const request = open.Find(requestId);
    return request ? request->message : Ref<LoginMessage>();
}

void RequestDispatcher::ExpireRequests(uint32_t now) {
    // The unsigned difference read as signed survives the wrap of the tick counter: sent at
    // 0xFFFFFF00 and looked at when it is 0x100, a request is 512 ms old. One sent after `now` was
    // taken has a negative age and stays open.
    const auto age = [now](const OpenRequest& each) { return static_cast<int32_t>(now - each.sent); };
    // The oldest stands first, so the first one still in time ends the loop. First is asked anew
    // in each round, since handlers may change the table.
    while (open.First() && age(*open.First()) > static_cast<int32_t>(Patience))
        FailRequest(open.First()->key, sorn_result::NotAnswered);
}

void RequestDispatcher::DropRequests(Result result) {
    // The count is taken beforehand because a handler may send again at once. With 3 open, at most
    // 3 are ended; without the count, a handler that always retries would keep the loop running.
    for (uint32_t left = open.Count(); left > 0 && open.First(); left--)
        FailRequest(open.First()->key, result);
}

// --- what comes ---

void RequestDispatcher::Receive(const Delivery& delivery) {
    NetMessage& message = *delivery.message;
    Result result = Ok;
    switch (message.type) {
        case RequestEnvelope::Type: result = HandleRequest(static_cast<RequestEnvelope&>(message), delivery); break;
        case ResponseEnvelope::Type: result = HandleResponse(static_cast<ResponseEnvelope&>(message)); break;
        case FailureEnvelope::Type: {
            const auto& envelope = static_cast<const FailureEnvelope&>(message);
            result = FailRequest(envelope.requestId, envelope.result);
            break;
        }
        default: result = message.Handle(this, delivery); break;
    }
    // An answer that comes after its request has expired ends here with InvalidArgument and is
    // only logged.
    if (Failed(result)) ReportDataError("A message of type 0x%08x came to nothing: 0x%08x", message.type, result);
}

// What answers another question leaves the request open.
Result RequestDispatcher::HandleResponse(const ResponseEnvelope& envelope) {
    const Ref<LoginMessage> message = FindRequest(envelope.requestId);
    if (!message) return InvalidArgument;
    // An envelope without a body is refused like one of another class; the request then waits for
    // a fitting answer or its expiry.
    const Result result = message->SetResponse(envelope.response);
    return Failed(result) ? result : CompleteRequest(envelope.requestId);
}

// Whatever cannot be read or is nobody's affair is answered, too.
Result RequestDispatcher::HandleRequest(const RequestEnvelope& envelope, const Delivery& delivery) {
    const Ref responder(new ReplyToSender(*this, delivery));
    if (!responder) return OutOfMemory;
    void* made = nullptr;
    // Asking for LoginMessage::Id refuses the class ids of bodies. After a failure there may be no
    // message, so it is touched only once the result is checked.
    Result result = GetClassRegistry().CreateInstance(envelope.messageClass, nullptr, LoginMessage::Id, &made);
    const Ref message(static_cast<LoginMessage*>(made));
    if (!Failed(result)) {
        message->SetMessageId(envelope.requestId);
        if (Failed(message->SetRequest(envelope.request))) result = InvalidArgument;
    }
    // The id comes from the envelope, as there may be no message to take it from.
    if (Failed(result)) return responder->SendFailure(envelope.requestId, result);
    message->Dispatch(responder);
    // Ok even if the service failed, because Dispatch has then sent the failure itself.
    return Ok;
}

}  // namespace online
