#pragma once

#include <string>

namespace platform {

// The file of the program or shared library that a piece of code comes from.
std::string FileOfCode(const void* code);

}  // namespace platform
