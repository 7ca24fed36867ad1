#pragma once

// A key pair for the exchange of keys, which the user keeps under a name in a file that only he can read. A container
// is made empty and gets its pair afterwards.

#include <cstdint>
#include <string>

namespace platform {

// Results of these operations; callers show the numbers, which are the published ones.
enum class KeyResult : uint32_t {
    Ok = 0,
    NoKey = 0x8009000D,
    AlreadyExists = 0x8009000F,
    NoContainer = 0x80090016,
    Failed = 0x80090020,
};

KeyResult OpenKeyContainer(const std::string& name);
KeyResult CreateKeyContainer(const std::string& name);
KeyResult DeleteKeyContainer(const std::string& name);
// Whether the container has its key pair.
KeyResult FindExchangeKey(const std::string& name);
KeyResult MakeExchangeKey(const std::string& name);

}  // namespace platform
