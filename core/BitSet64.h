#pragma once

#include <cstdint>

// 64 switches; those past the last one change nothing.
struct BitSet64 {
    uint64_t bits = 0;

    bool Test(uint32_t index) const { return index < 64 && bits >> index & 1; }
    void Set(uint32_t index, bool on) {
        if (index >= 64) return;
        const uint64_t bit = uint64_t{1} << index;
        bits = on ? bits | bit : bits & ~bit;
    }
};
