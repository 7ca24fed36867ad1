#include "platform/Debugger.h"

#include <csignal>
#include <cstdio>
#include <fstream>
#include <string>

namespace platform {

bool IsDebugged() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with("TracerPid:")) return !line.ends_with("\t0");
    }
    return false;
}

void BreakIntoDebugger() {
    if (IsDebugged()) raise(SIGTRAP);
}

void WriteToDebugger(const char* text) {
    if (IsDebugged()) std::fputs(text, stderr);
}

}  // namespace platform
