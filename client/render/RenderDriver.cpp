/*
 * Makes the one driver and turns changed options into work for the device and the host. Create()
 * picks a driver by kind and calls Init(), which by default registers it as a listener; Destroy()
 * shuts it down before freeing it. When options change, OnPreferencesChanged() looks up each one's
 * effect in the option table, gathers the effects in flags and then carries them out in a fixed
 * order: display or resources, render states, landscape, and last the stored preset.
 */
#include "client/render/RenderDriver.h"

#include <algorithm>

#include "client/render/D3DRenderDriver.h"
#include "client/render/GraphicsOptions.h"
#include "client/render/NullRenderDevice.h"
#include "core/config/OptionTable.h"

namespace {

OptionEffect EffectOf(uint32_t key) {
    const auto* const found = std::ranges::find(option_table::Rows, key, &OptionRow::key);
    return found == std::end(option_table::Rows) ? OptionEffect::None : found->effect;
}

}  // namespace

bool RenderDriver::Create(const DisplaySettings& settings) {
    if (current) return false;
    if (settings.kind == DriverKind::Null) {
        current = std::make_unique<NullRenderDriver>();
    } else if (settings.kind == DriverKind::D3D) {
        current = std::make_unique<D3DRenderDriver>();
    }
    // A failed Init() also runs through Shutdown(), so Shutdown() must bear a driver that was set
    // up halfway.
    if (current && !current->Init()) Destroy();
    return current != nullptr;
}

void RenderDriver::Destroy() {
    if (!current) return;
    // Shutdown() is virtual and needs the whole object, and current still points to it meanwhile.
    current->Shutdown();
    current.reset();
}

bool RenderDriver::RegisterPreferenceListeners() {
    displayModes.clear();
    if (Preferences* preferences = Preferences::GetInstance()) {
        for (const OptionRow& each : option_table::Rows) {
            if (each.effect != OptionEffect::None) preferences->AddKeyListener(each.key, this);
        }
    }
    return true;
}

void RenderDriver::UnregisterPreferenceListeners() {
    if (Preferences* preferences = Preferences::GetInstance()) {
        for (const OptionRow& each : option_table::Rows) {
            if (each.effect != OptionEffect::None) preferences->RemoveKeyListener(each.key);
        }
    }
    displayModes.clear();
}

void RenderDriver::OnPreferencesChanged(const OptionList& options) {
    RenderDevice* device = RenderDevice::Get();
    if (!device) return;
    bool display = false, landscape = false, resources = false, states = false;
    for (const Option* option : options) {
        switch (EffectOf(option->Key())) {
            case OptionEffect::None: break;
            case OptionEffect::NextFrame: states = true; break;
            case OptionEffect::Display: display = true; break;
            case OptionEffect::FullScreenDisplay: display |= device->Window().isFullScreen; break;
            case OptionEffect::Landscape: landscape = true; break;
            case OptionEffect::Brightness: device->SetBrightness(option->GetFloatValue(), false); break;
            case OptionEffect::Resources: resources = true; break;
        }
    }
    // One batch may set several flags, yet the display is applied once. Resources are not released
    // as well then, since the host is to make the device anew.
    if (display) {
        host->ApplyDisplayMode();
    } else if (resources) {
        RenderDevice::ReleaseAllResources();
    }
    // Some are told to the device once and for all.
    if (states && RenderDevice::Get()) RenderDevice::Get()->ResetRenderState();
    if (landscape) host->RebuildLandscape();
    (void)graphics_options::StorePreset();  // a file that cannot be written is told of when all options are saved
}

std::unique_ptr<RenderDevice> NullRenderDriver::CreateDevice() {
    return std::make_unique<NullRenderDevice>();
}
