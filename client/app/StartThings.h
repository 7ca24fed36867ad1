#pragma once

// What was put on the land that the first screen looks out over. Each thing is drawn as it stands in the texts of the
// land; nothing moves yet, and nothing grows by itself.

#include <vector>

#include "client/render/meshes/Mesh.h"
#include "client/scene/land/LandBlock.h"
#include "core/math/Position.h"

class StartThings {
public:
    // As far as their shapes can be had.
    void AddThingsOf(const LandBlock& block);
    void Draw(RenderFrame& picture);

private:
    struct Thing {
        RefHandle<Mesh> mesh;
        Position place;
        Matrix4 matrix;  // in its own block
        float size;
    };

    std::vector<Thing> things;
};
