/*
 * Walks down a stored piece from its header through the tracks to single records, and gathers
 * events, meters and markers in one segment. The methods for tracks append in the order of the
 * form, and Read sorts at the end, because playing and the search for boundaries need order in
 * time. A false from any of them goes all the way up and makes Read answer null. Kinds of track
 * that are not known and waves that are not found are no failure: their names are noted and
 * reading goes on.
 */
#include "client/sound/SegmentReader.h"

#include <algorithm>
#include <cmath>

#include "client/sound/SegmentForm.h"

using namespace segment_form;

namespace {

// At 768 ticks to a quarter and 120 quarters a minute this is about eight days.
constexpr int32_t LastTick = 1 << 30;

// Takes 64 bits, so that sums and stored times are checked before they are narrowed.
bool IsTick(int64_t tick) {
    return tick >= 0 && tick <= LastTick;
}

// Hands each record of a list over. False when one is no such record.
template <class Record, class Take>
bool ReadList(const RiffChunk& chunk, Take take) {
    uint32_t size = 0;
    // The stored size is the stride, so longer records are read by their beginning and the rest is
    // skipped. As it is at least that of the record, it is never 0 and the loop moves on. With a
    // size of 16, a chunk of 36 bytes has records at 4 and 20.
    if (!chunk.Read(0, size) || size < sizeof(Record)) return false;
    for (size_t at = SizeWord; at + size <= chunk.data.size(); at += size) {
        Record record;
        if (!chunk.Read(at, record) || !take(record)) return false;
    }
    return true;
}

PString ReadName(const RiffChunk& chunk) {
    std::u16string text(chunk.data.size() / 2, 0);
    std::memcpy(text.data(), chunk.data.data(), text.size() * 2);
    // The text is taken up to its first zero, so what follows the end of the name is dropped.
    return wpstring(text.c_str()).ToNarrow();
}

}  // namespace

RefHandle<Segment> SegmentReader::Read(std::span<const uint8_t> form) {
    made = MakeRef<Segment>();
    RiffChunk piece, headerChunk, tracks, track;
    Header header;
    if (!RiffReader(form).Next(piece) || piece.listName != RiffName("DMSG") ||
        !RiffReader(piece).Find(RiffName("segh"), headerChunk) || !headerChunk.Read(0, header)) {
        return {};
    }
    for (const int32_t tick : {header.length, header.start, header.loopStart, header.loopEnd}) {
        if (!IsTick(tick)) return {};
    }
    made->length = header.length;
    made->start = std::min(header.start, header.length);
    made->loopStart = header.loopStart;
    // A loop that is empty or runs backwards counts as having no end of its own: from 768 to 768
    // gives 0, which stands for the end of the piece.
    made->loopEnd = header.loopStart < header.loopEnd ? header.loopEnd : 0;

    if (RiffReader(piece).Find(RiffName("trkl"), tracks)) {
        for (RiffReader reader(tracks); reader.Next(track);) {
            if (track.listName == RiffName("DMTK") && !ReadTrack(track)) return {};
        }
    }
    // Must be stable: messages of one rank at one tick keep their order, and the choice of a bank
    // has to stay before that of the program.
    std::ranges::stable_sort(made->events, [](const SegmentEvent& a, const SegmentEvent& b) {
        return a.tick != b.tick ? a.tick < b.tick : a.Rank() < b.Rank();
    });
    // Stable as well: a stored meter at tick 0 lands behind the default one that each segment
    // starts with, and FindBoundary takes the last of equals.
    std::ranges::stable_sort(made->meters, {}, &Segment::Meter::tick);
    std::ranges::sort(made->markers);
    return std::move(made);
}

bool SegmentReader::ReadTrack(const RiffChunk& track) {
    RiffChunk part, inner;
    for (RiffReader reader(track); reader.Next(part);) {
        // A list goes by the name it holds, a plain chunk by its own. Time signatures come both
        // ways, as a bare chunk and inside a list.
        const uint32_t name = part.listName ? part.listName : part.name;
        switch (name) {
            // These only describe the track, so they are not reported as passed over.
            case RiffName("trkh"):
            case RiffName("trkx"):
            case RiffName("guid"):
            case RiffName("vers"):
            case RiffName("UNFO"): continue;
            case RiffName("tetr"):
                if (!ReadTempo(part)) return false;
                continue;
            case RiffName("tims"):
                if (!ReadMeters(part)) return false;
                continue;
            case RiffName("TIMS"):
                if (RiffReader(part).Find(RiffName("tims"), inner) && !ReadMeters(inner)) return false;
                continue;
            case RiffName("seqt"):
                if (RiffReader(part).Find(RiffName("evtl"), inner) && !ReadNotes(inner)) return false;
                continue;
            case RiffName("MARK"):
                if (!ReadMarkers(part)) return false;
                continue;
            case RiffName("DMBT"):
                if (!ReadBands(part)) return false;
                continue;
            case RiffName("wavt"):
                if (!ReadWaves(part)) return false;
                continue;
            default: {
                // RiffName puts the first letter into the lowest byte, so shifting upwards gives
                // the letters in reading order.
                const char letters[5] = {static_cast<char>(name), static_cast<char>(name >> 8),
                                         static_cast<char>(name >> 16), static_cast<char>(name >> 24)};
                PassOver(letters);
            }
        }
    }
    return true;
}

bool SegmentReader::ReadTempo(const RiffChunk& chunk) {
    return ReadList<Tempo>(chunk, [this](const Tempo& tempo) {
        constexpr double Slowest = 1, Fastest = 1000;
        const double pace = tempo.quartersPerMinute;
        // Written as a negation so that a pace that is not a number fails too.
        if (!IsTick(tempo.tick) || !(pace >= Slowest && pace <= Fastest)) return false;
        made->events.push_back(
            {.tick = tempo.tick, .kind = SegmentEvent::Kind::Tempo, .value = static_cast<float>(pace)});
        return true;
    });
}

bool SegmentReader::ReadMeters(const RiffChunk& chunk) {
    return ReadList<TimeSignature>(chunk, [this](const TimeSignature& time) {
        // A whole note has 3072 ticks, so a beat of 8 gives 384, and six of them a measure of
        // 2304.
        const int32_t beat = 4 * Segment::TicksPerQuarter / (time.beat ? time.beat : 256);
        const int32_t grid = beat / std::max<int32_t>(time.gridsPerBeat, 1);
        // The grid becomes 0 when a beat is split into more parts than it has ticks. FindBoundary
        // takes a step of 0 for no step at all, so such a record is refused.
        if (!IsTick(time.tick) || time.beatsPerMeasure == 0 || grid == 0) return false;
        made->meters.push_back({time.tick, beat, grid, beat * time.beatsPerMeasure});
        return true;
    });
}

bool SegmentReader::ReadNotes(const RiffChunk& chunk) {
    return ReadList<Note>(chunk, [this](const Note& note) {
        constexpr uint8_t Off = 0x80, On = 0x90;
        // The offset may pull a note to before the beginning, where it is held at 0: tick 10 with
        // offset -20 gives 0.
        const int64_t tick = std::max<int64_t>(int64_t{note.tick} + note.offset, 0);
        if (!IsTick(tick) || note.duration < 0) return false;
        AddMessage(static_cast<int32_t>(tick), note.status & 0xF0u, note.channel, note.first, note.second);
        const int64_t end = std::min<int64_t>(tick + note.duration, LastTick);
        // A struck note brings its own release: at 768 with a duration of 384 it is let go at
        // 1152. Other messages stand alone.
        if ((note.status & 0xF0) == On) AddMessage(static_cast<int32_t>(end), Off, note.channel, note.first, 0);
        return true;
    });
}

bool SegmentReader::ReadMarkers(const RiffChunk& list) {
    RiffChunk places;
    return !RiffReader(list).Find(RiffName("play"), places) || ReadList<int32_t>(places, [this](int32_t tick) {
        // Adding before the check does no harm, as a false makes Read give up the whole segment.
        made->markers.push_back(tick);
        return IsTick(tick);
    });
}

bool SegmentReader::ReadBands(const RiffChunk& track) {
    RiffChunk bands, band;
    if (!RiffReader(track).Find(RiffName("lbdl"), bands)) return true;
    for (RiffReader reader(bands); reader.Find(RiffName("lbnd"), band);) {
        if (!ReadBand(band)) return false;
    }
    return true;
}

bool SegmentReader::ReadBand(const RiffChunk& list) {
    RiffChunk part, instruments, instrument, record;
    // The header's tick holds for the instruments that come after it in the band; without a header
    // before them they go to 0.
    int32_t tick = 0;
    for (RiffReader reader(list); reader.Next(part);) {
        const bool isHeader = part.name == RiffName("bdih") || part.name == RiffName("bd2h");
        if (isHeader && !part.Read(0, tick)) return false;
        if (part.listName != RiffName("DMBD") || !RiffReader(part).Find(RiffName("lbil"), instruments)) continue;
        for (RiffReader each(instruments); each.Find(RiffName("lbin"), instrument);) {
            // Bands come a tick early, to be there when the music begins.
            const bool isRead = RiffReader(instrument).Find(RiffName("bins"), record);
            // A band at -1 moves to 0, where its rank still puts it before the notes of that tick.
            if (!isRead || !ReadInstrument(record, std::clamp(tick, 0, LastTick))) return false;
        }
    }
    return true;
}

bool SegmentReader::ReadInstrument(const RiffChunk& chunk, int32_t tick) {
    constexpr uint32_t Control = 0xB0, Program = 0xC0;
    constexpr uint32_t Bank = 0, Volume = 7, Pan = 10, LowBank = 32;
    Instrument instrument;
    if (!chunk.Read(0, instrument)) return false;
    const uint32_t channel = instrument.channel;
    if (instrument.flags & Instrument::HasPatch) {
        // Both bank messages go first, since in MIDI a bank takes effect with the next program
        // change. Patch 0x010203 gives upper bank 1, lower bank 2 and program 3.
        AddMessage(tick, Control, channel, Bank, instrument.patch >> 16 & 0x7F);
        AddMessage(tick, Control, channel, LowBank, instrument.patch >> 8 & 0x7F);
        AddMessage(tick, Program, channel, instrument.patch & 0x7F, 0);
    }
    if (instrument.flags & Instrument::HasVolume) AddMessage(tick, Control, channel, Volume, instrument.volume);
    if (instrument.flags & Instrument::HasPan) AddMessage(tick, Control, channel, Pan, instrument.pan);
    return true;
}

bool SegmentReader::ReadWaves(const RiffChunk& list) {
    RiffChunk part, items, item;
    for (RiffReader parts(list); parts.Find(RiffName("wavp"), part);) {
        if (!RiffReader(part).Find(RiffName("wavi"), items)) continue;
        for (RiffReader each(items); each.Find(RiffName("wave"), item);) {
            if (!ReadWave(item)) return false;
        }
    }
    return true;
}

bool SegmentReader::ReadWave(const RiffChunk& item) {
    RiffChunk record, reference, name;
    WaveItem wave;
    if (!RiffReader(item).Find(RiffName("waih"), record) || !record.Read(0, wave) || !IsTick(wave.time) ||
        !RiffReader(item).Find(RiffName("DMRF"), reference) || !RiffReader(reference).Find(RiffName("file"), name)) {
        return false;
    }
    const PString fileName = ReadName(name);
    SharedBytes file = findWave(fileName);
    // A wave that is not there is left out, and the piece plays on without it.
    if (!file) return PassOver(fileName), true;
    // One that sounds often is unpacked once.
    const auto known = std::ranges::find(made->waves, file, &Segment::Wave::file);
    // A new wave's index is the current size, where it is added below; the event comes first
    // because adding may invalidate the iterator. Loudness only goes down: -600 gives 10 to the
    // power of -0.3, about 0.5, and anything above 0 gives 1.
    made->events.push_back({.tick = static_cast<int32_t>(wave.time),
                            .kind = SegmentEvent::Kind::Wave,
                            .value = std::pow(10.0f, static_cast<float>(std::min(wave.volume, 0)) / 2000),
                            .wave = static_cast<uint32_t>(known - made->waves.begin())});
    if (known == made->waves.end()) made->waves.push_back({std::move(file), {}});
    return true;
}

// A piece has sixteen channels; what goes to others shares them.
void SegmentReader::AddMessage(int32_t tick, uint32_t status, uint32_t channel, uint32_t first, uint32_t second) {
    // Data bytes in MIDI have seven bits, as the top one marks a status byte. Channel 17 ends up
    // on 1.
    made->events.push_back({.tick = tick,
                            .message = {static_cast<uint8_t>(status | (channel & 0x0F)),
                                        static_cast<uint8_t>(first & 0x7F), static_cast<uint8_t>(second & 0x7F)}});
}

// The list grows over all calls of Read, and a name passed over twice stands in it twice.
void SegmentReader::PassOver(const PString& name) {
    if (!unplayed.IsEmpty()) unplayed.Append(" ");
    unplayed.AppendString(name);
}
