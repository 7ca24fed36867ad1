/*
 * Keeps two sorts of list for a cell: the objects that stand in it, and the draw entries of those
 * that reach into it, static and dynamic apart. Enter and Leave change the first and report to the
 * watchers; AddObject and RemoveObject change the second, and with it the entry's pointer back to
 * the cell. Collision and ray tests walk the draw entries, not the objects. Calls made to objects
 * can come back and change the lists, so several loops go by index or over a copy.
 */
#include "client/scene/world/CellBase.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/physics/Transition.h"
#include "client/scene/land/PrdData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"

namespace {

// The last one takes its place. False when it is not there.
template <class T>
bool RemoveUnordered(std::vector<T*>& list, const T* object) {
    // Takes out the first match only. From A, B, C, D the removal of B leaves A, D, C, so nobody
    // may count on the order.
    const auto found = std::find(list.begin(), list.end(), object);
    if (found == list.end()) return false;
    *found = list.back();
    list.pop_back();
    return true;
}

SceneObjects* ObjectsOfWorld() {
    return LoadedWorld::Get() ? LoadedWorld::Get()->objects : nullptr;
}

}  // namespace

CellBase::~CellBase() {
    // Watchers go first, so that objects which leave in EmptyObjects find nobody to tell.
    CellBase::PrepareRelease();
    EmptyObjects();
}

void CellBase::CollectProperties(PropertyCollection& out, const Position& place) const {
    if (const auto properties = FetchData<PrdData>(GetRegionPrdId())) properties->CollectProperties(out, place);
}

// --- who comes by ---------------------------------------------------------------------------------------------------

StepResult CellBase::FindObjectCollisions(Transition& transition) {
    // Walls or ground come before objects, and whatever they answer besides Ok is final.
    // PassesEnvironment skips them, but not the objects.
    const StepResult result = transition.Has(movement_flag::PassesEnvironment) ? StepResult::Ok : FindEnvCollisions(transition);
    return result == StepResult::Ok ? CollideObjects(transition) : result;
}

// An answer may link objects anew, so the lists are walked by their length as it is.
StepResult CellBase::CollideObjects(Transition& transition) {
    if (transition.path.placementMode == PlacementMode::Placing) return StepResult::Ok;
    for (const auto* list : {&staticObjects, &dynamicObjects}) {
        for (size_t i = 0; i < list->size(); i++) {
            IWorldObject& object = *(*list)[i]->object;
            // The mover reaches into cells as well and can meet its own entry here.
            if (&object == &transition.Object()) continue;
            const StepResult result = object.FindCollisions(transition);
            if (result != StepResult::Ok) return result;
        }
    }
    return StepResult::Ok;
}

bool CellBase::TestObjects(LOSParameters& query) {
    // No early end after a hit: a later entry may be nearer, and the query has to see them all.
    bool isHit = false;
    for (const auto* list : {&staticObjects, &dynamicObjects}) {
        for (const DrawEntry* entry : *list)
            isHit |= entry->object->TestRay(query);
    }
    return isHit;
}

void CellBase::ForEachDrawObject(const DetectionParameters& query, DetectionProfiles& profiles,
                                 DetectionReportGroup* group) {
    for (const DrawEntry* entry : dynamicObjects)
        entry->object->VisitFromQuery(query, profiles, group);
}

// --- objects --------------------------------------------------------------------------------------------------------

void CellBase::Enter(IWorldObject* object) {
    if (!object) return;
    // Listed before anyone is told, so that whoever answers by looking into the cell finds it.
    // Nothing checks for an object that is there already.
    objects.push_back(object);
    NotifyWatchers(*object, CellChange::IsThere);
    if (object->IsDynamic()) OnDynamicObject(*object, CellChange::IsThere);
}

void CellBase::Leave(IWorldObject* object) {
    // One that was not in the list leaves without a word to the watchers.
    if (!object || !RemoveUnordered(objects, object)) return;
    NotifyWatchers(*object, CellChange::IsGone);
    if (object->IsDynamic()) OnDynamicObject(*object, CellChange::IsGone);
}

void CellBase::CollectObjects(std::vector<IWorldObject*>& out, bool dynamicOnly) const {
    std::ranges::copy_if(objects, std::back_inserter(out),
                         [=](const IWorldObject* object) { return !dynamicOnly || object->IsDynamic(); });
}

void CellBase::UpdateObjects() {
    SceneObjects* const known = ObjectsOfWorld();
    if (!known) return;
    // Those that waited come first, so that the loop below sees them too. It reads the length anew
    // each time, which gives later arrivals their turn.
    known->ReleaseWaitingObjects(GetCellId());
    for (size_t i = 0; i < objects.size(); i++) {
        if (objects[i]->IsDynamic() && !objects[i]->IsLinkedToCells()) objects[i]->RelinkToCells();
    }
}

void CellBase::AddObject(DrawEntry& entry) {
    (entry.object->IsDynamic() ? dynamicObjects : staticObjects).push_back(&entry);
    entry.cell = this;
}

// An object may have begun to move since it was added.
void CellBase::RemoveObject(DrawEntry& entry) {
    // An entry found in neither list belongs elsewhere and keeps its cell.
    if (RemoveUnordered(staticObjects, &entry) || RemoveUnordered(dynamicObjects, &entry)) entry.cell = nullptr;
}

void CellBase::DetachDrawEntries() {
    for (auto* list : {&staticObjects, &dynamicObjects}) {
        // The list is empty before the first entry is cut loose. The entries themselves are not
        // deleted, since the cell does not own them.
        for (DrawEntry* entry : std::exchange(*list, {}))
            entry->cell = nullptr;
    }
    ReEnterObjects();
}

void CellBase::ReEnterObjects() {
    if (!ObjectsOfWorld()) return;
    // Over a copy, because an object that enters anew may drop out of the list meanwhile.
    for (IWorldObject* object : std::vector<IWorldObject*>(objects)) {
        if (object->IsDynamic() && !object->IsAttached()) object->ReEnterAtPosition();
    }
}

void CellBase::EmptyObjects() {
    DetachDrawEntries();
    while (!objects.empty()) {
        IWorldObject* const object = objects.back();
        object->LeaveWorld();
        // LeaveWorld is expected to end in Leave, which takes the object out. If it is still the
        // last one, it is dropped here, or the loop would meet it again without end.
        if (!objects.empty() && objects.back() == object) objects.pop_back();
    }
}

// --- watchers -------------------------------------------------------------------------------------------------------

void CellBase::Notify(InstanceID watcher, const ICellMember& member, CellChange change) {
    if (watcher == member.GetID() || member.IsHidden() || !member.IsDynamic() || !ObjectsOfWorld()) return;
    // Watchers are kept by id, not by pointer: one that no longer exists is not found and is
    // passed over.
    if (ICellMember* const object = ObjectsOfWorld()->GetWorldObject(watcher))
        object->OnCellMemberChange(member.GetID(), change);
}

// Who hears of something may begin or end to watch.
void CellBase::NotifyWatchers(const ICellMember& object, CellChange change) {
    if (!watchers || object.IsHidden() || !object.IsDynamic()) return;
    // The ids are copied because an answer may change the table under the loop. One that is
    // released during the round is still told.
    std::vector<InstanceID> told;
    for (const auto& node : *watchers)
        told.push_back(node.key);
    for (const InstanceID watcher : told)
        Notify(watcher, object, change);
}

bool CellBase::AddWatcher(InstanceID watcher) {
    if (watcher == InstanceID::Null) return false;
    if (!watchers) watchers = std::make_unique<HashTable<InstanceID, uint32_t>>(16);
    // Only the first addition reports who is there; others just count. After two additions the
    // first release goes from 2 to 1 in silence, and the second reaches 0 and reports everyone
    // gone.
    if (uint32_t* const additions = watchers->Find(watcher)) {
        ++*additions;
        return true;
    }
    watchers->Insert(watcher, 1);
    for (const IWorldObject* object : std::vector<IWorldObject*>(objects))
        Notify(watcher, *object, CellChange::IsThere);
    return true;
}

bool CellBase::ReleaseWatcher(InstanceID watcher) {
    uint32_t* const additions = watchers ? watchers->Find(watcher) : nullptr;
    if (!additions) return false;
    if (--*additions > 0) return true;
    // Erased before the telling, so a further release from within an answer finds nothing and
    // returns false. The counter's pointer is not valid after this.
    watchers->Erase(watcher);
    for (const IWorldObject* object : std::vector<IWorldObject*>(objects))
        Notify(watcher, *object, CellChange::IsGone);
    return true;
}

void CellBase::PrepareRelease() {
    // The watchers are dropped without hearing that anyone is gone.
    watchers.reset();
}
