#pragma once

// Pointers under names, for what the libraries of one process share with one another. They live here because all of
// those libraries have this one in common.

#include "heap/THeap.h"

// Null takes the name away. False when there is no memory.
POOLKEEP_EXPORT bool THeapSetPointer(const char* name, void* value);
POOLKEEP_EXPORT void* THeapGetPointer(const char* name);
