/*
 * Spreads the seeds over a table of 256 words, then stirs that table once for each batch of
 * results. Both ends must draw equal numbers, so the order of the steps and the count of draws
 * matter.
 */
#include "transport/IsaacGenerator.h"

#include <algorithm>

namespace {

using Scrambler = std::array<uint32_t, 8>;

void Mix(Scrambler& s) {
    constexpr int Shifts[] = {11, 2, 8, 16, 10, 4, 8, 9};
    for (size_t i = 0; i < s.size(); i++) {
        const uint32_t next = s[(i + 1) % 8];
        s[i] ^= i % 2 ? next >> Shifts[i] : next << Shifts[i];
        s[(i + 3) % 8] += s[i];
        s[(i + 1) % 8] += s[(i + 2) % 8];
    }
}

void Spread(Scrambler& s, const IsaacGenerator::Words& from, IsaacGenerator::Words& to) {
    // Each block of eight is read before it is written, so `from` and `to` may be the same array.
    for (size_t i = 0; i < from.size(); i += s.size()) {
        for (size_t j = 0; j < s.size(); j++)
            s[j] += from[i + j];
        Mix(s);
        std::copy(s.begin(), s.end(), to.begin() + i);
    }
}

}  // namespace

void IsaacGenerator::Reseed(const Words& seeds, uint32_t seedA, uint32_t seedB, uint32_t seedC) {
    constexpr uint32_t GoldenRatio = 0x9E3779B9;
    Scrambler scrambler;
    scrambler.fill(GoldenRatio);
    for (int i = 0; i < 4; i++)
        Mix(scrambler);
    Spread(scrambler, seeds, memory);
    // In the first pass a seed touches only its own block and later ones; this one carries the
    // last seeds back to the first words.
    Spread(scrambler, memory, memory);
    a = seedA;
    b = seedB;
    c = seedC;
    MakeResults();
}

void IsaacGenerator::MakeResults() {
    b += ++c;
    const auto step = [this](uint32_t i, uint32_t mixed) {
        // The old word is kept because memory[i] is overwritten before the result needs it.
        const uint32_t old = memory[i];
        a = mixed + memory[(i + Size / 2) % Size];
        memory[i] = memory[(old >> 2) % Size] + a + b;
        results[i] = b = memory[(memory[i] >> 10) % Size] + old;
    };
    for (uint32_t i = 0; i < Size; i += 4) {
        step(i, a ^ a << 13);
        step(i + 1, a ^ a >> 6);
        step(i + 2, a ^ a << 2);
        step(i + 3, a ^ a >> 16);
    }
    left = Size;
}
