/*
 * Learns from the process status whether a tracer is attached, and can start one by a command,
 * polling that status until it shows or the time is up.
 */
#include "platform/Debugger.h"

#include <csignal>
#include <cstdio>
#include <fstream>
#include <iomanip>
#include <sstream>
#include <sys/prctl.h>

#include "platform/Clock.h"
#include "platform/Format.h"
#include "platform/Process.h"

namespace platform {

bool IsDebugged() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        // The tab belongs to the test: a tracer with the number 120 also ends in 0.
        if (line.starts_with("TracerPid:")) return !line.ends_with("\t0");
    }
    return false;
}

void BreakIntoDebugger() {
    if (IsDebugged()) raise(SIGTRAP);
}

bool AttachDebugger(const std::string& command, uint32_t milliseconds) {
    constexpr uint32_t Pause = 10;
    std::istringstream words(Format(command.c_str(), CurrentProcessId()));
    std::vector<std::string> arguments;
    for (std::string word; words >> std::quoted(word);)
        arguments.push_back(word);
    if (arguments.empty()) return IsDebugged();
    // Where the system lets only ancestors trace a process, the debugger, started from here, would
    // be refused without this.
    prctl(PR_SET_PTRACER, PR_SET_PTRACER_ANY);
    const std::string program = arguments.front();
    arguments.erase(arguments.begin());
    if (!StartProgram(program, arguments, false)) return IsDebugged();
    for (const uint32_t start = Ticks(); !IsDebugged() && Ticks() - start < milliseconds;)
        Sleep(Pause);
    return IsDebugged();
}

void WriteToDebugger(const char* text) {
    if (IsDebugged()) std::fputs(text, stderr);
}

}  // namespace platform
