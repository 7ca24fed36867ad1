/*
 * Finds the levels that a setting reaches and merges them into a list of applied appearances.
 * HasKey, CollectThresholds and Apply each go through ForEachParent, which fetches the parents and
 * recurses with the path walked so far. The functions at the end do the same from a table's id,
 * and AppearanceSet applies its settings through the last of them.
 */
#include "client/qualities/appearance/AppearanceTable.h"

#include <algorithm>

#include "client/data/FetchData.h"

static const DataClass appearanceTable(AppearanceTable::Type, NewDataObject<AppearanceTable>);

// With the parent, and the way by which it was reached.
template <class Visit>
void AppearanceTable::ForEachParent(const Ancestry* heirs, Visit&& visit) const {
    // Each call adds a link on the stack that points to its heirs. If A lists B and B lists A,
    // asking A visits B, where A is already on the path and is skipped, so the recursion ends. A
    // parent that cannot be fetched is passed over.
    const Ancestry here{GetID(), heirs};
    for (const DataID id : parents) {
        if (here.Contains(id)) continue;
        if (const RefHandle<AppearanceTable> parent = FetchData<AppearanceTable>(id)) visit(*parent, &here);
    }
}

bool AppearanceTable::HasKey(uint32_t key, const Ancestry* heirs) const {
    bool hasKey = levels.Contains(key);
    ForEachParent(heirs, [&](const AppearanceTable& parent, const Ancestry* here) {
        hasKey = hasKey || parent.HasKey(key, here);
    });
    return hasKey;
}

void AppearanceTable::CollectThresholds(uint32_t key, ThresholdList& out, const Ancestry* heirs) const {
    ForEachParent(
        heirs, [&](const AppearanceTable& parent, const Ancestry* here) { parent.CollectThresholds(key, out, here); });
    const AppearanceLevelList* const own = levels.Find(key);
    if (!own) return;
    // Inserting at the upper bound keeps the list ascending, provided it was so on entry. Equal
    // thresholds are kept: 5 added to {1, 5} gives {1, 5, 5}.
    for (const AppliedAppearanceList& level : *own)
        out.insert(std::upper_bound(out.begin(), out.end(), level.threshold), level.threshold);
}

bool AppearanceTable::Apply(const AppliedAppearanceKey& setting, AppliedAppearanceList& target, bool setsOnly,
                            const Ancestry* heirs) const {
    // Parents go first so that this table's level is merged on top of theirs. Their results are
    // not passed on.
    ForEachParent(heirs, [&](const AppearanceTable& parent, const Ancestry* here) {
        parent.Apply(setting, target, setsOnly, here);
    });
    const AppearanceLevelList* const own = levels.Find(setting.key);
    const AppliedAppearanceList* reached = nullptr;
    // Relies on ascending levels and takes the last one reached, not all up to it. With thresholds
    // 0, 0.5 and 1, a value of 0.7 picks the level at 0.5, and 1 picks the last.
    for (auto* node = own ? own->First() : nullptr; node && !(node->value.threshold > setting.value); node = node->next)
        reached = &node->value;
    // Reaching no level is a success that changes nothing.
    return !reached || target.MergeLevel(*reached, setting.value, setsOnly);
}

bool AppearanceTable::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackMembers(cursor, *this);
}

void AppearanceTable::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    // Names the direct parents; what those depend on in turn is not followed here.
    for (const DataID parent : parents)
        out.Add(parent);
    for (const auto& node : levels) {
        for (const AppliedAppearanceList& level : node.value)
            level.CollectDependencies(requestKind, out);
    }
}

bool AppearanceTable::CopyTo(DataObject& target) const {
    auto& copy = static_cast<AppearanceTable&>(target);
    copy.parents = parents;
    copy.words = words;
    copy.levels = levels;
    return true;
}

void AppearanceTable::Reset() {
    parents.clear();
    words.clear();
    levels.Clear();
}

bool AppearanceTableHasKey(DataID id, uint32_t key) {
    const RefHandle<AppearanceTable> table = FetchData<AppearanceTable>(id);
    return table && table->HasKey(key);
}

bool AppearanceTableFindValue(DataID id, uint32_t key, uint32_t& value) {
    const RefHandle<AppearanceTable> table = FetchData<AppearanceTable>(id);
    return table && table->FindValue(key, value);
}

bool AppearanceTableCollectThresholds(DataID id, uint32_t key, ThresholdList& out) {
    const RefHandle<AppearanceTable> table = FetchData<AppearanceTable>(id);
    if (!table) return false;
    out.clear();
    table->CollectThresholds(key, out);
    return true;
}

bool ApplyAppearanceValues(DataID id, const AppearanceValueTable& settings, AppliedAppearanceList& target,
                           bool setsOnly) {
    // Id 0 counts as no table, which also makes ApplyAll stop and return false.
    const RefHandle<AppearanceTable> table = id ? FetchData<AppearanceTable>(id) : RefHandle<AppearanceTable>();
    if (!table) return false;
    for (const auto& node : settings) {
        // The result says whether the table was found; a level that fails to merge does not stop
        // the other settings.
        if (node.value != AppliedAppearanceKey::Removed) table->Apply({node.key, node.value}, target, setsOnly);
    }
    return true;
}
