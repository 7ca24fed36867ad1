#pragma once

// Entities that belong together, and links between them.

#include <array>

#include "client/data/properties/EntityDesc.h"

struct EntityLinkDesc {
    struct End {
        InstanceID id = InstanceID::Null;
        uint32_t third = 0;
        uint32_t fourth = 0;

        bool Serialize(PackCursor& cursor);
    };

    PString name;
    End first;
    End second;
    PropertyCollection properties;

    // Null for an id that is at neither end.
    InstanceID OtherEnd(InstanceID id) const {
        return id == first.id ? second.id : id == second.id ? first.id : InstanceID::Null;
    }
    bool Serialize(PackCursor& cursor);
};

// What a link asks of those whom it joins.
struct LinkRequirements {
    std::array<uint32_t, 5> words{};

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, words); }
};

class EntityGroupDesc : public DataObject {
public:
    static constexpr uint32_t Type = data_type::EntityGroupDesc;

    std::vector<EntityDesc> entities;
    std::vector<EntityLinkDesc> links;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;
};
