#pragma once

// The messages that the client shows when it cannot start or its data fail. They live in a library of their own,
// because the data files may be what failed. The library exports one table, ended by a null text.

#include <cstdint>

struct TextBankEntry {
    uint16_t id;
    const char* text;  // in code page 1252; %1, %2 and %3 stand for parameters
};

#define TEXT_BANK_EXPORT "TextBankEntries"
