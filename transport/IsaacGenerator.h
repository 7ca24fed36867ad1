#pragma once

// The ISAAC random numbers of Bob Jenkins, from which both ends of a connection draw the same keys. They are made 256
// at a time and handed out from the last to the first.

#include <array>
#include <cstddef>
#include <cstdint>

class IsaacGenerator {
public:
    static constexpr uint32_t Size = 256;
    using Words = std::array<uint32_t, Size>;

    // One seed for all three words of the state, which the published generator begins with 0.
    explicit IsaacGenerator(uint32_t seed) { Reseed({}, seed, seed, seed); }
    void Reseed(const Words& seeds, uint32_t seedA, uint32_t seedB, uint32_t seedC);

    uint32_t Next() {
        if (left == 0) MakeResults();
        drawn++;
        return results[--left];
    }
    // How many numbers were handed out.
    uint32_t Drawn() const { return drawn; }

private:
    void MakeResults();

    Words memory;
    Words results;
    uint32_t a, b, c;
    uint32_t left = 0;
    uint32_t drawn = 0;
};
