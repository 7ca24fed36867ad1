/*
 * Keeps the reports and profiles of one detection request. Reports are filed by object in numbered
 * groups, while profiles lie in one table shared by all groups. The methods that take a group
 * reconcile the two: they remove profiles that its reports name, remove reports that have no
 * profile, or carry report levels over into the profiles.
 */
#include "client/qualities/motion/DetectionEntry.h"

#include <algorithm>
#include <bit>

void DetectionEntry::Set(uint32_t number, const DetectionParameters& newParameters) {
    profiles.Clear();
    groupsA.clear();
    groupsB.clear();
    count = 0;
    requestNumber = number;
    parameters = newParameters;
}

DetectionReportGroup& DetectionEntry::FindOrAdd(Groups& groups, uint32_t number) {
    const auto found = std::ranges::find(groups, number, &DetectionReportGroup::number);
    if (found != groups.end()) return *found;
    DetectionReportGroup& added = groups.emplace_back();
    added.number = number;
    return added;
}

void DetectionEntry::StoreReport(const IIDArrayRecord& report, InstanceID object, uint32_t group) {
    FindOrAddGroupB(group).reports.Set(object, report);
}

bool DetectionEntry::InsertReport(const IIDArrayRecord& report, InstanceID object, uint32_t group) {
    return FindOrAddGroupB(group).reports.Insert(object, report);
}

void DetectionEntry::DropProfiles(const DetectionReportGroup& group) {
    for (const auto& node : group.reports)
        profiles.Erase(node.key);
}

void DetectionEntry::DropUnprofiled(DetectionReportGroup& group) const {
    // The keys are collected first, because erasing from the table while walking it would disturb
    // the walk.
    std::vector<InstanceID> dropped;
    for (const auto& node : group.reports) {
        if (!profiles.Contains(node.key)) dropped.push_back(node.key);
    }
    for (const InstanceID id : dropped)
        group.reports.Erase(id);
}

void DetectionEntry::UpdateProfiles(const DetectionReportGroup& group) {
    for (const auto& node : group.reports) {
        DetectionProfile* const profile = profiles.Find(node.key);
        if (!profile) continue;
        // The counter holds the bits of a float, not a number to convert: 0x3F000000 means 0.5.
        const float level = std::bit_cast<float>(node.value.counter);
        if (level >= 1 - Tolerance) {
            profiles.Erase(node.key);
        } else {
            // The level can only rise here: after reports of 0.3 and then 0.2 it is still 0.3.
            profile->level = std::max(profile->level, level);
        }
    }
}

bool DetectionEntry::Serialize(PackCursor& cursor) {
    return PackFields(cursor, requestNumber, parameters, count, groupsA, groupsB);
}
