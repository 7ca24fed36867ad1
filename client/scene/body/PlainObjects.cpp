/*
 * Updates the figures only while a world with a landscape is loaded, and makes objects whose
 * bodies come from one shared cache.
 */
#include "client/scene/body/PlainObjects.h"

#include "client/scene/body/SetupObject.h"
#include "client/scene/world/LoadedWorld.h"

void PlainObjects::Update() {
    const LoadedWorld* const world = LoadedWorld::Get();
    if (world && world->landscape) figures.Update(*world->landscape);
}

std::unique_ptr<IWorldObject> PlainObjects::CreateWorldObjectFromDesc(const EntityDesc& desc) {
    return SetupObject::Create(desc, &bodies);
}
