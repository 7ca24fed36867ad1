#pragma once

// How requests and their answers travel: the request in one envelope, what became of it in another, both with the
// request's id.

#include "online/crypto/Uuid.h"
#include "online/message/NetMessage.h"
#include "sornclient/MessageBody.h"

namespace online {

class RequestEnvelope final : public NetMessage {
public:
    static constexpr uint32_t Type = 0x2F00F001;

    RequestEnvelope() : NetMessage(Type) {}
    void Serialize(OrvelleArchive& archive) override;

    Uuid requestId;
    InterfaceId messageClass;
    Ref<MessageBody> request;
};

class ResponseEnvelope final : public NetMessage {
public:
    static constexpr uint32_t Type = 0x2F00F002;

    ResponseEnvelope() : NetMessage(Type) {}
    void Serialize(OrvelleArchive& archive) override;

    Uuid requestId;
    Ref<MessageBody> response;
};

class FailureEnvelope final : public NetMessage {
public:
    static constexpr uint32_t Type = 0x2F00F003;

    FailureEnvelope() : NetMessage(Type) {}
    void Serialize(OrvelleArchive& archive) override;

    Uuid requestId;
    Result result = Ok;
};

// What the service has to complain of, apart from any request. The log tells it.
class ErrorReplyMessage final : public NetMessage {
public:
    static constexpr uint32_t Type = 0x2D40ABCE;

    ErrorReplyMessage() : NetMessage(Type) {}
    void Serialize(OrvelleArchive& archive) override;
    Result Handle(MessageRecipient* recipient, const Delivery& delivery) override;

    Result result = Unexpected;
};

}  // namespace online
