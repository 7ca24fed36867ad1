#pragma once

// What the display set-up asks of the driver and the device.

#include <cstdint>

#include "platform/win/Window.h"

enum class DriverKind : uint32_t { Null = 0, D3D = 1 };

struct DisplaySettings {
    DriverKind kind = DriverKind::D3D;
};

struct WindowSettings {
    platform::Window window = {};
    uint32_t width = 800;
    uint32_t height = 600;
    bool isFullScreen = false;
    uint32_t colorDepth = 32;
    bool waitsForDisplay = false;
    bool hasHighestRefresh = false;
    bool isMultisampled = false;
};

// All but the window come from the preferences, where those are there.
struct DeviceSettings {
    platform::Window focusWindow = {};
    bool wantsStencil = true;
    bool wantsSoftwareVertexShaders = false;
    bool refusesVertexShaders = false;
    bool allowsPureDevice = true;
    uint32_t cursorMode = 0;  // 0: the hardware's cursor when it has one; 2: never the window's
};
