#pragma once

// What a library built on this one starts before it makes its first component. Each step happens once; further calls
// answer true.

#include <cstdint>

namespace online {

// Debugging and the clock.
bool StartDebugging(uint32_t debugFlagsToClear);
// The event log of a component, in the place of what the default channel had.
bool StartLogging(const char* componentName);

}  // namespace online
