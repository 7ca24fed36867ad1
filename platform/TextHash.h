#pragma once

// The 28-bit hash by which tables with texts for keys choose a bucket. It shows in the order of tables, also in stored
// ones. 8-bit characters count with their sign.

#include <cstdint>
#include <string_view>
#include <type_traits>

namespace platform {

template <class Unit>
constexpr uint32_t TextHash(std::basic_string_view<Unit> text) {
    using Signed = std::conditional_t<sizeof(Unit) == 1, signed char, Unit>;
    uint32_t hash = 0;
    for (const Unit unit : text) {
        hash = hash * 16 + static_cast<uint32_t>(static_cast<Signed>(unit));
        if (const uint32_t high = hash >> 28) hash = (hash ^ high << 4) & 0x0FFFFFFF;
    }
    return hash;
}

}  // namespace platform
