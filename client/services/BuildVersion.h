#pragma once

// Which build of the program this is.

#include <cstdint>

#include "core/PString.h"

struct BuildVersion {
    uint8_t major = 0;
    uint8_t minor = 0;
    uint8_t patch = 0;
    char build[4] = {};
    char letter = 0;

    int64_t BuildNumber() const;  // 0 when `build` is no number
};

// Reads it out of the program's file and publishes the build number as a statistic. False when the file does not tell.
bool InitBuildVersion(const PString& program);
// All zero until it was read.
const BuildVersion& GetBuildVersion();
