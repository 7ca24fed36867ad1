#pragma once

// The store of named values that the programs of this system share.
//
// Each hive is one file: the user's under ConfigFolder(), readable by the user alone, and the machine's in a system
// folder, absent by default. Key paths ("Software\Brasken\zr2") and value names are found without regard to case. A
// value keeps the type that it was written with, but readers may ask for its bytes whatever the type is.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

enum class Hive : uint8_t { CurrentUser, LocalMachine };
enum class RegistryType : uint32_t { Text = 1, Binary = 3, Number = 4 };

struct RegistryValue {
    RegistryType type = RegistryType::Binary;
    std::string bytes;  // a text without its ending zero, a number as four little-endian bytes
};

// All false on failure: FileNotFound for an absent key or value.
[[nodiscard]] bool ReadRegistry(Hive hive, std::string_view keyPath, std::string_view name, RegistryValue& out);
[[nodiscard]] bool WriteRegistry(Hive hive, std::string_view keyPath, std::string_view name,
                                 const RegistryValue& value);
[[nodiscard]] bool DeleteRegistryValue(Hive hive, std::string_view keyPath, std::string_view name);
std::vector<std::string> RegistryValueNames(Hive hive, std::string_view keyPath);

}  // namespace platform
