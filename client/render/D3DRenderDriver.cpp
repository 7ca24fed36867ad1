/*
 * Chooses the graphics adapter at startup, loads the shaders and makes devices for that adapter.
 * Init runs in a fixed order, since the display modes are read from the chosen adapter's entry.
 * The choice is kept as an index into the platform's list of adapters, which CreateDevice hands to
 * each device.
 */
#include "client/render/D3DRenderDriver.h"

#include "client/render/D3DRenderDevice.h"
#include "client/services/ResourceStrings.h"
#include "core/config/OptionTable.h"
#include "core/config/PreferencesFile.h"

namespace {

constexpr uint16_t NoGraphicsMessage = 105;

// The least that a device can be made with.
bool IsEnough(const platform::GraphicsCaps& caps) {
    // At least four lights leave three beside light 0, which the device fills with the ambient
    // colour.
    return caps.hasHardwareTransform && caps.maxTextureWidth >= 1024 && caps.maxTextureHeight >= 1024 &&
           caps.maxTextures > 1 && caps.maxBlendStages > 3 && caps.maxLights > 3;
}

}  // namespace

bool D3DRenderDriver::Init() {
    if (!RegisterPreferenceListeners()) return false;
    // SelectAdapter would fail on an empty list as well, but without telling the user why.
    if (platform::GraphicsAdapters().empty()) {
        ShowErrorMessage(NoGraphicsMessage);
        return false;
    }
    if (!shaders.Load() || !SelectAdapter()) return false;
    EnumDisplayModes();
    return true;
}

void D3DRenderDriver::Shutdown() {
    shaders.Clear();
    RenderDriver::Shutdown();
}

bool D3DRenderDriver::SelectAdapter() {
    constexpr uint32_t none = 0xFFFFFFFF;
    const PreferencesFile* const file = PreferencesFile::GetInstance();
    const uint32_t preferred = file ? file->ReadUInt(OptionNamed("Adapter")) : none;

    const std::vector<platform::GraphicsAdapter>& adapters = platform::GraphicsAdapters();
    uint32_t chosen = none;
    for (uint32_t i = 0; i < adapters.size(); i++) {
        // The first adapter that will do is taken, and the preferred one replaces it if the loop
        // meets it. With 1 and 2 good enough, a preference of 2 gives 2, and one of 0 or 7 gives
        // 1.
        if (IsEnough(adapters[i].caps) && (chosen == none || i == preferred)) chosen = i;
    }
    if (chosen == none) return false;
    adapter = chosen;
    return true;
}

void D3DRenderDriver::EnumDisplayModes() {
    displayModes = platform::GraphicsAdapters()[adapter].modes;
}

std::unique_ptr<RenderDevice> D3DRenderDriver::CreateDevice() {
    return std::make_unique<D3DRenderDevice>(adapter, shaders);
}

PString D3DRenderDriver::WriteDxDiagReport() {
    if (!reportsAreOn) return {};
    PString report;
    for (const platform::GraphicsAdapter& each : platform::GraphicsAdapters()) {
        report.AppendFormat("Adapter: %s\nDriver: %s %s\nDesktop: %ux%u\nVideo memory: %I64u\n", each.description,
                            each.driver, each.version, each.desktop.width, each.desktop.height, each.videoMemory);
        const platform::GraphicsCaps& caps = each.caps;
        report.AppendFormat(
            "Textures: %ux%u, %u at once, %u blend stages\nLights: %u\nShaders: vertex %04x, pixel %04x\n",
            caps.maxTextureWidth, caps.maxTextureHeight, caps.maxTextures, caps.maxBlendStages, caps.maxLights,
            caps.vertexShaderVersion, caps.pixelShaderVersion);
    }
    return report;
}
