#pragma once

// Keeps the message that makes a character as a template: a file in which marks stand for the character's name and for
// its record, so that others can be made by the thousand.
//
//     u32 0x10000, u32 size of the message without the two
//     u32 1, u32 n, n bytes     as they are
//     u32 2                     the name
//     u32 3                     the record
//     u32 0                     the end

#include <span>

#include "core/PString.h"

class MessageDump {
public:
    // An empty path keeps nothing.
    static void SetPath(const PString& file) { path = file; }

    // Name and record as they were packed in line. False when the file cannot be written.
    static bool DumpToFile(std::span<const uint8_t> name, std::span<const uint8_t> record,
                           std::span<const uint8_t> message);

private:
    static inline PString path;
};
