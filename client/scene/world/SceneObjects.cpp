/*
 * Makes world objects by handing their description on to SetupObject.
 */
#include "client/scene/world/SceneObjects.h"

#include "client/scene/world/SetupObject.h"

std::unique_ptr<IWorldObject> SceneObjects::CreateWorldObjectFromDesc(const EntityDesc& desc) {
    return SetupObject::Create(desc);
}
