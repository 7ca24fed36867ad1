#pragma once

// Which formats a device is made with, out of what its adapter can do: each kind of picture takes the first of its list
// that will do.

#include "client/render/RenderDevice.h"
#include "platform/graphics/GraphicsAdapter.h"

// A numbered message to the user, with its parameters; 0 for none.
struct Refusal {
    uint16_t message = 0;
    uint32_t first = 0;
    uint32_t second = 0;
};

struct FormatChoice {
    DeviceFormats formats;
    bool hasStencil = false;
    bool hasMultisampling = false;
    bool hasRenderTextures = false;
    uint32_t highestRefresh = 0;  // of the modes that fit; full screen only
    platform::PresentSettings present;

    // False when the adapter cannot show this window; `refusal` then tells what to say.
    [[nodiscard]] bool Make(const platform::GraphicsAdapter& adapter, const WindowSettings& window,
                            const DeviceSettings& settings, Refusal& refusal);

private:
    bool ChooseDisplay(const platform::GraphicsAdapter& adapter, const WindowSettings& window, Refusal& refusal);
    bool ChooseDepth(const platform::GraphicsAdapter& adapter, bool wantsStencil);
    bool ChooseTextures(const platform::GraphicsAdapter& adapter);
    void FillPresent(const platform::GraphicsAdapter& adapter, const WindowSettings& window);
};
