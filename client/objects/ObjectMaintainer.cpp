/*
 * Keeps the table of objects and takes each from its announcement to its end. CreateFromMessage
 * starts the loading, OnComplete lists the id, and FinishCreations makes the object in the next
 * Update, places it and replays what was held for it. Expiry and lifetime lead to the removal
 * heap, and from there to DeleteObject, through which entries leave the table. Since messages and
 * events can delete objects, pointers are looked up again by id after them, and the departures
 * count tells Dispatch when that can be spared.
 */
#include "client/objects/ObjectMaintainer.h"

#include "client/data/ClientDatabase.h"
#include "client/data/DataNames.h"
#include "client/data/text/StringInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "client/services/CrashReporter.h"
#include "core/GameClock.h"
#include "core/ids/MotionParameters.h"
#include "core/ids/StringTables.h"

ObjectMaintainer::ObjectMaintainer(CameraTargetSink* follower) : playersFollower(follower), steps(*this, follower) {
    current = this;
    GameEventRegistry::Listen(*this, game_event::PlayerIdentified);
}

ObjectMaintainer::~ObjectMaintainer() {
    // Reset leaves the creations under way alone, so they are cancelled separately. The register
    // can still be found through Get() while its objects go.
    Reset();
    CancelAllCreations();
    current = nullptr;
}

// --- who is there ---------------------------------------------------------------------------------------------------

WeenieObject* ObjectMaintainer::GetWeenieObject(InstanceID id) const {
    const ObjectEntry* const entry = FindEntry(id);
    return entry ? entry->GetWeenie() : nullptr;
}

WorldObject* ObjectMaintainer::FindWorldObject(InstanceID id) {
    const ObjectEntry* const entry = FindEntry(id);
    return entry ? entry->GetWorldObject() : nullptr;
}

IWorldObject* ObjectMaintainer::GetWorldObject(InstanceID id) {
    return FindWorldObject(id);
}

OrnHandle ObjectMaintainer::GetPlayerScriptHandle() const {
    const WeenieObject* const weenie = GetPlayerWeenie();
    return weenie ? weenie->GetScriptHandle() : NullHandle;
}

// --- objects come ---------------------------------------------------------------------------------------------------

bool ObjectMaintainer::CreateFromMessage(NetBlob& message, std::unique_ptr<CreateObjectBody> body) {
    const PhysicsDesc::ParentLink& parent = body->physics.parent;
    // A carried object needs its carrier first. If the carrier is missing or has an older stamp,
    // the message is held under the carrier's id and comes through here again when he is made. If
    // the carrier has a newer stamp, the message is dropped.
    if (parent.id != InstanceID::Null && !ResolveMessageTarget(parent.id, parent.stamp, message)) return false;
    const uint16_t stamp = body->physics.instanceStamp;
    ObjectEntry* const there = FindEntry(body->id);
    // While a creation is loading, a further description waits, and is replayed once the object is
    // there. Otherwise a newer stamp makes a new object, an equal one updates the present one, and
    // an older one is ignored.
    if (pending.Contains(body->id)) {
        Hold(body->id, message, stamp);
    } else if (!there || !there->worldObject || IsNewerStamp(stamp, there->instanceStamp)) {
        QueueCreation(std::move(body));
    } else if (stamp == there->instanceStamp) {
        UpdateFromDescription(*there, *body);
    }
    return true;
}

void ObjectMaintainer::QueueCreation(std::unique_ptr<CreateObjectBody> body) {
    constexpr uint32_t ForObjects = 0x40000009;  // a kind of request
    const InstanceID id = body->id;
    if (id == InstanceID::Null || ClassifyInstanceId(id) == InstanceKind::Local) return;  // no server gives these
    QualifiedDataIDSet needed;
    body->visual.CollectDependencies(ForObjects, needed);
    WeenieObject::CollectDependencies(body->weenie, needed);
    auto creation = std::make_unique<PendingCreation>(*this, std::move(body));
    // The database gets a bare pointer to the creation. It stays valid when the creation moves
    // into the table, as only its owner changes.
    if (Database* const database = GetDatabase())
        creation->request = database->RequestSet(ForObjects, needed, creation.get());
    // Without a database, or without a request to wait for, the creation counts as complete at
    // once. It is still made only in FinishCreations, like the others.
    if (creation->request == 0) completed.push_back(id);
    pending.Insert(id, std::move(creation));
    pending.GrowIfCrowded();
}

void ObjectMaintainer::FinishCreations() {
    // The list is taken out first, because making one object can complete others. Those are added
    // to the new list and wait for the next update.
    for (const InstanceID id : std::exchange(completed, {})) {
        std::unique_ptr<PendingCreation> creation;
        // An id without a creation is skipped. The creation leaves pending before the object is
        // made, or else a description replayed from CreateObject would find it there and be held
        // once more.
        if (!pending.Take(id, creation)) continue;
        CreateObject(*creation->body);
        // Until now it has kept the data in memory.
        if (creation->request) GetDatabase()->CancelHandle(creation->request);
    }
}

void ObjectMaintainer::CancelAllCreations() {
    // The requests point to the creations, so they are cancelled before the table frees them.
    for (const auto& creation : pending) {
        if (creation.value->request && GetDatabase()) GetDatabase()->CancelHandle(creation.value->request);
    }
    pending.Clear();
    completed.clear();
}

void ObjectMaintainer::CreateObject(const CreateObjectBody& body) {
    const InstanceID id = body.id;
    const PhysicsDesc& physics = body.physics;
    PlayersTies ties;
    // This has to come before the deletion, which destroys the former entry with its listeners and
    // its message queue.
    if (ObjectEntry* const former = id == playerId ? FindEntry(id) : nullptr) former->GiveAway(ties);
    DeleteObject(id);
    ObjectEntry* entry = MakeObject(body);
    // The former object is already gone at this point, even though no new one takes its place.
    if (!entry) return TellUnusable(id);
    if (id == playerId) {
        entry->TakeOver(ties);
        GameEventRegistry::Tell(game_event::PlayerObjectCreated, id, physics.position);
        // A listener may have deleted or replaced the object, so the pointer from before the event
        // is not used again.
        entry = FindEntry(id);
        if (!entry) return;
    }
    Place(*entry, physics);
    // The carrier may have gone while the data were loading. The object then gets the usual time
    // to expire instead of staying for good.
    if (physics.parent.id != InstanceID::Null && !FindEntry(physics.parent.id)) Expire(id);
    // This can dispatch waiting messages and so delete the entry. From here on only the id is
    // used.
    entry->SetSequence(physics.messageSequence);
    ReplayHeld(id);
    if (FindEntry(id)) GameEventRegistry::Tell(game_event::ObjectAppeared, id);
}

// Others are missing in the land. Without the player himself there is no game.
void ObjectMaintainer::TellUnusable(InstanceID id) const {
    constexpr uint32_t CannotEnter = 9;
    CrashReporter::DebugPrint("Object 0x%016I64X cannot be made: its data are missing or damaged", id);
    if (id != playerId) return;
    StringInfo why;
    why.Set(StringHash("ID_CHAR_ERROR_FIGURE_UNUSABLE"), string_table::Interface);
    GameEventRegistry::Tell(game_event::CharacterError, CannotEnter, why);
}

ObjectEntry* ObjectMaintainer::MakeObject(const CreateObjectBody& body) {
    // The entry is not in the table until File, so a failure on the way just destroys it, and
    // FindEntry does not show it half made.
    auto entry = std::make_unique<ObjectEntry>(*this, body.id, body.physics.instanceStamp);
    entry->SetWeenie(WeenieObject::Create(body.id, body.weenie));
    if (!entry->weenie) return nullptr;
    WeenieObject& weenie = *entry->weenie;
    weenie.ApplyWeenieDesc(body.weenie);
    entry->SetWorldObject(WorldObject::CreateFromDID(this, weenie.GetWorldDataID(), body.id, true, true));
    if (!entry->worldObject || !entry->worldObject->Look().SetDescFrom(body.visual)) return nullptr;
    (void)entry->worldObject->Look().RefreshVisual(true);  // it began as all of its class look
    weenie.OnCreated();
    entry->worldObject->ApplyPhysicsDesc(body.physics);
    entry->updateTime = GameClock::GameTime();
    return &File(std::move(entry));
}

void ObjectMaintainer::UpdateFromDescription(ObjectEntry& entry, const CreateObjectBody& body) {
    if (entry.weenie) entry.weenie->ApplyWeenieDesc(body.weenie);
    // The world object is not tested, since CreateFromMessage comes here only when there is one.
    // If the new look is refused, place and sequence stay as they were.
    if (!entry.worldObject->Look().SetDescFrom(body.visual)) return;
    (void)entry.worldObject->Look().RefreshVisual(true);
    entry.worldObject->ApplyPhysicsDesc(body.physics);
    Place(entry, body.physics);
    // The land may have to be loaded first, and nobody but his view waits for that.
    const bool isAway = !entry.worldObject->IsInWorld() && !entry.worldObject->IsAttached();
    if (entry.id == playerId && isAway && body.physics.position.cellId) OnPlayerPut(body.physics.position);
    entry.SetSequence(body.physics.messageSequence);
}

// Where the server says that it is, however narrow it is there. One whose cell is not loaded waits for that.
static void PutInCell(WorldObject& object, const Position& place) {
    // A copy, because the place may be the object's own position, which LeaveWorld could change
    // before it is used.
    const Position there = place;
    CellBase* const cell = GetCell(there.cellId);
    if (!cell) return;
    object.LeaveWorld();
    object.EnterWorld(*cell, there.frame);
}

// On whom carries it, or where it is.
void ObjectMaintainer::Place(ObjectEntry& entry, const PhysicsDesc& physics) {
    WorldObject& object = *entry.worldObject;
    // A carrier goes before a position: with both given, the position is not used. With neither,
    // the object stays where it is.
    if (physics.parent.id != InstanceID::Null) {
        (void)object.AttachToID(physics.parent.id, physics.parent.placement);
    } else if (physics.position.cellId) {
        // The regular placing is tried first. Only when it fails is the object put into the cell
        // exactly as told.
        if (!object.PlaceAt(physics.position, false)) PutInCell(object, physics.position);
        object.SetUpdateStamps(physics.stamps);  // the server's own word is no news for it
    }
}

ObjectEntry& ObjectMaintainer::File(std::unique_ptr<ObjectEntry> entry) {
    ObjectEntry& filed = *entry;
    // AllocateLocalIID has already entered the ids it gave out, and a second insert changes
    // nothing. This is for a bare object whose caller chose a local id.
    if (ClassifyInstanceId(filed.id) == InstanceKind::Local) localIds.insert(filed.id);
    entries.Insert(filed.id, std::move(entry));
    // Growing the table moves only the owning pointers, not the entries, so the reference returned
    // stays good.
    entries.GrowIfCrowded();
    return filed;
}

// --- messages -------------------------------------------------------------------------------------------------------

ObjectEntry* ObjectMaintainer::ResolveMessageTarget(InstanceID id, uint16_t instanceStamp, NetBlob& message) {
    ObjectEntry* const entry = FindEntry(id);
    // With stamp 5 in the table, a message for 5 gets the entry, one for 6 is held for the
    // successor, and one for 4 is dropped.
    if (entry && entry->instanceStamp == instanceStamp) {
        entry->updateTime = GameClock::GameTime();
        return entry;
    }
    if (!entry || IsNewerStamp(instanceStamp, entry->instanceStamp)) Hold(id, message, instanceStamp);
    return nullptr;
}

void ObjectMaintainer::Hold(InstanceID id, NetBlob& message, std::optional<uint16_t> instanceStamp) {
    if (id == InstanceID::Null) return;  // nobody will ever have that one
    held.Hold(id, {RefHandle<NetBlob>::Share(&message), instanceStamp}, GameClock::LocalTime());
}

// Null when the entry has gone by that.
ObjectEntry* ObjectMaintainer::Dispatch(ObjectEntry& to, NetBlob& message) {
    // The id is copied first, as the entry may be destroyed during the dispatch. If departures is
    // unchanged, no entry has gone and the reference still holds. Otherwise the id is looked up,
    // which may give a successor.
    const InstanceID id = to.id;
    const uint32_t before = departures;
    message.LeaveOrder();
    if (router) router->DispatchBlob(message);
    return departures == before ? &to : FindEntry(id);
}

void ObjectMaintainer::DrainOrdered(ObjectEntry& entry) {
    const double now = GameClock::LocalTime();
    ObjectEntry* there = &entry;
    // Each message leaves the queue before it is handled, so a nested drain cannot handle it
    // twice. If the object was replaced meanwhile, the loop goes on with the successor's queue.
    while (const RefHandle<NetBlob> message = there->ordered.PopReady(now)) {
        there = Dispatch(*there, *message);
        if (!there) return;
    }
    // When a gap does not close, the object is asked for anew and the queue is dropped. The
    // description that answers sets the sequence through SetSequence.
    if (!there->ordered.IsStuck(now)) return;
    if (router) router->AskForObject(there->id);
    there->ordered.Clear();
}

void ObjectMaintainer::DrainPlayerMessages(ObjectEntry& entry, RefHandle<NetBlob> first) {
    ObjectEntry* there = &entry;
    // If the player's object is made anew during a dispatch, its successor has taken over the
    // queue, and the order goes on there.
    for (RefHandle<NetBlob> message = std::move(first); message; message = there->PopPlayerMessage()) {
        there = Dispatch(*there, *message);
        if (!there) return;
    }
}

// They may have to wait again, for the object's successor.
void ObjectMaintainer::ReplayHeld(InstanceID id) {
    // The messages are taken out before the first is routed, so one that is held again is not met
    // a second time in this loop.
    for (const HeldMessages::Message& message : held.Take(id)) {
        if (router) router->Route(*message.blob);
    }
}

// Whoever has not come for long is asked for, and what is held for him dropped. The player will come.
void ObjectMaintainer::SweepHeld(double now) {
    for (const InstanceID id : held.FindStale(now)) {
        const bool isComing = pending.Contains(id);
        // One whose data are being loaded is not asked for, as his announcement has already come.
        if (!isComing && held.IsMissed(id) && router) router->AskForObject(id);
        if (isComing || id == playerId) {
            held.WaitAnew(id, now);
        } else {
            held.Take(id);
        }
    }
}

// --- frames ---------------------------------------------------------------------------------------------------------

// All waits are in the client's own time: the server may set the game's to any later one.
void ObjectMaintainer::Update() {
    PlainObjects::Update();
    const double now = GameClock::LocalTime();
    FinishCreations();
    // RemoveSoon sets a time no earlier than now, so these go in RemoveDue below or in a later
    // update.
    for (InstanceID id; expiry.PopDue(now, id);)
        RemoveSoon(id);
    for (InstanceID id; lifetime.PopDue(now, id);)
        FadeAndRemove(id, 0.5, 0);
    SweepHeld(now);
    RemoveDue(now);
}

void ObjectMaintainer::Reset() {
    PlainObjects::Reset();
    // It starts from the beginning each time, because a deletion changes the table and may bring
    // about others. The player is deleted as well.
    while (!entries.IsEmpty())
        DeleteObject(entries.Begin()->key);
    lostCells.clear();
    held.Clear();
    if (router) router->ClearHeld();
    playerId = InstanceID::Null;
}

// --- objects go -----------------------------------------------------------------------------------------------------

bool ObjectMaintainer::DeleteObject(InstanceID id) {
    std::unique_ptr<ObjectEntry> entry;
    // The entry leaves the table first, so that nobody finds it while it shuts down, and a nested
    // call for the same id returns false. It lives until the end of this method.
    if (!entries.Take(id, entry)) return false;
    // Counted before Shutdown, so that whoever holds a pointer across this looks it up again.
    departures++;
    entry->Shutdown();
    entry->StopWaitingForCell();
    // All three heaps go by id. A time left in one of them would strike a later object with the
    // same id.
    expiry.Remove(id);
    lifetime.Remove(id);
    removal.Remove(id);
    FreeLocalIID(id);
    held.Discard(id, entry->instanceStamp);
    return true;
}

void ObjectMaintainer::RemoveDue(double now) {
    for (InstanceID id; removal.PopDue(now, id);)
        DeleteObject(id);
}

// The player stays, whoever has carried him.
void ObjectMaintainer::Expire(InstanceID id) {
    constexpr double Locals = 0.25, Others = 25;  // seconds
    if (id == playerId) return;
    const bool isLocal = ClassifyInstanceId(id) == InstanceKind::Local;
    // At local time 100, a local object is set to expire at 100.25 and another at 125. An id
    // without an entry gets no time.
    if (FindEntry(id)) expiry.Set(id, GameClock::LocalTime() + (isLocal ? Locals : Others));
}

void ObjectMaintainer::OnPlayerPut(const Position& place) {
    WorldObject* const object = FindWorldObject(playerId);
    if (object && playersFollower) playersFollower->PlaceTargetAt(*object, place);
}

void ObjectMaintainer::ScheduleExpiry(InstanceID id) {
    if (ObjectEntry* const entry = FindEntry(id)) entry->ScheduleExpiry();
}

void ObjectMaintainer::CancelExpiry(InstanceID id) {
    if (ObjectEntry* const entry = FindEntry(id)) entry->CancelExpiry();
}

void ObjectMaintainer::RemoveSoon(InstanceID id) {
    // The object is due at once, but the deletion itself is left to RemoveDue, so the caller's
    // pointer is not lost in this call.
    if (FindEntry(id)) removal.Set(id, GameClock::LocalTime());
}

void ObjectMaintainer::FadeAndRemove(InstanceID id, double fade, double delay) {
    ObjectEntry* const entry = FindEntry(id);
    if (!entry || id == playerId) return;
    if (entry->worldObject)
        entry->worldObject->AnimateParameter(0, motion_parameter::Opacity, 0, static_cast<float>(fade));
    // The delay replaces the fading time and is not added to it: a fade of 0.5 with delay 0
    // removes after 0.5 seconds, with delay 2 after 2.
    removal.Set(id, GameClock::LocalTime() + (delay != 0 ? delay : fade));
}

// --- where they are -------------------------------------------------------------------------------------------------

void ObjectMaintainer::ReleaseWaitingObjects(uint32_t cellId) {
    const auto found = lostCells.find(cellId);
    if (found == lostCells.end()) return;
    // The list is taken out of the map before anyone enters, because an object that fails to enter
    // may wait for the same cell again and would change the list during the walk.
    const std::vector<InstanceID> waiting = std::move(found->second);
    lostCells.erase(found);
    for (const InstanceID id : waiting) {
        ObjectEntry* const entry = FindEntry(id);
        // Entering one object can delete another, or send it to wait elsewhere. Such an entry is
        // passed over.
        if (!entry || entry->lostCell != cellId) continue;
        entry->lostCell = 0;
        WorldObject* const object = entry->worldObject.get();
        if (object && !object->EnterWorldHere()) PutInCell(*object, object->GetPosition());
    }
}

void ObjectMaintainer::OnCellChange(InstanceID id, uint32_t cellId) {
    if (ObjectEntry* const entry = FindEntry(id)) entry->SetCell(cellId);
}

bool ObjectMaintainer::WaitForCell(InstanceID id, uint32_t cellId) {
    ObjectEntry* const entry = FindEntry(id);
    return entry && entry->WaitForCell(cellId);
}

void ObjectMaintainer::ReturnToWorld(InstanceID id) {
    if (ObjectEntry* const entry = FindEntry(id)) entry->ReturnToWorld();
}

// --- objects that the server does not know --------------------------------------------------------------------------

InstanceID ObjectMaintainer::AllocateLocalIID() {
    auto number = static_cast<uint64_t>(MakeInstanceId(InstanceKind::Local, 0));
    // This finds the lowest free number because the set is sorted. With offsets 0, 1 and 3 in use,
    // the number moves to 1, then to 2, and 3 does not match, so 2 is given.
    for (const InstanceID used : localIds)
        number += static_cast<uint64_t>(used) == number;
    const auto id = static_cast<InstanceID>(number);
    localIds.insert(id);
    return id;
}

WorldObject* ObjectMaintainer::CreateLocalObject(DataID source, double seconds) {
    const InstanceID id = AllocateLocalIID();
    auto entry = std::make_unique<ObjectEntry>(*this, id, 0);
    entry->SetWorldObject(WorldObject::CreateFromDID(this, source, id, true, true));
    if (!entry->worldObject) {
        // The id was reserved by the allocation, and no entry exists whose deletion would give it
        // back.
        FreeLocalIID(id);
        return nullptr;
    }
    // With 0 or less no end is set, and the object stays until something else removes it.
    if (seconds > 0) lifetime.Set(id, GameClock::LocalTime() + seconds);
    return File(std::move(entry)).GetWorldObject();
}

WorldObject* ObjectMaintainer::CreateBareObject(InstanceID id) {
    // File does not look for an entry with the same id, so a taken one is refused here.
    if (id == InstanceID::Null || FindEntry(id)) return nullptr;
    auto entry = std::make_unique<ObjectEntry>(*this, id, 0);
    entry->SetWorldObject(std::make_unique<WorldObject>(this));
    entry->worldObject->SetHidden(true);
    return File(std::move(entry)).GetWorldObject();
}
