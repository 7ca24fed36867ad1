#pragma once

// What the register knows of one object. It owns the two halves of it: the game object (what it is) and the world
// object (where it is, and how it looks). They know each other for as long as both are there. It also keeps the
// server's messages about the object in order.

#include <memory>

#include "client/events/GameEventRegistry.h"
#include "client/objects/OrderedMessageQueue.h"
#include "core/InstanceID.h"
#include "core/SequenceQueue.h"

class ObjectMaintainer;
class WeenieObject;
class WorldObject;

// What ties the player's object to others, and goes on when the server makes him a new one: who listens to him, and how
// far the server has counted what it says to him.
struct PlayersTies {
    struct Messages {
        SequenceQueue<RefHandle<NetBlob>> queue{SequenceMode::InOrder};
        uint32_t last = 0;
    };
    std::unique_ptr<Messages> messages;
    EventRegistry listeners;
};

class ObjectEntry {
public:
    // The stamp tells this object from those that had its id before.
    ObjectEntry(ObjectMaintainer& ofRegister, InstanceID ownId, uint16_t stamp);
    ObjectEntry(const ObjectEntry&) = delete;
    ObjectEntry& operator=(const ObjectEntry&) = delete;
    ~ObjectEntry();

    InstanceID GetID() const { return id; }
    uint16_t GetInstanceStamp() const { return instanceStamp; }
    // Objects that the server does not know have none.
    WeenieObject* GetWeenie() const { return weenie.get(); }
    WorldObject* GetWorldObject() const { return worldObject.get(); }

    // --- the server's messages: each is handled in its turn, which may do away with this entry ---
    // About the object, in the order of their sequence.
    void QueueOrdered(NetBlob& message, uint16_t sequence);
    // Up to this one they are no news any more.
    void SetSequence(uint16_t sequence);
    // To the player, in an order of their own.
    void SubmitPlayerMessage(NetBlob& message);
    // The server deleted it. Its rules are told; it goes when the register removes it.
    void MarkDeleted();

    // --- when it goes; with what it carries ---
    void ScheduleExpiry();
    void CancelExpiry();

    // --- where it is ---
    // 0 for no cell.
    uint32_t GetCell() const { return cell; }
    void SetCell(uint32_t cellId) { cell = cellId; }
    // It tries to enter as soon as the cell is loaded. False for who does not wait: the player, and what is carried.
    bool WaitForCell(uint32_t cellId);
    void StopWaitingForCell();
    // It waits for nothing, and does not expire.
    void ReturnToWorld();

    void Dump(PString& text) const;

private:
    friend class ObjectMaintainer;

    void SetWeenie(std::unique_ptr<WeenieObject> newWeenie);
    void SetWorldObject(std::unique_ptr<WorldObject> newObject);
    void Link();
    // It leaves the world, and what it carries stays behind.
    void Shutdown();
    RefHandle<NetBlob> PopPlayerMessage();
    void GiveAway(PlayersTies& ties);
    void TakeOver(PlayersTies& ties);

    ObjectMaintainer& objects;
    const InstanceID id;
    const uint16_t instanceStamp;
    bool isDeleted = false;
    uint32_t cell = 0;
    uint32_t lostCell = 0;   // for which it waits; 0 for none
    double updateTime = -1;  // when the server last told of it
    OrderedMessageQueue ordered;
    std::unique_ptr<PlayersTies::Messages> playerMessages;
    std::unique_ptr<WeenieObject> weenie;
    std::unique_ptr<WorldObject> worldObject;
};
