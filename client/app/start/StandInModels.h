#pragma once

// Shows things as they stand, without moving their parts, and a lamp for what has no setup.

#include <vector>

#include "client/render/frame/SceneModel.h"
#include "client/render/geometry/VertexBuffer.h"

class StandInModels final : public SceneModelMaker {
public:
    std::unique_ptr<SceneModel> CreateModel(DataID model, InstanceID instance) override;

private:
    // A surface turned about the upright axis.
    struct Turned {
        VertexBuffer vertices;
        IndexBuffer indices;
        RefHandle<Material> material;
        std::vector<Vector> places = {{}};
    };
    class Lamp;
    class Thing;
};
