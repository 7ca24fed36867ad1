#pragma once

// What a collision test considers, as scripts put it together. Flags tell which parts were set; the first change to a
// part that was not begins it anew.

#include "client/physics/EtherealTypes.h"

class CollisionParameters : public PackObj {
public:
    enum Part : uint32_t {
        PassedTypes = 0x01,
        PassedNames = 0x02,
        PhysicsTypesB = 0x04,
        WeenieTypesA = 0x08,
        OwnTypes = 0x10,
    };

    CollisionParameters();

    uint32_t flags = 0;
    EtherealPhysicsType ownTypes;
    // Whom it passes through: everybody of these types but those in the second list of the names, and whoever stands in
    // their first one.
    EtherealPhysicsType passedTypes;
    EtherealWeenieType passedNames;
    EtherealPhysicsType physicsTypesB;  // nothing heeds it, nor the weenie types A
    EtherealWeenieType weenieTypesA;
    EtherealWeenieType::List objects;
    // The fastest that it moves by itself.
    float speedAhead = 0;
    float speedUp = 0;

    void AddFlags(uint32_t bits) { flags |= bits; }
    // `part` is one of the physics types. False when no property names the kind.
    bool SetPhysicsBit(Part part, uint32_t property, bool on);
    // To both weenie types.
    bool AddObject(InstanceID id);

    bool FindObject(InstanceID id, uint32_t& index) const;
    bool HasObject(InstanceID id) const {
        uint32_t index;
        return FindObject(id, index);
    }
    bool AddObjectToList(InstanceID id) { return HasObject(id) || objects.Add(id); }
    // The last one takes its place.
    bool RemoveObjectFromList(InstanceID id) { return objects.RemoveValue(id), true; }

    bool Serialize(PackCursor& cursor) override;

private:
    EtherealPhysicsType& PhysicsTypes(Part part);
};
