#pragma once

// Of the picture display (Display.h), for who has no windows.

#include <optional>

#include "platform/win/Geometry.h"

namespace platform {

// Its size, when there is one or the environment asks for it.
std::optional<Size> PictureDisplay();

}  // namespace platform
