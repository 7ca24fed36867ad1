#pragma once

// The lowest number that no other running copy of the program has. It is taken as long as this object holds it, and
// free again when the program ends, however that happens.

#include <cstdint>

#include "online/PSString.h"
#include "platform/Process.h"

namespace online {

class InstanceNumber {
public:
    // Takes a number, from 1 on or the very number `first`, and answers the number held; 0 when none could be had.
    // Copies that share a base name, the program's file name when it is empty, keep their numbers apart.
    uint32_t Acquire(uint32_t first = 0, const PSString& base = {});
    void Release();
    uint32_t Number() const { return number; }

private:
    PSString baseName;
    platform::InstanceMark mark;
    uint32_t number = 0;
};

}  // namespace online
