/*
 * Asks the system whether standard output and error output are terminals.
 */
#include "platform/Terminal.h"

#include <unistd.h>

namespace platform {

bool PrintsToTerminal() {
    return isatty(STDOUT_FILENO) != 0;
}

bool ErrorsGoToTerminal() {
    return isatty(STDERR_FILENO) != 0;
}

}  // namespace platform
