#pragma once

// A device without graphics: pictures and geometry stay in memory, drawing does nothing.

#include "client/render/RenderDevice.h"

class NullRenderDevice final : public RenderDevice {
public:
    NullRenderDevice* AsNullDevice() override { return this; }
    void BeginScene() override { isInScene = true; }
    void EndScene() override { isInScene = false; }
};
