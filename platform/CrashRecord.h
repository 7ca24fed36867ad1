#pragma once

// What a faulting program leaves to its reporter, for the sources of this folder. Both are of one build.
//
//   0         notes: name and text in turn, each with its ending zero; an empty name ends them
//   FaultAt   a Fault
//   StackAt   the stack's pages from that of the stack pointer on, or from the first that there is when the stack is full
//   MapAt     the memory map as the system tells it, up to the end

#include <cstdint>

#include "platform/Modules.h"

namespace platform::crash_record {

constexpr uint64_t Page = 4096;
constexpr uint64_t FaultAt = 64 * 1024;
constexpr uint64_t StackAt = FaultAt + Page;
constexpr uint64_t MostStack = 1024 * 1024;
constexpr uint64_t MapAt = StackAt + MostStack;

struct Fault {
    uint32_t size = sizeof(Fault);
    int32_t signal;
    int32_t cause;
    uint32_t processId;
    uint32_t threadId;
    uint32_t isWrite;
    uint64_t target;
    uint64_t stackStart;  // the address of what lies at StackAt
    Modules::Registers registers;

    uint64_t StackPointer() const { return registers[7]; }
    uint64_t Instruction() const { return registers[16]; }
};
static_assert(sizeof(Fault) <= Page);

}  // namespace platform::crash_record
