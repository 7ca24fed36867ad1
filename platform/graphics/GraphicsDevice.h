#pragma once

// The one road to the graphics hardware: states are told, then vertices are drawn with them.
//
// Every picture has row 0 on top, textures and render targets alike. Depth runs from 0 to 1. A pixel's centre lies on
// whole numbers: a corner placed on the centre of pixel 10 begins with pixel 10. Matrices are stored row by row and act
// on row vectors.
//
// Drawing happens in a back buffer of the device's own; Present shows it in the window, if there is one, and keeps a
// copy. One device lives at a time, on one thread.

#include <bit>
#include <concepts>
#include <memory>
#include <vector>

#include "platform/graphics/GraphicsAdapter.h"
#include "platform/graphics/GraphicsBuffer.h"
#include "platform/graphics/GraphicsImage.h"

namespace platform {

struct VertexElement {
    uint32_t input;  // the shader's register
    VertexType type;
};

struct Viewport {
    uint32_t x = 0;
    uint32_t y = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    float nearDepth = 0;
    float farDepth = 1;
};

struct GammaRamp {
    uint16_t red[256];
    uint16_t green[256];
    uint16_t blue[256];
};

// Counted since the device was made.
struct GraphicsStatistics {
    uint64_t draws = 0;
    uint64_t primitives = 0;
    uint64_t programsBuilt = 0;
};

class GraphicsDevice {
public:
    virtual ~GraphicsDevice() = default;

    // Ok; DeviceLost while the device cannot be had back; NotReset once Reset, or making a new one, may be tried.
    virtual GraphicsResult TestLevel() const = 0;
    // Everything in video memory is dead afterwards, and all states are as in a new device.
    virtual GraphicsResult Reset(const PresentSettings& settings) = 0;
    // Shows a part of the back buffer, or all, in a part of the window, or all. The back buffer stays as it is.
    // DeviceLost until the device is there again.
    virtual GraphicsResult Present(const PixelRect* from = nullptr, const PixelRect* to = nullptr) = 0;
    // The picture last presented, into a surface in memory of any colour format.
    virtual GraphicsResult ReadFrontBuffer(const GraphicsSurface& to) = 0;
    // Acts on what is shown, not on what is read back.
    virtual void SetGammaRamp(const GammaRamp& ramp) = 0;

    virtual GraphicsResult CreateImage(const ImageDescription& what, std::shared_ptr<GraphicsImage>& out) = 0;
    virtual GraphicsResult CreateBuffer(GraphicsBuffer::Kind kind, size_t bytes,
                                        std::unique_ptr<GraphicsBuffer>& out) = 0;
    virtual size_t FreeVideoMemory() const = 0;

    // Between surfaces of one format. No rectangle copies everything.
    virtual GraphicsResult CopyPixels(const GraphicsSurface& from, const PixelRect* rect, const GraphicsSurface& to,
                                      Point at = {}) = 0;
    // Every level of a picture in memory into its twin in video memory.
    virtual GraphicsResult UpdateImage(const GraphicsImage& from, GraphicsImage& to) = 0;

    virtual const GraphicsSurface& BackBuffer() const = 0;
    virtual const GraphicsSurface& DepthBuffer() const = 0;
    // An empty depth surface draws without one. The viewport becomes the whole target.
    virtual GraphicsResult SetRenderTarget(const GraphicsSurface& color, const GraphicsSurface& depth) = 0;
    virtual void SetViewport(const Viewport& viewport) = 0;
    // Fills the viewport; `color` is A8R8G8B8.
    virtual GraphicsResult Clear(uint32_t flags, uint32_t color, float depth, uint32_t stencil) = 0;
    virtual GraphicsResult BeginScene() = 0;
    virtual GraphicsResult EndScene() = 0;

    virtual void SetRenderState(RenderState state, uint32_t value) = 0;
    void SetRenderState(RenderState state, std::same_as<float> auto value) {
        SetRenderState(state, std::bit_cast<uint32_t>(value));
    }
    virtual void SetStageState(uint32_t stage, StageState state, uint32_t value) = 0;
    void SetStageState(uint32_t stage, StageState state, std::same_as<float> auto value) {
        SetStageState(stage, state, std::bit_cast<uint32_t>(value));
    }
    // Null samples opaque white. A texture that dies is no longer bound.
    virtual void SetTexture(uint32_t stage, GraphicsImage* texture) = 0;
    virtual void SetTransform(Transform which, const float (&matrix)[16]) = 0;
    virtual void SetMaterial(const GraphicsMaterial& material) = 0;
    virtual void SetLight(uint32_t index, const GraphicsLight& light) = 0;  // below MaxLights
    virtual void EnableLight(uint32_t index, bool enable) = 0;

    // A handle, 0 when the words are no shader. Vertex-shader handles are odd numbers.
    virtual uint32_t CreateVertexShader(const std::vector<VertexElement>& layout,
                                        const std::vector<uint32_t>& words) = 0;
    virtual void DeleteVertexShader(uint32_t handle) = 0;
    // An even number is a VertexFormat, drawn by fixed functions.
    virtual void SetVertexShader(uint32_t handleOrFormat) = 0;
    virtual uint32_t CreatePixelShader(const std::vector<uint32_t>& words) = 0;
    virtual void DeletePixelShader(uint32_t handle) = 0;
    virtual void SetPixelShader(uint32_t handle) = 0;  // 0: the texture stages
    // Registers of four floats each; what reaches over the last is refused.
    virtual GraphicsResult SetVertexConstants(uint32_t first, const void* data, uint32_t count) = 0;
    virtual GraphicsResult SetPixelConstants(uint32_t first, const void* data, uint32_t count) = 0;

    virtual void SetVertices(GraphicsBuffer* buffer, uint32_t stride) = 0;
    // `baseVertex` is added to every index.
    virtual void SetIndices(GraphicsBuffer* buffer, uint32_t baseVertex) = 0;
    virtual GraphicsResult Draw(Primitive type, uint32_t firstVertex, uint32_t primitives) = 0;
    virtual GraphicsResult DrawIndexed(Primitive type, uint32_t firstIndex, uint32_t primitives) = 0;

    virtual const GraphicsStatistics& Statistics() const = 0;
    // For tests: all that is in video memory dies, as when another program takes the display. TestLevel answers `level`
    // from now on, DeviceLost or NotReset.
    virtual void SimulateLoss(GraphicsResult level) = 0;
};

constexpr uint32_t VertexConstants = 96;
constexpr uint32_t PixelConstants = 8;

}  // namespace platform
