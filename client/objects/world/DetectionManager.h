#pragma once

// What an object looks out for.
//
//     proximity requests   whether a certain object is near, looked after once a second; or, without one, who comes and goes
//                          nearby, which the cells around tell (CellBase::AddWatcher)
//     detections           who is in some piece of space, and in sight. They end at once
//
// Requests have numbers that those who make them choose.

#include "client/qualities/motion/DetectionEntry.h"
#include "client/scene/world/ICellMember.h"
#include "core/FlatTable.h"

class WorldObject;

enum class DetectionStatus : uint32_t {
    Done = 0,
    NotSeen = 3,   // something stands in the way, or the piece of space has no size
    NotFound = 4,  // the target is not there, or out of reach
    InUse = 7,     // the number
};

struct ProximityRequest {
    uint32_t number = 0;
    float radius = 0;  // beside the target's own
    uint32_t isInside = 0;
    InstanceID target = InstanceID::Null;  // Null for anybody
    EtherealPhysicsType filter;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, target, radius, number, isInside, filter); }
};

class DetectionManager : public PackObj {
public:
    explicit DetectionManager(WorldObject& object) : owner(object) {}
    ~DetectionManager() override { DropScan(); }

    // What the object's owner asks for: whether the target comes near it, or anybody; false when the number is in use.
    bool AddDetection(uint32_t number, InstanceID target, float extraRadius, const EtherealPhysicsType& filter);
    // And who is there now: he hears it at once.
    void AddDetectionRecord(uint32_t number, const DetectionParameters& wanted);

    // --- who is near ---
    // False when the number is in use, and for a second request without a target.
    bool AddProximityRequest(uint32_t number, InstanceID target, float radius, const EtherealPhysicsType& filter);
    // They go with the next update. False when there is no such request.
    bool MarkForRemoval(uint32_t number);
    void MarkTargetForRemoval(InstanceID target);
    void MarkAllTargetedForRemoval();
    // Those that are to go do not count.
    bool HasRequest(uint32_t number) const { return requests.Contains(number) && !IsToGo(number); }
    uint32_t CountForTarget(InstanceID target) const;
    uint32_t CountTargeted() const;
    uint32_t CountUntargeted() const;
    bool IsInside(uint32_t number) const;

    bool HasPendingWork() const { return CountTargeted() != 0 || scanChanges != 0; }
    // What a cell tells.
    void NoteScanEvent(InstanceID object, CellChange change);
    void Refresh(bool isForced = false);
    // The object leaves the world; its requests stay.
    void DropScan();

    // --- who is noticed ---
    // False when the number is in use.
    [[nodiscard]] bool SetEntry(uint32_t number, const DetectionParameters& parameters);
    // It needs an entry, which stays until it is removed.
    DetectionStatus RunDetection(uint32_t number);
    const DetectionProfiles& GetEntryProfiles(uint32_t number) { return FindOrAddEntry(number).profiles; }
    void RemoveEntry(uint32_t number) { entries.Erase(number); }

    bool Serialize(PackCursor& cursor) override;

private:
    enum class ScanState { Known, Entered, Left };

    bool IsToGo(uint32_t number) const;
    void RemoveRequest(uint32_t number);
    void CheckRequest(ProximityRequest& request);
    void Rescan(const ProximityRequest& request);

    DetectionEntry& FindOrAddEntry(uint32_t number);
    bool ResolveOrigin(DetectionEntry& entry, Vector& toAim);
    DetectionStatus CheckLineOfSight(DetectionEntry& entry, const Vector& toAim);
    DetectionStatus CollectDetections(DetectionEntry& entry);
    void ResolveReports(DetectionEntry& entry, DetectionReportGroup& group);

    WorldObject& owner;
    FlatTable<uint32_t, ProximityRequest> requests{4};
    std::vector<uint32_t> removals;
    double lastRefresh = -1;  // game time

    // Who is around, while a request wants to know it.
    bool isScanning = false;
    FlatTable<InstanceID, ScanState> scanObjects{32};
    uint32_t scanChanges = 0;
    std::vector<uint32_t> scanCells;
    Position scanPosition;

    FlatTable<uint32_t, DetectionEntry> entries{32};
};
