#pragma once

// How pages look where they do not say it themselves.

#include <string>

namespace platform {

// In the system's colours, as they are now.
std::string PageStyle();

}  // namespace platform
