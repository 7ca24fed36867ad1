#pragma once

// Makes waves from noise, grains, strikes and voices, as a recipe tells; Sound.cpp shows how that is written.
// Frequencies are in hertz, times in seconds, levels in decibels.

#include <algorithm>
#include <cstdint>
#include <map>
#include <random>
#include <vector>

// Wind, water, breath: noise whose pitch and loudness wander together. Layers of one period swell as one.
struct NoiseLayer {
    float level = 0;
    float low = 200, high = 800;          // between which its middle wanders
    float octaves = 1.5f;                 // how wide it is
    float period = 3, depth = 0.6f;       // how quickly, and how far, it swells
    float breakers = 0;                   // waves that break about so often; 0: gusts
    float start = 0, rise = 0, fall = 0;  // 0: as long as the wave is
};

// Drops, crackling, rustling: many short sounds by chance.
struct GrainLayer {
    float level = 0;
    float rate = 30;  // a second
    float low = 500, high = 2000;
    float shortest = 0.005f, longest = 0.03f;  // until they are half gone
    float glide = 0;                           // octaves up while they sound
    float noise = 0;                           // 0 tones, 1 noise alone
    float spread = 18;                         // how much softer the softest is
    float period = 2, depth = 0;               // they come in bouts
    float start = 0, fall = 0;                 // 0: all the time
};

// Wood, metal, stone: something that rings when it is struck.
struct StrikeLayer {
    struct Tone {
        float pitch, half, level;  // half: until it is half gone
    };
    float level = 0;
    float at = 0;
    float count = 1, every = 0.1f, slower = 1;  // each gap is that much longer than the one before
    float softer = 0;                           // each strike than the one before
    float looseness = 0;                        // of time and pitch, 0 to 1
    float knock = -12, knockPitch = 1500, knockHalf = 0.004f;
    std::vector<Tone> tones;
};

// Birds and beasts: notes that glide, with harmonics.
struct VoiceLayer {
    struct Note {
        float start, length;
        std::vector<float> pitches;  // which it passes
    };
    float level = 0;
    float harmonics = 1, falling = 9;     // how many, and how much softer each is than the one below
    float formant = 0, formantWidth = 1;  // the pitch that the throat favours, and its width in octaves
    float vibrato = 0, vibratoDepth = 0;  // octaves
    float rattle = 0, rattleDepth = 0;    // the voice breaks so often, and so far
    float breath = 0;                     // of noise in it, 0 to 1
    float count = 1, every = 1, looseness = 0;
    // Or notes by chance, in figures that come again: how long, how many a second, between which pitches.
    float songLength = 0, songRate = 8, songLow = 2500, songHigh = 6000;
    std::vector<Note> notes;
};

class WaveMaker {
public:
    WaveMaker(uint32_t samplesPerSecond, float seconds, uint32_t seed, bool isLoop);

    void Add(const NoiseLayer& layer);
    void Add(const GrainLayer& layer);
    void Add(const StrikeLayer& layer);
    void Add(const VoiceLayer& layer);
    // What comes back from walls and hills: how long until it is a thousandth, and how loud it is.
    void AddEcho(float seconds, float level);

    // As loud as told (Loudness.h): the loudest moment of a single sound, the whole of one that goes on. Its ends are
    // silent, or meet. Nothing, when the recipe's numbers make no sense.
    std::vector<int16_t> Finish(float loudness);

private:
    float Chance(float low = 0, float high = 1);
    // Between two values, as ears measure.
    float Between(float low, float high, float part) const;
    std::vector<float> Wander(float period);
    std::vector<float> Break(float period);
    const std::vector<float>& SwellOf(const NoiseLayer& layer);
    // Which sample; recipes may say what they like.
    size_t At(float seconds) const {
        constexpr float Longest = 1000;
        return seconds > 0 ? static_cast<size_t>(std::min(seconds, Longest) * rate) : 0;
    }
    void AddNote(const VoiceLayer& layer, const VoiceLayer::Note& note, float start, float shift, float gain);

    const float rate;
    const size_t length;
    const size_t overlap;  // of the end with the beginning
    std::minstd_rand random;
    std::vector<float> samples;
    std::map<float, std::vector<float>> swells;  // by their periods, those of breakers below 0
};
