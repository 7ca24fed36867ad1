/*
 * Ties the scene to world objects: bodies get their controllers from WorldObject, figures are
 * updated only while a landscape is loaded, and descriptions become static objects without an id.
 */
#include "client/objects/world/PlainObjects.h"

#include "client/objects/world/WorldObject.h"
#include "client/scene/world/LoadedWorld.h"

PlainObjects::PlainObjects() {
    bodies.surroundings.makeController = WorldObject::MakeController;
}

void PlainObjects::Update() {
    const LoadedWorld* const world = LoadedWorld::Get();
    if (world && world->landscape) figures.Update(*world->landscape);
}

std::unique_ptr<IWorldObject> PlainObjects::CreateWorldObjectFromDesc(const EntityDesc& desc) {
    return WorldObject::CreateFromEntity(this, desc, InstanceID::Null, false, false);
}
