/*
 * Makes messages from type numbers and turns their fields into bytes and back. A received payload
 * is kept as it came until ReadFields parses it; from then on the fields count, and GetPayload
 * writes them afresh. A kind has to be in the factory table before Create can make it.
 */
#include "online/message/NetMessage.h"

#include <map>

#include "online/message/MessageLog.h"

namespace online {

namespace {

// Built at the first call, so a Register during another file's static initialization finds the
// table ready.
std::map<uint32_t, NetMessage::Factory>& Factories() {
    static std::map<uint32_t, NetMessage::Factory> factories{
        {ConnectResultMessage::Type, [] { return Ref<NetMessage>(new ConnectResultMessage); }},
    };
    return factories;
}

}  // namespace

void NetMessage::Register(uint32_t type, Factory factory) {
    Factories()[type] = factory;
}

Ref<NetMessage> NetMessage::Create(uint32_t type) {
    const auto found = Factories().find(type);
    if (found != Factories().end()) return found->second();
    ReportMessage("There are no messages of type 0x%08x", type);
    return {};
}

Ref<NetMessage> NetMessage::Create(uint32_t type, const SmartBuffer& payload) {
    Ref<NetMessage> message = Create(type);
    if (!message || message->SetPayload(payload, true, true)) return message;
    ReportMessage("A message of type 0x%08x cannot be read", type);
    return {};
}

// While the fields are unread, the stored bytes go out as they came and mode has no effect.
bool NetMessage::GetPayload(SmartBuffer& out, bool mode) {
    if (hasFields) {
        OrvelleArchive archive;
        archive.SetModeFlag(mode);
        if (!archive.Write(*this)) return false;
        payload = archive.Written();
        payloadMode = mode;
    }
    out = payload;
    return true;
}

bool NetMessage::SetPayload(const SmartBuffer& newPayload, bool mode, bool readNow) {
    payload = newPayload;
    payloadMode = mode;
    hasFields = false;
    return !readNow || ReadFields();
}

bool NetMessage::ReadFields() {
    if (hasFields) return true;
    OrvelleArchive archive;
    archive.SetModeFlag(payloadMode);
    hasFields = archive.Read(*this, payload);
    return hasFields;
}

// Only the top three bits travel. The others are cleared on writing as well as on reading, so
// marks of 0x85 become 0x80.
void NetMessage::Serialize(OrvelleArchive& archive) {
    uint8_t sent = marks & SentMarks;
    archive.SerializeByte(sent);
    marks = sent & SentMarks;
}

Result NetMessage::Handle(MessageRecipient*, const Delivery&) {
    return NotImplemented;
}

void ConnectResultMessage::Serialize(OrvelleArchive& archive) {
    NetMessage::Serialize(archive);
    archive.Fields(result);
}

}  // namespace online
