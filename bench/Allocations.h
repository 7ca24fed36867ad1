#pragma once

// Counts what a benchmark takes from the heap, for work that should take nothing. Include it in one file of the
// program.

#include <cstdlib>
#include <new>

namespace bench {
inline size_t allocations = 0;
}

// Where one of these is inlined and another is not, the compiler takes them for a pair that does not belong together.
[[gnu::noinline]] void* operator new(size_t size) {
    bench::allocations++;
    if (void* const memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}
