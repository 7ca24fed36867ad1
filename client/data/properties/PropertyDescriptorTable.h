#pragma once

// What the game's properties are: for each id its name, type, group and default. There is one such table, and
// properties are read by it: their own bytes do not tell their type.

#include "client/data/EnumMapper.h"
#include "client/data/properties/BasePropertyValue.h"
#include "core/HashTable.h"

class PropertyCollection;

struct PropertyDescriptor final : PackObj {
    PropertyType type = PropertyType::None;
    uint32_t group = 0;
    uint32_t parameter = 0;  // of an Enum, the mapper that names its values; of a DataID, the type of its object
    uint32_t mode = 1;
    uint32_t spare = 0;
    BasePropertyValue defaultValue;  // not packed

    bool Serialize(PackCursor& cursor) override;
};

class PropertyDescriptorTable : public DataObject {
public:
    static constexpr uint32_t Type = data_type::PropertyDescriptorTable;

    // The game's table; null when the data have none. Descriptors live as long as somebody holds it.
    static RefHandle<PropertyDescriptorTable> Fetch();

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool PostLoad() override { return names.PostLoad(); }
    void OnUnused() override { names.OnUnused(); }
    bool CopyTo(DataObject& target) const override;
    void Reset() override;

    // False when the id or the name is taken.
    bool Add(uint32_t id, const PString& name, const PropertyDescriptor& descriptor);
    const PropertyDescriptor* Find(uint32_t id) const { return descriptors.Find(id); }
    bool IdFromName(const PString& name, uint32_t& id) const { return names.NameToValue(name, id); }
    bool NameFromId(uint32_t id, PString& name) const { return names.ValueToName(id, name); }

    // The defaults of all properties of a group, as far as the collection does not have them.
    void AddGroupDefaults(uint32_t group, PropertyCollection& collection) const;

private:
    EnumMapper names;
    PackableHashTable<uint32_t, PropertyDescriptor> descriptors{32};
};
