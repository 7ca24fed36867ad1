#pragma once

// Makes what stands in the land and in its rooms, and keeps the people and beasts who live there. It knows none of the
// objects that a server tells of.

#include "client/objects/world/IObjectRegister.h"
#include "client/objects/world/StandingFigures.h"
#include "client/scene/body/SceneBodies.h"
#include "client/scene/world/WorldMakers.h"

class PlainObjects : public SceneBodies, public IObjectRegister {
public:
    PlainObjects();

    void Update() override;
    void Reset() override { figures.Clear(); }
    std::unique_ptr<IWorldObject> CreateWorldObjectFromDesc(const EntityDesc& desc) override;
    VisualObjectCache* Bodies() override { return &bodies; }

private:
    StandingFigures figures{*this};
};

// Of a world without a game.
class PlainMakers : public WorldMakers {
public:
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink*) override {
        return std::make_unique<PlainObjects>();
    }
};
