#include "platform/StackTrace.h"

#include <execinfo.h>

#include "platform/Modules.h"

namespace platform {

std::vector<uint64_t> TakeStack(size_t skip) {
    void* addresses[MostStackFrames];
    const auto count = static_cast<size_t>(backtrace(addresses, MostStackFrames));
    std::vector<uint64_t> stack;
    for (size_t i = skip + 1; i < count; i++)
        stack.push_back(reinterpret_cast<uintptr_t>(addresses[i]));
    return stack;
}

std::string DescribeStack(const std::vector<uint64_t>& stack) {
    FILE* const map = fopen("/proc/self/maps", "re");
    if (!map) return "(The memory map could not be read.)\n";
    const Modules modules(map);
    fclose(map);
    return modules.Describe(stack, false);
}

}  // namespace platform
