#pragma once

// The one object through which all drawing code reaches the graphics hardware. The base keeps what every device knows
// and draws nothing; D3DRenderDevice draws, NullRenderDevice serves tools.
//
// Exactly one device exists at a time. It is made, lost and made again while the resources that it gave out live on
// (DeviceResource.h).

#include <memory>
#include <vector>

#include "client/data/DataTypes.h"
#include "client/render/DisplaySettings.h"
#include "client/render/PixelFormat.h"
#include "client/render/Surface.h"
#include "core/PString.h"
#include "core/RefCounted.h"
#include "core/math/Matrix4.h"
#include "core/math/RGBAColor.h"
#include "platform/graphics/GraphicsStates.h"
#include "platform/win/Geometry.h"

class D3DRenderDevice;
class NullRenderDevice;
class RenderSurface;
class ShaderHandle;
class Texture;

// Named after what they ask of the hardware. Everything is off, and every limit 0, on a device that does not draw.
struct DeviceCapabilities {
    // 0: cannot be drawn with; 1: fixed functions; 2: with shaders.
    uint32_t level = 0;
    uint32_t maxTextureWidth = 0;
    uint32_t maxTextureHeight = 0;
    uint32_t maxTextures = 0;
    uint32_t maxBlendStages = 0;
    uint32_t maxLights = 0;
    uint32_t maxClipPlanes = 0;
    uint32_t maxBlendMatrices = 0;
    bool hardwareTransform = false;
    bool dotProduct3 = false;
    bool bumpEnvironment = false;
    bool colorWrite = false;
    bool squareTexturesOnly = false;
    bool anyTextureSize = false;
    bool volumeTextures = false;
    bool cubeTextures = false;
    bool multisampleStretch = false;
    bool hardwareCursor = false;
    bool cursor = false;
    bool vertexShaders = false;
    bool hardwareVertexShaders = false;
    bool hardwareVertexProcessing = false;
    bool pixelShaders = false;
    bool stencil = false;
    bool multisampling = false;
    bool renderTextures = false;
};

// The format that each kind of picture has on this device.
struct DeviceFormats {
    using Code = platform::PixelCode;
    Code display = Code::Unknown;
    Code backBuffer = Code::Unknown;
    Code depth = Code::Unknown;
    Code renderTexture = Code::Unknown;
    Code opaque = Code::Unknown;
    Code alpha = Code::Unknown;
    Code alphaOnly = Code::Unknown;
    Code opaque16 = Code::Unknown;
    Code alpha16 = Code::Unknown;
    Code alphaOnly16 = Code::Unknown;
    // Whether pictures take these formats when they are loaded.
    bool convertsPictures = true;
};

// What a draw belongs to: equal ids mean that nothing has moved in between.
struct DrawId {
    uint32_t frame = 0;
    const Matrix4* skin = nullptr;
    uint32_t skinCount = 0;

    friend bool operator==(const DrawId&, const DrawId&) = default;
};

struct ViewportRect {
    uint32_t x = 0;
    uint32_t y = 0;
    uint32_t width = 0;
    uint32_t height = 0;
};

class RenderDevice {
public:
    using ChangeCallback = void (*)();
    static constexpr uint32_t ClearTarget = 1;
    static constexpr uint32_t ClearStencil = 2;
    static constexpr uint32_t ClearDepth = 4;

    static RenderDevice* Get() { return current.get(); }
    // With the driver that is there. On failure both go.
    [[nodiscard]] static bool Create(const WindowSettings& window, const DeviceSettings& settings);
    // Another device in place of the current one. When it cannot be made the old settings come back into force, and
    // into the caller's records.
    [[nodiscard]] static bool Recreate(WindowSettings& window, DeviceSettings& settings);
    static bool RecoverLostDevice();
    static bool ReleaseAllResources();
    // Called after every change of the device, in this order.
    static void AddDeviceChangeCallback(ChangeCallback callback);
    static void RemoveDeviceChangeCallback(ChangeCallback callback);
    // Device and driver go.
    static void ReleaseFrameResources();

    RenderDevice() = default;
    RenderDevice(const RenderDevice&) = delete;
    RenderDevice& operator=(const RenderDevice&) = delete;
    virtual ~RenderDevice();

    [[nodiscard]] virtual bool Init(const WindowSettings& window, const DeviceSettings& settings);
    virtual void Shutdown();

    // Pictures in memory, and pictures on the device where there is one. `type` is that of the data object.
    static RefHandle<Surface> CreateSurface(uint32_t type = data_type::Surface);
    virtual RefHandle<Surface> CreateRenderSurface(uint32_t type = data_type::Surface) const {
        return CreateSurface(type);
    }
    RefHandle<Texture> CreateTexture(uint32_t type = data_type::Texture) const;
    virtual NullRenderDevice* AsNullDevice() { return nullptr; }
    virtual D3DRenderDevice* AsD3DDevice() { return nullptr; }

    virtual void BeginScene() {}
    virtual void EndScene() {}
    virtual bool ResetRenderState() { return true; }
    virtual bool IsTextureMemoryLow() const { return true; }
    virtual bool SetCursorImage(uint32_t /*hotX*/, uint32_t /*hotY*/, Surface& /*image*/) { return false; }
    virtual bool ShowCursor(bool /*show*/) { return false; }
    virtual void SetBrightness(float /*brightness*/, bool /*calibrates*/) {}

    virtual void SetFog(bool /*on*/, const RGBAColor& /*color*/, float /*start*/, float /*end*/) {}
    virtual void SetFogRange2(float /*start*/, float /*end*/) {}
    virtual void SetAmbientColor(const RGBAColor& /*color*/) {}
    virtual void SetStencilEnable(bool /*on*/) {}
    virtual void SetStencilFail(platform::StencilOperation /*operation*/) {}
    virtual void SetStencilZFail(platform::StencilOperation /*operation*/) {}
    virtual void SetStencilPass(platform::StencilOperation /*operation*/) {}
    virtual void SetStencilFunc(platform::Compare /*compare*/) {}
    virtual void SetStencilRef(uint32_t /*reference*/) {}
    virtual void SetStencilMask(uint32_t /*mask*/) {}
    virtual void SetStencilWriteMask(uint32_t /*mask*/) {}
    virtual void SetColorWriteEnable(uint32_t /*channels*/) {}
    virtual void SetFillMode(platform::FillMode /*mode*/) {}
    virtual void SetZBias(uint32_t /*bias*/) {}
    // What is drawn from now on comes as far to the front as `nearest`, and as far back as `farthest`: 0 to 1 as a
    // rule.
    virtual void SetDepthRange(float /*nearest*/, float /*farthest*/) {}
    virtual bool SetMultisample(bool /*on*/) { return false; }
    // How far a stage that bends (TextureOperation::BumpEnvironment) moves the coordinates of the next one.
    virtual void SetBumpScale(uint32_t /*stage*/, float /*scale*/) {}
    // Into how many pieces curved surfaces would be cut; no device here draws them.
    virtual void SetPatchSegments(float /*segments*/) {}
    virtual void SetProjectionMatrix(const Matrix4& /*matrix*/) {}
    virtual void SetViewMatrix(const Matrix4& /*matrix*/) {}
    virtual void SetWorldMatrix(const Matrix4& /*matrix*/) {}

    // No colour surface means the back buffer, no depth surface the one that belongs to it.
    virtual bool SetRenderTargets(Surface* /*color*/, Surface* /*depth*/) { return false; }
    // A depth surface that fits render textures; null when there is no memory.
    virtual RefHandle<Surface> CreateDepthSurface(uint32_t /*width*/, uint32_t /*height*/) { return {}; }
    // The texture's largest level, or again the back buffer.
    bool SetRenderTexture(Texture* texture, Surface* depth);
    virtual bool CopyRects(Surface& /*from*/, const platform::PixelRect* /*rects*/, uint32_t /*count*/, Surface& /*to*/,
                           const platform::Point* /*points*/) {
        return false;
    }
    // Copies a picture of the back buffer's format into the back buffer. The device keeps it until another comes or
    // this one has changed, so it may be shown in every frame.
    virtual bool ShowPicture(Surface& /*picture*/, platform::Point /*at*/) { return false; }
    virtual void Present() {}
    virtual void Clear(uint32_t /*flags*/, const RGBAColor& /*color*/, float /*depth*/) {}
    void SetColor4(const RGBAColor& color) { color4 = color; }
    const RGBAColor& Color4() const { return color4; }
    virtual void ClearLights() {}
    virtual void AddLight(const platform::GraphicsLight& /*light*/) {}

    // Null when there is no text or it is no shader.
    virtual std::unique_ptr<ShaderHandle> AssembleVertexShader(uint32_t /*format*/, const PString& /*text*/);
    virtual std::unique_ptr<ShaderHandle> CreateVertexShader(uint32_t /*format*/,
                                                             const std::vector<uint32_t>& /*words*/);
    virtual std::unique_ptr<ShaderHandle> AssemblePixelShader(const PString& /*text*/);
    virtual void DeleteVertexShader(uint32_t /*handle*/) {}
    virtual void SetVertexShader(uint32_t /*handleOrFormat*/) {}
    virtual void DeletePixelShader(uint32_t /*handle*/) {}
    virtual void SetPixelShader(uint32_t /*handle*/) {}
    // Registers of four floats each. False for a range that reaches over the last one.
    virtual bool SetVertexShaderConstant(uint32_t /*first*/, const void* /*data*/, uint32_t /*count*/) { return false; }
    virtual bool SetPixelShaderConstant(uint32_t /*first*/, const void* /*data*/, uint32_t /*count*/) { return false; }

    // Whether the device can be used.
    virtual bool TestCooperativeLevel() { return !isLost; }
    [[nodiscard]] virtual bool Reset(const WindowSettings& /*window*/) { return false; }
    // The picture shown last, of the back buffer's size; null when there is none.
    virtual RefHandle<Surface> CaptureFrontBuffer() { return {}; }
    virtual void SetViewport(uint32_t x, uint32_t y, uint32_t width, uint32_t height);
    const DrawId& SetCurrentDrawId(const DrawId& id) { return drawId = id; }
    const DrawId& CurrentDrawId() const { return drawId; }
    // Told by whoever draws into a texture: some layers of materials are for that alone, or not for it.
    void SetIntoTexture(bool on) { isIntoTexture = on; }
    bool IsIntoTexture() const { return isIntoTexture; }

    const WindowSettings& Window() const { return windowSettings; }
    const DeviceSettings& Settings() const { return deviceSettings; }
    const DeviceCapabilities& Capabilities() const { return capabilities; }
    const DeviceFormats& Formats() const { return formats; }
    const ViewportRect& Viewport() const { return viewport; }
    bool IsInScene() const { return isInScene; }
    bool IsLost() const { return isLost; }
    float ScreenAspect() const { return screenAspect; }
    uint32_t GetBackBufferWidth() const { return TargetSize(backBuffer).width; }
    uint32_t GetBackBufferHeight() const { return TargetSize(backBuffer).height; }

protected:
    ViewportRect TargetSize(const RefHandle<Surface>& target) const;

    WindowSettings windowSettings;
    DeviceSettings deviceSettings;
    DeviceCapabilities capabilities;
    DeviceFormats formats;
    ViewportRect viewport;
    bool isInScene = false;
    bool isLost = false;
    bool isIntoTexture = false;
    RefHandle<Surface> backBuffer;
    RefHandle<Surface> depthSurface;
    RefHandle<Surface> renderTarget;
    RefHandle<Surface> depthTarget;
    DrawId drawId;
    RGBAColor color4;
    float screenAspect = 4.0f / 3.0f;

private:
    static bool Make(const WindowSettings& window, const DeviceSettings& settings);
    static void Release();
    static void NotifyChange();

    static inline std::unique_ptr<RenderDevice> current;
};
