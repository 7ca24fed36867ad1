#pragma once

#include <string>
#include <string_view>

namespace launcher {

// Prints on the error output. Colour sequences, ESC "[" numbers "m", are for terminals: a file gets the text alone.
void PrintOnConsole(std::string_view text);
std::string WithoutColors(std::string_view text);

}  // namespace launcher
