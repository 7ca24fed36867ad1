#pragma once

// Something that can be made into an object of the world: what it is made from, where it stands, how large it is and
// what it is told to be. It may be made from another entity, whose properties it inherits.

#include "client/data/properties/PropertyCollection.h"
#include "core/InstanceID.h"

class EntityDesc : public DataObject {
public:
    static constexpr uint32_t Type = data_type::EntityDesc;
    static constexpr uint32_t LargestSmallID = 0x7FFF;

    EntityDesc() = default;
    EntityDesc(const EntityDesc& other) : DataObject() { Assign(other); }
    EntityDesc& operator=(const EntityDesc& other) { return Assign(other), *this; }

    uint32_t kind = 0;  // of things on a land block, and in scenes of the interface: who makes them
    InstanceID instanceId = InstanceID::Null;
    // A setup, a visual description, another entity, or a small number.
    uint32_t sourceId = 0;
    Frame frame;
    Vector scale{1, 1, 1};
    PropertyCollection properties;
    uint32_t word = 0;
    PString name;
    // For scripts alone, and not packed.
    InstanceID secondInstanceId = InstanceID::Null;
    PString secondText;
    uint32_t thirdWord = 0;

    // Everything but the data object's own id.
    void Assign(const EntityDesc& other);

    // These follow the entities that this one is made from. The first two answer -1 and 0 when there is no such thing.
    int32_t ResolveSmallID() const;
    DataID ResolveVisualDesc() const;
    // The nearer an entity, the more its properties count.
    void CollectProperties(PropertyCollection& out) const;

    // Its own. False when there is none of that id and type.
    template <class T>
    bool GetProperty(uint32_t id, T& out) const {
        const BaseProperty* const property = properties.Find(id);
        return property && property->Value().Get(out);
    }
    // False when the source has no name.
    bool GetSourceName(PString& out) const;

    static bool CopyFromEntity(DataID id, EntityDesc& out);
    // 0 when there is none.
    static DataID FindByName(const PString& name);
    static bool CopyFromNamed(const PString& name, EntityDesc& out) { return CopyFromEntity(FindByName(name), out); }

    uint32_t GetType() const override { return Type; }
    // What is as in a new entity is not packed, and reading leaves it as it is.
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override { Assign({}); }

private:
    uint32_t ComputePackFlags() const;
    // The entity that it is made from; null when it is none, or is among those that led here.
    RefHandle<EntityDesc> Source(std::vector<DataID>& path) const;
    // The one at the chain's end, which is made from something else. Null when there is none.
    RefHandle<EntityDesc> LastSource() const;
};
