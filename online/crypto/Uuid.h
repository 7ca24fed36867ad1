#pragma once

// A number that nobody else has.

#include <array>
#include <cstdint>

#include "online/PSString.h"

namespace online {

struct Uuid {
    uint32_t first = 0;
    uint16_t second = 0;
    uint16_t third = 0;
    std::array<uint8_t, 8> rest{};

    static bool Create(Uuid& out);
    PSString ToText() const;  // "0123ABCD-0123-0123-0123-0123456789AB"
    bool operator==(const Uuid&) const = default;
};

}  // namespace online
