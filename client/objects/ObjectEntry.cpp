#include "client/objects/ObjectEntry.h"

#include "client/objects/ObjectMaintainer.h"

ObjectEntry::ObjectEntry(ObjectMaintainer& ofRegister, InstanceID ownId, uint16_t stamp)
    : objects(ofRegister), id(ownId), instanceStamp(stamp) {}

ObjectEntry::~ObjectEntry() = default;

void ObjectEntry::QueueOrdered(NetBlob& message, uint16_t sequence) {
    ordered.Push(sequence, RefHandle<NetBlob>::Share(&message));
    objects.DrainOrdered(*this);
}

void ObjectEntry::SetSequence(uint16_t sequence) {
    ordered.SetSequence(sequence);
    objects.DrainOrdered(*this);
}

void ObjectEntry::MarkDeleted() {
    isDeleted = true;
}

void ObjectEntry::ScheduleExpiry() {
    objects.ScheduleExpiry(id);
}

void ObjectEntry::CancelExpiry() {
    objects.CancelExpiry(id);
}
