#pragma once

// What settings do to the look of a thing. For each appearance key there are levels, in the order of the values from
// which on they apply. A table has parents, whose levels apply before its own.

#include "client/qualities/appearance/AppliedAppearanceList.h"

using AppearanceLevelList = List<AppliedAppearanceList>;
// Ascending.
using ThresholdList = std::vector<float>;

class AppearanceTable : public DataObject {
public:
    static constexpr uint32_t Type = data_type::AppearanceTable;

    std::vector<DataID> parents;
    std::vector<uint32_t> words;  // neither packed nor read
    FlatTable<uint32_t, AppearanceLevelList> levels{32};
    FlatTable<uint32_t, uint32_t> values{32};

    bool HasKey(uint32_t key) const { return HasKey(key, nullptr); }
    // Parents are not asked.
    bool FindValue(uint32_t key, uint32_t& value) const { return values.Lookup(key, value); }
    // Adds those of the parents, too.
    void CollectThresholds(uint32_t key, ThresholdList& out) const { CollectThresholds(key, out, nullptr); }
    // False when this table's own level cannot be merged.
    bool Apply(const AppliedAppearanceKey& setting, AppliedAppearanceList& target, bool setsOnly) const {
        return Apply(setting, target, setsOnly, nullptr);
    }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    // Neither touches the values.
    bool CopyTo(DataObject& target) const override;
    void Reset() override;

    template <class Each>
    static void Members(Each each) {
        each("parents", Always, &AppearanceTable::parents);
        each("levels", Always, &AppearanceTable::levels);
        each("values", Always, &AppearanceTable::values);
    }

private:
    template <class Visit>
    void ForEachParent(const Ancestry* heirs, Visit&& visit) const;
    bool HasKey(uint32_t key, const Ancestry* heirs) const;
    void CollectThresholds(uint32_t key, ThresholdList& out, const Ancestry* heirs) const;
    bool Apply(const AppliedAppearanceKey& setting, AppliedAppearanceList& target, bool setsOnly,
               const Ancestry* heirs) const;
};

// The same by the table's id; false when there is no such table, and the results are untouched then.
bool AppearanceTableHasKey(DataID table, uint32_t key);
bool AppearanceTableFindValue(DataID table, uint32_t key, uint32_t& value);
bool AppearanceTableCollectThresholds(DataID table, uint32_t key, ThresholdList& out);
// All settings but those that are removed.
[[nodiscard]] bool ApplyAppearanceValues(DataID table, const AppearanceValueTable& settings,
                                         AppliedAppearanceList& target, bool setsOnly);
