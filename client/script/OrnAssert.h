#pragma once

// What scripts hold to be true. Where it is not, a developer is asked what to do about it, unless he has said already
// that the place, or all of them, do not matter.

#include <set>
#include <string>

#include "client/script/OrnValue.h"
#include "core/PString.h"

class OrnContext;

class OrnAssert {
public:
    // Continue, or DebugBreak when the debugger is wanted.
    static OrnResult Fail(OrnContext& context, const wpstring& file, int32_t line, const wpstring* message = nullptr);

private:
    // Of all machines, as long as the program runs.
    static inline std::set<std::string> ignored;  // "file:line"
    static inline bool ignoresAll = false;
};
