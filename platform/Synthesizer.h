#pragma once

// The instruments of a sound font, on FluidSynth. It plays several pieces of music at once, each with sixteen channels
// and a sound of its own. For one thread at a time.

#include <array>
#include <cstdint>
#include <memory>
#include <string>

struct _fluid_hashtable_t;
struct _fluid_synth_t;

namespace platform {

class Synthesizer {
public:
    static constexpr uint32_t Pieces = 4;
    static constexpr uint32_t Rate = 44100;
    static constexpr uint32_t BlockSize = 64;  // samples; what is sent counts from the next block on

    struct Block {
        std::array<float, BlockSize> left, right;
    };

    // With the system's sound font, which takes a moment to load. Null when there is none; `problem` says why.
    static std::unique_ptr<Synthesizer> Open(std::string& problem);
    Synthesizer(const Synthesizer&) = delete;
    Synthesizer& operator=(const Synthesizer&) = delete;
    ~Synthesizer();

    // A message as instruments understand it: what is done and the channel, then its values.
    void Send(uint32_t piece, uint8_t status, uint8_t first, uint8_t second);
    // All keys are let go, and what was struck fades.
    void ReleaseKeys(uint32_t piece);
    // Silent at once, and as new.
    void Reset(uint32_t piece);
    // The next block of every piece.
    void Render(std::array<Block, Pieces>& out);

private:
    Synthesizer() = default;
    template <class Function>
    void ForChannels(uint32_t piece, Function function);

    _fluid_hashtable_t* settings = nullptr;
    _fluid_synth_t* synth = nullptr;
};

}  // namespace platform
