#pragma once

// All that appearance tables change about one thing, gathered from settings and from parents. Each change has a weight,
// by which the merges decide what stays. A level of an appearance table has the same form, with the threshold from
// which on it applies.

#include <map>

#include "client/qualities/appearance/AppearanceSet.h"
#include "client/qualities/appearance/IconDesc.h"

struct AppearanceModification {
    static constexpr uint32_t AnySlot = 1;

    float weight = 1;
    DataID first = 0;
    DataID second = 0;
    uint32_t slot = 0;
    uint32_t target = 0;

    bool operator==(const AppearanceModification&) const = default;
    // Whether it takes the other's place.
    bool Dominates(const AppearanceModification& other) const {
        return other.weight < weight && other.target == target && (slot == AnySlot || slot == other.slot);
    }
    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("weight", Always, &AppearanceModification::weight);
        each("second", Always, &AppearanceModification::second);
        each("first", Always, &AppearanceModification::first);
        each("slot", Always, &AppearanceModification::slot);
        each("target", Always, &AppearanceModification::target);
    }
};

struct AppearanceScalar {
    static constexpr float ValueOfKey = -999;

    float weight = 1;
    float value = ValueOfKey;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("weight", Always, &AppearanceScalar::weight);
        each("value", Always, &AppearanceScalar::value);
    }
};

struct AppearanceReference {
    float weight = 1;
    DataID data = 0;
    uint32_t key = 0;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("weight", Always, &AppearanceReference::weight);
        each("key", Always, &AppearanceReference::key);
        each("data", Always, &AppearanceReference::data);
    }
};

struct WeightedAppearanceSet {
    float weight = 1;
    AppearanceSet set;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("weight", Always, &WeightedAppearanceSet::weight);
        each("set", Always, &WeightedAppearanceSet::set);
    }
};

class AppliedAppearanceList : public PackObj {
public:
    static constexpr float NoThreshold = -999;

    // Lists of ids are told apart by their first one; one without ids comes before all.
    struct ByFirstId {
        bool operator()(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) const {
            return !b.empty() && (a.empty() || a[0] < b[0]);
        }
    };
    struct Descriptions : std::map<std::vector<uint32_t>, FxEntryArray, ByFirstId> {
        bool Serialize(PackCursor& cursor) { return PackMap<map>(cursor, *this, RepeatedKeys::FirstCounts); }
    };

    PString text;  // not packed
    float threshold = NoThreshold;
    List<AppearanceModification> modifications;
    List<AppearanceScalar> scalars;
    List<AppearanceReference> references;
    List<WeightedAppearanceSet> sets;
    Descriptions descriptions;
    List<TintedKey> tintedKeys;

    void Reset() { *this = AppliedAppearanceList(); }
    // As a copy does, but a threshold outside of 0 to 1 is not taken along.
    void Assign(const AppliedAppearanceList& other);

    // Changes that a setting brings: its sets, or all but them. False at the first that is there already.
    [[nodiscard]] bool MergeLevel(const AppliedAppearanceList& level, float keyValue, bool setsOnly);
    // False when it is there already, and true when a heavier one hides it.
    bool MergeModification(const AppearanceModification& modification);
    bool MergeScalar(const AppearanceScalar& scalar);
    bool MergeKeyedReference(const AppearanceReference& reference);
    bool MergeSet(const WeightedAppearanceSet& set);
    bool MergeDescription(const std::vector<uint32_t>& ids, const FxEntryArray& array);
    bool MergeTintedKey(const TintedKey& key);

    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const;
    bool Serialize(PackCursor& cursor) override { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("threshold", Always, &AppliedAppearanceList::threshold);
        each("modifications", Always, &AppliedAppearanceList::modifications);
        each("scalars", Always, &AppliedAppearanceList::scalars);
        each("references", Always, &AppliedAppearanceList::references);
        each("sets", Always, &AppliedAppearanceList::sets);
        each("effects", Always, &AppliedAppearanceList::descriptions);
        each("icon", Always, &AppliedAppearanceList::tintedKeys);
    }
};
