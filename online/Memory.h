#pragma once

// All memory of the online libraries comes from the heap that they share, so each may release what another took.

#include <cstddef>

#include "heap/THeap.h"

namespace online {

// Objects come from the first pair, arrays and character buffers from the second. Null when there is no memory.
inline void* OrvelleAlloc(size_t size) {
    return THeapAlloc(size);
}
inline void* OrvelleAllocArray(size_t size) {
    return THeapAllocArray(size);
}
inline void OrvelleFree(void* object) {
    THeapFree(object);
}
inline void OrvelleFreeArray(void* array) {
    THeapFreeArray(array);
}

// The base of classes whose objects live in the shared heap. `new` answers null, without a constructor's call, when
// there is no memory.
struct SharedHeapObject {
    static void* operator new(size_t size) noexcept { return OrvelleAlloc(size); }
    static void* operator new(size_t, void* place) noexcept { return place; }
    static void operator delete(void* object) { OrvelleFree(object); }
};

}  // namespace online
