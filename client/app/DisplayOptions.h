#pragma once

// What the user may choose for the display. The options are views of those in the preferences; changing one there tells
// the render driver, which has the window apply it.

#include <optional>

#include "client/render/DisplaySettings.h"
#include "core/config/BoolOption.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "platform/graphics/GraphicsAdapter.h"

class DisplayOptions {
public:
    // Sizes of at least 800 by 600 at 32 bits, smallest first, and 1024 by 768 in any case.
    explicit DisplayOptions(const std::vector<platform::DisplayMode>& modes);

    // What the options ask for; an override replaces the size alone.
    void FillDisplayModeRecord(WindowSettings& settings) const;
    void SetSizeOverride(std::optional<platform::Size> size) { sizeOverride = size; }
    bool HasSizeOverride() const { return sizeOverride.has_value(); }
    void ToggleFullScreenOption();

    // A resolution as the id of a choice, and as the preferences file has it.
    static constexpr uint32_t IdOf(uint32_t width, uint32_t height) { return width << 16 | height; }

private:
    ChoiceOption resolution;
    BoolOption fullScreen{OptionNamed("FullScreen")};
    BoolOption tripleBuffering{OptionNamed("TripleBuffering")};  // for files that have it
    BoolOption optimalRefreshRate{OptionNamed("OptimalRefreshRate")};
    BoolOption syncToRefresh{OptionNamed("SyncToDisplayRefresh")};
    BoolOption antialiasing{OptionNamed("Antialiasing")};
    std::optional<platform::Size> sizeOverride;
};
