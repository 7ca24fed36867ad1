#pragma once

// One thing that an object is told to notice, with all that it has noticed so far. Reports wait in groups until the
// cells that the groups are numbered by have decided about them.

#include "client/qualities/motion/DetectionParameters.h"
#include "client/qualities/motion/LOSParameters.h"
#include "core/HashTable.h"
#include "core/IIDArrayRecord.h"

struct DetectionReportGroup {
    uint32_t number = 0;
    uint32_t word = 1;
    PackableHashTable<InstanceID, IIDArrayRecord> reports{32};

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, number, word, reports); }
};

class DetectionEntry : public PackObj {
public:
    using Groups = std::vector<DetectionReportGroup>;

    DetectionParameters parameters;
    PackableHashTable<InstanceID, DetectionProfile> profiles{32};
    Groups groupsA;
    Groups groupsB;
    uint32_t count = 0;
    LOSParameters sight;

    uint32_t RequestNumber() const { return requestNumber; }
    // Begins anew.
    void Set(uint32_t number, const DetectionParameters& newParameters);

    // A new group when there is none; the next new one may move them all.
    DetectionReportGroup& FindOrAddGroupA(uint32_t number) { return FindOrAdd(groupsA, number); }
    DetectionReportGroup& FindOrAddGroupB(uint32_t number) { return FindOrAdd(groupsB, number); }
    // In a group of the second kind. What is there is replaced, or stays.
    void StoreReport(const IIDArrayRecord& report, InstanceID object, uint32_t group);
    bool InsertReport(const IIDArrayRecord& report, InstanceID object, uint32_t group);

    // Profiles of the group's objects go; reports without a profile go.
    void DropProfiles(const DetectionReportGroup& group);
    void DropUnprofiled(DetectionReportGroup& group) const;
    // Each report says how much of its object is hidden. What is wholly hidden is not noticed.
    void UpdateProfiles(const DetectionReportGroup& group);

    // Without profiles and line of sight.
    bool Serialize(PackCursor& cursor) override;

private:
    static DetectionReportGroup& FindOrAdd(Groups& groups, uint32_t number);

    uint32_t requestNumber = 0;
};
