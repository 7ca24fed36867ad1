/*
 * A data object that keeps two lists, entities and the links between them, which are packed,
 * copied and cleared together so that they stay in step.
 */
#pragma once

// Entities that belong together, and links between them.

#include "client/data/properties/EntityDesc.h"
#include "client/data/properties/EntityLinkDesc.h"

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
