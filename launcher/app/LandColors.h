#pragma once

// The launcher's colours: those of the land that it leads to.

namespace launcher {

// Gives them to all windows of the program. Everything that follows the system's colours follows these.
void UseLandColors();

}  // namespace launcher
