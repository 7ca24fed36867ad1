#pragma once

// Shows a lamp for what has no body.

#include <vector>

#include "client/render/geometry/VertexBuffer.h"
#include "client/scene/body/BodyModels.h"

class StandInModels final : public BodyModels {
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
};
