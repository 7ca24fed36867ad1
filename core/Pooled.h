#pragma once

// A base for small objects that are made and deleted all the time, by one thread: their memory comes from a pool and
// goes back to it.

#include <cstddef>

#include "core/FixedPool.h"

template <class T>
class Pooled {
public:
    static void* operator new(size_t size) { return size == sizeof(T) ? Pool().Allocate() : ::operator new(size); }
    static void operator delete(void* object, size_t size) {
        size == sizeof(T) ? Pool().Free(object) : ::operator delete(object);
    }

private:
    static FixedPool& Pool() {
        static auto* const pool = new FixedPool(sizeof(T), 256);  // outlives whatever is deleted last
        return *pool;
    }
};
