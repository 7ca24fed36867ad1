#pragma once

// For scenes whose objects the register knows, and a player in them without a server.

#include "client/data/FetchData.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/world/WorldMakers.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

class ObjectMakers : public WorldMakers {
public:
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink* follower) override {
        return std::make_unique<ObjectMaintainer>(follower);
    }
};

// An object of the client's own that is the player's. Null when there is no such figure.
inline WorldObject* MakeLocalPlayer() {
    ObjectMaintainer& objects = *ObjectMaintainer::Get();
    WorldObject* const made = objects.CreateLocalObject(MapDataID(single::Traveller, id_map::Singles), 0);
    if (!made) return nullptr;
    made->ApplyPhysicsDescFlags({});
    objects.SetPlayerID(made->GetID());
    return made;
}
