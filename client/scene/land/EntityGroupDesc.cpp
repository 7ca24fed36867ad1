/*
 * Packs, copies and clears a group of entities with their links, and passes on the dependencies
 * that the entities report.
 */
#include "client/scene/land/EntityGroupDesc.h"

#include "core/PackFields.h"

static const DataClass entityGroupDesc(EntityGroupDesc::Type, NewDataObject<EntityGroupDesc>);

bool EntityGroupDesc::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, entities, links);
}

void EntityGroupDesc::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    for (const EntityDesc& each : entities)
        each.CollectDependencies(requestKind, out);
}

bool EntityGroupDesc::CopyTo(DataObject& target) const {
    // The cast is not checked, so the target must be an EntityGroupDesc. Its former lists are
    // replaced; the base class's part is not copied here.
    auto& copy = static_cast<EntityGroupDesc&>(target);
    copy.entities = entities;
    copy.links = links;
    return true;
}

void EntityGroupDesc::Reset() {
    entities.clear();
    links.clear();
}
