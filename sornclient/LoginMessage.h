#pragma once

// A request with its response. The response is empty until it comes.

#include "online/crypto/Uuid.h"
#include "sornclient/MessageBody.h"

namespace online {

class LoginMessage;

// Whoever answers a request that came from the other end, now or later.
class Responder : public Counted {
public:
    // The response is the message's own.
    virtual Result SendResponse(LoginMessage& message) = 0;
    virtual Result SendFailure(LoginMessage& message, Result result) = 0;
};

// A service that answers the messages of some kinds. It is registered by the id that these have in the table.
class IMessageHandler : public IObject {
public:
    // After a failure the sender is told it; otherwise the handler sees to the answer.
    virtual Result Handle(LoginMessage& message, const Ref<Responder>& responder) = 0;

protected:
    ~IMessageHandler() = default;
};

class LoginMessage final : public InterfaceObject<IObject> {
public:
    static constexpr InterfaceId Id{0x716F6416, 0x7499, 0x4458, {0xA0, 0xE4, 0x79, 0x6B, 0xC3, 0x78, 0x99, 0x61}};

    explicit LoginMessage(const MessageKind& messagesKind);

    const InterfaceId& GetClassId() const { return kind.classId; }
    // By which the answer is known.
    const Uuid& GetMessageId() const { return messageId; }
    void SetMessageId(const Uuid& id) { messageId = id; }

    const Ref<MessageBody>& GetRequest() const { return request; }
    const Ref<MessageBody>& GetResponse() const { return response; }
    // A body of another kind is refused, and what was there stays.
    Result SetRequest(const Ref<MessageBody>& body) { return Set(request, body, kind.request); }
    Result SetResponse(const Ref<MessageBody>& body) { return Set(response, body, kind.response); }

    // Has the request answered by the service for messages of this kind.
    void Dispatch(const Ref<Responder>& responder);

private:
    static Result Set(Ref<MessageBody>& place, const Ref<MessageBody>& body, const BodyKind& expected);
    bool HasInterface(const InterfaceId& id) const override { return id == Id || id == kind.interfaceId; }

    const MessageKind& kind;
    Uuid messageId;
    Ref<MessageBody> request, response;
};

}  // namespace online
