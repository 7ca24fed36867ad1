#pragma once

// With what messages about one object begin: which object, which of all that had its id, and where the message stands
// among those about it. As a handler's parameter it is a field like others; GlueMessageRouter::Resolve finds the
// object.

#include "core/InstanceID.h"
#include "core/PackFields.h"

struct GlueMessageHeader {
    InstanceID id = InstanceID::Null;
    uint16_t instanceStamp = 0;
    uint16_t updateSequence = 0;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, id, instanceStamp, updateSequence); }
};
