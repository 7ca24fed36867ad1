/*
 * Answers two kinds of question for an object: who is within a radius, and who can be noticed from
 * a place. Proximity requests stay in a table and are checked in Refresh, either against one
 * target or through a single scan that watches the cells around the owner and hears of comings and
 * goings. Removals are only marked, and carried out by the next Refresh. A detection runs in one
 * go instead: it fixes the origin and the aim, traces the line of sight, then collects what is in
 * the volume where the line ended.
 */
#include "client/objects/world/DetectionManager.h"

#include <algorithm>

#include "client/objects/world/WorldObject.h"
#include "client/scene/world/CellQuery.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"

// --- what its owner asks for ----------------------------------------------------------------------------------------

bool DetectionManager::AddDetection(uint32_t number, InstanceID target, float extraRadius,
                                    const EtherealPhysicsType& filter) {
    owner.SetUpdateContacts(true);
    // The radius is measured from the owner's position, so its own size is added. CheckRequest
    // adds the target's: with radii of 0.5 and 0.3 and 10 extra, the target is inside below a
    // distance of 10.8.
    return AddProximityRequest(number, target, owner.GetRadius() + extraRadius, filter);
}

// Who hears of it may look again, or do away with the object.
void DetectionManager::AddDetectionRecord(uint32_t number, const DetectionParameters& wanted) {
    DetectionStatus status = DetectionStatus::InUse;
    DetectionProfiles found;
    if (SetEntry(number, wanted)) {
        status = RunDetection(number);
        // The profiles are copied out before the entry goes, and the entry goes before the owner
        // is told, so the same number is free again if he asks at once.
        found = GetEntryProfiles(number);
        RemoveEntry(number);
    }
    if (owner.GetOwner()) owner.GetOwner()->OnDetection(number, found, status);
}

// --- who is near ----------------------------------------------------------------------------------------------------

bool DetectionManager::AddProximityRequest(uint32_t number, InstanceID target, float radius,
                                           const EtherealPhysicsType& filter) {
    // A number still marked for removal is removed now. Otherwise the next Refresh would take the
    // new request away in place of the old one.
    if (std::erase(removals, number) > 0) RemoveRequest(number);
    // Written this way round, the test turns away NaN as well as negative radii.
    if (requests.Contains(number) || !(radius >= 0)) return false;
    const ProximityRequest request{number, radius, false, target, filter};
    if (target == InstanceID::Null) {
        // There is one set of watched cells, so only one request without a target can exist. One
        // that is marked for removal still holds the place until it is really removed.
        if (isScanning) return false;
        Rescan(request);
    }
    return requests.Insert(number, request);
}

void DetectionManager::RemoveRequest(uint32_t number) {
    ProximityRequest request;
    // Works on a copy, since the target is still needed after the entry is erased.
    if (!requests.Lookup(number, request)) return;
    requests.Erase(number);
    if (request.target == InstanceID::Null) DropScan();
}

bool DetectionManager::IsToGo(uint32_t number) const {
    return std::ranges::find(removals, number) != removals.end();
}

bool DetectionManager::MarkForRemoval(uint32_t number) {
    if (IsToGo(number)) return true;
    if (!requests.Contains(number)) return false;
    // The request itself stays in the table, so the callers that walk over requests can mark while
    // they walk. The counts leave it out from now on.
    removals.push_back(number);
    return true;
}

void DetectionManager::MarkTargetForRemoval(InstanceID target) {
    for (const auto& [number, request] : requests) {
        if (request.target == target) (void)MarkForRemoval(number);
    }
}

void DetectionManager::MarkAllTargetedForRemoval() {
    for (const auto& [number, request] : requests) {
        if (request.target != InstanceID::Null) (void)MarkForRemoval(number);
    }
}

uint32_t DetectionManager::CountForTarget(InstanceID target) const {
    // Requests without a target carry Null too, and would be counted here by mistake;
    // CountUntargeted is for them.
    if (target == InstanceID::Null) return 0;
    return static_cast<uint32_t>(std::ranges::count_if(
        requests, [&](const auto& entry) { return entry.value.target == target && !IsToGo(entry.key); }));
}

uint32_t DetectionManager::CountUntargeted() const {
    return static_cast<uint32_t>(std::ranges::count_if(
        requests, [&](const auto& entry) { return entry.value.target == InstanceID::Null && !IsToGo(entry.key); }));
}

uint32_t DetectionManager::CountTargeted() const {
    return static_cast<uint32_t>(std::ranges::count_if(
        requests, [&](const auto& entry) { return entry.value.target != InstanceID::Null && !IsToGo(entry.key); }));
}

bool DetectionManager::IsInside(uint32_t number) const {
    const ProximityRequest* const request = requests.Find(number);
    return request && request->isInside;
}

void DetectionManager::Refresh(bool isForced) {
    constexpr double Pause = 1;  // seconds
    // Removals do not wait for the pause. With the last check at 20.0, a call at 20.6 does these
    // alone, and one at 21.0 checks the requests as well.
    while (!removals.empty()) {
        const uint32_t number = removals.back();
        removals.pop_back();
        RemoveRequest(number);
    }
    const double now = GameClock::GameTime();
    if (now - lastRefresh < Pause && !isForced) return;
    for (auto& [number, request] : requests)
        CheckRequest(request);
    lastRefresh = now;
}

void DetectionManager::CheckRequest(ProximityRequest& request) {
    constexpr float FarEnough = 5;
    if (request.target != InstanceID::Null) {
        const WorldObject* const target = owner.FindOther(request.target);
        // A target that cannot be found counts as outside.
        request.isInside = target && target->GetRadius() + request.radius > owner.DistanceTo(target->GetPosition());
        return;
    }
    // Small moves keep the old cells: at 4.9 from where the last scan was made nothing changes, at
    // 5 the cells are found anew. A request may also be in the table before any scan has begun, as
    // after reading it from bytes.
    if (!isScanning || scanPosition.Distance(owner.GetPosition()) >= FarEnough) Rescan(request);
    // Walks over a copy, because entries are erased on the way. What has left is dropped, what has
    // come is known from now on, and the count of changes starts again.
    for (const auto& [id, state] : std::vector(scanObjects.begin(), scanObjects.end())) {
        if (state == ScanState::Left) {
            scanObjects.Erase(id);
        } else {
            scanObjects.Set(id, ScanState::Known);
        }
    }
    scanChanges = 0;
}

// Cells that it watches already are watched on without a break.
void DetectionManager::Rescan(const ProximityRequest& request) {
    isScanning = true;
    scanPosition = owner.GetPosition();
    const Sphere around{{}, request.radius};
    CellArray cells;
    FindTouchedCellsForSpheres(scanPosition, {&around, 1}, cells);
    // The old list is set aside but released last, after the new cells have been taken. Only cells
    // that accepted the watcher are noted, so only those are released later.
    const std::vector<uint32_t> before = std::exchange(scanCells, {});
    for (const auto& pair : cells.pairs) {
        if (pair.data && static_cast<CellBase*>(pair.data)->AddWatcher(owner.GetID())) scanCells.push_back(pair.key);
    }
    for (const uint32_t id : before) {
        // A cell may be gone from memory by now, and then there is nothing to release.
        if (CellBase* const cell = GetCell(id)) (void)cell->ReleaseWatcher(owner.GetID());
    }
}

void DetectionManager::DropScan() {
    // Comes first, so that NoteScanEvent ignores whatever the cells report while they are let go.
    isScanning = false;
    scanObjects.Clear();
    scanChanges = 0;
    for (const uint32_t id : std::exchange(scanCells, {})) {
        if (CellBase* const cell = GetCell(id)) (void)cell->ReleaseWatcher(owner.GetID());
    }
}

// Who comes and goes between two updates was never there.
void DetectionManager::NoteScanEvent(InstanceID object, CellChange change) {
    if (!isScanning) return;
    ScanState* const known = scanObjects.Find(object);
    if (change == CellChange::IsThere) {
        // The return cancels the leaving: known, then gone, gives Left and a count of 1; back
        // again gives Known and 0.
        if (known && *known == ScanState::Left) {
            *known = ScanState::Known;
            // Takes one off, but does not go below zero.
            scanChanges -= scanChanges > 0;
            return;
        }
        scanObjects.Set(object, ScanState::Entered);
        scanChanges++;
    } else if (known && *known == ScanState::Entered) {
        scanObjects.Erase(object);
        scanChanges -= scanChanges > 0;
    } else if (known) {
        *known = ScanState::Left;
        scanChanges++;
    }
}

// --- who is noticed -------------------------------------------------------------------------------------------------

DetectionEntry& DetectionManager::FindOrAddEntry(uint32_t number) {
    if (!entries.Contains(number)) entries.Insert(number, {});
    return *entries.Find(number);
}

bool DetectionManager::SetEntry(uint32_t number, const DetectionParameters& parameters) {
    // A number in use is refused, so a running entry is not overwritten.
    if (entries.Contains(number)) return false;
    FindOrAddEntry(number).Set(number, parameters);
    return true;
}

DetectionStatus DetectionManager::RunDetection(uint32_t number) {
    DetectionEntry& entry = FindOrAddEntry(number);
    Vector toAim;
    // Each stage needs the result of the one before: the aim for the line, and the end of the line
    // for the volume.
    if (!ResolveOrigin(entry, toAim)) return DetectionStatus::NotFound;
    const DetectionStatus status = CheckLineOfSight(entry, toAim);
    return status == DetectionStatus::Done ? CollectDetections(entry) : status;
}

// Where the looker looks from, and how far it is from there to where he aims.
bool DetectionManager::ResolveOrigin(DetectionEntry& entry, Vector& toAim) {
    DetectionParameters& wanted = entry.parameters;
    if (wanted.isFromLooker) {
        Position place = owner.GetRoot()->GetPosition();
        if (!owner.TestMove(wanted.eyeHeight, wanted.isEyeOffsetScaled, wanted.eyeOffset, place)) return false;
        wanted.origin = place;
        // The origin is now fixed in the entry, so another run of the same entry looks from the
        // same place even if the owner has moved.
        wanted.isFromLooker = 0;
    }
    // Without a target the look goes along way, given in the axes of the origin.
    toAim = wanted.origin.LocalToGlobalVec(wanted.way);
    if (wanted.target == InstanceID::Null) return true;

    WorldObject* const target = owner.FindOther(wanted.target);
    if (!target || !target->GetRoot()->IsInWorld()) return false;
    Position aim = target->GetRoot()->GetPosition();
    // If the wanted height and offset cannot be reached, the aim falls back to the target's own
    // position, whatever the failed try left in it.
    if (!target->TestMove(wanted.targetHeight, wanted.isTargetOffsetScaled, wanted.targetOffset, aim))
        aim = target->GetRoot()->GetPosition();
    // Reported before distance and sight are known; both checks clear the profiles again when they
    // rule the target out.
    if (wanted.Accepts(wanted.target)) target->ReportDetection(wanted, entry.profiles);
    toAim = wanted.origin.GetOffset(aim);
    // Compares squares, which saves the root. With a limit of 10, an offset of (6, 8, 0) gives 100
    // and passes, while (6, 8, 1) gives 101 and is too far.
    if (toAim.LengthSquared() <= wanted.aimDistanceLimit * wanted.aimDistanceLimit) return true;
    entry.profiles.Clear();
    return false;
}

// The piece of space begins where the look ends.
DetectionStatus DetectionManager::CheckLineOfSight(DetectionEntry& entry, const Vector& toAim) {
    const DetectionParameters& wanted = entry.parameters;
    Position& place = entry.parameters.volume.position;
    place = wanted.origin;
    // There is no line to trace, and the volume stays at the origin.
    if (toAim.IsNearZero()) return DetectionStatus::Done;
    LOSParameters& sight = entry.sight;
    sight = {};
    sight.CopyFilters(wanted.weenieFilter, wanted.physicsFilter);
    // The looker and the target are entered in the filter by id; Null is left out.
    for (const InstanceID id : {owner.GetID(), wanted.target}) {
        if (id != InstanceID::Null) (void)sight.weenieFilter.AddToFirst(id);
    }
    const Vector from = wanted.origin.frame.origin;
    sight.SetStartRay(Ray::Between(from, from + toAim), wanted.origin.cellId);
    const bool isKnown = TraceLineOfSight(sight);
    if (isKnown && (sight.result == LOSParameters::Result::Clear || wanted.acceptFailedLine)) {
        // Only the cell and the point move to the end of the line. The volume keeps the axes of
        // the origin.
        place.cellId = sight.endCell;
        place.frame.origin = sight.resultPoint;
        return DetectionStatus::Done;
    }
    // An unknown result leaves the profiles as they are, though the answer is still NotSeen.
    if (sight.result != LOSParameters::Result::Unknown) entry.profiles.Clear();
    return DetectionStatus::NotSeen;
}

DetectionStatus DetectionManager::CollectDetections(DetectionEntry& entry) {
    const DetectionParameters& wanted = entry.parameters;
    // A single target has already been reported in ResolveOrigin, so no cells are searched.
    if (wanted.IsSingleTarget()) return DetectionStatus::Done;
    BBox box;
    if (!wanted.volume.GetBounds(box)) return DetectionStatus::NotSeen;
    const uint32_t cellId = wanted.volume.position.cellId;
    CellArray cells;
    CellQuery(cellId, box, box.GetCenter(), cells).FindTouchedCells();

    // Where everything lets a look through, nobody is hidden.
    const bool mayHide = ~wanted.secondPhysicsFilter.mask.bits || wanted.secondWeenieFilter.HasAny();
    // The group belongs to the land block of the volume's cell, and ResolveReports uses its number
    // to find that block. Null means that no second look for hidden ones follows.
    DetectionReportGroup* const group = mayHide ? &entry.FindOrAddGroupB(cellId & LandDefs::BlockMask) : nullptr;
    for (const auto& pair : cells.pairs) {
        if (pair.data) static_cast<CellBase*>(pair.data)->ForEachDrawObject(wanted, entry.profiles, group);
    }
    // Waits until the cells have all been walked, since the whole group is judged in one go.
    if (group) ResolveReports(entry, *group);
    return DetectionStatus::Done;
}

void DetectionManager::ResolveReports(DetectionEntry& entry, DetectionReportGroup& group) {
    const LoadedWorld* const world = LoadedWorld::Get();
    LandscapeBlock* const block = world && world->landscape ? world->landscape->FindBlock(group.number) : nullptr;
    // Without the block nothing can be said about who is hidden, so the group's profiles are
    // dropped.
    if (!block) return entry.DropProfiles(group);
    // A copy, so the owner's id does not end up in the filter that the entry keeps.
    EtherealWeenieType names = entry.parameters.secondWeenieFilter;
    if (owner.GetID() != InstanceID::Null) (void)names.AddToFirst(owner.GetID());
    block->ComputeOcclusion(names, entry.parameters.secondPhysicsFilter, group.reports);
    entry.UpdateProfiles(group);
}

bool DetectionManager::Serialize(PackCursor& cursor) {
    // The scan and the marked removals are not packed. CheckRequest begins a new scan when it
    // meets a request without a target and none is running.
    return PackFields(cursor, requests, lastRefresh, entries);
}
