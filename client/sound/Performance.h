#pragma once

// Plays segments: waves on the device's own voices, and music on the instruments of the synthesizer, whose sound goes
// to the device as a stream. It knows bars and beats, so that music can begin and end where music does, and tells when
// something has begun, is about to end and has ended.
//
// Whoever owns it guards it with a lock, and calls Advance often enough that no stream runs dry. What takes long is
// handed out, to be done without the lock.

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "client/sound/AudioPath.h"
#include "client/sound/Segment.h"
#include "platform/Synthesizer.h"

namespace play_flag {
constexpr uint32_t Secondary = 0x80;
constexpr uint32_t Control = 0x200;  // what begins later goes by this one's bars
}  // namespace play_flag

struct PlayRequest {
    bool isTrack = false;
    bool repeats = false;
    uint32_t flags = 0;  // also those of boundaries
    RefHandle<Segment> segment;
    RefHandle<AudioPath> path;
    uint32_t handle = 0;  // of the voice
};

// A segment that plays, or waits to begin.
class SegmentState : public RefCounted {
public:
    bool IsOver() const { return phase == Phase::Over; }

private:
    friend class Performance;
    enum class Phase : uint8_t { Waiting, Playing, Fading, Over };
    static constexpr uint32_t NoPiece = UINT32_MAX;

    RefHandle<Segment> segment;
    RefHandle<AudioPath> path;
    bool repeats = false;
    bool isControl = false;
    Phase phase = Phase::Waiting;

    // It begins when the other one comes to that tick, or ends.
    RefHandle<SegmentState> before;
    int32_t beginsAt = 0;

    // Of music.
    uint32_t piece = NoPiece;  // of the synthesizer's
    std::array<uint8_t, 16> heardFrom{};  // which liveliness on, by channels
    size_t nextEvent = 0;
    double tick = 0;
    double ticksPerBlock = 0;
    int32_t stopsAt = INT32_MAX;
    bool hasToldEnd = false;
    uint32_t fadingBlocks = 0;
    uint32_t mostFadingBlocks = 0;
    struct Wave {
        uint32_t index;
        float volume;
        size_t position;
    };
    std::vector<Wave> waves;  // that sound now
    // Of a wave that stops at a boundary: how long it still plays.
    double secondsLeft = -1;
};

class Performance {
public:
    struct Notice {
        enum class Kind : uint8_t { Started, Ended, AlmostEnded, Stopped };
        Kind kind;
        RefHandle<SegmentState> state;
    };

    explicit Performance(platform::AudioDevice& device) : device(device) {}

    // It begins at the boundary that its flags name, or where `before` ends.
    RefHandle<SegmentState> Play(const PlayRequest& request, const RefHandle<SegmentState>& before = {});
    // At the boundary, or at once.
    void Stop(SegmentState& state, uint32_t boundary);
    bool IsPlaying(const SegmentState& state) const { return state.phase == SegmentState::Phase::Playing; }
    bool IsWaiting(const SegmentState& state) const { return state.phase == SegmentState::Phase::Waiting; }
    // Everything on the path ends at once.
    void Silence(const AudioPath& path);
    // How lively the surroundings are. A voice that is told by this control from which level on it is heard, is silent
    // below it.
    static constexpr uint8_t LivelinessControl = 102;
    void SetGrooveLevel(uint8_t level) { grooveLevel = level; }
    uint8_t GrooveLevel() const { return grooveLevel; }

    // What the music needs before it is heard. Without the lock: Work::Do, which takes its time.
    struct Work {
        explicit Work(platform::AudioDevice& forDevice) : device(forDevice) {}

        platform::AudioDevice& device;
        std::vector<RefHandle<Segment>> segments;
        bool needsSynthesizer = false;
        std::unique_ptr<platform::Synthesizer> synthesizer;
        std::string problem;

        void Do();
    };
    std::optional<Work> TakeWork();
    void TakeResults(Work work);

    // Goes on by that many seconds.
    void Advance(double seconds);
    bool IsIdle() const { return states.empty(); }
    bool TakeNotice(Notice& out);

private:
    using Phase = SegmentState::Phase;
    // What a path hears of music until the next piece of its stream.
    struct Stream {
        RefHandle<AudioPath> path;
        std::vector<float> mix;
        bool isUsed = false;
    };

    SegmentState* FindBars() const;
    bool CanBegin(const SegmentState& state) const;
    void BeginWaiting();
    void Begin(SegmentState& state);
    void End(SegmentState& state, Notice::Kind kind, uint32_t mostFading);
    void FinishFading(SegmentState& state);
    uint32_t FindFreePiece();
    void FollowWave(SegmentState& state, double seconds);

    bool NeedsMusic() const;
    void PlayPiece();
    void PlayEvents(SegmentState& state);
    void OnLastTick(SegmentState& state, int32_t end);
    void Perform(SegmentState& state, const SegmentEvent& event);
    void AddSound(SegmentState& state, size_t block);
    Stream& StreamOf(const RefHandle<AudioPath>& path);

    platform::AudioDevice& device;
    std::vector<RefHandle<SegmentState>> states;  // in the order in which they came
    std::deque<Notice> notices;
    std::vector<Stream> streams;
    std::unique_ptr<platform::Synthesizer> synthesizer;
    bool hasTriedSynthesizer = false;
    std::array<platform::Synthesizer::Block, platform::Synthesizer::Pieces> sound;
    uint8_t grooveLevel = 0;
};
