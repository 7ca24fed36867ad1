// Counts what the program allocates. A file of its own, so that the compiler does not look through these functions.

#include <cstdlib>
#include <new>

thread_local size_t allocations = 0;

void* operator new(size_t size, const std::nothrow_t&) noexcept {
    allocations++;
    return std::malloc(size);
}
void* operator new(size_t size) {
    if (void* const memory = operator new(size, std::nothrow)) return memory;
    std::abort();
}
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}
