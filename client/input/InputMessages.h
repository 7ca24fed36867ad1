#pragma once

// The main window's messages that are input. ImeMessageHandler sees each of them before.

#include <cstdint>
#include <optional>

#include "platform/win/Window.h"

// What the window procedure answers. Nothing when the message is no input, or is to have its usual effect as well.
std::optional<intptr_t> HandleInputMessage(platform::Window window, uint32_t message, uintptr_t first, intptr_t second);
