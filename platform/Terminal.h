#pragma once

namespace platform {

// Whether what is printed goes to a person's screen.
bool PrintsToTerminal();

}  // namespace platform
