#pragma once

// Why a connection failed or ended, by the hash of a name that servers, libraries and hosts share. All zero is no
// error.

#include "online/PSString.h"

namespace online {

struct ErrorId {
    uint32_t name = 0;
    uint32_t second = 0;

    static ErrorId Named(const char* text) { return {static_cast<uint32_t>(HashOf(std::string_view(text))), 0}; }

    bool IsNull() const { return name == 0 && second == 0; }
    bool operator==(const ErrorId&) const = default;
};

}  // namespace online
