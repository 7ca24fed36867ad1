#pragma once

#include "core/PString.h"

// The whole life of the client, from its command line to its exit code: 0 after a complete run, 1 for every early end.
int RunProgram(const PString& commandLine);

// "Tovar 2" in "Brasken" among the user's documents; empty when the user has none.
const PString& GetUserDataFolder();
// In the current folder when it is there, or the user has no documents, else among those.
PString FindPreferencesFile();
