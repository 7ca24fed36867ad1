/*
 * Holds a request body and a response body, both made from the kind's row at the start, and passes
 * the request to the service registered for that kind. Set compares class ids before it replaces a
 * body.
 */
#include "sornclient/LoginMessage.h"

#include "sornclient/ClassRegistry.h"
#include "sornclient/ISornClient.h"

namespace online {

LoginMessage::LoginMessage(const MessageKind& messagesKind)
    : kind(messagesKind), request(new MessageBody(kind.request)), response(new MessageBody(kind.response)) {}

Result LoginMessage::Set(Ref<MessageBody>& place, const Ref<MessageBody>& body, const BodyKind& expected) {
    if (!body || body->GetClassId() != expected.classId) return NoInterface;
    place = body;
    return Ok;
}

void LoginMessage::Dispatch(const Ref<Responder>& responder) {
    // Stands when no service is registered or it lacks the interface, so the sender reads
    // NoHandler instead of the registry's own result.
    Result result = sorn_result::NoHandler;
    void* found = nullptr;
    if (!Failed(GetClassRegistry().QueryFactory(kind.service.id, kind.service.interfaceId, &found))) {
        const Ref handler(static_cast<IMessageHandler*>(found));
        result = handler->Handle(*this, responder);
    }
    if (Failed(result)) responder->SendFailure(*this, result);
}

}  // namespace online
