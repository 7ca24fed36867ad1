#pragma once

// Bytes that nobody can foretell, from the system's own source.

#include <cstddef>
#include <span>

namespace platform {

[[nodiscard]] bool RandomBytes(std::span<std::byte> out);

}  // namespace platform
