#pragma once

// What the command line settles for subsystems that start later and would have to ask the application for it.

#include <cstdint>

#include "core/PString.h"

enum class GoreLevel : uint32_t { Unset = 0, Fun = 1, None = 2, Low = 3, Normal = 4 };

struct LaunchSettings {
    uint32_t autonomyLevel = 3;
    PString characterGenerationFile;  // where the network layer keeps the data of a created character
    PString scriptLibraryFile;        // loaded in place of the library in the data files
    PString scriptLibraryName;        // which library of the data files to load; empty: the first
    uint32_t scriptFileLogMask = 0;
    uint32_t scriptPrintLogMask = 0;
    GoreLevel maximumGore = GoreLevel::Unset;
    bool greenBlood = false;
    bool displayDiagnostics = true;  // problem reports may describe the display
};

inline LaunchSettings launchSettings;
