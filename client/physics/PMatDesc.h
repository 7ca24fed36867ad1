#pragma once

// A physical material: what the ground or a wall does to those who touch it, told by properties.

#include "client/data/DataObject.h"
#include "client/data/properties/PropertyCollection.h"

class PMatDesc : public DataObject {
public:
    static constexpr uint32_t Type = 0x40000033;

    uint32_t GetType() const override { return Type; }
    // Null when the material does not have it.
    const BaseProperty* GetProperty(uint32_t id) const { return properties.Find(id); }
    const PropertyCollection& Properties() const { return properties; }
    PropertyCollection& Properties() { return properties; }

    bool Serialize(PackCursor& cursor) override {
        return DataObject::Serialize(cursor) && properties.Serialize(cursor);
    }
    void CollectDependencies(uint32_t, QualifiedDataIDSet& out) const override { properties.CollectDataIDs(out); }
    bool CopyTo(DataObject& target) const override;
    void Reset() override { properties.Clear(); }

private:
    PropertyCollection properties;
};
