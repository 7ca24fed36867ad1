#pragma once

// Texts that are given to scripts as an RList of them, and taken back from one.

#include <vector>

#include "client/script/ScriptCall.h"

template <>
struct ScriptObject<std::vector<wpstring>> {
    static OrnHandle Make(OrnInterpreter& machine, const std::vector<wpstring>& texts);
    // Whatever is no text there is an empty one.
    static void Take(const OrnObjectRecord& record, std::vector<wpstring>& texts);
};
