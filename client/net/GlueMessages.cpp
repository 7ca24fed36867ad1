/*
 * Packs each request to the game server as a message id followed by its fields and sends it as a
 * NetBlob on a chosen queue. The senders differ in id, fields and queue, and all end in
 * GlueMessageSender, whose result they return. The queue matters for numbering: ClientNet counts
 * the object queues apart from the rest.
 */
#include "client/net/GlueMessages.h"

#include "client/net/ClientNet.h"
#include "client/net/MessageDump.h"
#include "client/net/PacketController.h"
#include "core/PackedBytes.h"

namespace {

enum class MessageId : uint32_t {
    LeaveWorld = 0x10027,
    DeleteCharacter = 0x10029,
    CreateCharacter = 0x1002A,
    EnterWorld = 0x1002B,
    RestoreCharacter = 0x10051,
    ScriptCall = 0x10053,
    Movement = 0x1008E,
    ObjectRequest = 0x1008F,
    Target = 0x100C7,
    Look = 0x100C8,
    SecretScriptCall = 0x100D0,
    SceneDrawn = 0x100D1,
};

// The id is packed first and the fields in argument order, so reordering the arguments changes the
// message.
template <class... Fields>
bool SendMessage(uint16_t queueId, MessageId id, const Fields&... fields) {
    return GlueMessageSender(PackToBytes(id, fields...), queueId);
}

}  // namespace

bool GlueMessageSender(std::vector<uint8_t> data, uint16_t queueId) {
    return MakeRef<NetBlob>(std::move(data), queueId)->EncryptAndSend();
}

bool SendLeaveWorld(const InstanceID& player) {
    return SendMessage(queue_id::Chat, MessageId::LeaveWorld, player);
}

bool SendCreateCharacter(const PString& name, PackObj& character, bool secretly) {
    // Packed here rather than through SendMessage, because the dump needs the finished bytes
    // before they are moved into the blob.
    std::vector<uint8_t> message = PackToBytes(MessageId::CreateCharacter, name, character);
    (void)MessageDump::DumpToFile(PackToBytes(name), PackToBytes(character), message);  // the game goes on without it
    return GlueMessageSender(std::move(message), secretly ? queue_id::SecretCharacter : queue_id::Chat);
}

bool SendDeleteCharacter(const PString& account, const InstanceID& character) {
    return SendMessage(queue_id::Chat, MessageId::DeleteCharacter, account, character);
}

bool SendEnterWorld(const InstanceID& character, const PString& account) {
    // Done before the request is sent: it restarts the object messages' numbers, so NextSequence
    // gives them 1 next. With no controller this step is left out, and the request still goes to
    // GlueMessageSender.
    if (PacketController* const packets = PacketController::Get()) packets->GetNet().EnterWorld();
    return SendMessage(queue_id::Chat, MessageId::EnterWorld, character, account);
}

bool SendRestoreCharacter(const InstanceID& character, PackObj& name, const PString& account) {
    return SendMessage(queue_id::SecretGlue, MessageId::RestoreCharacter, character, name, account);
}

bool SendObjectRequest(InstanceID object) {
    return SendMessage(queue_id::ObjectGlue, MessageId::ObjectRequest, object);
}

bool SendTarget(InstanceID target) {
    return SendMessage(queue_id::ObjectGlue, MessageId::Target, target);
}

bool SendLook(float pitch, float heading) {
    return SendMessage(queue_id::ObjectGlue, MessageId::Look, pitch, heading);
}

bool SendMovement(PackObj& movement) {
    return SendMessage(queue_id::ObjectGlue, MessageId::Movement, movement);
}

bool SendSceneDrawn() {
    return SendMessage(queue_id::ObjectGlue, MessageId::SceneDrawn);
}

bool SendToScript(uint32_t functionId, PackObj& bytes, bool secretly) {
    // Secrecy changes both the queue and the id, so the two must be kept in pairs.
    return secretly ? SendMessage(queue_id::SecretObjectGlue, MessageId::SecretScriptCall, functionId, bytes)
                    : SendMessage(queue_id::ObjectGlue, MessageId::ScriptCall, functionId, bytes);
}
