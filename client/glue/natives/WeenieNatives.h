#pragma once

// Game objects as natives see them: behind the script object of each stands the object itself, for as long as it is
// there. A script's object that belongs to none is refused.

#include "client/objects/WeenieObject.h"
#include "client/script/NativeCall.h"

template <>
struct NativeClass<WeenieObject> {
    static constexpr const uint32_t* Id = nullptr;  // any object of scripts, as far as the compiler knows
    static WeenieObject* From(const OrnObjectRecord& record) {
        return static_cast<WeenieObject*>(record.Owner());  // the game's host makes no others
    }
};
