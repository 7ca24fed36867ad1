#pragma once

// A debugger that watches this program.

#include <cstdint>
#include <string>

namespace platform {

bool IsDebugged();
// Stops in the debugger. Without one nothing happens, as the stop would be the program's end.
void BreakIntoDebugger();
void WriteToDebugger(const char* text);
// Starts a debugger by a command, in which "%ld" stands for this program's process number, and waits until it watches.
[[nodiscard]] bool AttachDebugger(const std::string& command, uint32_t milliseconds);

}  // namespace platform
