#pragma once

// Reads a piece of music from the form that composers' tools write: a list of tracks, each with one thing over time.
//
// Played are tempo, time signature, notes, bands of instruments, markers and waves. A piece that has others keeps its
// length, and whoever reads it is told which they are.

#include <functional>

#include "client/sound/Segment.h"
#include "core/PString.h"

class SegmentReader {
public:
    // The wave file of that name; null when there is none.
    using FindWave = std::function<SharedBytes(const PString& name)>;

    explicit SegmentReader(FindWave findWave) : findWave(std::move(findWave)) {}

    // Null when it is no piece of music, or is damaged.
    RefHandle<Segment> Read(std::span<const uint8_t> form);
    // What was passed over: names of tracks and waves, with blanks between.
    const PString& Unplayed() const { return unplayed; }

private:
    bool ReadTrack(const RiffChunk& track);
    bool ReadTempo(const RiffChunk& chunk);
    bool ReadMeters(const RiffChunk& chunk);
    bool ReadNotes(const RiffChunk& chunk);
    bool ReadMarkers(const RiffChunk& list);
    bool ReadBands(const RiffChunk& track);
    bool ReadBand(const RiffChunk& list);
    bool ReadInstrument(const RiffChunk& chunk, int32_t tick);
    bool ReadWaves(const RiffChunk& list);
    bool ReadWave(const RiffChunk& item);
    void AddMessage(int32_t tick, uint32_t status, uint32_t channel, uint32_t first, uint32_t second);
    void PassOver(const PString& name);

    const FindWave findWave;
    RefHandle<Segment> made;
    PString unplayed;
};
