#pragma once

// Keys that change what an answer means, as they are held at this moment.

namespace platform {

bool IsShiftHeld();
bool IsControlHeld();

}  // namespace platform
