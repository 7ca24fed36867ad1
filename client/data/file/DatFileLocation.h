#pragma once

// Where a data file is looked for, and the folder in which it was found.

#include "core/PString.h"

struct DatFileLocation {
    PString directory;
    // A value of the registry that names one more folder, when both are set.
    PString registryKey;
    PString registryValue;

    const PString& GetDirectory() const { return directory; }
};
