#pragma once

// How one part of a thing is to look: which appearance tables apply to it with which settings, and effects of its own.
//
// Sets stand in a tree, as the parts of the thing do. The tree is not packed and not copied; whoever holds the sets
// ties them together by their ids (VisualDesc). It has MostLevels levels at most, and no set is its own ancestor.

#include "client/qualities/appearance/AppliedAppearanceKey.h"
#include "client/qualities/appearance/FxTable.h"

class AppliedAppearanceList;

// Settings by appearance key.
class AppearanceValueTable : public FlatTable<uint32_t, float> {
public:
    AppearanceValueTable() : FlatTable(32) {}

    bool Remove(uint32_t key) { return Erase(key); }
    void RemoveKeysOf(const AppearanceValueTable& other);
    void AddAll(const AppearanceValueTable& other);
};

// By the ids of appearance tables.
using AppearanceApplications = FlatTable<DataID, AppearanceValueTable>;

class AppearanceSet : public PackObj {
public:
    static constexpr uint32_t MostLevels = 64;

    AppearanceSet() = default;
    AppearanceSet(const AppearanceSet& other) : PackObj() { Assign(other); }
    AppearanceSet& operator=(const AppearanceSet& other) { return Assign(other), *this; }

    uint32_t id = 0;
    uint32_t parentId = 0;  // 0 of a root
    uint32_t place = 0;     // on the parent
    DataID setup = 0;
    DataID animMap = 0;
    AppearanceApplications applications{32};
    DataID fxTable = 0;
    FlatTable<uint32_t, uint32_t> values{32};
    FxEntryTable effects{32};

    template <class Each>
    static void Members(Each each);

    void Clear();
    void Assign(const AppearanceSet& other);
    // Told by ids, not by what is applied.
    bool Equals(const AppearanceSet& other) const;
    // Says nothing beyond its ids.
    bool IsEmpty() const { return !setup && !animMap && applications.IsEmpty() && values.IsEmpty() && !HasEntries(); }
    bool HasEntries() const { return fxTable || !effects.IsEmpty(); }

    // The other's settings replace these; its values and effects only join those that are not here. False, and nothing
    // changes, when it is about another part.
    [[nodiscard]] bool Merge(const AppearanceSet& other);
    // All that the other says in place of what is said here, except for settings that it does not have.
    void TakeContents(const AppearanceSet& other);
    void MergeApplication(DataID table, const AppearanceValueTable& settings);
    void AddApplication(DataID table, const AppliedAppearanceKey& setting);
    bool FindValue(DataID table, uint32_t key, float& value) const;
    // Both take away an application that has no settings left.
    bool RemoveValue(DataID table, uint32_t key);
    void Subtract(const AppearanceSet& other);

    // Tells the list what all applications come to; or only the sets among that.
    [[nodiscard]] bool ApplyAll(AppliedAppearanceList& target, bool setsOnly) const;
    // In place of what the effects held: those of this set, and those that its applications bring.
    void ExportTo(FxTableRef& target) const;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const;

    AppearanceSet* Owner() const { return owner; }
    const DynArray<AppearanceSet*>& Children() const { return children; }
    AppearanceSet* FindChild(uint32_t childId) const;
    // Whether the place is free. Place 0 always is.
    bool AcceptsChildAt(uint32_t childPlace) const;
    // False for a child that is an ancestor, and for one whose descendants would stand too deep.
    [[nodiscard]] bool AddChild(AppearanceSet& child);
    bool RemoveChild(uint32_t childId);
    // Leaves the owner, and lets the children go.
    void Detach();
    // Forgets owner and children, who may be gone.
    void Unlink() {
        owner = nullptr;
        children.Destroy();
    }

    bool Serialize(PackCursor& cursor) override;

private:
    uint32_t Levels() const;

    AppearanceSet* owner = nullptr;
    DynArray<AppearanceSet*> children;
};

template <class Each>
void AppearanceSet::Members(Each each) {
    each("id", 0x1, &AppearanceSet::id);
    each("parent", 0x2, &AppearanceSet::parentId);
    each("place", 0x4, &AppearanceSet::place);
    // Characters are kept under these two names.
    each("data_a", 0x8, &AppearanceSet::setup);
    each("data_b", 0x10, &AppearanceSet::animMap);
    each("applies", 0x20, &AppearanceSet::applications);
    each("effect_table", 0x40, &AppearanceSet::fxTable);
    each("values", 0x80, &AppearanceSet::values);
    each("effects", 0x100, &AppearanceSet::effects);
}
