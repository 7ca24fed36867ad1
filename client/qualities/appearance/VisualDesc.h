#pragma once

// How a thing looks: what moves it, its size, and a tree of parts with what is applied to each.
//
// A description is both data and something that is built and changed while the game runs. It may name a parent; what
// counts then is the chain merged from the root down, each level into the ones before (ApplyInheritance).
//
// One part is always there and stands in no table: what is said of the thing as a whole.

#include <set>

#include "client/qualities/appearance/AppliedAppearanceList.h"

class VisualDesc : public DataObject {
public:
    static constexpr uint32_t Type = data_type::VisualDesc;
    static constexpr uint32_t BuiltInPart = 0x40000002;

    using Parts = PackableHashTable<uint32_t, AppearanceSet>;

    VisualDesc() { builtInPart.id = BuiltInPart; }
    VisualDesc(const VisualDesc& other) : VisualDesc() { Assign(other); }
    VisualDesc& operator=(const VisualDesc& other) { return Assign(other), *this; }

    DataID parent = 0;
    uint32_t motionValue = 0;
    DataID behaviorTable = 0;
    DataID validModes = 0;
    Vector scale{1, 1, 1};
    float scaleFactorD = 1;
    float scaleFactorE = 1;
    IconDesc iconKeys;
    PString text;  // neither packed nor copied

    const AppearanceSet& BuiltIn() const { return builtInPart; }
    const Parts& GetParts() const { return parts; }
    const AppearanceSet* RootPart() const { return rootPart; }
    AppearanceSet* FindPart(uint32_t partId);
    const AppearanceSet* FindPart(uint32_t partId) const { return const_cast<VisualDesc*>(this)->FindPart(partId); }

    void Clear();
    bool IsEmpty() const { return !parent && !SaysAnything(); }
    void Assign(const VisualDesc& other);
    // False when it is no visual description, or cannot be had.
    [[nodiscard]] bool LoadFromDID(DataID id);

    // Whole descriptions. All answer false at the first thing that fails, and keep what was done before.
    [[nodiscard]] bool MergeFrom(const VisualDesc& other);
    // With the same parent, parts that the other does not have go. Else the other takes this one's place.
    [[nodiscard]] bool Combine(const VisualDesc& other);
    // Settings of the other's parts. A part of which the other says nothing goes, with all below it.
    [[nodiscard]] bool ApplyOverrides(const VisualDesc& other);
    // Into the target: the whole chain; the chain, and what its settings bring.
    [[nodiscard]] bool ApplyInheritance(VisualDesc& target) const { return ApplyInheritance(target, nullptr); }
    [[nodiscard]] bool Merge(VisualDesc& target) const;
    [[nodiscard]] bool ApplyAppliedParts();

    // One setting of a part. Without the part, the parent's is taken over; the second form only changes what the part
    // or the parent has, and there it takes the parent's setting away.
    [[nodiscard]] bool SetPartEntry(uint32_t partId, DataID table, const AppliedAppearanceKey& setting);
    [[nodiscard]] bool SetPartEntryInherited(uint32_t partId, DataID table, const AppliedAppearanceKey& setting);
    bool GetPartEntries(uint32_t partId, AppearanceApplications& out) const;
    [[nodiscard]] bool SetPartEntries(uint32_t partId, const AppearanceApplications& entries);
    // Each before those that are in the lists.
    void ListPartEntries(uint32_t partId, List<DataID>& tables, List<AppearanceValueTable>& entries) const;
    [[nodiscard]] bool RemovePartTree(uint32_t partId);

    // The layers of its icon; false when there are none.
    [[nodiscard]] bool CollectAppearanceKeys(IconDesc& keys) const;
    // What the chain changes about one part, its root first.
    [[nodiscard]] bool CollectPartAppearance(uint32_t partId, AppliedAppearanceList& list) const {
        return CollectPartAppearance(partId, list, nullptr);
    }
    void ReportAssetIds(uint32_t requestKind, QualifiedDataIDSet& out) const;

    uint32_t GetType() const override { return Type; }
    void CollectDependencies(uint32_t kind, QualifiedDataIDSet& out) const override { ReportAssetIds(kind, out); }
    bool CopyTo(DataObject& target) const override { return static_cast<VisualDesc&>(target).Assign(*this), true; }
    void Reset() override { Clear(); }
    // A size that is no number is refused.
    bool Serialize(PackCursor& cursor) override;

    template <class Each>
    static void Members(Each each);

private:
    // Parts that a merge came to.
    using Visited = std::set<uint32_t>;

    bool SaysAnything() const {
        return !parts.IsEmpty() || !builtInPart.applications.IsEmpty() || builtInPart.HasEntries();
    }
    RefHandle<VisualDesc> FetchParent() const;
    bool ApplyInheritance(VisualDesc& target, const Ancestry* heirs) const;
    bool CollectPartAppearance(uint32_t partId, AppliedAppearanceList& list, const Ancestry* heirs) const;

    bool MergeFrom(const VisualDesc& other, Visited& visited);
    void AddPartTree(const AppearanceSet& part, Visited& visited);
    bool AddPart(const AppearanceSet& part, Visited& visited);
    bool ApplyParents(VisualDesc& target) const;
    bool ImportPartFromParent(uint32_t partId);
    bool RemovePart(uint32_t partId);
    void LinkParts();
    void UnlinkParts();
    // The first part without a parent.
    void UpdateRootPart();

    AppearanceSet* rootPart = nullptr;
    Parts parts{16};
    AppearanceSet builtInPart;
};

struct DiffersBeyondTolerance {
    bool operator()(float value, float absent) const { return !NearlyEqual(value, absent); }
};

template <class Each>
void VisualDesc::Members(Each each) {
    each("parent", 0x2, &VisualDesc::parent);
    each("motion_value", 0x4, &VisualDesc::motionValue);
    each("behavior_table", 0x8, &VisualDesc::behaviorTable);
    each("valid_modes", 0x10, &VisualDesc::validModes);
    each("scale", 0x20, &VisualDesc::scale);
    each("scale_factor_d", 0x40, &VisualDesc::scaleFactorD, DiffersBeyondTolerance());
    each("scale_factor_e", 0x400, &VisualDesc::scaleFactorE, DiffersBeyondTolerance());
    each("icon", 0x80, &VisualDesc::iconKeys);
    each("whole", 0x100, &VisualDesc::builtInPart);
    each("parts", 0x200, &VisualDesc::parts);
}
