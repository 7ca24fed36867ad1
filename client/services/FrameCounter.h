#pragma once

// A statistic that somebody counts by hand: frames, or a number that stays.

#include "core/config/PerfCounter.h"

class FrameCounter final : public PerfCounter {
public:
    explicit FrameCounter(uint32_t kind, const wpstring& name = {}, const wpstring& help = {}, int64_t start = 0)
        : PerfCounter(kind, name, help, 9), count(start) {}

    int64_t GetValue() const override { return count; }
    void Increment() { count++; }
    void Decrement() { count--; }

private:
    int64_t count;
};
