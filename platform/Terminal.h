#pragma once

namespace platform {

// Whether what is printed goes to a person's screen; `errors` asks for the error output.
bool PrintsToTerminal(bool errors = false);

}  // namespace platform
