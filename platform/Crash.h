#pragma once

// What becomes of a program that does what none may.
//
// The faulting thread writes down what only it can tell: the fault, its registers, the top of its stack and the memory
// map. Then it starts a reporter program, which reads the record on its standard input and has all the time and memory
// that a faulting program lacks, and the fault takes its usual course: the program is gone, with its windows and locks,
// while the reporter works. All this happens on a stack of its own, without allocating or locking.

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace platform {

// From here on faults of any thread are reported by the program of that name, which lies beside this one. False when
// the system refuses.
[[nodiscard]] bool HandleCrashes(const std::string& reporter);
// What the reporter should know besides, kept ready from now on. An empty text takes the note back.
void SetCrashNote(const std::string& name, std::string_view text);

// What the program does with its last breath, on the thread that failed and once its report is begun: no locks, no
// allocation. When this fails itself it is called again, for what is left to do; when it takes longer than some seconds
// the program ends all the same.
void SetCrashCleaner(void (*cleanUp)());

struct Crash {
    uint32_t code = 0;  // as FaultName takes it
    uint32_t processId = 0;
    uint32_t threadId = 0;
    uint64_t instruction = 0;
    uint64_t target = 0;  // of an access that was not allowed
    bool isWrite = false;
    std::string stack;  // as DescribeStack tells it
    std::map<std::string, std::string> notes;

    std::string Note(const std::string& name) const;
    std::string Summary() const;
};

// For the reporter. False when the standard input is no record.
[[nodiscard]] bool ReadCrash(Crash& out);

// The name of a fault by its published code; empty for others.
std::string FaultName(uint32_t code);

}  // namespace platform
