/*
 * Keeps the look of one part and combines it with that of others. Settings are stored by
 * appearance table and key; Merge, TakeContents and AddApplication add to them, RemoveValue and
 * Subtract take away. ApplyAll runs them through their tables into a list, and ExportTo turns that
 * list and the set's own effects into one effect table. The tree is held by plain pointers that
 * own nothing: AddChild sets both directions, Detach and Unlink cut them.
 */
#include "client/qualities/appearance/AppearanceSet.h"

#include "client/qualities/appearance/AppearanceTable.h"

static const AppearanceSet absent;

void AppearanceValueTable::RemoveKeysOf(const AppearanceValueTable& other) {
    for (const auto& node : other)
        Erase(node.key);
}

void AppearanceValueTable::AddAll(const AppearanceValueTable& other) {
    for (const auto& node : other)
        Set(node.key, node.value);
}

void AppearanceSet::Clear() {
    id = parentId = place = setup = animMap = fxTable = 0;
    applications.Clear();
    values.Clear();
    effects.Clear();
    Unlink();
}

void AppearanceSet::Assign(const AppearanceSet& other) {
    if (this == &other) return;
    // Clear also drops owner and children, so the copy stands outside any tree even when the other
    // set is in one.
    Clear();
    id = other.id;
    parentId = other.parentId;
    place = other.place;
    setup = other.setup;
    animMap = other.animMap;
    applications = other.applications;
    fxTable = other.fxTable;
    values = other.values;
    effects = other.effects;
}

bool AppearanceSet::Equals(const AppearanceSet& other) const {
    return id == other.id && parentId == other.parentId && place == other.place && animMap == other.animMap &&
           fxTable == other.fxTable && owner == other.owner;
}

bool AppearanceSet::Merge(const AppearanceSet& other) {
    if (id != other.id) return false;
    if (this == &other) return true;
    for (const auto& application : other.applications)
        MergeApplication(application.key, application.value);
    // A zero means that the other set has no say about the table, so the present one stays.
    if (other.fxTable) fxTable = other.fxTable;
    for (const auto& node : other.values)
        values.Insert(node.key, node.value);
    for (const auto& node : other.effects)
        effects.Insert(node.key, node.value);
    return true;
}

// Unlike Merge, it neither compares ids nor keeps the present effects, and a zero in the other set
// replaces what is here. Id, parent and place stay.
void AppearanceSet::TakeContents(const AppearanceSet& other) {
    setup = other.setup;
    animMap = other.animMap;
    fxTable = other.fxTable;
    values = other.values;
    effects = other.effects;
    for (const auto& application : other.applications)
        MergeApplication(application.key, application.value);
}

void AppearanceSet::MergeApplication(DataID table, const AppearanceValueTable& settings) {
    // Settings are joined key by key: {1: 0.5, 2: 1.0} merged with {1: 0.7} gives {1: 0.7, 2:
    // 1.0}.
    if (AppearanceValueTable* const own = applications.Find(table)) {
        own->AddAll(settings);
    } else {
        applications.Insert(table, settings);
    }
}

void AppearanceSet::AddApplication(DataID table, const AppliedAppearanceKey& setting) {
    // An empty entry goes in first, so that Find below has something to return for a table not
    // applied before.
    if (!applications.Contains(table)) applications.Insert(table, {});
    applications.Find(table)->Set(setting.key, setting.value);
}

bool AppearanceSet::FindValue(DataID table, uint32_t key, float& value) const {
    const AppearanceValueTable* const settings = applications.Find(table);
    return settings && settings->Lookup(key, value);
}

// True means that the table is applied here, even if the key was not among its settings.
bool AppearanceSet::RemoveValue(DataID table, uint32_t key) {
    AppearanceValueTable* const settings = applications.Find(table);
    if (!settings) return false;
    settings->Remove(key);
    if (settings->IsEmpty()) applications.Erase(table);
    return true;
}

void AppearanceSet::Subtract(const AppearanceSet& other) {
    // The loop below erases from applications while walking the other's, which must therefore be a
    // different object.
    if (this == &other) return applications.Clear();
    for (const auto& application : other.applications) {
        AppearanceValueTable* const settings = applications.Find(application.key);
        if (!settings) continue;
        // Keys alone decide; a setting goes even when the other set has a different value for it.
        settings->RemoveKeysOf(application.value);
        if (settings->IsEmpty()) applications.Erase(application.key);
    }
}

bool AppearanceSet::ApplyAll(AppliedAppearanceList& target, bool setsOnly) const {
    for (const auto& application : applications) {
        // Stops at the first table that cannot be fetched. What earlier applications put into the
        // target stays there.
        if (!ApplyAppearanceValues(application.key, application.value, target, setsOnly)) return false;
    }
    return true;
}

void AppearanceSet::ExportTo(FxTableRef& target) const {
    target.Clear();
    target.SetParent(fxTable);
    for (const auto& node : effects)
        target.AddEntries(node.key, node.value);
    AppliedAppearanceList applied;
    (void)ApplyAll(applied, false);  // as far as that goes
    // One array can stand for several ids, and each of them receives all its entries.
    for (const auto& [ids, array] : applied.descriptions) {
        for (const uint32_t each : ids)
            target.AddEntries(each, array);
    }
}

void AppearanceSet::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    for (const DataID each : {setup, animMap, fxTable})
        out.Add(each);
    for (const auto& application : applications)
        out.Add(application.key);
    effects.CollectDataIds(requestKind, out);
}

AppearanceSet* AppearanceSet::FindChild(uint32_t childId) const {
    for (AppearanceSet* const child : children) {
        if (child->id == childId) return child;
    }
    return nullptr;
}

bool AppearanceSet::AcceptsChildAt(uint32_t childPlace) const {
    return childPlace == 0 || std::none_of(children.begin(), children.end(),
                                           [&](const AppearanceSet* child) { return child->place == childPlace; });
}

// The height of the subtree, this set included: 1 without children.
uint32_t AppearanceSet::Levels() const {
    uint32_t levels = 0;
    for (const AppearanceSet* const child : children)
        levels = std::max(levels, child->Levels());
    return levels + 1;
}

bool AppearanceSet::AddChild(AppearanceSet& child) {
    // Starts with the child's height and adds one for each set from here up to the root. A child
    // of height 3 under a set with two ancestors makes 3 + 3 = 6 levels. The same walk finds the
    // child among the ancestors, or as this very set, which would close a loop and leave Levels
    // without an end.
    uint32_t levels = child.Levels();
    for (const AppearanceSet* each = this; each; each = each->owner) {
        if (each == &child || ++levels > MostLevels) return false;
    }
    if (!children.Add(&child)) return false;
    child.owner = this;
    return true;
}

bool AppearanceSet::RemoveChild(uint32_t childId) {
    for (uint32_t i = 0; i < children.Count(); i++) {
        if (children[i]->id != childId) continue;
        children.RemoveAt(i);
        return true;
    }
    return false;
}

void AppearanceSet::Detach() {
    if (owner) owner->RemoveChild(id);
    owner = nullptr;
    // The children are not passed on to the former owner; each becomes a root with its own subtree
    // intact.
    for (AppearanceSet* const child : children)
        child->owner = nullptr;
    children.Clear();
}

bool AppearanceSet::Serialize(PackCursor& cursor) {
    return PackPresent<uint32_t>(cursor, *this, absent);
}
