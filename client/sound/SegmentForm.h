#pragma once

// The records in a stored piece of music, as composers' tools write them. They may be longer than here, and begin with
// what is here.

#include <cstdint>

namespace segment_form {

struct Header {
    uint32_t repeats = 0;
    int32_t length = 0;
    int32_t start = 0;
    int32_t loopStart = 0;
    int32_t loopEnd = 0;
    uint32_t resolution = 0;
};

struct TrackHeader {
    uint8_t classId[16] = {};
    uint32_t position = 0;
    uint32_t group = 1;
    uint32_t chunkName = 0;  // of the track's content, or
    uint32_t listName = 0;
};

struct Tempo {
    int32_t tick = 0;
    uint32_t padding = 0;
    double quartersPerMinute = 120;
};

struct TimeSignature {
    int32_t tick = 0;
    uint8_t beatsPerMeasure = 4;
    uint8_t beat = 4;  // the part of a whole note; 0 for a 256th
    uint16_t gridsPerBeat = 4;
};

struct Note {
    int32_t tick = 0;
    int32_t duration = 0;
    uint32_t channel = 0;
    int16_t offset = 0;
    uint8_t status = 0;
    uint8_t first = 0;
    uint8_t second = 0;
    uint8_t padding[3] = {};
};

struct Instrument {
    static constexpr uint32_t HasPatch = 1, HasPan = 0x20, HasVolume = 0x40;

    uint32_t patch = 0;  // program, then the lower and the upper byte of the bank
    uint32_t assignedPatch = 0;
    uint32_t noteRanges[4] = {};
    uint32_t channel = 0;
    uint32_t flags = 0;
    uint8_t pan = 64;
    uint8_t volume = 100;
    int16_t transposition = 0;
    uint32_t priority = 0;
};

struct WaveItem {
    int32_t volume = 0;  // hundredths of a decibel
    int32_t pitch = 0;
    uint32_t variations = 0;
    uint32_t padding = 0;
    int64_t time = 0;  // ticks
};

// Lists of records begin with the size of one.
constexpr uint32_t SizeWord = sizeof(uint32_t);

}  // namespace segment_form
