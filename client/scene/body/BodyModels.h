#pragma once

// Bodies in the scenes of the interface: somebody who shows himself before the game, a thing that one looks at closely.

#include "client/render/frame/SceneModel.h"
#include "client/scene/body/VisualObjectCache.h"

class BodyModels : public SceneModelMaker {
public:
    // Of a setup or a visual description.
    std::unique_ptr<SceneModel> CreateModel(DataID model, InstanceID instance) override;

private:
    VisualObjectCache bodies;
};
