#include "client/net/GlueMessages.h"

#include "client/net/ClientNet.h"
#include "client/net/MessageDump.h"
#include "client/net/PacketController.h"
#include "core/PackFields.h"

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

template <class... Fields>
std::vector<uint8_t> PackAll(Fields&... fields) {
    PackCursor measure;
    PackFields(measure, fields...);
    std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    PackFields(cursor, fields...);
    return bytes;
}

template <class... Fields>
bool SendMessage(uint16_t queueId, MessageId id, Fields... fields) {
    return GlueMessageSender(PackAll(id, fields...), queueId);
}

}  // namespace

bool GlueMessageSender(std::vector<uint8_t> data, uint16_t queueId) {
    return MakeRef<NetBlob>(std::move(data), queueId)->EncryptAndSend();
}

bool SendLeaveWorld(const InstanceID& player) {
    return SendMessage(queue_id::Chat, MessageId::LeaveWorld, player);
}

bool SendCreateCharacter(const PString& name, PackObj& character, bool secretly) {
    MessageId id = MessageId::CreateCharacter;
    PString packedName = name;
    std::vector<uint8_t> message = PackAll(id, packedName, character);
    (void)MessageDump::DumpToFile(PackAll(packedName), PackAll(character), message);  // the game goes on without it
    return GlueMessageSender(std::move(message), secretly ? queue_id::SecretCharacter : queue_id::Chat);
}

bool SendDeleteCharacter(const PString& account, const InstanceID& character) {
    return SendMessage(queue_id::Chat, MessageId::DeleteCharacter, account, character);
}

bool SendEnterWorld(const InstanceID& character, const PString& account) {
    if (PacketController* const packets = PacketController::Get()) packets->GetNet().EnterWorld();
    return SendMessage(queue_id::Chat, MessageId::EnterWorld, character, account);
}

bool SendRestoreCharacter(const InstanceID& character, PackObj& name, const PString& account) {
    MessageId id = MessageId::RestoreCharacter;
    InstanceID packedCharacter = character;
    PString packedAccount = account;
    return GlueMessageSender(PackAll(id, packedCharacter, name, packedAccount), queue_id::SecretGlue);
}

bool SendObjectRequest(InstanceID object) {
    return SendMessage(queue_id::ObjectGlue, MessageId::ObjectRequest, object);
}

bool SendTarget(InstanceID target) {
    return SendMessage(queue_id::ObjectGlue, MessageId::Target, target);
}

bool SendLook(float aside, float up) {
    return SendMessage(queue_id::ObjectGlue, MessageId::Look, aside, up);
}

bool SendMovement(PackObj& movement) {
    MessageId id = MessageId::Movement;
    return GlueMessageSender(PackAll(id, movement), queue_id::ObjectGlue);
}

bool SendSceneDrawn() {
    return SendMessage(queue_id::ObjectGlue, MessageId::SceneDrawn);
}

bool SendToScript(uint32_t functionId, PackObj& bytes, bool secretly) {
    MessageId id = secretly ? MessageId::SecretScriptCall : MessageId::ScriptCall;
    return GlueMessageSender(PackAll(id, functionId, bytes),
                             secretly ? queue_id::SecretObjectGlue : queue_id::ObjectGlue);
}
