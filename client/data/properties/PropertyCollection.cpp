/*
 * Stores properties in lists inside groups and finds them by walking through, which keeps the
 * order of arrival. A search by id takes the group from the descriptor table, while storing takes
 * it from the property itself. Adding refuses an id that is there, whereas setting and merging
 * overwrite its value. A pointer to member lets the same code serve given properties and defaults.
 */
#include "client/data/properties/PropertyCollection.h"

#include <algorithm>

#include "client/data/EnumNames.h"
#include "core/PackFields.h"
#include "core/ids/Enumerations.h"

// The pointer leads into the vector, so adding or removing a property can make it invalid.
BaseProperty* PropertyList::Find(uint32_t id) {
    const auto found = std::ranges::find(properties, id, &BaseProperty::GetName);
    return found == properties.end() ? nullptr : &*found;
}

bool PropertyList::Add(const BaseProperty& property) {
    if (Find(property.GetName())) return false;
    properties.push_back(property);
    return true;
}

void PropertyList::Set(const BaseProperty& property) {
    if (BaseProperty* own = Find(property.GetName())) {
        // The property keeps its place in the list, and its old value if the new one is of another
        // type.
        own->Value().AssignFrom(property.Value());
    } else {
        properties.push_back(property);
    }
}

bool PropertyList::Remove(uint32_t id) {
    return std::erase_if(properties, [id](const BaseProperty& each) { return each.GetName() == id; }) != 0;
}

bool PropertyList::Serialize(PackCursor& cursor) {
    return PackField(cursor, properties);
}

// The other group's defaults are not taken over.
void PropertyGroup::SetAll(const PropertyGroup& other) {
    for (const BaseProperty& each : other.properties)
        properties.Set(each);
}

bool PropertyGroup::AdoptDefaults() {
    if (!properties.IsEmpty()) return false;
    // The swap leaves the defaults empty, so adopting twice does not bring them back. A group with
    // both lists empty also answers true.
    std::swap(properties, defaults);
    return true;
}

bool PropertyGroup::GetName(PString& out) const {
    return EnumValueToName(enumeration::PropertyGroups, id, out);
}

// Ids that stand in the defaults are not collected until those are adopted.
void PropertyGroup::CollectDataIDs(QualifiedDataIDSet& out) const {
    for (const BaseProperty& each : properties)
        each.Value().CollectDataIDs(out);
}

bool PropertyGroup::Serialize(PackCursor& cursor) {
    return PackFields(cursor, id, properties);
}

PropertyGroup* PropertyCollection::FindGroup(uint32_t id) {
    const auto found = std::ranges::find(groups, id, &PropertyGroup::id);
    return found == groups.end() ? nullptr : &*found;
}

// Without the table or a descriptor nothing is found, even if the property is stored.
const BaseProperty* PropertyCollection::FindIn(List list, uint32_t id) const {
    const auto table = PropertyDescriptorTable::Fetch();
    const PropertyDescriptor* const descriptor = table ? table->Find(id) : nullptr;
    const PropertyGroup* const group = descriptor ? FindGroup(descriptor->group) : nullptr;
    return group ? (group->*list).Find(id) : nullptr;
}

const BaseProperty* PropertyCollection::FindByName(const PString& name) const {
    const auto table = PropertyDescriptorTable::Fetch();
    uint32_t id;
    // The id has no value until IdFromName succeeds, so the order of these tests matters.
    return table && table->IdFromName(name, id) ? Find(id) : nullptr;
}

// The reference holds until another group is added, as the vector may then move its groups.
PropertyGroup& PropertyCollection::NeedGroup(uint32_t id) {
    if (PropertyGroup* group = FindGroup(id)) return *group;
    PropertyGroup& group = groups.emplace_back();
    group.id = id;
    return group;
}

bool PropertyCollection::AddTo(List list, const BaseProperty& property) {
    // Two checks: FindIn looks in the group that the table names, before any group is made, and
    // Add looks in the group that the property carries. The second still refuses a duplicate when
    // there is no table.
    return !FindIn(list, property.GetName()) && (NeedGroup(property.GetGroup()).*list).Add(property);
}

void PropertyCollection::Set(const BaseProperty& property) {
    NeedGroup(property.GetGroup()).properties.Set(property);
}

void PropertyCollection::AddGroup(const PropertyGroup& group) {
    if (!FindGroup(group.id)) groups.push_back(group);
}

void PropertyCollection::MergeGroup(const PropertyGroup& group) {
    if (PropertyGroup* own = FindGroup(group.id)) {
        own->SetAll(group);
    } else {
        // A new group is copied whole, with its defaults, unlike the case above, where just the
        // given properties are merged.
        groups.push_back(group);
    }
}

void PropertyCollection::Merge(const PropertyCollection& other) {
    for (const PropertyGroup& each : other.groups)
        MergeGroup(each);
}

bool PropertyCollection::AdoptDefaults() {
    bool haveAll = true;
    // Written with &= so that the remaining groups still adopt after one has refused. Without
    // groups the answer is true.
    for (PropertyGroup& each : groups)
        haveAll &= each.AdoptDefaults();
    return haveAll;
}

void PropertyCollection::CollectDataIDs(QualifiedDataIDSet& out) const {
    for (const PropertyGroup& each : groups)
        each.CollectDataIDs(out);
}

bool PropertyCollection::Serialize(PackCursor& cursor) {
    return PackField(cursor, groups);
}
