/*
 * Builds the list of resolutions from the adapter's modes and turns the chosen options into window
 * settings. A size travels as one number, width in the upper 16 bits and height in the lower.
 */
#include "client/app/DisplayOptions.h"

#include <set>

#include "core/config/Preferences.h"

namespace {

ChoiceOption::OwnChoices SizesOf(const std::vector<platform::DisplayMode>& modes) {
    constexpr uint32_t Usual = std::get<OptionChoices>(OptionNamed("Resolution").start).start;
    // By the number of pixels; two modes of one size are one choice.
    std::set<std::pair<uint32_t, uint32_t>> sizes{{(Usual >> 16) * (Usual & 0xFFFF), Usual}};
    for (const platform::DisplayMode& mode : modes) {
        const platform::PixelLayout* const layout = platform::FindPixelLayout(mode.code);
        // Modes with an unknown pixel layout are dropped, too.
        if (mode.width < 800 || mode.height < 600 || !layout || layout->bits < 32) continue;
        // The set sorts by pixels, then by id: 1024 by 768 (786432) comes before 1280 by 720
        // (921600).
        sizes.emplace(mode.width * mode.height, DisplayOptions::IdOf(mode.width, mode.height));
    }
    ChoiceOption::OwnChoices choices;
    for (const auto& [pixels, id] : sizes) {
        wpstring text;
        text.Format(u"%ix%i", id >> 16, id & 0xFFFF);
        choices.push_back({id, {0, 0, text}});
    }
    return choices;
}

}  // namespace

DisplayOptions::DisplayOptions(const std::vector<platform::DisplayMode>& modes)
    : resolution(OptionNamed("Resolution"), SizesOf(modes)) {}

void DisplayOptions::FillDisplayModeRecord(WindowSettings& settings) const {
    settings.width = resolution.GetValue() >> 16;
    settings.height = resolution.GetValue() & 0xFFFF;
    // The override comes second, so it wins over the chosen resolution; the remaining settings
    // still follow the options.
    if (sizeOverride) {
        settings.width = static_cast<uint32_t>(sizeOverride->width);
        settings.height = static_cast<uint32_t>(sizeOverride->height);
    }
    settings.isFullScreen = fullScreen.GetValue();
    settings.hasHighestRefresh = optimalRefreshRate.GetValue();
    settings.waitsForDisplay = syncToRefresh.GetValue();
    settings.isMultisampled = antialiasing.GetValue();
}

void DisplayOptions::ToggleFullScreenOption() {
    fullScreen.SetValue(!fullScreen.GetValue());
    // Without preferences the option still flips, but is neither committed nor announced.
    if (Preferences* preferences = Preferences::GetInstance()) {
        preferences->CommitOption(fullScreen);
        preferences->AnnounceOption(fullScreen);
    }
}
