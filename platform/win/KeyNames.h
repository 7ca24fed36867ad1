#pragma once

#include <cstdint>
#include <string_view>

namespace platform::key {

// A key by its name in scripts: "Enter", "F5", "N". 0 for an unknown one.
uint32_t FromName(std::string_view name);

}  // namespace platform::key
