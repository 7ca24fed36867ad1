#pragma once

// For scenes whose objects the register knows.

#include "client/objects/ObjectMaintainer.h"
#include "client/scene/world/WorldMakers.h"

class ObjectMakers final : public WorldMakers {
public:
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink*) override {
        return std::make_unique<ObjectMaintainer>();
    }
};
