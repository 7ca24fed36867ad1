#pragma once

// What must be done even when the program ends without taking itself down.

#include "client/services/SelfListed.h"

class EmergencyCleanup : public SelfListed<EmergencyCleanup> {
public:
    virtual ~EmergencyCleanup() = default;
    virtual void CleanUp() = 0;

    // Once for the program, however often it is called.
    static void RunAll();
    static bool HasBegun();
};

// Cleans up and ends the program at once.
[[noreturn]] void QuickExit(int exitCode = 0);
