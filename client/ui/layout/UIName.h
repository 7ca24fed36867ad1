#pragma once

// Elements, their types, states, properties and messages have names in texts and in code, and are numbers everywhere
// else. Names are the same in capital and in small letters:
//
//     constexpr uint32_t Ghosted = UIName("ghosted");

#include <cstdint>
#include <string>

#include "core/StringHash.h"

constexpr uint32_t UIName(std::string_view name) {
    std::string small(name);
    for (char& each : small) {
        if (each >= 'A' && each <= 'Z') each = static_cast<char>(each - 'A' + 'a');
    }
    return StringHash(small.c_str());
}
