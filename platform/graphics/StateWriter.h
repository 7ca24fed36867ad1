#pragma once

// Render states that the hardware has switches for, and which part of the work a change of each state touches.

#include <cstddef>
#include <cstdint>

#include "platform/graphics/GraphicsStates.h"

namespace platform {

// What has to be done again before the next draw.
enum Touched : uint32_t {
    TouchedDepth = 1 << 0,
    TouchedStencil = 1 << 1,
    TouchedBlend = 1 << 2,
    TouchedRaster = 1 << 3,
    TouchedColorWrite = 1 << 4,
    TouchedProgram = 1 << 5,     // another program may be needed
    TouchedFixedBlock = 1 << 6,  // data of the fixed functions
    TouchedPixelBlock = 1 << 7,  // data of all programs
    TouchedConstants = 1 << 8,   // of assembled vertex shaders
    TouchedTextures = 1 << 9,    // textures and how they are sampled
    TouchedAll = (1 << 10) - 1,
};

uint32_t TouchedBy(RenderState state);
uint32_t TouchedBy(StageState state);

// The states of a new device.
void WriteDefaults(uint32_t* renderStates, uint32_t (*stageStates)[static_cast<size_t>(StageState::Count)]);

// Tells the hardware the groups that are named in `touched`. `states` are those of the device, by RenderState.
void WriteStates(const uint32_t* states, uint32_t touched);

}  // namespace platform
