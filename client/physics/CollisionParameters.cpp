/*
 * Changes the settings of a collision test part by part: a part whose flag is not set is emptied,
 * then flagged, then given its value, while the list of objects goes without a flag.
 */
#include "client/physics/CollisionParameters.h"

#include "core/PackFields.h"

CollisionParameters::CollisionParameters() {
    weenieTypesA.Reset();
    passedNames.Reset();
}

EtherealPhysicsType& CollisionParameters::PhysicsTypes(Part part) {
    return part == OwnTypes ? ownTypes : part == PhysicsTypesB ? physicsTypesB : passedTypes;
}

bool CollisionParameters::SetPhysicsBit(Part part, uint32_t property, bool on) {
    EtherealPhysicsType& types = PhysicsTypes(part);
    // Asked before AddFlags, which would hide that the part is new. The flag stays set even when
    // SetBit refuses the property.
    if (!(flags & part)) types.mask = {};
    AddFlags(part);
    return types.SetBit(property, on);
}

bool CollisionParameters::AddObject(InstanceID id) {
    const auto add = [&](Part part, EtherealWeenieType& types) {
        if (!(flags & part)) {
            types = {};
            types.Reset();
        }
        AddFlags(part);
        return types.AddToFirst(id);
    };
    const bool isInA = add(WeenieTypesA, weenieTypesA);
    // The first result is kept apart, so that a failure there does not skip the second list.
    return add(PassedNames, passedNames) && isInA;
}

bool CollisionParameters::FindObject(InstanceID id, uint32_t& index) const {
    const InstanceID* const found = std::find(objects.begin(), objects.end(), id);
    // Without a match the index is the count, one past the last.
    index = static_cast<uint32_t>(found - objects.begin());
    return found != objects.end();
}

bool CollisionParameters::Serialize(PackCursor& cursor) {
    return PackFields(cursor, flags, physicsTypesB, passedTypes, weenieTypesA, passedNames, ownTypes, objects,
                      speedAhead, speedUp);
}
