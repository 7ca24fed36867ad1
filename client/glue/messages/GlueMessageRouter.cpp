#include "client/glue/messages/GlueMessageRouter.h"

#include "client/net/GlueMessages.h"
#include "client/objects/ObjectMaintainer.h"

namespace {

// Messages of the game, by how they are put in order.
enum class MessageKind : uint32_t {
    ToPlayer = 0x1000000,  // by their own sequence
    OfObject = 0x2000000,  // by the one in their header
    Plain = 0x3000000,
};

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
    switch (static_cast<MessageKind>(blob_id::KindOf(message.GetID()))) {
        case MessageKind::ToPlayer: return DispatchObjectMessage(message);
        case MessageKind::OfObject: return DispatchObjectUpdate(message);
        case MessageKind::Plain: DispatchBlob(message);
    }
}

// Whether it may not be handled now. Somebody keeps it then, unless the player is outside.
bool GlueMessageRouter::HoldBack(NetBlob& message) {
    if (message.GetID() & blob_id::PassThrough) return false;
    const uint32_t id = IdOf(message);
    switch (state) {
        case State::Outside: break;
        case State::Entering:
            if (id == glue_message::PlayerIdentified || id == glue_message::CharacterError) return false;
            held.Hold(InstanceID::Null, {RefHandle<NetBlob>::Share(&message), {}}, 0);
            break;
        case State::Ready:
            if (!objects || objects->GetPlayerEntry() || id == glue_message::CreateObject) return false;
            objects->HoldMessage(objects->PlayerID(), message);
            break;
    }
    return true;
}

void GlueMessageRouter::DispatchObjectMessage(NetBlob& message) {
    ObjectEntry* const player = objects ? objects->GetPlayerEntry() : nullptr;
    if (player) player->SubmitPlayerMessage(message);
}

void GlueMessageRouter::DispatchObjectUpdate(NetBlob& message) {
    PackCursor cursor = PackCursor::ToUnPack(message.GetData());
    uint32_t id = 0;
    GlueMessageHeader header;
    if (!PackFields(cursor, id, header)) return table.Report(id, message, GlueOutcome::Damaged);
    if (ObjectEntry* const entry = Resolve(header, message)) entry->QueueOrdered(message, header.updateSequence);
}

bool GlueMessageRouter::DispatchBlob(NetBlob& message) {
    return table.Handle(IdOf(message), *this, message);
}

void GlueMessageRouter::AskForObject(InstanceID id) {
    (void)SendObjectRequest(id);  // without a connection nobody can tell of it
}

// --- whether the player is in the world -----------------------------------------------------------------------------

void GlueMessageRouter::SetReady() {
    state = State::Ready;
    ReleaseHeld();
}

// One of them may close the road again, and the rest is dropped.
void GlueMessageRouter::ReleaseHeld() {
    for (const HeldMessages::Message& message : held.Take(InstanceID::Null))
        Route(*message.blob);
}

void GlueMessageRouter::ClearHeld() {
    held.Clear();
    state = State::Outside;
}
