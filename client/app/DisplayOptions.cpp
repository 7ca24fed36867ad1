#include "client/app/DisplayOptions.h"

#include <set>

#include "core/StringHash.h"
#include "core/config/Preferences.h"

namespace {

constexpr uint32_t RenderingGroup = 0x4000000B;

void Describe(BoolOption& option, uint32_t key, uint32_t name, uint32_t help, bool value) {
    option.SetName(name);
    option.SetHelp(help);
    option.SetValueAndDefault(value);
    option.SetKey(RenderingGroup, key);
}

}  // namespace

DisplayOptions::DisplayOptions(const std::vector<platform::DisplayMode>& modes) {
    // By the number of pixels; two modes of one size are one choice.
    std::set<std::pair<uint32_t, uint32_t>> sizes{{1024 * 768, IdOf(1024, 768)}};
    for (const platform::DisplayMode& mode : modes) {
        const platform::PixelLayout* const layout = platform::FindPixelLayout(mode.code);
        if (mode.width < 800 || mode.height < 600 || !layout || layout->bits < 32) continue;
        sizes.emplace(mode.width * mode.height, IdOf(mode.width, mode.height));
    }
    for (const auto& [pixels, id] : sizes) {
        wpstring text;
        text.Format(u"%ix%i", id >> 16, id & 0xFFFF);
        resolution.AddChoice(id, TextReference{0, 0, text}, id);
    }
    resolution.SetName(StringHash("ID_Rendering_DisplayResolution"));
    resolution.SetHelp(StringHash("ID_Rendering_DisplayResolution_Help"));
    resolution.SelectAndDefault(IdOf(1024, 768));
    resolution.SetKey(RenderingGroup, 0x40000047);

    Describe(fullScreen, 0x40000003, StringHash("ID_Rendering_FullScreen"), StringHash("ID_Rendering_FullScreen_Help"),
             true);
    Describe(tripleBuffering, 0x40000005, StringHash("ID_Rendering_TripleBuffering"),
             StringHash("ID_Rendering_TripleBuffering_Help"), false);
    Describe(optimalRefreshRate, 0x40000007, StringHash("ID_Rendering_OptimalRefreshRate"),
             StringHash("ID_Rendering_OptimalRefreshRate_Help"), false);
    Describe(syncToRefresh, 0x40000006, StringHash("ID_Rendering_SyncToDisplayRefresh"),
             StringHash("ID_Rendering_SyncToDisplayRefresh_Help"), true);
    Describe(antialiasing, 0x40000060, StringHash("ID_Rendering_Antialiasing"),
             StringHash("ID_Rendering_Antialiasing_Help"), false);
}

void DisplayOptions::FillDisplayModeRecord(WindowSettings& settings) const {
    settings.width = resolution.GetValue() >> 16;
    settings.height = resolution.GetValue() & 0xFFFF;
    if (sizeOverride) {
        settings.width = static_cast<uint32_t>(sizeOverride->width);
        settings.height = static_cast<uint32_t>(sizeOverride->height);
    }
    settings.isFullScreen = fullScreen.GetValue();
    settings.hasTripleBuffering = tripleBuffering.GetValue();
    settings.hasHighestRefresh = optimalRefreshRate.GetValue();
    settings.waitsForDisplay = syncToRefresh.GetValue();
    settings.isMultisampled = antialiasing.GetValue();
}

void DisplayOptions::ToggleFullScreenOption() {
    fullScreen.SetValue(!fullScreen.GetValue());
    if (Preferences* preferences = Preferences::GetInstance()) {
        preferences->CommitOption(fullScreen);
        preferences->AnnounceOption(fullScreen);
    }
}
