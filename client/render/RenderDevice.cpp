/*
 * Makes, replaces and releases the one current device, and holds the behaviour that devices share.
 * Create and Recreate both go through Make, which asks the driver for a device and tells the
 * driver's host once it is ready. Release runs the other way: host first, then the resources, then
 * the device itself. Callbacks registered here hear of a replaced device or of released resources,
 * but not of the first creation.
 */
#include "client/render/RenderDevice.h"

#include <algorithm>

#include "client/render/DeviceResource.h"
#include "client/render/Font.h"
#include "client/render/GraphicsOptions.h"
#include "client/render/RenderDriver.h"
#include "client/render/ShaderHandle.h"
#include "client/render/Surface.h"
#include "client/render/Texture.h"
#include "core/DynArray.h"
#include "core/config/OptionTable.h"
#include "core/config/PreferencesFile.h"

namespace {

DynArray<RenderDevice::ChangeCallback>& ChangeCallbacks() {
    // Built on first use, so a callback can be registered even while other files' static objects
    // are still being constructed.
    static DynArray<RenderDevice::ChangeCallback> callbacks;
    return callbacks;
}

}  // namespace

// --- the one device -------------------------------------------------------------------------------------------------

bool RenderDevice::Make(const WindowSettings& window, const DeviceSettings& settings) {
    RenderDriver* driver = RenderDriver::Get();
    if (!driver) return false;
    // Becomes current before Init runs, so code called from there already finds it through Get. A
    // failed Init takes it away again.
    current = driver->CreateDevice();
    if (!current->Init(window, settings)) {
        current.reset();
        return false;
    }
    current->ResetRenderState();
    current->SetViewport(0, 0, window.width, window.height);
    driver->Host().OnDeviceMade();
    return true;
}

void RenderDevice::Release() {
    if (!current) return;
    if (RenderDriver* driver = RenderDriver::Get()) driver->Host().OnDeviceGoing();
    // Resources let go of their device objects while the device still exists; after the reset
    // there would be none to return them to.
    DeviceResourceList::ReleaseAll();
    current.reset();
}

// The round runs over a copy: a callback removed during it may still be called once more, and one
// added waits for the next change.
void RenderDevice::NotifyChange() {
    const DynArray<ChangeCallback> callbacks = ChangeCallbacks();  // one may take itself out
    for (const ChangeCallback callback : callbacks)
        callback();
}

bool RenderDevice::Create(const WindowSettings& window, const DeviceSettings& settings) {
    graphics_options::Register();
    if (!Make(window, settings)) {
        RenderDriver::Destroy();
        return false;
    }
    ReleaseFontCache();
    return true;
}

bool RenderDevice::Recreate(WindowSettings& window, DeviceSettings& settings) {
    if (!RenderDriver::Get()) return false;
    // Copied before Release destroys the device that holds them. Without a device the caller's own
    // settings serve as the fallback, so the second attempt repeats the first.
    const WindowSettings oldWindow = current ? current->windowSettings : window;
    const DeviceSettings oldSettings = current ? current->deviceSettings : settings;
    Release();
    if (!Make(window, settings)) {
        // If this fails too, there is no current device and no callback runs. The caller's records
        // stay as they were and the driver remains, so another attempt is possible.
        if (!Make(oldWindow, oldSettings)) return false;
        window = oldWindow;
        settings = oldSettings;
    }
    NotifyChange();
    return true;
}

bool RenderDevice::RecoverLostDevice() {
    if (!current) return false;
    // Local copies, because Recreate destroys the device they come from and may write to what it
    // is given.
    WindowSettings window = current->windowSettings;
    DeviceSettings settings = current->deviceSettings;
    return Recreate(window, settings);
}

bool RenderDevice::ReleaseAllResources() {
    if (!RenderDriver::Get()) return false;
    // The device itself stays. The callbacks run afterwards, as they do when it is replaced.
    DeviceResourceList::ReleaseAll();
    NotifyChange();
    return true;
}

void RenderDevice::AddDeviceChangeCallback(ChangeCallback callback) {
    ChangeCallbacks().AddUnique(callback);
}

void RenderDevice::RemoveDeviceChangeCallback(ChangeCallback callback) {
    ChangeCallbacks().RemoveValue(callback);
}

void RenderDevice::ReleaseFrameResources() {
    ReleaseFontCache();
    // Must come before the driver is destroyed, since Release reaches the host through it.
    Release();
    RenderDriver::Destroy();
}

// --- what every device does -----------------------------------------------------------------------------------------

RenderDevice::~RenderDevice() = default;

bool RenderDevice::Init(const WindowSettings& window, const DeviceSettings& settings) {
    windowSettings = window;
    deviceSettings = settings;
    const PreferencesFile* file = PreferencesFile::GetInstance();
    if (!file) return true;
    // Entries in the preferences win over the settings passed in; a missing one leaves the flag
    // alone. Nonzero numbers count as true.
    const auto read = [file](const OptionRow& row, bool& flag) {
        uint32_t value;
        if (file->GetUInt(row, value)) flag = value != 0;
    };
    read(OptionNamed("StencilBuffer"), deviceSettings.wantsStencil);
    read(OptionNamed("SoftwareVertexProcessing"), deviceSettings.wantsSoftwareVertexShaders);
    read(OptionNamed("FixedFunctionPipeline"), deviceSettings.refusesVertexShaders);
    read(OptionNamed("PureDevice"), deviceSettings.allowsPureDevice);
    (void)file->GetUInt(OptionNamed("CursorMode"), deviceSettings.cursorMode);
    return true;
}

void RenderDevice::Shutdown() {
    backBuffer = depthSurface = renderTarget = depthTarget = {};
    isInScene = isLost = false;
}

RefHandle<Surface> RenderDevice::CreateSurface(uint32_t type) {
    return MakeRef<Surface>(type);
}

RefHandle<Texture> RenderDevice::CreateTexture(uint32_t type) const {
    return MakeRef<Texture>(type);
}

bool RenderDevice::SetRenderTexture(Texture* texture, Surface* depth) {
    // Without a texture the depth argument is ignored, and both targets go back to the defaults.
    if (!texture) return SetRenderTargets(nullptr, nullptr);
    const RefHandle<Surface> surface = texture->GetLevelSurface(0);
    return surface && SetRenderTargets(surface.Get(), depth);
}

ViewportRect RenderDevice::TargetSize(const RefHandle<Surface>& target) const {
    if (!target) return {0, 0, windowSettings.width, windowSettings.height};
    return {0, 0, target->Width(), target->Height()};
}

// Cuts the rectangle to the current target, which must be at least one pixel wide and high. On a
// target 800 wide, x 700 with width 200 becomes width 100, and x 900 becomes 799 with at most one
// column.
void RenderDevice::SetViewport(uint32_t x, uint32_t y, uint32_t width, uint32_t height) {
    const ViewportRect target = TargetSize(renderTarget);
    viewport.x = std::min(x, target.width - 1);
    viewport.y = std::min(y, target.height - 1);
    viewport.width = std::min(width, target.width - viewport.x);
    viewport.height = std::min(height, target.height - viewport.y);
}

// The base has no shaders, so it answers null just as for text that cannot be assembled; callers
// need only one check.
std::unique_ptr<ShaderHandle> RenderDevice::AssembleVertexShader(uint32_t, const PString&) {
    return nullptr;
}
std::unique_ptr<ShaderHandle> RenderDevice::CreateVertexShader(uint32_t, const std::vector<uint32_t>&) {
    return nullptr;
}
std::unique_ptr<ShaderHandle> RenderDevice::AssemblePixelShader(const PString&) {
    return nullptr;
}
