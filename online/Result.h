#pragma once

// Results of the online libraries' operations: 0 or a positive number for success, the top bit set for a failure. Hosts
// and peers compare them, so they keep their published values.

#include <cstdint>

#include "platform/Error.h"

namespace online {

using Result = uint32_t;

constexpr Result Ok = 0;
constexpr Result NotImplemented = 0x80004001;
constexpr Result NoInterface = 0x80004002;
constexpr Result NullPointer = 0x80004003;
constexpr Result Aborted = 0x80004004;
constexpr Result Failure = 0x80004005;
constexpr Result Unexpected = 0x8000FFFF;
constexpr Result OutOfMemory = 0x8007000E;
constexpr Result InvalidArgument = 0x80070057;

constexpr bool Failed(Result result) {
    return result >> 31 != 0;
}

// A number of the system layer as a result.
constexpr Result ResultOf(platform::Error error) {
    const auto number = static_cast<uint32_t>(error);
    return number ? 0x80070000 | (number & 0xFFFF) : Ok;
}

}  // namespace online
