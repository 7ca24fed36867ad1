#include "client/objects/ObjectMaintainer.h"

#include "client/events/GameEventRegistry.h"
#include "core/GameClock.h"
#include "core/MessageStamp.h"

ObjectMaintainer::ObjectMaintainer() {
    current = this;
    if (GameEventRegistry* const events = GameEventRegistry::Get())
        events->Register(game_event::PlayerIdentified, *this);
}

ObjectMaintainer::~ObjectMaintainer() {
    current = nullptr;
}

// --- who is there ---------------------------------------------------------------------------------------------------

ObjectEntry* ObjectMaintainer::FindEntry(InstanceID id) const {
    const std::unique_ptr<ObjectEntry>* const found = entries.Find(id);
    return found ? found->get() : nullptr;
}

WeenieObject* ObjectMaintainer::GetWeenieObject(InstanceID id) const {
    const ObjectEntry* const entry = FindEntry(id);
    return entry ? entry->GetWeenie() : nullptr;
}

WorldObject* ObjectMaintainer::FindWorldObject(InstanceID id) {
    const ObjectEntry* const entry = FindEntry(id);
    return entry ? entry->GetWorldObject() : nullptr;
}

IWorldObject* ObjectMaintainer::GetWorldObject(InstanceID id) {
    return player && player->GetID() == id ? player.get() : nullptr;
}

void ObjectMaintainer::SetPlayerID(InstanceID id) {
    playerId = id;
}

// --- the server's messages ------------------------------------------------------------------------------------------

ObjectEntry* ObjectMaintainer::ResolveMessageTarget(InstanceID id, uint16_t instanceStamp, NetBlob& message) {
    ObjectEntry* const entry = FindEntry(id);
    if (entry && entry->instanceStamp == instanceStamp) return entry;
    if (!entry || IsNewerStamp(instanceStamp, entry->instanceStamp))
        held.Hold(id, {RefHandle<NetBlob>::Share(&message), instanceStamp}, GameClock::GameTime());
    return nullptr;
}

void ObjectMaintainer::HoldMessage(InstanceID id, NetBlob& message) {
    held.Hold(id, {RefHandle<NetBlob>::Share(&message), {}}, GameClock::GameTime());
}

void ObjectMaintainer::SubmitPlayerMessage(NetBlob&) {}

bool ObjectMaintainer::CreateFromMessage(NetBlob&, const CreateObjectBody&) {
    return false;
}

void ObjectMaintainer::DrainOrdered(ObjectEntry& entry) {
    while (const RefHandle<NetBlob> message = entry.ordered.PopReady(GameClock::GameTime()))
        if (router) router->DispatchBlob(*message);
}

// --- frames ---------------------------------------------------------------------------------------------------------

void ObjectMaintainer::Update() {
    if (player) player->Update();
}

void ObjectMaintainer::Reset() {
    player.reset();
    held.Clear();
    playerId = InstanceID::Null;
}

PString ObjectMaintainer::Dump() const {
    return {};
}

void ObjectMaintainer::ReleaseWaitingObjects(uint32_t) {}
void ObjectMaintainer::OnCellChange(InstanceID, uint32_t) {}
bool ObjectMaintainer::WaitForCell(InstanceID, uint32_t) {
    return false;
}
void ObjectMaintainer::ReturnToWorld(InstanceID) {}
void ObjectMaintainer::ScheduleExpiry(InstanceID) {}
void ObjectMaintainer::CancelExpiry(InstanceID) {}
void ObjectMaintainer::RemoveSoon(InstanceID) {}
void ObjectMaintainer::FadeAndRemove(InstanceID, double, double) {}
bool ObjectMaintainer::DeleteObject(InstanceID) {
    return false;
}
WorldObject* ObjectMaintainer::CreateLocalObject(DataID, double) {
    return nullptr;
}
