#pragma once

// Address ranges, for allocators. Reserving one costs address space alone; memory is used where a committed part has
// been written to. Starts and sizes are multiples of MemoryPage.

#include <cstddef>

namespace platform {

constexpr size_t MemoryPage = 4096;

void* ReserveMemory(size_t size);  // null when there is no room
void ReleaseMemory(void* start, size_t size);
// Makes a part of a reserved range readable and writable. It reads as zeros.
[[nodiscard]] bool CommitMemory(void* start, size_t size);
// Gives the contents of a committed part back to the system. The part stays committed and reads as zeros.
void DiscardMemory(void* start, size_t size);

// Has the C library's heap take that much from the system now, and keep it for whoever needs it later. The first touch
// of fresh memory costs more than all that is done with it.
void WarmHeap(size_t size);
// Has it keep all that is freed, for a program that takes much memory, again and again, and soon ends.
void KeepHeap();

// Has every running thread of the process pass a full memory barrier, so that the threads' own fast paths can do
// without one. False when the system has no such service.
[[nodiscard]] bool FenceAllThreads();

// What an allocator tells the address sanitizer of its blocks. In other builds these do nothing.
#ifdef ADDRESS_SANITIZER
void AllowMemory(void* start, size_t size);
void ForbidMemory(void* start, size_t size);
#else
inline void AllowMemory(void*, size_t) {}
inline void ForbidMemory(void*, size_t) {}
#endif

}  // namespace platform
