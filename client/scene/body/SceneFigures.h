#pragma once

// Things and people in scenes of the interface. Who has a behaviour table stands and breathes as it says.

#include "client/render/frame/SceneModel.h"
#include "client/scene/body/VisualObjectCache.h"

class SceneFigures final : public SceneModelMaker {
public:
    // Of a setup or a visual description.
    std::unique_ptr<SceneModel> CreateModel(DataID model, InstanceID instance) override;
    std::unique_ptr<SceneModel> CreateModel(const VisualDesc& looks, InstanceID instance);

private:
    VisualObjectCache bodies;
};
