#pragma once

// Pictures that the player takes of the game.

#include "client/render/Surface.h"

// Saves one as "cap0.jpg", "cap1.jpg" and so on: the first that is not in the folder yet. False when there is no
// picture, or it cannot be written.
[[nodiscard]] bool ScreenCapture(const RefHandle<Surface>& picture, const PString& folder);
