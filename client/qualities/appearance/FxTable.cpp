/*
 * Collects the effects for a key from a thing's own entries or from a table and, depth first, its
 * parents, which are fetched when first needed.
 */
#include "client/qualities/appearance/FxTable.h"

#include "client/data/FetchData.h"

static const DataClass fxTable(FxTable::Type, NewDataObject<FxTable>);

static void AddAll(FxEntryPointers& out, const FxEntryArray& array) {
    for (const FxEntry& entry : array)
        (void)out.Add(&entry);
}

void FxTable::CollectEntries(FxEntryPointers& out, uint32_t key, const Ancestry* heirs) {
    if (const FxEntryArray* own = entries.Find(key)) AddAll(out, *own);
    // The chain of tables being visited lives on the call stack. A parent already in it is
    // skipped, so two tables that are each other's parents do not recurse forever.
    const Ancestry here{GetID(), heirs};
    loadedParents.resize(parents.size());
    for (size_t i = 0; i < parents.size(); i++) {
        if (here.Contains(parents[i])) continue;
        // A failed fetch leaves the handle null: that parent adds nothing now, and the next call
        // tries again.
        if (!loadedParents[i]) loadedParents[i] = FetchData<FxTable>(parents[i]);
        if (loadedParents[i]) loadedParents[i]->CollectEntries(out, key, &here);
    }
}

void FxTable::Clear() {
    entries.Clear();
    parents.clear();
    loadedParents.clear();
}

bool FxTable::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackMembers(cursor, *this);
}

void FxTable::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    entries.CollectDataIds(requestKind, out);
    for (const DataID parent : parents)
        out.Add(parent);
}

bool FxTable::CopyTo(DataObject& target) const {
    auto& copy = static_cast<FxTable&>(target);
    // The target must be another FxTable, since this empties it. Its handles go too, as they
    // belong to its old parents.
    copy.Reset();
    copy.entries = entries;
    copy.parents = parents;
    return true;
}

void FxTableRef::SetParent(DataID id) {
    parent = id ? FetchData<FxTable>(id) : RefHandle<FxTable>();
}

void FxTableRef::CollectEntries(FxEntryPointers& out, uint32_t key) const {
    // Even an empty array under the key hides the parent's effects.
    if (const FxEntryArray* own = entries.Find(key)) {
        AddAll(out, *own);
    } else if (parent) {
        parent->CollectEntries(out, key);
    }
}

bool FxTableRef::Serialize(PackCursor& cursor) {
    DataID id = GetParent();
    if (!PackFields(cursor, entries, id)) return false;
    if (cursor.IsUnPacking()) SetParent(id);
    return true;
}
