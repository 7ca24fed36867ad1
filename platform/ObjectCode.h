#pragma once

// What the compiler made: object files, and libraries of them.

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

struct ObjectCode {
    // Of code and data. What only a debugger reads does not count, so a new comment changes nothing.
    uint64_t fingerprint = 0;
    // The names by which objects find one another.
    std::vector<std::string> defined, needed;
};

// Of an object file (.o) or a library (.a). False when it is none, or damaged.
[[nodiscard]] bool ReadObjectCode(const std::string& path, ObjectCode& out);

}  // namespace platform
