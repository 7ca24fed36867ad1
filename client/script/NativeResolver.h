#pragma once

// Native functions: what a script calls where the script language ends. A library names each by an id, the glue type in
// the upper 16 bits and the method's number in the lower, and linking finds the function.

#include <cstdint>

#include "client/script/OrnValue.h"
#include "core/PString.h"

class OrnContext;

// See NativeCall.h for how one reads its arguments and answers.
using OrnNative = OrnResult (*)(OrnContext& context);

class NativeResolver {
public:
    virtual ~NativeResolver() = default;
    // Null when nobody knows the id. A script that calls it is stopped.
    virtual OrnNative FindNative(uint32_t id) = 0;
    // For messages.
    virtual PString NameOf(uint32_t id) const {
        PString name;
        name.Format("the native function 0x%08x", id);
        return name;
    }
};
