#pragma once

// What must hold whatever comes from outside: a program that breaks it ends at once, with a crash report that says
// where and why, instead of going on with damaged data. For faults of our own only; what files, peers and players may
// do wrong is answered, not required.

#include <source_location>

namespace platform {

[[noreturn, gnu::cold]] void FailRequirement(const char* what, const std::source_location& where);

// `what` tells the fault: "an index lies behind the end of its array".
inline void Require(bool holds, const char* what, const std::source_location& where = std::source_location::current()) {
    if (!holds) [[unlikely]]
        FailRequirement(what, where);
}

}  // namespace platform
