#include "platform/Terminal.h"

#include <unistd.h>

namespace platform {

bool PrintsToTerminal(bool errors) {
    return isatty(errors ? STDERR_FILENO : STDOUT_FILENO) != 0;
}

}  // namespace platform
