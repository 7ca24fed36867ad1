#include "client/render/RenderDriver.h"

#include <algorithm>

#include "client/render/D3DRenderDriver.h"
#include "client/render/NullRenderDevice.h"

namespace {

// What happens when an option changes, by its key.
enum class Effect : uint8_t {
    None,
    Display,            // the device is made anew
    FullScreenDisplay,  // the same, but only in full screen
    Landscape,
    Brightness,
    Resources,  // everything is loaded again
};
struct OptionEffect {
    uint32_t key;
    Effect effect;
};
constexpr OptionEffect OptionEffects[] = {
    {0x40000047, Effect::Display},            // resolution
    {0x40000003, Effect::Display},            // full screen
    {0x40000005, Effect::FullScreenDisplay},  // triple buffering
    {0x40000007, Effect::FullScreenDisplay},  // optimal refresh rate
    {0x40000006, Effect::FullScreenDisplay},  // sync to display refresh
    {0x40000060, Effect::Display},            // antialiasing
    {0x4000004F, Effect::Resources},          // texture detail
    {0x4000004D, Effect::None},               // material detail
    {0x4000004E, Effect::None},               // model detail
    {0x4000004B, Effect::Brightness},         // screen brightness
    {0x40000021, Effect::None},               // water reflections
    {0x40000042, Effect::None},               // light coronas
    {0x4000004C, Effect::None},               // dynamic object shadows
    {0x40000043, Effect::Landscape},          // landscape draw distance
    {0x40000044, Effect::Landscape},          // landscape frill distance
    {0x40000049, Effect::Landscape},          // landscape static object shadows
    {0x40000020, Effect::Landscape},          // landscape cloud shadows
    {0x4000005D, Effect::Landscape},          // landscape shore effects
    {0x4000005E, Effect::None},               // trilinear filtering
    {0x4000005F, Effect::None},               // anisotropic filtering
    {0x40000074, Effect::None},               // volumetric fog effects
    {0x40000061, Effect::None},               // light source effects
    {0x40000062, Effect::None},               // decal effects
    {0x40000063, Effect::None},               // streak effects
    {0x40000064, Effect::None},               // adaptive degrade
    {0x40000065, Effect::None},               // adaptive degrade bias
    {0x40000067, Effect::Resources},
    {0x40000076, Effect::None},  // scenery draw distance
    {0x4000006C, Effect::None},  // visible in first person
    {0x4000006D, Effect::None},  // mouse hover transparency
};

Effect EffectOf(uint32_t key) {
    const auto found = std::find_if(std::begin(OptionEffects), std::end(OptionEffects),
                                    [key](const OptionEffect& each) { return each.key == key; });
    return found == std::end(OptionEffects) ? Effect::None : found->effect;
}

}  // namespace

bool RenderDriver::Create(const DisplaySettings& settings) {
    if (current) return false;
    if (settings.kind == DriverKind::Null) {
        current = std::make_unique<NullRenderDriver>();
    } else if (settings.kind == DriverKind::D3D) {
        current = std::make_unique<D3DRenderDriver>();
    }
    if (current && !current->Init()) Destroy();
    return current != nullptr;
}

void RenderDriver::Destroy() {
    if (!current) return;
    current->Shutdown();
    current.reset();
}

bool RenderDriver::RegisterPreferenceListeners() {
    displayModes.clear();
    if (Preferences* preferences = Preferences::GetInstance()) {
        for (const OptionEffect& each : OptionEffects)
            preferences->AddKeyListener(each.key, this);
    }
    return true;
}

void RenderDriver::UnregisterPreferenceListeners() {
    if (Preferences* preferences = Preferences::GetInstance()) {
        for (const OptionEffect& each : OptionEffects)
            preferences->RemoveKeyListener(each.key);
    }
    displayModes.clear();
}

void RenderDriver::OnPreferencesChanged(const OptionList& options) {
    RenderDevice* device = RenderDevice::Get();
    if (!device) return;
    bool display = false, landscape = false, resources = false;
    for (const Option* option : options) {
        switch (EffectOf(option->Key())) {
            case Effect::None: break;
            case Effect::Display: display = true; break;
            case Effect::FullScreenDisplay: display |= device->Window().isFullScreen; break;
            case Effect::Landscape: landscape = true; break;
            case Effect::Brightness: device->SetBrightness(option->GetFloatValue(), false); break;
            case Effect::Resources: resources = true; break;
        }
    }
    if (display) {
        host->ApplyDisplayMode();
    } else if (resources) {
        RenderDevice::ReleaseAllResources();
    }
    if (landscape) host->RebuildLandscape();
}

std::unique_ptr<RenderDevice> NullRenderDriver::CreateDevice() {
    return std::make_unique<NullRenderDevice>();
}
