#pragma once

// What this machine can draw with. The records are plain data: a test replaces them, and so meets every refusal and
// every fallback that another machine would bring.

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/graphics/GraphicsStates.h"
#include "platform/graphics/Pixels.h"

struct SDL_Window;

namespace platform {

class GraphicsDevice;

struct DisplayMode {
    uint32_t width = 0;
    uint32_t height = 0;
    PixelCode code = PixelCode::X8R8G8B8;
    uint32_t refreshRate = 0;  // 0: unknown
};

struct GraphicsCaps {
    uint32_t maxTextureWidth = 0;
    uint32_t maxTextureHeight = 0;
    uint32_t maxTextures = 0;
    uint32_t maxBlendStages = 0;
    uint32_t maxLights = 0;
    uint32_t maxClipPlanes = 0;
    uint32_t maxBlendMatrices = 0;
    uint32_t maxAnisotropy = 0;
    uint32_t vertexShaderVersion = 0;  // major in the high byte, minor in the low one
    uint32_t pixelShaderVersion = 0;
    uint32_t maxPresentInterval = 0;  // frames of the display that one picture can be made to last
    bool canPresentAtOnce = false;
    bool hasHardwareTransform = false;
    bool hasDotProduct3 = false;
    bool hasBumpEnvironment = false;
    bool hasColorWrite = false;
    bool hasSquareTexturesOnly = false;
    bool hasPowerOfTwoTexturesOnly = false;
    bool hasVolumeTextures = false;
    bool hasCubeTextures = false;
    bool hasMultisampleStretch = false;
    bool hasColorCursor = false;
    bool hasMinifyAnisotropic = false;
    bool hasMagnifyAnisotropic = false;
    bool hasMipLinear = false;
};

// How vertices are worked on. All ways draw the same here; a caller tries them in this order.
enum class VertexProcessing : uint8_t { PureHardware, Hardware, Software };

struct GraphicsAdapter {
    std::string description;
    std::string driver;
    std::string version;
    GraphicsCaps caps;
    DisplayMode desktop;
    std::vector<DisplayMode> modes;
    std::vector<PixelCode> textureCodes;
    std::vector<PixelCode> targetCodes;  // also those of back buffers
    std::vector<PixelCode> depthCodes;
    uint32_t maxSamples = 1;
    size_t videoMemory = 512u << 20;  // bytes that pictures and buffers may take
    // What the making of a device answers, by VertexProcessing, in place of making it.
    GraphicsResult refusals[3] = {};

    bool CanTexture(PixelCode code) const;
    bool CanTarget(PixelCode code) const;
    bool CanDepth(PixelCode code) const;
    // Whether a back buffer of one format can be shown on a display of another.
    bool CanShow(PixelCode display, PixelCode backBuffer) const;
};

// Looked up on the first call, which comes before the first device; empty where nothing can draw.
const std::vector<GraphicsAdapter>& GraphicsAdapters();
// For tests. An empty list is a machine without graphics; ForgetGraphicsAdapters goes back to the real one.
void SetGraphicsAdapters(std::vector<GraphicsAdapter> adapters);
void ForgetGraphicsAdapters();

struct PresentSettings {
    // One that OpenGL draws in. Null: pictures go nowhere but can be read back.
    SDL_Window* window = nullptr;
    uint32_t width = 0;  // of the back buffer, whatever size the window has
    uint32_t height = 0;
    PixelCode backBuffer = PixelCode::A8R8G8B8;
    PixelCode depth = PixelCode::D24S8;
    uint32_t samples = 1;
    uint32_t interval = 0;  // frames of the display that a picture lasts at least; 0: it may be replaced at once
};

GraphicsResult CreateGraphicsDevice(uint32_t adapter, VertexProcessing processing, const PresentSettings& settings,
                                    std::unique_ptr<GraphicsDevice>& out);

}  // namespace platform
