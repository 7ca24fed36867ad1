#pragma once

namespace platform {

// Whether a person sees on his screen what is printed, or what goes to the error output.
bool PrintsToTerminal();
bool ErrorsGoToTerminal();

}  // namespace platform
