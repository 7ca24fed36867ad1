#pragma once

// The device that draws, on the graphics layer of the platform, which tells the hardware only what has changed. (Its
// name is the one that the rest of the client knows it by; what lies below is the platform's affair.)
//
// Some switches follow from others and are never told by callers: blending from the two blend factors, the depth test
// from depth writes and compare, fog from what was asked for and whether there is any. At the end of every scene lights
// and bindings are forgotten: callers tell theirs anew each frame.

#include <optional>
#include <span>

#include "client/render/FormatChoice.h"
#include "client/render/RenderDevice.h"
#include "client/render/ShaderLights.h"
#include "platform/ImageFile.h"
#include "platform/graphics/GraphicsDevice.h"

class DeviceVertexBuffer;
class IndexBuffer;
class ShaderLibrary;
class Texture;
class VertexShader;

class D3DRenderDevice final : public RenderDevice {
public:
    D3DRenderDevice(uint32_t adapterNumber, ShaderLibrary& shaderLibrary)
        : adapter(adapterNumber), shaders(shaderLibrary) {
        ResetCachedState();
    }
    ~D3DRenderDevice() override { Shutdown(); }

    ShaderLibrary& Shaders() const { return shaders; }

    // For buffers, textures and whoever else draws. Null before Init and after Shutdown.
    platform::GraphicsDevice* Graphics() const { return graphics.get(); }

    bool Init(const WindowSettings& window, const DeviceSettings& settings) override;
    void Shutdown() override;
    RefHandle<Surface> CreateRenderSurface(uint32_t type = data_type::Surface) const override;
    D3DRenderDevice* AsD3DDevice() override { return this; }

    void BeginScene() override;
    void EndScene() override;
    bool ResetRenderState() override;
    bool IsTextureMemoryLow() const override;
    // A picture of 32 x 32 pixels; others are resampled. Answers whether it is the cursor now.
    bool SetCursorImage(uint32_t hotX, uint32_t hotY, Surface& image) override;
    bool ShowCursor(bool show) override;
    void SetBrightness(float brightness, bool calibrates) override;
    // From -0.2 to 1; 0 changes nothing.
    static platform::GammaRamp BrightnessRamp(float brightness);

    void SetFog(bool on, const RGBAColor& color, float start, float end) override;
    void SetFogRange2(float start, float end) override;
    void SetAmbientColor(const RGBAColor& color) override;
    void SetStencilEnable(bool on) override { Send(platform::RenderState::StencilEnable, on); }
    void SetStencilFail(platform::StencilOperation operation) override;
    void SetStencilZFail(platform::StencilOperation operation) override;
    void SetStencilPass(platform::StencilOperation operation) override;
    void SetStencilFunc(platform::Compare compare) override { Send(platform::RenderState::StencilCompare, compare); }
    void SetStencilRef(uint32_t reference) override { Send(platform::RenderState::StencilReference, reference); }
    void SetStencilMask(uint32_t mask) override { Send(platform::RenderState::StencilMask, mask); }
    void SetStencilWriteMask(uint32_t mask) override { Send(platform::RenderState::StencilWriteMask, mask); }
    void SetColorWriteEnable(uint32_t channels) override { Send(platform::RenderState::ColorWrite, channels); }
    void SetFillMode(platform::FillMode mode) override { Send(platform::RenderState::FillMode, mode); }
    void SetZBias(uint32_t bias) override { Send(platform::RenderState::DepthBias, bias); }
    void SetProjectionMatrix(const Matrix4& matrix) override { SetMatrix(platform::Transform::Projection, matrix); }
    void SetViewMatrix(const Matrix4& matrix) override { SetMatrix(platform::Transform::View, matrix); }
    void SetWorldMatrix(const Matrix4& matrix) override { SetMatrix(platform::Transform::World, matrix); }
    const Matrix4& GetMatrix(platform::Transform which) const { return matrices[static_cast<size_t>(which)].matrix; }

    bool SetRenderTargets(Surface* color, Surface* depth) override;
    bool ShowPicture(Surface& picture, platform::Point at) override;
    void Present() override;
    void Clear(uint32_t flags, const RGBAColor& color, float depth) override;
    void ClearLights() override;
    void AddLight(const platform::GraphicsLight& light) override;
    const std::vector<platform::GraphicsLight>& Lights() const { return lights; }
    LightCounts CountLights() const;

    std::unique_ptr<ShaderHandle> AssembleVertexShader(uint32_t format, const PString& text) override;
    std::unique_ptr<ShaderHandle> CreateVertexShader(uint32_t format, const std::vector<uint32_t>& words) override;
    std::unique_ptr<ShaderHandle> AssemblePixelShader(const PString& text) override;
    void DeleteVertexShader(uint32_t handle) override;
    void SetVertexShader(uint32_t handleOrFormat) override;
    void DeletePixelShader(uint32_t handle) override;
    void SetPixelShader(uint32_t handle) override;
    bool SetVertexShaderConstant(uint32_t first, const void* data, uint32_t count) override;
    bool SetPixelShaderConstant(uint32_t first, const void* data, uint32_t count) override;

    bool TestCooperativeLevel() override;
    bool Reset(const WindowSettings& window) override;
    RefHandle<Surface> CaptureFrontBuffer() override;
    void SetViewport(uint32_t x, uint32_t y, uint32_t width, uint32_t height) override;
    void SetDepthRange(float nearest, float farthest) override;

    void SetStreamSource(DeviceVertexBuffer* buffer);
    // `baseVertex` is added to every index as it stands on the device. False when the indices cannot be had.
    bool SetIndices(IndexBuffer& buffer, uint32_t baseVertex);
    bool Draw(platform::Primitive type, uint32_t first, uint32_t primitives);
    bool DrawIndexed(platform::Primitive type, uint32_t firstIndex, uint32_t primitives);

    // Texture stages. One without a texture is opaque white.
    void SetTexture(uint32_t stage, Texture* texture);
    void SetTextureAddress(uint32_t stage, platform::TextureAddress u, platform::TextureAddress v);
    // Where fixed functions take the coordinates from (coordinate_source), and the matrix that they go through, if any.
    void SetTextureCoordinates(uint32_t stage, uint32_t source, const Matrix4* matrix);
    void SetColorOp(uint32_t stage, platform::TextureOperation operation, uint32_t argument1, uint32_t argument2);
    void SetAlphaOp(uint32_t stage, platform::TextureOperation operation, uint32_t argument1, uint32_t argument2);
    void SetBumpScale(uint32_t stage, float scale) override;
    // What is asked for may be more than the hardware can, or less than the user wants.
    void SetTextureFilter(uint32_t stage, platform::TextureFilter minify, platform::TextureFilter magnify);

    // What other switches follow from.
    void SetSrcBlend(platform::BlendFactor factor);
    void SetDestBlend(platform::BlendFactor factor);
    void SetZWrite(bool on);
    void SetZFunc(platform::Compare compare);
    void SetFogEnable(bool on);
    bool SetMultisample(bool on) override;
    void SetCullMode(platform::CullMode mode) { Send(platform::RenderState::CullMode, mode); }
    // Pixels whose alpha is below the reference, 0 to 1, are left out.
    void SetAlphaTest(bool on, float reference);

    // How light meets a surface, beyond the matrices, the lights and the colour that the device has.
    struct LightingPass {
        bool isLit = false;
        bool hasHighlights = false;
        bool usesFactor = true;               // a texture stage asks for the device's colour
        bool takesDiffuseFromVertex = false;  // or ambient light; never both
        bool takesAmbientFromVertex = false;
        bool usesDirectionalLights = true;
        bool usesPointLights = true;
        RGBAColor diffuse, ambient, specular;  // of the surface, beside what the vertices bring
        float power = 0;
    };
    void SetupFixedFunctions(const LightingPass& pass);
    // Fills the constants of a linked shader. The matrices are those of the stages that have one, in order.
    void SetupVertexShader(const VertexShader& shader, const LightingPass& pass,
                           std::span<const Matrix4> textureMatrices);

    RefHandle<Surface> CreateDepthSurface(uint32_t width, uint32_t height) override;
    bool CopyRects(Surface& from, const platform::PixelRect* rects, uint32_t count, Surface& to,
                   const platform::Point* points) override;

    // Between the two, all that is drawn shrinks to nothing, as in a foggy scene with so many lights: what the driver
    // prepares for a first draw is there before a player waits for it.
    void BeginTrial(const LightCounts& counts);
    void EndTrial();

    // The next picture is not shown: a buffer that is about to grow could not take all of it.
    void SkipNextPresent() { skipsPresent = true; }
    uint32_t PresentCount() const { return presentCount; }

private:
    struct CachedMatrix {
        Matrix4 matrix;
        bool isDirty = true;
    };

    template <class Value>
    void Send(platform::RenderState state, Value value) {
        if (graphics) graphics->SetRenderState(state, static_cast<uint32_t>(value));
    }
    template <class Value>
    void Send(uint32_t stage, platform::StageState state, Value value) {
        if (graphics) graphics->SetStageState(stage, state, static_cast<uint32_t>(value));
    }
    void SetMatrix(platform::Transform which, const Matrix4& matrix);

    bool Refuse(const Refusal& refusal);
    void ReadCaps(const platform::GraphicsCaps& caps);
    void ChooseLevel();
    platform::GraphicsResult CreateGraphics(const platform::PresentSettings& present);
    bool WrapTargets();
    // For pictures of the window, which cannot be taken from outside.
    bool TakePicture(platform::Picture& out);
    void SendInitialStates();
    void ResetCachedState();
    void LoadFogConstants();
    void SendLights(const LightingPass& pass);
    void SendFogColor();

    const uint32_t adapter;
    float nearestDepth = 0, farthestDepth = 1;
    ShaderLibrary& shaders;
    std::unique_ptr<platform::GraphicsDevice> graphics;
    platform::PresentSettings presentSettings;
    size_t initialMemory = 0;

    CachedMatrix matrices[3];  // world, view, projection
    std::vector<platform::GraphicsLight> lights;
    bool lightsChanged = true;
    ShaderLights shaderLights;
    struct Trial {
        std::vector<platform::GraphicsLight> lights;
        Matrix4 world;
        bool fogIsOn;
    };
    std::optional<Trial> trial;                       // what stood before it
    bool lastDirectional = false, lastPoint = false;  // kinds of light in the last pass
    RGBAColor lastTint;                               // of their colours
    RGBAColor ambientColor{0.1f, 0.2f, 0.3f, 1.0f};

    platform::BlendFactor sourceBlend, destinationBlend;
    bool zWrite;
    platform::Compare zFunc;
    bool fogIsOn = false;
    bool fogRequest = false;
    uint32_t fogColor = 0;
    float fogStart = 0, fogEnd = 1, fogStart2 = 0, fogEnd2 = 1;

    RefHandle<Surface> shownPicture;
    platform::GraphicsSurface shownCopy;  // of it, on the device
    platform::DrawHandle cursor;
    bool skipsPresent = false;
    uint32_t presentCount = 0;
};
