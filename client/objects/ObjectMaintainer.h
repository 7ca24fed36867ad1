#pragma once

// The one register of the game's objects: who is there, who was announced and waits for his data, and what the server
// says of whom. Messages about an object that is not there yet wait for it, and those about one that has gone are
// dropped.
//
// An object is made in the update after its data has come, and goes in an update, or with all others. Messages, events
// and scripts can bring about either: whoever causes some looks his object up again afterwards.

#include "client/data/RequestCallback.h"
#include "client/events/GameEventListener.h"
#include "client/objects/HeldMessages.h"
#include "client/objects/IMessageRouter.h"
#include "client/objects/ObjectEntry.h"
#include "client/objects/ObjectStepDriver.h"
#include "client/objects/UpdateTimeHeap.h"
#include "client/objects/world/PlainObjects.h"
#include "client/qualities/ObjectRecords.h"
#include "client/script/OrnValue.h"

class ObjectMaintainer : public PlainObjects, private GameEventListener {
public:
    // There is one at a time. Whoever follows the player's object hears of its steps.
    explicit ObjectMaintainer(CameraTargetSink* follower = nullptr);
    ~ObjectMaintainer() override;

    // Null when there is no world.
    static ObjectMaintainer* Get() { return current; }

    // Without one, messages that were kept are lost.
    void SetRouter(IMessageRouter* newRouter) { router = newRouter; }

    // --- who is there: null when nobody is ---
    ObjectEntry* FindEntry(InstanceID id) const {
        const std::unique_ptr<ObjectEntry>* const found = entries.Find(id);
        return found ? found->get() : nullptr;
    }
    WeenieObject* GetWeenieObject(InstanceID id) const;
    WorldObject* FindWorldObject(InstanceID id) override;
    IWorldObject* GetWorldObject(InstanceID id) override;
    // Each may make others, which are not visited, and remove any.
    template <class Visit>
    void ForEachEntry(Visit visit);

    // The player's object, as the server tells of it.
    InstanceID PlayerID() const override { return playerId; }
    float StepFraction(bool isPlayer) const override { return steps.GetFraction(GameClock::LocalTime(), isPlayer); }
    void SetPlayerID(InstanceID id) { playerId = id; }
    ObjectEntry* GetPlayerEntry() const { return FindEntry(playerId); }
    WeenieObject* GetPlayerWeenie() const { return GetWeenieObject(playerId); }
    OrnHandle GetPlayerScriptHandle() const;

    // --- the server's messages ---
    // To whom a message is addressed. Null when he is not there: it waits for him, or is dropped if he has gone.
    ObjectEntry* ResolveMessageTarget(InstanceID id, uint16_t instanceStamp, NetBlob& message);
    // Until there is an object with that id, whichever it is.
    void HoldMessage(InstanceID id, NetBlob& message) { Hold(id, message, {}); }
    // An object appears, or is told of anew. False when it has to wait for whom it is attached to.
    bool CreateFromMessage(NetBlob& message, std::unique_ptr<CreateObjectBody> body);

    // Once a frame.
    void Update() override;
    void Step() override { steps.Run(GameClock::LocalTime()); }
    // The player left the world: all objects go. Those still go on coming whose data are being loaded.
    void Reset() override;
    // Nobody waits for data any more.
    void CancelAllCreations();
    // Who is there, and who waits for which cell.
    PString Dump() const;

    // --- where they are, and when they go ---
    void ReleaseWaitingObjects(uint32_t cellId) override;
    void OnCellChange(InstanceID id, uint32_t cellId) override;
    bool WaitForCell(InstanceID id, uint32_t cellId) override;
    void ReturnToWorld(InstanceID id) override;
    void OnPlayerPut(const Position& place) override;
    void ScheduleExpiry(InstanceID id) override;
    void CancelExpiry(InstanceID id) override;
    void RemoveSoon(InstanceID id) override;
    void FadeAndRemove(InstanceID id, double fade, double delay) override;
    // At once. False when there is none.
    bool DeleteObject(InstanceID id);

    // --- objects that the server does not know ---
    WorldObject* CreateLocalObject(DataID source, double lifetime) override;
    // Hidden, and without a body. Null when there is one with that id.
    WorldObject* CreateBareObject(InstanceID id);
    // An id that no other object has, until it is given back.
    InstanceID AllocateLocalIID();
    void FreeLocalIID(InstanceID id) { localIds.erase(id); }

private:
    friend class ObjectEntry;

    // An object that was announced, until what it consists of is loaded.
    struct PendingCreation final : RequestCallback {
        PendingCreation(ObjectMaintainer& ofRegister, std::unique_ptr<CreateObjectBody> announced)
            : objects(ofRegister), body(std::move(announced)) {}
        void OnComplete(uint32_t, RequestStatus, uint32_t) override { objects.completed.push_back(body->id); }

        ObjectMaintainer& objects;
        const std::unique_ptr<const CreateObjectBody> body;
        uint32_t request = 0;
    };

    void OnPlayerIdentified(InstanceID id) override { SetPlayerID(id); }

    // Making
    void QueueCreation(std::unique_ptr<CreateObjectBody> body);
    void TellUnusable(InstanceID id) const;
    void FinishCreations();
    void CreateObject(const CreateObjectBody& body);
    ObjectEntry* MakeObject(const CreateObjectBody& body);
    void UpdateFromDescription(ObjectEntry& entry, const CreateObjectBody& body);
    static void Place(ObjectEntry& entry, const PhysicsDesc& physics);
    ObjectEntry& File(std::unique_ptr<ObjectEntry> entry);

    // Messages
    void Hold(InstanceID id, NetBlob& message, std::optional<uint16_t> instanceStamp);
    void DrainOrdered(ObjectEntry& entry);
    void DrainPlayerMessages(ObjectEntry& entry, RefHandle<NetBlob> first);
    ObjectEntry* Dispatch(ObjectEntry& to, NetBlob& message);
    void ReplayHeld(InstanceID id);
    void SweepHeld(double now);

    // Going
    void Expire(InstanceID id);
    void RemoveDue(double now);

    static inline ObjectMaintainer* current = nullptr;

    IMessageRouter* router = nullptr;
    InstanceID playerId = InstanceID::Null;
    HashTable<InstanceID, std::unique_ptr<ObjectEntry>> entries{128};
    uint32_t departures = 0;  // entries that have gone so far
    std::vector<std::pair<InstanceID, ObjectEntry*>> visited;

    HashTable<InstanceID, std::unique_ptr<PendingCreation>> pending{32};
    std::vector<InstanceID> completed;
    HeldMessages held;

    UpdateTimeHeap expiry, lifetime, removal;
    std::map<uint32_t, std::vector<InstanceID>> lostCells;
    std::set<InstanceID> localIds;

    CameraTargetSink* const playersFollower;
    ObjectStepDriver steps;
};

template <class Visit>
void ObjectMaintainer::ForEachEntry(Visit visit) {
    auto all = std::exchange(visited, {});  // a visit may walk, too
    all.clear();
    for (const auto& node : entries)
        all.emplace_back(node.key, node.value.get());
    const uint32_t before = departures;
    for (const auto& [id, entry] : all) {
        if (ObjectEntry* const there = departures == before ? entry : FindEntry(id)) visit(*there);
    }
    visited = std::move(all);
}
