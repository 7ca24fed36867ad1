#include "online/ProcessPointers.h"

#include <cstring>

#include "heap/SharedPointers.h"
#include "online/PSString.h"
#include "platform/Process.h"

namespace online {

constexpr size_t LongestName = 1000;

// With the process's number: what a forked child inherits is not its own.
static PSString NameHere(const char* name) {
    return PSString::Format("%s_%d", name, platform::CurrentProcessId());
}

bool SetProcessEnvPointer(const char* name, void* value) {
    return strlen(name) <= LongestName && THeapSetPointer(NameHere(name).CString(), value);
}

void* GetProcessEnvPointer(const char* name) {
    return strlen(name) <= LongestName ? THeapGetPointer(NameHere(name).CString()) : nullptr;
}

}  // namespace online
