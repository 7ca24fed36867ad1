#include "client/glue/messages/GlueMessageRouter.h"

#include "client/net/GlueMessages.h"
#include "client/objects/ObjectMaintainer.h"

namespace {

namespace message_kind {
constexpr uint32_t ToPlayer = 0x01000000;  // in the order of their own sequence
constexpr uint32_t OfObject = 0x02000000;  // with a header: in the object's order
constexpr uint32_t Plain = 0x03000000;
}  // namespace message_kind

namespace message_id {
constexpr uint32_t CharacterError = 0x10056;
constexpr uint32_t CreateObject = 0x10058;
constexpr uint32_t PlayerIdentified = 0x10060;
}  // namespace message_id

// 0 for a message that is too short for one.
uint32_t IdOf(const NetBlob& message) {
    uint32_t id = 0;
    PackCursor cursor = PackCursor::ToUnPack(message.GetData());
    return PackUInt32(cursor, id) ? id : 0;
}

}  // namespace

GlueMessageRouter::~GlueMessageRouter() {
    SetObjects(nullptr);
}

void GlueMessageRouter::SetObjects(ObjectMaintainer* newObjects) {
    if (objects) objects->SetRouter(nullptr);
    objects = newObjects;
    if (objects) objects->SetRouter(this);
}

ObjectEntry* GlueMessageRouter::Resolve(const GlueMessageHeader& header, NetBlob& message) const {
    return objects ? objects->ResolveMessageTarget(header.id, header.instanceStamp, message) : nullptr;
}

// --- the road -------------------------------------------------------------------------------------------------------

void GlueMessageRouter::Pump() {
    while (const RefHandle<NetBlob> message = received.TakeFirst())
        Route(*message);
}

void GlueMessageRouter::Route(NetBlob& message) {
    if (HoldBack(message)) return;
    switch (blob_id::KindOf(message.GetID())) {
        case message_kind::ToPlayer:
            if (objects) objects->SubmitPlayerMessage(message);
            break;
        case message_kind::OfObject: {
            GlueMessageHeader header;
            uint32_t id = 0;
            PackCursor cursor = PackCursor::ToUnPack(message.GetData());
            if (!PackFields(cursor, id, header)) break;
            if (ObjectEntry* const entry = Resolve(header, message))
                entry->QueueOrdered(message, header.updateSequence);
            break;
        }
        case message_kind::Plain: DispatchBlob(message); break;
        default: break;
    }
}

bool GlueMessageRouter::HoldBack(NetBlob& message) {
    if (message.GetID() & blob_id::PassThrough) return false;
    const uint32_t id = IdOf(message);
    switch (state) {
        case State::Outside: return true;
        case State::Entering:
            if (id == message_id::PlayerIdentified || id == message_id::CharacterError) return false;
            held.push_back(RefHandle<NetBlob>::Share(&message));
            return true;
        case State::Ready:
            if (!objects || objects->GetPlayerEntry() || id == message_id::CreateObject) return false;
            objects->HoldMessage(objects->PlayerID(), message);
            return true;
    }
    return false;
}

bool GlueMessageRouter::DispatchBlob(NetBlob& message) {
    return table.Handle(IdOf(message), *this, message);
}

void GlueMessageRouter::AskForObject(InstanceID) {}

void GlueMessageRouter::SetReady() {
    state = State::Ready;
    for (const RefHandle<NetBlob>& message : std::exchange(held, {}))
        Route(*message);
}

void GlueMessageRouter::ClearHeld() {
    held.clear();
    state = State::Outside;
}
