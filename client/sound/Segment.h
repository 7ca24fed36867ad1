#pragma once

// What a performance plays: a wave, or a piece of music as a list of events.
//
// Time in music is counted in ticks, of which a quarter note has 768. Music thread and main thread share segments; once
// one is made, only Prepare changes it.

#include <atomic>

#include "client/sound/Riff.h"
#include "core/RefCounted.h"
#include "platform/Audio.h"

struct SegmentEvent {
    enum class Kind : uint8_t { Tempo, Message, Wave };  // at one tick in this order

    int32_t tick = 0;
    Kind kind = Kind::Message;
    uint8_t message[3] = {};  // to an instrument
    float value = 0;          // quarters a minute, or how loud the wave is
    uint32_t wave = 0;        // which of the segment's

    // What is let go comes before what is struck, and both after the choice of instruments.
    int Rank() const {
        constexpr uint8_t Off = 0x80, On = 0x90;
        const int status = message[0] & 0xF0;
        return kind != Kind::Message ? (kind == Kind::Wave) * 4 : status == On ? 3 : status == Off ? 2 : 1;
    }
};

// Places in time at which music may begin and end, as the flags of a request name them. None: at once.
namespace boundary {
constexpr uint32_t Grid = 0x800;
constexpr uint32_t Beat = 0x1000;
constexpr uint32_t Measure = 0x2000;
constexpr uint32_t End = 0x800000;
constexpr uint32_t Marker = 0x1000000;
constexpr uint32_t All = Grid | Beat | Measure | End | Marker;
}  // namespace boundary

class Segment : public RefCounted {
public:
    static constexpr int32_t TicksPerQuarter = 768;

    // Of the time from a tick on.
    struct Meter {
        int32_t tick = 0;
        int32_t beat = TicksPerQuarter;
        int32_t grid = TicksPerQuarter / 4;
        int32_t measure = 4 * TicksPerQuarter;
    };
    // A wave in a piece of music; left and right in turn, at the stream's rate, once it is prepared.
    struct Wave {
        SharedBytes file;
        std::vector<int16_t> samples;
    };

    // Null when the file is no wave that can be played.
    static RefHandle<Segment> FromWave(SharedBytes file);

    bool IsWave() const { return isWave; }
    // On the music thread, before the segment is heard.
    void Prepare(platform::AudioDevice& device);
    bool IsPrepared() const { return isPrepared; }
    // Null while it is not prepared.
    const platform::AudioSamples* Samples() const { return samples.get(); }

    // The next such place at a tick or after it, and never after the last.
    int32_t FindBoundary(int32_t tick, uint32_t flags) const;

    std::vector<SegmentEvent> events;  // in order
    std::vector<Meter> meters{1};      // the first one from the beginning
    std::vector<int32_t> markers;
    std::vector<Wave> waves;
    int32_t length = 0;
    int32_t start = 0;
    int32_t loopStart = 0;
    int32_t loopEnd = 0;  // 0: at the end

private:
    bool isWave = false;
    SharedBytes file;  // of a wave that is not prepared yet
    std::span<const uint8_t> data;
    platform::WaveFormat format;
    std::unique_ptr<platform::AudioSamples> samples;
    std::atomic<bool> isPrepared = false;
};
