#pragma once

// The game's objects, as the scene sees them: who makes them, and who knows them all. What is here makes nothing,
// and knows nobody.

#include <functional>
#include <memory>

#include "client/data/properties/EntityDesc.h"
#include "client/scene/world/IWorldObject.h"

// Hears of the object that the camera follows.
class CameraTargetSink {
public:
    virtual ~CameraTargetSink() = default;

    virtual void OnTargetMoved(float /*seconds*/) {}
    virtual void PlaceTargetAt(IWorldObject& /*object*/, const Position& /*place*/) {}
    // Something has happened to a thing, or all around the followed one, which Null stands for: the camera shakes,
    // looks there, or whatever the settings say.
    virtual void ShowEvent(DataID /*settings*/, float /*scale*/, InstanceID /*source*/) {}
};

class SceneObjects {
public:
    virtual ~SceneObjects() = default;

    // Once a frame: who comes and who goes.
    virtual void Update() {}
    // Right after that: whoever is there goes on in time.
    virtual void Step() {}
    // All objects go that the server told of.
    virtual void Reset() {}

    // Null when nothing can be made of it.
    virtual std::unique_ptr<IWorldObject> CreateWorldObjectFromDesc(const EntityDesc& /*desc*/) { return nullptr; }
    virtual IWorldObject* GetWorldObject(InstanceID /*id*/) { return nullptr; }
    // The cell is loaded now: those that have waited for it try to enter.
    virtual void ReleaseWaitingObjects(uint32_t /*cellId*/) {}
    // Tells each object that is heard around it: the sound's key, and where.
    virtual void CollectSoundEmitters(const std::function<void(uint32_t key, const Position& place)>& /*tell*/) {}
};
