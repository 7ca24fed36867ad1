#pragma once

// Transforms, material and lights, as they are told to the device, and their way into the block that programs read.

#include <cstddef>

#include "platform/graphics/ShaderBlocks.h"

namespace platform {

class FixedFunctions {
public:
    FixedFunctions();

    void SetTransform(Transform which, const float (&matrix)[16]);
    void SetMaterial(const GraphicsMaterial& newMaterial) { material = newMaterial; }
    void SetLight(uint32_t index, const GraphicsLight& light) { lights[index] = light; }
    void EnableLight(uint32_t index, bool enable) { isEnabled[index] = enable; }

    // `states` are those of the device, by RenderState.
    void Write(const uint32_t* states, FixedBlock& out) const;

private:
    void WriteLight(const GraphicsLight& light, FixedBlock::Light& out) const;

    float transforms[static_cast<size_t>(Transform::Count)][16];
    GraphicsMaterial material;
    GraphicsLight lights[MaxLights];
    bool isEnabled[MaxLights] = {};
};

// An A8R8G8B8 colour as red, green, blue and alpha from 0 to 1.
void UnpackColor(uint32_t color, float (&out)[4]);

}  // namespace platform
