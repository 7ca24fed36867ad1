#pragma once

// What the library's file says of the build that it comes from.

#include <cstdint>

#include "online/PSString.h"

namespace online {

struct BuildVersion {
    PSString version;  // "02.00.02.k017.d"; empty when the file tells none
    PSString text;     // with the builders' comments
    int64_t number = 0;

    static const BuildVersion& Get();
    // The parts of a version as the file has it.
    static BuildVersion Parse(const char* version, const char* comments);
};

inline const PSString& GetBuildVersionText() {
    return BuildVersion::Get().text;
}

}  // namespace online
