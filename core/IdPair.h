#pragma once

// An id and what it was given with. Without an id, the other word says nothing.

#include <cstdint>

struct IdPair {
    uint32_t id = 0;
    uint32_t extra = 0;
};

constexpr bool PairDiffers(const IdPair& a, const IdPair& b) {
    return a.id != b.id || (a.id != 0 && a.extra != b.extra);
}
