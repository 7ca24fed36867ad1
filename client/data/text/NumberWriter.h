#pragma once

// Writes numbers as a language wants them.

#include "client/data/text/StringTableInfo.h"

struct NumberLayout {
    int32_t radix;
    int32_t minimumDigits;  // 0 where numbers are not padded
    uint32_t decimals = 0;
    bool isGrouped = true;
};

// False for what is no finite number, what needs more than 62 characters, more than 20 decimals, or digits that the
// language lacks.
[[nodiscard]] bool WriteNumber(double value, const NumberLayout& layout, const StringTableInfo& language,
                               wpstring& out);
