#pragma once

// What parts of a component, and it and its server, tell each other. Each kind has a number, by which the other end
// makes the same object again: the kinds are listed with Register before the first of them arrives.

#include "online/OrvelleArchive.h"

namespace online {

class Delivery;
class MessageRecipient;
class ReplyMessage;

class NetMessage : public Counted {
public:
    static constexpr uint8_t HighPriority = 0x80;

    explicit NetMessage(uint32_t messageType) : type(messageType) {}

    const uint32_t type;

    // The fields as they travel. The mode is a word to Serialize, see OrvelleArchive::Mode.
    bool GetPayload(SmartBuffer& out, bool mode);
    // False when the fields cannot be read, now or when ReadFields is called.
    bool SetPayload(const SmartBuffer& newPayload, bool mode, bool readNow);
    bool ReadFields();
    virtual bool IsValid() const { return true; }
    // Derived messages write and read their own fields after these.
    virtual void Serialize(OrvelleArchive& archive);

    bool HasHighPriority() const { return marks & HighPriority; }
    void SetHighPriority(bool on) { marks = static_cast<uint8_t>(on ? marks | HighPriority : marks & ~HighPriority); }
    // Of messages of which only the newest counts: which value it is, and which version.
    uint16_t stream = 0;
    uint16_t version = 0;

    virtual ReplyMessage* AsReply() { return nullptr; }
    // What a message does itself when it is delivered to a recipient that leaves it to the message, or to Loopback.
    virtual Result Handle(MessageRecipient* recipient, const Delivery& delivery);

    using Factory = Ref<NetMessage> (*)();
    // The latest factory for a type holds.
    static void Register(uint32_t type, Factory factory);
    template <class Message>
    static void Register() {
        Register(Message::Type, [] { return Ref<NetMessage>(new Message); });
    }
    // Null for types that nobody registered; the log tells.
    static Ref<NetMessage> Create(uint32_t type);
    // Null also when the payload cannot be read.
    static Ref<NetMessage> Create(uint32_t type, const SmartBuffer& payload);

private:
    static constexpr uint8_t SentMarks = 0xE0;

    uint8_t marks = 0;
    bool hasFields = true;  // otherwise they are still to be read from the payload
    bool payloadMode = false;
    SmartBuffer payload;
};

// The server's verdict on a log-in.
class ConnectResultMessage final : public NetMessage {
public:
    static constexpr uint32_t Type = 0x20000001;

    explicit ConnectResultMessage(Result verdict = Unexpected) : NetMessage(Type), result(verdict) {}
    void Serialize(OrvelleArchive& archive) override;

    Result result;
};

}  // namespace online
