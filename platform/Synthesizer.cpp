/*
 * Plays several pieces at once on one FluidSynth synthesizer, each piece on its own share of the
 * MIDI channels. Open fills in the settings, makes the synthesizer from them and loads the first
 * sound font that works. Send, ReleaseKeys and Reset act on the channels of one piece, and Render
 * then mixes the next block of all pieces, each into its own buffers. FluidSynth's own locking is
 * switched off, so calls on one object must not overlap.
 */
#include "platform/Synthesizer.h"

#include <fluidsynth.h>

#include "platform/File.h"

namespace platform {

namespace {

// Of a piece. The synthesizer deals its channels out to its outputs in turn, and so to the pieces.
constexpr int Channels = 16;
// Channel 9 of piece 2 is 9 * 4 + 2 = 38, and 38 % 4 leads back to output 2.
constexpr int ChannelOf(uint32_t piece, int channel) {
    return channel * static_cast<int>(Synthesizer::Pieces) + static_cast<int>(piece);
}

// Where systems keep the sound font that their user prefers, and the one that comes with the client.
constexpr const char* SoundFonts[] = {
    "/usr/share/sounds/sf2/default-GM.sf2",
    "/usr/share/sounds/sf3/default-GM.sf3",
    "/usr/share/soundfonts/default.sf2",
    "/usr/share/sounds/sf2/TimGM6mb.sf2",
};

}  // namespace

std::unique_ptr<Synthesizer> Synthesizer::Open(std::string& problem) {
    // Without a function to take them, messages of these levels are dropped instead of printed.
    for (const int level : {FLUID_PANIC, FLUID_ERR, FLUID_WARN, FLUID_INFO})
        fluid_set_log_function(level, nullptr, nullptr);
    // Owned from here on, so the destructor frees whatever exists when Open gives up.
    std::unique_ptr<Synthesizer> made(new Synthesizer);
    made->settings = new_fluid_settings();
    // 64 channels for 4 pieces, with a stereo output and an effects unit for each piece. The 128
    // voices are shared by all of them.
    constexpr struct {
        const char* name;
        int value;
    } Numbers[] = {
        {"synth.midi-channels", Channels * Pieces}, {"synth.audio-channels", Pieces}, {"synth.audio-groups", Pieces},
        {"synth.effects-groups", Pieces},           {"synth.polyphony", 128},         {"synth.chorus.active", 0},
        {"synth.dynamic-sample-loading", 1},        {"synth.threadsafe-api", 0},
    };
    for (const auto& [name, value] : Numbers)
        fluid_settings_setint(made->settings, name, value);
    fluid_settings_setnum(made->settings, "synth.sample-rate", Rate);
    fluid_settings_setnum(made->settings, "synth.gain", 3.2);
    fluid_settings_setnum(made->settings, "synth.reverb.room-size", 0.7);
    fluid_settings_setnum(made->settings, "synth.reverb.level", 0.5);
    made->synth = new_fluid_synth(made->settings);
    constexpr int Drums = 9;
    for (int i = 0; made->synth && i < Channels * static_cast<int>(Pieces); i++) {
        // The division undoes ChannelOf: 36 to 39 all give 9, the drum channel of the four pieces.
        const bool hasDrums = i / static_cast<int>(Pieces) == Drums;
        fluid_synth_set_channel_type(made->synth, i, hasDrums ? CHANNEL_TYPE_DRUM : CHANNEL_TYPE_MELODIC);
    }
    for (const char* const font : SoundFonts) {
        // A font that exists but doesn't load is passed over for the next. The 1 makes the
        // channels take their instruments from the new font.
        if (made->synth && FileExists(font) && fluid_synth_sfload(made->synth, font, 1) != FLUID_FAILED) return made;
    }
    problem = "there is no sound font, such as " + std::string(SoundFonts[0]);
    return nullptr;
}

Synthesizer::~Synthesizer() {
    // The synthesizer uses the settings, so it must go before them.
    if (synth) delete_fluid_synth(synth);
    delete_fluid_settings(settings);
}

// The upper half of `status` is the kind of message, the lower half the channel: 0x93 strikes a
// key on channel 3. Other kinds, such as system messages (0xF), are ignored.
void Synthesizer::Send(uint32_t piece, uint8_t status, uint8_t first, uint8_t second) {
    const int channel = ChannelOf(piece, status & 0x0F);
    switch (status >> 4) {
        case 0x8: fluid_synth_noteoff(synth, channel, first); break;
        case 0x9: fluid_synth_noteon(synth, channel, first, second); break;
        case 0xA: fluid_synth_key_pressure(synth, channel, first, second); break;
        case 0xB: fluid_synth_cc(synth, channel, first, second); break;
        case 0xC: fluid_synth_program_change(synth, channel, first); break;
        case 0xD: fluid_synth_channel_pressure(synth, channel, first); break;
        // Two 7-bit halves make 14 bits, the low one first: 0 and 64 give 8192, the middle, which
        // is no bend.
        case 0xE: fluid_synth_pitch_bend(synth, channel, second << 7 | first); break;
        default: break;
    }
}

// Calls `function` for the sixteen channels of one piece and ignores its results; the other pieces
// play on.
template <class Function>
void Synthesizer::ForChannels(uint32_t piece, Function function) {
    for (int channel = 0; channel < Channels; channel++)
        function(synth, ChannelOf(piece, channel));
}

void Synthesizer::ReleaseKeys(uint32_t piece) {
    constexpr int Pedal = 64;
    // The pedal must come up too, or it would hold the notes whose keys are released.
    ForChannels(piece, [](fluid_synth_t* on, int channel) { fluid_synth_cc(on, channel, Pedal, 0); });
    ForChannels(piece, fluid_synth_all_notes_off);
}

void Synthesizer::Reset(uint32_t piece) {
    constexpr int Volume = 7, Pan = 10, ResetControllers = 121;
    ForChannels(piece, fluid_synth_all_sounds_off);
    ForChannels(piece, [](fluid_synth_t* on, int channel) {
        // Resetting the controllers leaves volume, pan and instrument as they are, so these are
        // set by hand.
        fluid_synth_cc(on, channel, ResetControllers, 0);
        fluid_synth_cc(on, channel, Volume, 100);
        fluid_synth_cc(on, channel, Pan, 64);
        fluid_synth_program_change(on, channel, 0);
    });
}

// Each piece's echo is mixed into its own sound.
void Synthesizer::Render(std::array<Block, Pieces>& out) {
    constexpr size_t Effects = 2;  // echo and chorus
    std::array<float*, 2 * Pieces> dry;
    std::array<float*, 2 * Effects * Pieces> wet;
    for (size_t piece = 0; piece < Pieces; piece++) {
        // FluidSynth adds to what the buffers hold, so they must start at zero.
        out[piece] = {};
        dry[2 * piece] = out[piece].left.data();
        dry[2 * piece + 1] = out[piece].right.data();
        // Left and right of both effects point at the piece's dry buffers: for piece 1, wet[4] to
        // wet[7] are dry[2], dry[3], dry[2], dry[3].
        for (size_t i = 0; i < 2 * Effects; i++)
            wet[2 * Effects * piece + i] = dry[2 * piece + i % 2];
    }
    fluid_synth_process(synth, BlockSize, wet.size(), wet.data(), dry.size(), dry.data());
}

}  // namespace platform
