/*
 * Joins the two halves of one object, passes the server's messages about it on in their turn, and
 * enters it in the register's lists of those that expire or wait for a cell. Both setters end in
 * Link, so the halves can come in either order. Handling a message may destroy this entry, so the
 * message methods touch no member after they have called the register's Dispatch or one of its
 * drains.
 */
#include "client/objects/ObjectEntry.h"

#include <algorithm>

#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"

ObjectEntry::ObjectEntry(ObjectMaintainer& ofRegister, InstanceID ownId, uint16_t stamp)
    : objects(ofRegister), id(ownId), instanceStamp(stamp) {}

ObjectEntry::~ObjectEntry() {
    // Neither half speaks to the other while it goes.
    if (weenie) weenie->SetWorldObject(nullptr);
    if (worldObject) worldObject->SetOwner(nullptr);
}

void ObjectEntry::SetWeenie(std::unique_ptr<WeenieObject> newWeenie) {
    weenie = std::move(newWeenie);
    Link();
}

void ObjectEntry::SetWorldObject(std::unique_ptr<WorldObject> newObject) {
    worldObject = std::move(newObject);
    Link();
}

void ObjectEntry::Link() {
    if (weenie) {
        weenie->SetEntry(this);
        weenie->SetWorldObject(worldObject.get());
    }
    if (worldObject) {
        worldObject->SetID(id);
        worldObject->SetOwner(weenie.get());
    }
}

void ObjectEntry::Shutdown() {
    if (worldObject) {
        // Child 0 is asked for each time because Detach takes the child off the list and the next
        // one moves up. The children stay in the register and get a time to expire.
        while (WorldObject* const child = worldObject->GetChild(0)) {
            child->Detach();
            objects.ScheduleExpiry(child->GetID());
        }
        worldObject->Detach();
        worldObject->LeaveWorld();
    }
    if (weenie) weenie->OnLeaving(!isDeleted);
}

// --- messages -------------------------------------------------------------------------------------------------------

void ObjectEntry::QueueOrdered(NetBlob& message, uint16_t sequence) {
    if (ordered.Pass(sequence)) return (void)objects.Dispatch(*this, message);
    ordered.Push(sequence, RefHandle<NetBlob>::Share(&message));
    objects.DrainOrdered(*this);
}

void ObjectEntry::SetSequence(uint16_t sequence) {
    ordered.SetSequence(sequence);
    objects.DrainOrdered(*this);
}

void ObjectEntry::SubmitPlayerMessage(NetBlob& message) {
    if (!playerMessages) playerMessages = std::make_unique<PlayersTies::Messages>();
    auto& [queue, last] = *playerMessages;
    // The queue's numbers do not wrap, and its first is 0.
    const int64_t number = std::max<int64_t>(ExtendStamp(blob_id::SequenceOf(message.GetID()), last), 0);
    RefHandle<NetBlob> ready;
    // The cast needs the lower bound above: -1 would become 4294967295, far ahead of what comes
    // next.
    queue.Submit(static_cast<uint32_t>(number), RefHandle<NetBlob>::Share(&message), last, ready);
    if (ready) objects.DrainPlayerMessages(*this, std::move(ready));
}

RefHandle<NetBlob> ObjectEntry::PopPlayerMessage() {
    RefHandle<NetBlob> ready;
    if (playerMessages) playerMessages->queue.PopReady(playerMessages->last, ready);
    return ready;
}

void ObjectEntry::GiveAway(PlayersTies& ties) {
    ties.messages = std::move(playerMessages);
    if (weenie) weenie->Events().MoveListenersTo(ties.listeners);
}

void ObjectEntry::TakeOver(PlayersTies& ties) {
    playerMessages = std::move(ties.messages);
    // Needs a weenie. MakeObject returns no entry without one.
    ties.listeners.MoveListenersTo(weenie->Events());
}

void ObjectEntry::MarkDeleted() {
    isDeleted = true;
    if (weenie) weenie->OnDeletedByServer();
}

// --- when it goes, and where it is ----------------------------------------------------------------------------------

void ObjectEntry::ScheduleExpiry() {
    if (id == objects.PlayerID()) return;  // with all that he carries
    objects.Expire(id);
    // Expire only sets a time, so the list does not change during the walk. What a child itself
    // carries is not reached.
    for (uint32_t i = 0; worldObject && i < worldObject->GetChildCount(); i++)
        objects.Expire(worldObject->GetChild(i)->GetID());
}

void ObjectEntry::CancelExpiry() {
    // Only the expiry is taken back. A removal that is already set still takes place.
    objects.expiry.Remove(id);
    for (uint32_t i = 0; worldObject && i < worldObject->GetChildCount(); i++)
        objects.expiry.Remove(worldObject->GetChild(i)->GetID());
}

bool ObjectEntry::WaitForCell(uint32_t cellId) {
    if (cellId == 0 || id == objects.PlayerID()) return false;
    // An entry is in one cell's list at most, and lostCell names that list. A carried object gives
    // up its former wait, too.
    StopWaitingForCell();
    if (worldObject && worldObject->IsAttached()) return false;
    lostCell = cellId;
    objects.lostCells[cellId].push_back(id);
    return true;
}

void ObjectEntry::StopWaitingForCell() {
    // Without a wait this looks for cell 0, which is not in the map because WaitForCell refuses
    // it.
    const auto waiting = objects.lostCells.find(std::exchange(lostCell, 0));
    if (waiting == objects.lostCells.end()) return;
    std::erase(waiting->second, id);
    if (waiting->second.empty()) objects.lostCells.erase(waiting);
}

void ObjectEntry::ReturnToWorld() {
    StopWaitingForCell();
    CancelExpiry();
}
