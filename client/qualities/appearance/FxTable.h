#pragma once

// Effects by keys. A table has parents, which add theirs to its own, and so on.

#include "client/data/Ancestry.h"
#include "client/qualities/appearance/FxEntry.h"

class FxTable : public DataObject {
public:
    static constexpr uint32_t Type = data_type::FxTable;

    FxEntryTable entries{32};
    std::vector<DataID> parents;

    // Adds the key's effects: the table's own first, then those of each parent with its ancestors. They live as long as
    // this table has them; parents that are found stay loaded.
    void CollectEntries(FxEntryPointers& out, uint32_t key) { CollectEntries(out, key, nullptr); }
    void Clear();

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override { Clear(); }
    void OnUnused() override { loadedParents.clear(); }

    template <class Each>
    static void Members(Each each) {
        each("effects", Always, &FxTable::entries);
        each("parents", Always, &FxTable::parents);
    }

private:
    void CollectEntries(FxEntryPointers& out, uint32_t key, const Ancestry* heirs);
    std::vector<RefHandle<FxTable>> loadedParents;  // of the same places, as far as somebody asked
};

// What a thing has of its own, and the table behind it. A key that is here hides those of the table.
class FxTableRef : public PackObj {
public:
    void SetParent(DataID id);
    DataID GetParent() const { return parent ? parent->GetID() : 0; }
    // False when the key is there already.
    bool AddEntries(uint32_t key, const FxEntryArray& array) { return entries.Insert(key, array); }
    void CollectEntries(FxEntryPointers& out, uint32_t key) const;
    void Clear() { entries.Clear(); }

    // Reading fetches the parent.
    bool Serialize(PackCursor& cursor) override;

private:
    FxEntryTable entries{32};
    RefHandle<FxTable> parent;
};
