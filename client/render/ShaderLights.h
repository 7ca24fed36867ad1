#pragma once

// The lights of a scene as vertex shaders take them: in the eye's axes. They are worked out once for all draws between
// two changes.

#include <vector>

#include "core/math/Matrix4.h"
#include "fragment/FragmentLibrary.h"
#include "platform/graphics/GraphicsStates.h"

struct ShaderLight {
    float direction[4] = {};  // towards a directional light
    float halfway[4] = {};    // between that and the eye
    float diffuse[4] = {};
    float specular[4] = {};
    float origin[4] = {};       // of a point light
    float attenuation[4] = {};  // by 1, the distance and its square; then how far it reaches
};

class ShaderLights {
public:
    // Null for a light that is not there.
    const ShaderLight* Directional(uint32_t index) const { return At(directional, index); }
    const ShaderLight* Point(uint32_t index) const { return At(points, index); }

    void Forget() { isValid = false; }
    void Update(const std::vector<platform::GraphicsLight>& lights, const Matrix4& view);

private:
    static const ShaderLight* At(const std::vector<ShaderLight>& lights, uint32_t index) {
        return index < lights.size() ? &lights[index] : nullptr;
    }

    bool isValid = false;
    std::vector<ShaderLight> directional, points;
};
