#pragma once

// A number by which contents are known again: equal bytes, added in equal pieces, give equal numbers, and others hardly
// ever do. It keeps nobody from forging some, and may differ from one build to the next.

#include <cstdint>
#include <cstring>
#include <string_view>

namespace platform {

class Fingerprint {
public:
    Fingerprint& Add(uint64_t word) {
        constexpr uint64_t Odd = 0x9E3779B97F4A7C15;
        value = (value ^ word) * Odd;
        value ^= value >> 29;
        return *this;
    }
    // Where a text ends counts, too.
    Fingerprint& Add(std::string_view bytes) {
        Add(uint64_t{bytes.size()});
        for (; bytes.size() >= sizeof(uint64_t); bytes.remove_prefix(sizeof(uint64_t)))
            Add(WordOf(bytes.substr(0, sizeof(uint64_t))));
        return bytes.empty() ? *this : Add(WordOf(bytes));
    }
    uint64_t Value() const { return value; }

private:
    static uint64_t WordOf(std::string_view bytes) {
        uint64_t word = 0;
        std::memcpy(&word, bytes.data(), bytes.size());
        return word;
    }

    uint64_t value = 0x243F6A8885A308D3;
};

}  // namespace platform
