#pragma once

// Single values of the store that the programs of this system share. All answer false when the value, or its key, is
// not there.

#include <cstdint>
#include <span>

#include "core/PString.h"
#include "platform/Registry.h"

// A text, ended by a zero within the buffer; false also when there is no room for both.
[[nodiscard]] bool RegistryReadValue(const PString& keyPath, const PString& name, std::span<char> buffer,
                                     platform::Hive hive);
[[nodiscard]] bool RegistryReadDword(const PString& keyPath, const PString& name, uint32_t& out, platform::Hive hive);
// Bytes of any kind. `size` is the room and becomes the number of bytes.
[[nodiscard]] bool RegistryReadValueSized(const PString& keyPath, const PString& name, void* buffer, uint32_t& size,
                                          platform::Hive hive);
[[nodiscard]] bool RegistryDeleteValue(const PString& keyPath, const PString& name, platform::Hive hive);
