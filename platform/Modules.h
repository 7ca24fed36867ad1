#pragma once

// The program and library files that a process has in its memory, and what they know of its addresses: how to get from
// a function back to its caller, names, and lines of the source. For the sources of this folder.

#include <array>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

struct Dwfl;

namespace platform {

class Modules {
public:
    // In the order of the debugging formats: rax, rdx, rcx, rbx, rsi, rdi, rbp, rsp, r8 to r15, rip.
    using Registers = std::array<uint64_t, 17>;
    using ReadWord = std::function<bool(uint64_t address, uint64_t& out)>;

    // From a memory map as the system tells it.
    explicit Modules(FILE* map);
    Modules(const Modules&) = delete;
    Modules& operator=(const Modules&) = delete;
    ~Modules();

    // The addresses at which each function on a stack was left, from the innermost.
    std::vector<uint64_t> Unwind(Registers registers, const ReadWord& readWord) const;
    // A line for each address, and one more where the source is known; cut after some 16 KB. All lie behind a call, but
    // the first one where it is that of a fault.
    std::string Describe(const std::vector<uint64_t>& stack, bool beginsWithFault) const;

private:
    std::string DescribeFrame(uint64_t address, uint64_t inside) const;

    Dwfl* const session;
};

}  // namespace platform
