/*
 * Gives allocators address space in steps and tunes the C library's heap. A range is reserved,
 * committed in parts, perhaps discarded and used again, and at last released; nothing here records
 * it, so the caller keeps its start and size. The heap settings and the thread barrier concern the
 * whole process.
 */
#include "platform/Memory.h"

#include <climits>
#include <linux/membarrier.h>
#include <malloc.h>
#include <memory>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <vector>

#ifdef ADDRESS_SANITIZER
#include <sanitizer/asan_interface.h>
#include <sanitizer/lsan_interface.h>
#endif

namespace platform {

void* ReserveMemory(size_t size) {
    // PROT_NONE makes any touch before CommitMemory a fault.
    void* start = mmap(nullptr, size, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return start == MAP_FAILED ? nullptr : start;
}

void ReleaseMemory(void* start, size_t size) {
    munmap(start, size);
}

#ifdef ADDRESS_SANITIZER
void WarmHeap(size_t) {}  // its own heap gives nothing back soon
#else
void WarmHeap(size_t size) {
    constexpr size_t Piece = 64 * 1024;  // which always comes from the heap
    // Has to be set before the pieces are freed at the end, or the heap could hand its free top
    // straight back to the system.
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    std::vector<std::unique_ptr<char[]>> pieces;
    // Rounds up to whole pieces: 100 KB takes two. make_unique fills them with zeros, and that is
    // the first touch of their pages.
    for (size_t taken = 0; taken < size; taken += Piece)
        pieces.push_back(std::make_unique<char[]>(Piece));
}
#endif

void KeepHeap() {
    constexpr int LargestPiece = 32 << 20;  // that the heap may have; larger ones always go back
    mallopt(M_MMAP_THRESHOLD, LargestPiece);
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
}

bool CommitMemory(void* start, size_t size) {
#ifdef ADDRESS_SANITIZER
    // What only our own blocks point to has not leaked.
    __lsan_register_root_region(start, size);
#endif
    return mprotect(start, size, PROT_READ | PROT_WRITE) == 0;
}

void DiscardMemory(void* start, size_t size) {
    madvise(start, size, MADV_DONTNEED);
}

bool FenceAllThreads() {
    // The system accepts the private barrier only from a process that has registered. The static
    // does this once, at the first call, and remembers a refusal.
    static const bool registered = syscall(SYS_membarrier, MEMBARRIER_CMD_REGISTER_PRIVATE_EXPEDITED, 0, 0) == 0;
    return registered && syscall(SYS_membarrier, MEMBARRIER_CMD_PRIVATE_EXPEDITED, 0, 0) == 0;
}

#ifdef ADDRESS_SANITIZER
void AllowMemory(void* start, size_t size) {
    __asan_unpoison_memory_region(start, size);
}
void ForbidMemory(void* start, size_t size) {
    __asan_poison_memory_region(start, size);
}
#endif

}  // namespace platform
