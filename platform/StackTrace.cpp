/*
 * Collects the calling thread's return addresses, and as a separate, slower step describes them
 * with the process's memory map.
 */
#include "platform/StackTrace.h"

#include <algorithm>
#include <execinfo.h>

#include "platform/Modules.h"

namespace platform {

std::vector<uint64_t> TakeStack(size_t skip) {
    void* addresses[MostStackFrames];
    void** const end = addresses + backtrace(addresses, MostStackFrames);
    // The frames before this function's own return address are its inner ones. If the address
    // isn't found, `caller` equals `end` and the result is empty.
    void** const caller = std::find(addresses, end, __builtin_return_address(0));
    std::vector<uint64_t> stack;
    for (void** each = caller; each < end; each++)
        stack.push_back(reinterpret_cast<uintptr_t>(*each));
    stack.erase(stack.begin(), stack.begin() + static_cast<ptrdiff_t>(std::min(skip, stack.size())));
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
