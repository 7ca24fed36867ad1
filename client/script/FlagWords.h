#pragma once

// Two words of flags that all scripts share, and the command line may set. What a flag means is for scripts to say.

#include <cstdint>

struct FlagWords {
    uint32_t a = 0x1A4;
    uint32_t b = 0;
};

inline FlagWords scriptFlags;
