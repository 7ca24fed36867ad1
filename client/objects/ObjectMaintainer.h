#pragma once

// The one register of the game's objects: who is there, who was announced and waits for his data, and what the server says of
// whom. Messages about an object that is not there yet wait for it, and those about one that has gone are dropped.
//
// An object is made in the update after its data has come, never in the midst of something else. Objects go in the update, too,
// or with all others; but messages, events and scripts can bring that about, so that whoever causes some asks for his object
// again afterwards.

#include "client/events/GameEventListener.h"
#include "client/objects/HeldMessages.h"
#include "client/objects/IMessageRouter.h"
#include "client/objects/ObjectEntry.h"
#include "client/objects/PlayerBody.h"
#include "client/objects/UpdateTimeHeap.h"
#include "client/objects/world/IObjectRegister.h"
#include "client/qualities/ObjectRecords.h"
#include "client/scene/world/SceneObjects.h"
#include "core/SequenceQueue.h"

class ObjectMaintainer : public SceneObjects, public IObjectRegister, private GameEventListener {
public:
    // There is one at a time.
    ObjectMaintainer();
    ~ObjectMaintainer() override;

    // Null when there is no world.
    static ObjectMaintainer* Get() { return current; }

    // Without one, messages that were kept stay unheard.
    void SetRouter(IMessageRouter* newRouter) { router = newRouter; }

    // --- who is there: null when nobody is ---
    ObjectEntry* FindEntry(InstanceID id) const;
    WeenieObject* GetWeenieObject(InstanceID id) const;
    WorldObject* FindWorldObject(InstanceID id) override;
    IWorldObject* GetWorldObject(InstanceID id) override;
    // The player's object, as the server tells of it.
    InstanceID PlayerID() const override { return playerId; }
    void SetPlayerID(InstanceID id);
    ObjectEntry* GetPlayerEntry() const { return FindEntry(playerId); }
    WeenieObject* GetPlayerWeenie() const { return GetWeenieObject(playerId); }

    // By which one walks; null when there is none.
    PlayerBody* Player() const { return player.get(); }
    void SetPlayer(std::unique_ptr<PlayerBody> body) { player = std::move(body); }

    // --- the server's messages ---
    // To whom a message is addressed. Null when he is not there: it waits for him, or is dropped if he has gone.
    ObjectEntry* ResolveMessageTarget(InstanceID id, uint16_t instanceStamp, NetBlob& message);
    // Until there is an object with that id, whichever it is.
    void HoldMessage(InstanceID id, NetBlob& message);
    // One of those that reach the player in the order in which they were sent.
    void SubmitPlayerMessage(NetBlob& message);
    // An object appears, or is told of anew. False when it has to wait for whom it is attached to.
    bool CreateFromMessage(NetBlob& message, const CreateObjectBody& body);

    // Once a frame.
    void Update() override;
    // The player left the world: all objects go.
    void Reset() override;
    // Who is there, and what waits for its cell.
    PString Dump() const;

    // --- where they are, and when they go ---
    void ReleaseWaitingObjects(uint32_t cellId) override;
    void OnCellChange(InstanceID id, uint32_t cellId) override;
    bool WaitForCell(InstanceID id, uint32_t cellId) override;
    void ReturnToWorld(InstanceID id) override;
    void ScheduleExpiry(InstanceID id) override;
    void CancelExpiry(InstanceID id) override;
    void RemoveSoon(InstanceID id) override;
    void FadeAndRemove(InstanceID id, double fade, double delay) override;
    bool DeleteObject(InstanceID id);

    // --- objects that the server does not know ---
    WorldObject* CreateLocalObject(DataID source, double lifetime) override;

private:
    friend class ObjectEntry;

    void OnPlayerIdentified(InstanceID id) override { SetPlayerID(id); }
    void DrainOrdered(ObjectEntry& entry);

    static inline ObjectMaintainer* current = nullptr;

    IMessageRouter* router = nullptr;
    InstanceID playerId = InstanceID::Null;
    HashTable<InstanceID, std::unique_ptr<ObjectEntry>> entries{128};
    HeldMessages held;
    UpdateTimeHeap expiry, removal, lifetime;

    std::unique_ptr<PlayerBody> player;
};
