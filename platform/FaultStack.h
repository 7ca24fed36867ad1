#pragma once

// A stack on which a thread can still handle signals when its own is full. For the sources of this folder.

#include <csignal>
#include <sys/mman.h>

namespace platform {

class FaultStack {
public:
    FaultStack() {
        stack_t present{};
        sigaltstack(nullptr, &present);
        if (!(present.ss_flags & SS_DISABLE)) return;  // somebody has given it one
        void* const memory =
            mmap(nullptr, Size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
        if (memory == MAP_FAILED) return;
        own = {.ss_sp = memory, .ss_flags = 0, .ss_size = Size};
        sigaltstack(&own, nullptr);
    }
    FaultStack(const FaultStack&) = delete;
    FaultStack& operator=(const FaultStack&) = delete;
    ~FaultStack() {
        if (!own.ss_sp) return;
        const stack_t none{.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
        sigaltstack(&none, nullptr);
        munmap(own.ss_sp, Size);
    }

private:
    static constexpr size_t Size = 64 * 1024;

    stack_t own{};
};

}  // namespace platform
