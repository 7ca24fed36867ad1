#pragma once

// The bucket counts that hash tables may have, each about twice the one before.

#include <algorithm>
#include <cstdint>
#include <iterator>

namespace platform {

struct HashPrimeTable {
    static constexpr uint32_t Primes[] = {11,     23,      47,      89,      191,      383,      761,     1531,
                                          3067,   6143,    12281,   24571,   49139,    98299,    196597,  393209,
                                          786431, 1572853, 3145721, 6291449, 12582893, 25165813, 50331599};
    static constexpr uint32_t Count = std::size(Primes);

    // The place of the first prime that is not below `wanted`; the last one's when all are.
    static constexpr uint32_t IndexOf(uint32_t wanted) {
        const auto* found = std::lower_bound(std::begin(Primes), std::end(Primes) - 1, wanted);
        return static_cast<uint32_t>(found - std::begin(Primes));
    }
    static constexpr uint32_t Next(uint32_t wanted) { return Primes[IndexOf(wanted)]; }
};

}  // namespace platform
