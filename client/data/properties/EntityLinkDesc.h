#pragma once

// How two entities belong together.

#include <array>

#include "client/data/properties/PropertyCollection.h"
#include "core/InstanceID.h"
#include "core/PackFields.h"

struct EntityLinkDesc {
    struct End {
        InstanceID id = InstanceID::Null;
        uint32_t third = 0;
        uint32_t fourth = 0;

        bool Serialize(PackCursor& cursor) { return PackFields(cursor, id, third, fourth); }
    };

    PString name;
    End first;
    End second;
    PropertyCollection properties;

    // Null for an id that is at neither end.
    InstanceID OtherEnd(InstanceID id) const {
        return id == first.id ? second.id : id == second.id ? first.id : InstanceID::Null;
    }
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, name, first, second, properties); }
};

// What a link asks of those whom it joins.
struct LinkRequirements {
    std::array<uint32_t, 5> words{};

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, words); }
};
