#pragma once

#include "core/PString.h"

// Saves the picture shown last as "cap0.jpg", "cap1.jpg" and so on: the first that is not in the folder yet. False when
// there is no picture, or it cannot be written.
[[nodiscard]] bool ScreenCapture(const PString& folder);
