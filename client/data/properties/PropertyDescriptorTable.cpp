/*
 * Keeps the names of the properties and their descriptors in two containers that share one id.
 * Loading or Add fills both, and CopyTo rebuilds them entry by entry in another table. Walks over
 * the descriptors find the mappers that must be loaded along with the table and the defaults of a
 * group. The packed form is the base object, then the names, then the descriptors.
 */
#include "client/data/properties/PropertyDescriptorTable.h"

#include "client/data/FetchData.h"
#include "client/data/properties/PropertyCollection.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

static const DataClass propertyDescriptorTable(PropertyDescriptorTable::Type, NewDataObject<PropertyDescriptorTable>);

bool PropertyDescriptor::Serialize(PackCursor& cursor) {
    return PackFields(cursor, type, group, parameter, mode, spare);
}

RefHandle<PropertyDescriptorTable> PropertyDescriptorTable::Fetch() {
    return FetchData<PropertyDescriptorTable>(MapDataID(single::Properties, id_map::Singles));
}

bool PropertyDescriptorTable::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, names, descriptors);
}

void PropertyDescriptorTable::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const auto& node : descriptors) {
        // The parameter of an Enum is the id of an object to load; that of a DataID is only a type
        // and must stay out.
        if (node.value.type == PropertyType::Enum) out.Add(node.value.parameter);
    }
}

bool PropertyDescriptorTable::CopyTo(DataObject& target) const {
    auto& copy = static_cast<PropertyDescriptorTable&>(target);
    // Entries are added to what the target holds, so it must be empty first.
    copy.Reset();
    names.ForEach([&copy](uint32_t id, const PString& name) { copy.names.AddValue(name, id); });
    for (const auto& node : descriptors)
        copy.descriptors.Insert(node.key, node.value);
    return true;
}

void PropertyDescriptorTable::Reset() {
    names.Reset();
    descriptors.Clear();
}

bool PropertyDescriptorTable::Add(uint32_t id, const PString& name, const PropertyDescriptor& descriptor) {
    // A refused name leaves the descriptors untouched.
    return names.AddValue(name, id) && descriptors.Insert(id, descriptor);
}

void PropertyDescriptorTable::AddGroupDefaults(uint32_t group, PropertyCollection& collection) const {
    for (const auto& node : descriptors) {
        if (node.value.group != group) continue;
        BaseProperty property;
        if (property.InitFromName(node.key)) collection.AddDefault(property);
    }
}
