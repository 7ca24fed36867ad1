#pragma once

// What the register knows of one object. It owns the two halves of it: the game object (what it is) and the world object (where
// it is, and how it looks), and they know each other as long as both live. It also keeps the server's messages about it in
// order.

#include <memory>

#include "client/objects/OrderedMessageQueue.h"
#include "core/InstanceID.h"

class ObjectMaintainer;
class WeenieObject;
class WorldObject;

class ObjectEntry {
public:
    ObjectEntry(ObjectMaintainer& ofRegister, InstanceID ownId, uint16_t stamp);
    ObjectEntry(const ObjectEntry&) = delete;
    ObjectEntry& operator=(const ObjectEntry&) = delete;
    ~ObjectEntry();

    InstanceID GetID() const { return id; }
    // Tells this object from those that had its id before.
    uint16_t GetInstanceStamp() const { return instanceStamp; }
    // Objects that the server does not know have none.
    WeenieObject* GetWeenie() const { return weenie; }
    WorldObject* GetWorldObject() const { return worldObject; }

    // --- the server's messages ---
    // It is dispatched in its turn, maybe at once. Messages may do away with this entry.
    void QueueOrdered(NetBlob& message, uint16_t sequence);
    // Earlier messages are no news any more.
    void SetSequence(uint16_t sequence);
    // The server deleted it. Its halves are told, and it goes soon.
    void MarkDeleted();

    // --- when it goes, and where it waits: with all that it carries ---
    void ScheduleExpiry();
    void CancelExpiry();
    // Until the cell is loaded. False for who does not wait: the player, and what is carried.
    bool WaitForCell(uint32_t cellId);
    void StopWaitingForCell();
    void ReturnToWorld();
    // 0 for none.
    uint32_t GetCell() const { return cell; }
    void SetCell(uint32_t cellId) { cell = cellId; }

private:
    friend class ObjectMaintainer;

    ObjectMaintainer& objects;
    const InstanceID id;
    const uint16_t instanceStamp;
    bool isDeleted = false;
    uint32_t cell = 0;
    uint32_t lostCell = 0;
    OrderedMessageQueue ordered;
    WeenieObject* weenie = nullptr;
    WorldObject* worldObject = nullptr;
};
