#pragma once

// The user's web browser.

#include <string>

#include "platform/Thread.h"

namespace platform {

bool HasBrowser();
// Leaves an address of any kind to the program that the user likes for it. `opener` ends with 0 once that has it, maybe
// only with that program, and soon with another code when there is none.
[[nodiscard]] bool StartOpener(const std::string& address, WorkerThread& opener);
// Only pages at http and https addresses. False when nothing could be started, which LastError tells.
[[nodiscard]] bool OpenInBrowser(const std::string& url);

}  // namespace platform
