#pragma once

// A debugger that watches this program.

namespace platform {

bool IsDebugged();
// Stops in the debugger. Without one nothing happens, as the stop would be the program's end.
void BreakIntoDebugger();
void WriteToDebugger(const char* text);

}  // namespace platform
