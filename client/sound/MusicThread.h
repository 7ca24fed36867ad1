#pragma once

// Keeps the performance going, and voices informed of what became of their segments.
//
// Of tracks one is heard at a time. The next one waits until it has ended; without a next one it is played again, until
// it is stopped: then it still goes on to its end. What the performance tells reaches voices on the main thread, by
// Pump.

#include <deque>
#include <mutex>
#include <optional>

#include "client/sound/Performance.h"
#include "core/CriticalSection.h"
#include "core/Event.h"
#include "core/Thread.h"

// Who hears what became of the segment of a voice's handle.
class SegmentSink {
public:
    virtual void OnSegmentStarted(uint32_t handle) = 0;
    virtual void OnSegmentAlmostEnded(uint32_t handle) = 0;
    virtual void OnSegmentEnded(uint32_t handle) = 0;

protected:
    ~SegmentSink() = default;
};

class MusicThread final : public Thread {
public:
    // None: segments are no longer heard, and whoever stops one is told that it has ended.
    void SetPerformance(std::unique_ptr<Performance> newPerformance, SegmentSink* newSink);

    // False without a performance. A track may have to wait.
    bool Play(const PlayRequest& request);
    // At a boundary, or at once.
    bool Stop(uint32_t handle, uint32_t boundary);
    bool IsPlaying(uint32_t handle);
    // Whatever is heard through the path ends at once.
    void Silence(const AudioPath& path);
    void SetGrooveLevel(uint8_t level);
    // On the main thread, once a frame.
    void Pump();
    // Why there are no instruments; empty when there are, and after the first call.
    std::string TakeProblem();

    // What the thread does all the time; for those who turn the time themselves, and start no thread.
    void Step(double seconds);

private:
    enum class EventCode : uint32_t { Started = 1, Ended = 2, AlmostEnded = 3, Aborted = 4 };
    struct Event {
        EventCode code;
        uint32_t handle;
    };
    struct Playing {
        uint32_t handle;
        RefHandle<SegmentState> state;
    };

    uint32_t Run() override;
    void OnStopRequested() override { wake.Set(); }

    // With the lock.
    RefHandle<SegmentState>* FindState(uint32_t handle);
    void Record(uint32_t handle, const RefHandle<SegmentState>& state);
    void OnNotice(const Performance::Notice& notice);
    void PlayTrack(const PlayRequest& request);
    void BeginTrack(const PlayRequest& request, const RefHandle<SegmentState>& before);
    void AdvanceTrack(bool hasEnded);

    std::mutex atWork;  // taken before the lock, while something takes its time
    CriticalSection lock;
    ::Event wake;
    std::unique_ptr<Performance> performance;
    SegmentSink* sink = nullptr;
    std::deque<Event> events;
    std::vector<Playing> states;
    std::string problem;

    std::optional<PlayRequest> track;  // the current one
    RefHandle<SegmentState> trackState;
    bool repeatTrack = true;
    std::optional<PlayRequest> queuedTrack;
};
