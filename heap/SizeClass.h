#pragma once

// The block sizes of the small classes. A size counts the four bytes of the prefix that stands before every block.

#include <array>
#include <cstddef>
#include <cstdint>

namespace heap {

constexpr size_t PrefixSize = 4;
constexpr unsigned ClassCount = 26;
constexpr std::array<uint16_t, ClassCount> ClassSizes = {16,  20,  24,  28,  32,   36,   44,   52,  68,
                                                         84,  124, 164, 260, 276,  324,  372,  500, 548,
                                                         596, 692, 820, 916, 1012, 1108, 1364, 2084};
constexpr size_t LargestSmall = ClassSizes[ClassCount - 1] - PrefixSize;

// From the start of one block to the next: the size rounded up so that every block is aligned to 16 bytes.
constexpr std::array<uint16_t, ClassCount> ClassStrides = [] {
    std::array<uint16_t, ClassCount> strides{};
    for (unsigned i = 0; i < ClassCount; i++)
        strides[i] = (ClassSizes[i] + 15) / 16 * 16;
    return strides;
}();

// Sizes are multiples of four, so a request's number of four-byte steps tells its class.
constexpr std::array<uint8_t, LargestSmall / 4 + 1> ClassOfSteps = [] {
    std::array<uint8_t, LargestSmall / 4 + 1> classes{};
    uint8_t sizeClass = 0;
    for (size_t steps = 0; steps < classes.size(); steps++) {
        while (ClassSizes[sizeClass] < steps * 4 + PrefixSize)
            sizeClass++;
        classes[steps] = sizeClass;
    }
    return classes;
}();

// For requests of at most LargestSmall bytes.
constexpr unsigned ClassOf(size_t size) {
    return ClassOfSteps[(size + 3) / 4];
}

}  // namespace heap
