#include "platform/Require.h"

#include <cstdio>
#include <cstdlib>

#include "platform/Crash.h"

namespace platform {

void FailRequirement(const char* what, const std::source_location& where) {
    char text[512];
    std::snprintf(text, sizeof(text), "%s:%u: %s", where.file_name(), static_cast<unsigned>(where.line()), what);
    std::fprintf(stderr, "%s\n", text);
    SetCrashNote("requirement", text);
    std::abort();
}

}  // namespace platform
