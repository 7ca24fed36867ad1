#pragma once

// The properties of a thing, by groups. A property lies in the group that the descriptor table gives it, so it is found
// by its id alone.
//
// Each group has the properties that were given to the thing, which are packed, and beside them the defaults of its
// kind, which are not. Both stand in the order in which they came, and no id stands in one list twice.

#include <vector>

#include "client/data/properties/BaseProperty.h"

class PropertyList {
public:
    uint32_t Count() const { return static_cast<uint32_t>(properties.size()); }
    bool IsEmpty() const { return properties.empty(); }
    auto begin() const { return properties.begin(); }
    auto end() const { return properties.end(); }
    const BaseProperty& operator[](uint32_t index) const { return properties[index]; }

    // Null when there is none.
    BaseProperty* Find(uint32_t id);
    const BaseProperty* Find(uint32_t id) const { return const_cast<PropertyList*>(this)->Find(id); }
    // False, and nothing changes, when the id is there.
    bool Add(const BaseProperty& property);
    // Gives its value to the property of that id, or adds it.
    void Set(const BaseProperty& property);
    bool Remove(uint32_t id);
    void Clear() { properties.clear(); }

    bool Serialize(PackCursor& cursor);

private:
    std::vector<BaseProperty> properties;
};

struct PropertyGroup final : PackObj {
    uint32_t id = 0;
    PropertyList properties;
    PropertyList defaults;

    void SetAll(const PropertyGroup& other);
    // Defaults become the properties of a group that has none of its own.
    bool AdoptDefaults();
    bool GetName(PString& out) const;
    void CollectDataIDs(QualifiedDataIDSet& out) const;
    bool Serialize(PackCursor& cursor) override;
};

class PropertyCollection : public PackObj {
public:
    const std::vector<PropertyGroup>& Groups() const { return groups; }
    PropertyGroup* FindGroup(uint32_t id);
    const PropertyGroup* FindGroup(uint32_t id) const { return const_cast<PropertyCollection*>(this)->FindGroup(id); }

    // Null when there is none.
    const BaseProperty* Find(uint32_t id) const { return FindIn(&PropertyGroup::properties, id); }
    const BaseProperty* FindDefault(uint32_t id) const { return FindIn(&PropertyGroup::defaults, id); }
    bool Contains(uint32_t id) const { return Find(id) != nullptr; }
    const BaseProperty* FindByName(const PString& name) const;

    // Both answer false, and nothing changes, when the id is there.
    bool Add(const BaseProperty& property) { return AddTo(&PropertyGroup::properties, property); }
    bool AddDefault(const BaseProperty& property) { return AddTo(&PropertyGroup::defaults, property); }
    void Set(const BaseProperty& property);
    // Unless there is one of that id.
    void AddGroup(const PropertyGroup& group);
    // What is here already takes the other's values.
    void MergeGroup(const PropertyGroup& group);
    void Merge(const PropertyCollection& other);
    // True when every group had defaults to adopt and nothing of its own.
    bool AdoptDefaults();
    void Clear() { groups.clear(); }

    void CollectDataIDs(QualifiedDataIDSet& out) const;
    bool Serialize(PackCursor& cursor) override;

private:
    using List = PropertyList PropertyGroup::*;

    const BaseProperty* FindIn(List list, uint32_t id) const;
    bool AddTo(List list, const BaseProperty& property);
    PropertyGroup& NeedGroup(uint32_t id);

    std::vector<PropertyGroup> groups;
};
