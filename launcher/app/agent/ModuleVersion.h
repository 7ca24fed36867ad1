#pragma once

// The versions of the launcher and of the libraries that it loads, as their files tell them.

#include <array>
#include <cstdint>
#include <string>

namespace launcher {

using ModuleVersion = std::array<uint16_t, 4>;  // all 0 for a file that tells none

ModuleVersion ReadModuleVersion(const std::string& file);
// Of a library by the name that it is loaded by; all 0 when there is none.
ModuleVersion ReadLibraryVersion(const std::string& name);

// How the launcher names itself and its libraries to servers.
std::string MakeUserAgent();

}  // namespace launcher
