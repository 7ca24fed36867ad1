#pragma once

// At whom a missile flies, and where he will be met.

#include "core/InstanceID.h"
#include "core/PresentMembers.h"
#include "core/math/Position.h"

struct MissileTarget {
    InstanceID object = InstanceID::Null;
    Position aim;
    Vector velocity;
    uint32_t isValid = 0;

    // A place or speed that is no number is refused.
    bool Serialize(PackCursor& cursor) {
        return PackMembers(cursor, *this) && aim.frame.origin.IsFinite() && velocity.IsFinite();
    }

    template <class Each>
    static void Members(Each each) {
        each("object", Always, &MissileTarget::object);
        each("aim", Always, &MissileTarget::aim);
        each("velocity", Always, &MissileTarget::velocity);
        each("is_valid", Always, &MissileTarget::isValid);
    }
};
