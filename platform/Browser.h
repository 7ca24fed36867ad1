#pragma once

// The user's web browser.

#include <string>

namespace platform {

bool HasBrowser();
// Only pages at http and https addresses. False when nothing could be started, which LastError tells.
[[nodiscard]] bool OpenInBrowser(const std::string& url);

}  // namespace platform
