#pragma once

// The shared heap. Blocks are aligned to 16 bytes and may be released by any thread.

#include <cstddef>

#define POOLKEEP_EXPORT extern "C" [[gnu::visibility("default")]]

// Null when there is no memory, or when 59 other threads have blocks in use.
POOLKEEP_EXPORT void* THeapAlloc(size_t size);
POOLKEEP_EXPORT void* THeapAllocArray(size_t size);
// Ignores null, memory of other heaps and blocks that are released already.
POOLKEEP_EXPORT void THeapFree(void* block);
POOLKEEP_EXPORT void THeapFreeArray(void* block);
