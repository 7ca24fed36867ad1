/*
 * Builds and changes a description out of a chain of parents and the settings applied to it. The
 * parts lie in a table, and the tree over them is made of pointers, which LinkParts makes anew
 * from parentId after a copy or a read. ApplyInheritance climbs to the root of the chain and
 * merges on the way back, so nearer descriptions win; Merge then adds what the settings of the
 * built-in part bring. An edit to a part that only the parents have imports it first. rootPart
 * must be chosen again when its part goes or gets an owner.
 */
#include "client/qualities/appearance/VisualDesc.h"

#include <algorithm>

#include "client/data/FetchData.h"

static const DataClass visualDesc(VisualDesc::Type, NewDataObject<VisualDesc>);
static const VisualDesc absentVisual;

AppearanceSet* VisualDesc::FindPart(uint32_t partId) {
    return partId == BuiltInPart ? &builtInPart : parts.Find(partId);
}

void VisualDesc::Clear() {
    parent = motionValue = behaviorTable = validModes = 0;
    scale = {1, 1, 1};
    scaleFactorD = scaleFactorE = 1;
    rootPart = nullptr;
    parts.Clear();
    parts.Resize(HashPrimeTable::Next(16));
    builtInPart.Clear();
    builtInPart.id = BuiltInPart;
    iconKeys.RemoveAll();
}

void VisualDesc::Assign(const VisualDesc& other) {
    // Clear would empty the source as well.
    if (this == &other) return;
    Clear();
    parent = other.parent;
    motionValue = other.motionValue;
    behaviorTable = other.behaviorTable;
    validModes = other.validModes;
    scale = other.scale;
    scaleFactorD = other.scaleFactorD;
    scaleFactorE = other.scaleFactorE;
    iconKeys = other.iconKeys;
    builtInPart = other.builtInPart;
    parts.Resize(other.parts.BucketCount());
    parts = other.parts;
    // rootPart and the links between parts must point into this table, not into that of the other.
    LinkParts();
}

bool VisualDesc::LoadFromDID(DataID id) {
    if (TypeOfDataID(id) != Type) return false;
    const RefHandle<VisualDesc> source = FetchData<VisualDesc>(id);
    // A failed load leaves this description as it was, since nothing is changed before the source
    // is there.
    if (source) Assign(*source);
    return static_cast<bool>(source);
}

bool VisualDesc::MergeFrom(const VisualDesc& other) {
    Visited visited;
    return MergeFrom(other, visited);
}

bool VisualDesc::MergeFrom(const VisualDesc& other, Visited& visited) {
    // Zero says nothing and leaves the value here, while sizes multiply: 2 here and 1.5 there give
    // 3. The parent is not taken over.
    if (other.motionValue) motionValue = other.motionValue;
    if (other.behaviorTable) behaviorTable = other.behaviorTable;
    if (other.validModes) validModes = other.validModes;
    scale = scale.ScaledBy(other.scale);
    scaleFactorD *= other.scaleFactorD;
    scaleFactorE *= other.scaleFactorE;
    iconKeys.AppendAll(other.iconKeys);
    if (other.IsEmpty()) return true;

    if (!builtInPart.Merge(other.builtInPart)) return false;
    // The built-in part stands in no table, so the parts that hang on it are starting points here,
    // like those without an owner.
    for (const auto& [next, partId, part] : other.parts) {
        if (part.Owner() && part.Owner() != &other.builtInPart) continue;  // comes with its owner
        AddPartTree(part, visited);
    }
    if (!rootPart) UpdateRootPart();
    return true;
}

// What finds its place taken stays away, with all that hangs on it.
void VisualDesc::AddPartTree(const AppearanceSet& part, Visited& visited) {
    if (!AddPart(part, visited)) return;
    for (const AppearanceSet* const child : part.Children())
        AddPartTree(*child, visited);
}

bool VisualDesc::AddPart(const AppearanceSet& part, Visited& visited) {
    // Noted even when the part is refused below; Combine removes the parts that are not noted.
    visited.insert(part.id);
    if (AppearanceSet* const own = FindPart(part.id)) return own->Merge(part);

    AppearanceSet* const above = part.parentId ? FindPart(part.parentId) : nullptr;
    if (above && !above->AcceptsChildAt(part.place)) return false;
    parts.Insert(part.id, part);
    AppearanceSet& added = *parts.Find(part.id);
    if (added.parentId == 0) rootPart = &added;
    if (above) (void)above->AddChild(added);  // too deep, it stays alone
    return true;
}

RefHandle<VisualDesc> VisualDesc::FetchParent() const {
    return parent ? FetchData<VisualDesc>(parent) : RefHandle<VisualDesc>();
}

bool VisualDesc::ApplyInheritance(VisualDesc& target, const Ancestry* heirs) const {
    if (this == &target) return false;
    if (parent) {
        // The ancestry names the descriptions on the way up, so a ring ends here: when A names B
        // and B names A, the second step finds its parent in the list and the whole merge fails.
        const Ancestry here{GetID(), heirs};
        const RefHandle<VisualDesc> above = here.Contains(parent) ? RefHandle<VisualDesc>() : FetchParent();
        // The parents go into the target first: for C under B under A the order is A, B, C. A
        // parent that cannot be had fails all, before this level has changed the target.
        if (!above || !above->ApplyInheritance(target, &here)) return false;
    }
    return target.MergeFrom(*this);
}

bool VisualDesc::Merge(VisualDesc& target) const {
    return ApplyInheritance(target) && target.ApplyAppliedParts();
}

bool VisualDesc::ApplyAppliedParts() {
    AppliedAppearanceList applied;
    if (!builtInPart.ApplyAll(applied, true)) return false;
    Visited visited;
    for (const WeightedAppearanceSet& each : applied.sets) {
        if (AppearanceSet* const part = rootPart ? rootPart->FindChild(each.set.id) : nullptr) {
            part->TakeContents(each.set);
        } else {
            AddPartTree(each.set, visited);
        }
    }
    return true;
}

bool VisualDesc::Combine(const VisualDesc& other) {
    if (this == &other) return true;
    if (parent != other.parent) return Assign(other), true;

    // Its size takes the place of this one: the same description may come again and again.
    scale = {1, 1, 1};
    // MergeFrom multiplies: without this, a factor of 1.5 that comes twice would give 2.25 instead
    // of 1.5.
    scaleFactorD = scaleFactorE = 1;
    Visited visited;
    if (!MergeFrom(other, visited)) return false;
    // Gathered first, because RemovePart erases from the table that the loop goes through.
    std::vector<uint32_t> left;
    for (const auto& node : parts) {
        if (!visited.contains(node.key)) left.push_back(node.key);
    }
    bool isRemoved = true;
    for (const uint32_t partId : left)
        isRemoved &= RemovePart(partId);
    return isRemoved;
}

bool VisualDesc::ApplyOverrides(const VisualDesc& other) {
    if (this == &other || other.IsEmpty()) return true;
    if (!builtInPart.Merge(other.builtInPart)) return false;
    for (const auto& [next, partId, part] : other.parts) {
        // A false answer is no failure here: it comes, for one, when the part is not here and the
        // parents do not have it with this table.
        for (const auto& application : part.applications) {
            for (const auto& setting : application.value)
                (void)SetPartEntryInherited(partId, application.key, {setting.key, setting.value});
        }
        if (part.applications.IsEmpty() && !part.HasEntries()) (void)RemovePartTree(partId);
    }
    return true;
}

bool VisualDesc::SetPartEntry(uint32_t partId, DataID table, const AppliedAppearanceKey& setting) {
    if (partId == 0 || table == 0) return false;
    AppearanceSet* part = FindPart(partId);
    if (!part && ImportPartFromParent(partId)) part = FindPart(partId);
    if (part) part->AddApplication(table, setting);
    return part != nullptr;
}

bool VisualDesc::SetPartEntryInherited(uint32_t partId, DataID table, const AppliedAppearanceKey& setting) {
    if (partId == 0 || table == 0) return false;
    if (AppearanceSet* const part = FindPart(partId)) {
        // What the parent's was taken away with stays, when the same is asked again.
        float value = 0;
        const bool isRemoved = part->FindValue(table, setting.key, value) && value == AppliedAppearanceKey::Removed;
        if (!parent || !isRemoved) part->AddApplication(table, setting);
        return true;
    }
    VisualDesc above;
    // The built-in part is always found above, so only other parts get here. The value asked for
    // no longer counts: Removed is written in its place.
    const AppearanceSet* const part = ApplyParents(above) ? above.FindPart(partId) : nullptr;
    return part && part->applications.Contains(table) &&
           SetPartEntry(partId, table, {setting.key, AppliedAppearanceKey::Removed});
}

// Into an empty description: what the whole chain above this one says.
bool VisualDesc::ApplyParents(VisualDesc& target) const {
    const RefHandle<VisualDesc> above = FetchParent();
    return above && above->ApplyInheritance(target);
}

// The part alone, without what applies to it. Its children that are here come below it.
bool VisualDesc::ImportPartFromParent(uint32_t partId) {
    VisualDesc above;
    const AppearanceSet* const theirs = ApplyParents(above) ? above.FindPart(partId) : nullptr;
    if (!theirs) return false;
    AppearanceSet part;
    part.id = theirs->id;
    part.parentId = theirs->parentId;
    part.place = theirs->place;
    Visited visited;
    if (!AddPart(part, visited)) return false;

    AppearanceSet& imported = *FindPart(partId);
    for (const AppearanceSet* const each : theirs->Children()) {
        // A child may be here already without an owner, because this part was missing. It is hung
        // up now, and its parentId is set so that LinkParts builds the same tree after a copy.
        AppearanceSet* const child = parts.Find(each->id);
        if (!child || child->Owner()) continue;
        child->parentId = partId;
        (void)imported.AddChild(*child);
    }
    // The old root may just have been hung below the imported part.
    if (!rootPart || rootPart->Owner()) UpdateRootPart();
    return true;
}

bool VisualDesc::GetPartEntries(uint32_t partId, AppearanceApplications& out) const {
    const AppearanceSet* const part = FindPart(partId);
    if (part) out = part->applications;
    return part != nullptr;
}

bool VisualDesc::SetPartEntries(uint32_t partId, const AppearanceApplications& entries) {
    bool isComplete = true;
    for (const auto& application : entries) {
        for (const auto& setting : application.value)
            isComplete &= SetPartEntry(partId, application.key, {setting.key, setting.value});
    }
    return isComplete;
}

void VisualDesc::ListPartEntries(uint32_t partId, List<DataID>& tables, List<AppearanceValueTable>& entries) const {
    const AppearanceSet* const part = FindPart(partId);
    if (!part) return;
    // Both lists grow at the front together, so a table and its settings keep the same place; the
    // order comes out reversed.
    for (const auto& application : part->applications) {
        tables.InsertBefore(tables.First(), application.key);
        entries.InsertBefore(entries.First(), application.value);
    }
}

bool VisualDesc::RemovePart(uint32_t partId) {
    AppearanceSet* const part = parts.Find(partId);
    if (!part) return false;
    // Compared before Erase, after which the pointer is dead.
    const bool wasRoot = part == rootPart;
    part->Detach();
    parts.Erase(partId);
    if (wasRoot) UpdateRootPart();
    return true;
}

bool VisualDesc::RemovePartTree(uint32_t partId) {
    AppearanceSet* const part = parts.Find(partId);
    if (!part) return false;
    // Each removal takes the first child out of the list, so the next one moves to place 0. An
    // iterator over the children would run on a list that shrinks under it.
    while (!part->Children().IsEmpty()) {
        if (!RemovePartTree(part->Children()[0]->id)) return false;
    }
    return RemovePart(partId);
}

void VisualDesc::UpdateRootPart() {
    rootPart = nullptr;
    for (auto& node : parts) {
        // Parts that hang on the built-in part have an owner too, so they never become the root.
        if (!node.value.Owner()) {
            rootPart = &node.value;
            return;
        }
    }
}

void VisualDesc::UnlinkParts() {
    rootPart = nullptr;
    builtInPart.Unlink();
    for (auto& node : parts)
        node.value.Unlink();
}

// Parts that name no part, and those that would close a ring, stay alone.
void VisualDesc::LinkParts() {
    parts.Erase(BuiltInPart);
    builtInPart.id = BuiltInPart;
    // The ids follow their keys before any linking starts, so an id in the data that differs from
    // its key has no effect.
    for (auto& node : parts)
        node.value.id = node.key;
    for (auto& node : parts) {
        AppearanceSet* const above = node.value.parentId ? FindPart(node.value.parentId) : nullptr;
        if (above) (void)above->AddChild(node.value);
    }
    UpdateRootPart();
}

bool VisualDesc::CollectAppearanceKeys(IconDesc& keys) const {
    VisualDesc whole;
    AppliedAppearanceList applied;
    if (!Merge(whole) || !whole.builtInPart.ApplyAll(applied, false)) return false;
    // After a failure above, keys stay as they were. Applied layers are added last, so where both
    // have a layer 3, the applied one is used.
    keys = whole.iconKeys;
    for (const TintedKey& key : applied.tintedKeys)
        keys.Add(key);
    return !keys.IsEmpty();
}

bool VisualDesc::CollectPartAppearance(uint32_t partId, AppliedAppearanceList& list, const Ancestry* heirs) const {
    if (partId == 0 || partId == BuiltInPart) return false;
    list.Reset();
    const Ancestry here{GetID(), heirs};
    // Each level resets the list, which loses nothing because this one adds only after its
    // parents. Unlike in ApplyInheritance, a parent that is missing or fails does not fail the
    // whole.
    if (const RefHandle<VisualDesc> above = here.Contains(parent) ? RefHandle<VisualDesc>() : FetchParent())
        (void)above->CollectPartAppearance(partId, list, &here);
    if (!builtInPart.ApplyAll(list, false)) return false;
    const AppearanceSet* const part = FindPart(partId);
    return !part || part->ApplyAll(list, false);
}

void VisualDesc::ReportAssetIds(uint32_t requestKind, QualifiedDataIDSet& out) const {
    out.Add(parent);
    if (TypeOfDataID(motionValue)) out.Add(motionValue);  // most are mere numbers
    out.Add(behaviorTable);
    if (requestKind != data_type::AnimData) out.Add(validModes);
    builtInPart.CollectDependencies(requestKind, out);
    for (const auto& node : parts)
        node.value.CollectDependencies(requestKind, out);
    iconKeys.CollectDataIDs(out);
}

bool VisualDesc::Serialize(PackCursor& cursor) {
    // Members starts at 0x2, which leaves this bit free to tell whether the data of DataObject
    // come before the members. With a parent and a scale but no id, present is 0x22.
    constexpr uint32_t Header = 0x1;
    uint32_t present = 0;
    if (cursor.IsUnPacking()) {
        // Reading replaces the parts in the table, so old links and rootPart would point to parts
        // that are gone.
        UnlinkParts();
    } else {
        present = static_cast<uint32_t>(PresentBits(*this, absentVisual)) | (GetID() ? Header : 0);
    }
    if (!PackUInt32(cursor, present) || ((present & Header) && !DataObject::Serialize(cursor)) ||
        !PackMembers(cursor, *this, present)) {
        return false;
    }
    if (!cursor.IsUnPacking()) return true;
    LinkParts();
    // Finite is asked first, since min gives no reliable answer with NaN. The description is
    // filled and linked by now, even where the answer is false.
    return scale.IsFinite() && std::min({scale.x, scale.y, scale.z}) >= 0 && std::isfinite(scaleFactorD) &&
           std::isfinite(scaleFactorE);
}
