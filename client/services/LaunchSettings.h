#pragma once

// What the command line settles for subsystems that start later and would have to ask the application for it.

#include <cstdint>
#include <optional>

#include "core/PString.h"

struct LaunchSettings {
    uint32_t autonomyLevel = 3;
    PString userDataFolder;           // where the player's own files lie; empty when he has no documents
    PString characterGenerationFile;  // where the network layer keeps the data of a created character
    // For the script host; see its operations of similar names.
    std::optional<PString> diskLibraryPath;
    std::optional<PString> libraryName;
};

inline LaunchSettings launchSettings;
