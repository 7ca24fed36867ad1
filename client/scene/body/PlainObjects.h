#pragma once

// Makes what stands in the land and in its rooms, and keeps the people and beasts who live there. It knows none of the
// objects that a server tells of.

#include "client/scene/body/StandingFigures.h"
#include "client/scene/body/VisualObjectCache.h"
#include "client/scene/world/SceneObjects.h"
#include "client/scene/world/WorldMakers.h"

class PlainObjects : public SceneObjects {
public:
    void Update() override;
    void Reset() override { figures.Clear(); }
    std::unique_ptr<IWorldObject> CreateWorldObjectFromDesc(const EntityDesc& desc) override;

    VisualObjectCache bodies;

private:
    StandingFigures figures{bodies};
};

// Of a world without a game.
class PlainMakers : public WorldMakers {
public:
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink*) override {
        return std::make_unique<PlainObjects>();
    }
};
