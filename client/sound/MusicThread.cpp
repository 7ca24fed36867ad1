/*
 * Drives a performance from a thread of its own and carries its notices back to the main thread.
 * Play and Stop act on the performance under the lock; Step does its slow work, advances it and
 * turns its notices into events, which Pump later hands to the sink. The list of states ties each
 * handle to the segment state that stands for it now, and notices are matched through it. Tracks
 * are chained on top of this: each notice about the current track's state may begin the queued
 * track or the same one again.
 */
#include "client/sound/MusicThread.h"

#include <algorithm>

#include "core/GameClock.h"

void MusicThread::SetPerformance(std::unique_ptr<Performance> newPerformance, SegmentSink* newSink) {
    // Waits until Step has finished its slow work, whose results go back to the performance they
    // came from. The order, first this and then the lock, is the same as in Step; the reverse
    // could deadlock.
    const std::lock_guard work(atWork);
    const std::lock_guard guard(lock);
    track.reset();
    trackState = {};
    queuedTrack.reset();
    states.clear();
    performance = std::move(newPerformance);
    sink = newSink;
}

// --- for the main thread ---

bool MusicThread::Play(const PlayRequest& request) {
    const std::lock_guard guard(lock);
    if (!performance || !request.handle || !request.segment || !request.path) return false;
    // What is still to be told of this handle is about an earlier time.
    std::erase_if(events, [&](const Event& event) { return event.handle == request.handle; });
    if (request.isTrack) {
        PlayTrack(request);
    } else {
        Record(request.handle, performance->Play(request));
    }
    wake.Set();
    return true;
}

bool MusicThread::Stop(uint32_t handle, uint32_t boundary) {
    const std::lock_guard guard(lock);
    RefHandle<SegmentState>* const state = FindState(handle);
    if (!performance || !state) {
        // A queued track has no state of its own yet, so it is found here by its handle. The event
        // is pushed even for an unknown handle, so that whoever stops it hears of an end at the
        // next Pump.
        if (queuedTrack && queuedTrack->handle == handle) queuedTrack.reset();
        events.push_back({EventCode::Aborted, handle});
        return true;
    }
    if (*state != trackState) return performance->Stop(**state, boundary), true;
    // The current track ignores the boundary: it only loses its repetition and plays out.
    repeatTrack = false;
    // One that has not begun yet has nothing to play out, and is stopped at once.
    if (performance->IsWaiting(*trackState)) performance->Stop(*trackState, 0);
    return true;
}

bool MusicThread::IsPlaying(uint32_t handle) {
    const std::lock_guard guard(lock);
    const RefHandle<SegmentState>* const state = FindState(handle);
    return performance && state && performance->IsPlaying(**state);
}

void MusicThread::Silence(const AudioPath& path) {
    const std::lock_guard guard(lock);
    if (performance) performance->Silence(path);
}

void MusicThread::SetGrooveLevel(uint8_t level) {
    const std::lock_guard guard(lock);
    if (performance) performance->SetGrooveLevel(level);
}

void MusicThread::Pump() {
    std::deque<Event> told;
    {
        const std::lock_guard guard(lock);
        // The events are taken out under the lock but told without it, so that the sink does not
        // hold up the music.
        told.swap(events);
        for (const Event& event : told) {
            const bool isOver = event.code == EventCode::Ended || event.code == EventCode::Aborted;
            // Goes by handle alone. Play has to remove a handle's older events, or else this would
            // forget the state of its new segment.
            if (isOver) std::erase_if(states, [&](const Playing& each) { return each.handle == event.handle; });
        }
    }
    for (const auto& [code, handle] : told) {
        if (!sink) continue;
        switch (code) {
            case EventCode::Started: sink->OnSegmentStarted(handle); break;
            case EventCode::AlmostEnded: sink->OnSegmentAlmostEnded(handle); break;
            case EventCode::Ended:
            case EventCode::Aborted: sink->OnSegmentEnded(handle); break;
        }
    }
}

std::string MusicThread::TakeProblem() {
    const std::lock_guard guard(lock);
    return std::exchange(problem, {});
}

// --- what goes on ---

uint32_t MusicThread::Run() {
    constexpr uint32_t Busy = 10, Idle = 100;  // milliseconds
    double last = GameClock::Now();
    while (!IsStopRequested()) {
        const double now = GameClock::Now();
        Step(now - std::exchange(last, now));
        const bool isIdle = [this] {
            const std::lock_guard guard(lock);
            return !performance || performance->IsIdle();
        }();
        // Play and a request to stop set the event, so neither has to wait for the whole 100
        // milliseconds.
        wake.Wait(isIdle ? Idle : Busy);
    }
    return 0;
}

void MusicThread::Step(double seconds) {
    const std::lock_guard work(atWork);
    // The work is fetched under the lock but done with only atWork held, so that Play and Stop on
    // the main thread are not blocked while segments are prepared. SetPerformance needs atWork
    // too, so the performance is still the same one when the results come in.
    if (auto todo = [this] {
            const std::lock_guard guard(lock);
            return performance ? performance->TakeWork() : std::nullopt;
        }()) {
        todo->Do();
        const std::lock_guard guard(lock);
        if (!todo->problem.empty()) problem = todo->problem;
        performance->TakeResults(std::move(*todo));
    }
    const std::lock_guard guard(lock);
    if (!performance) return;
    performance->Advance(seconds);
    // OnNotice may begin another track, which can add notices; the loop takes those as well.
    for (Performance::Notice notice; performance->TakeNotice(notice);)
        OnNotice(notice);
}

RefHandle<SegmentState>* MusicThread::FindState(uint32_t handle) {
    const auto found = std::ranges::find(states, handle, &Playing::handle);
    return found == states.end() ? nullptr : &found->state;
}

void MusicThread::Record(uint32_t handle, const RefHandle<SegmentState>& state) {
    if (RefHandle<SegmentState>* const known = FindState(handle)) {
        *known = state;
    } else {
        states.push_back({handle, state});
    }
}

// Nobody is told about a segment in whose place the handle has another one.
void MusicThread::OnNotice(const Performance::Notice& notice) {
    using Kind = Performance::Notice::Kind;
    // Looks for the state, not the handle. When a track repeats, its handle already has the new
    // state, so the end of the old one finds nothing and the voice is not told that its track has
    // ended.
    const auto found = std::ranges::find(states, notice.state, &Playing::state);
    if (found != states.end()) {
        const EventCode code = notice.kind == Kind::Started       ? EventCode::Started
                               : notice.kind == Kind::Ended       ? EventCode::Ended
                               : notice.kind == Kind::AlmostEnded ? EventCode::AlmostEnded
                                                                  : EventCode::Aborted;
        events.push_back({code, found->handle});
    }
    // Once the next track has begun, trackState is the new one, so the real end of the old one
    // does not advance the tracks a second time.
    if (notice.kind != Kind::Started && notice.state == trackState) AdvanceTrack(notice.kind != Kind::AlmostEnded);
}

// --- tracks ---

void MusicThread::PlayTrack(const PlayRequest& request) {
    if (!track) return BeginTrack(request, {});
    // Only one track can wait; the one that is pushed out is told as ended, since it will not
    // play.
    if (queuedTrack) events.push_back({EventCode::Aborted, queuedTrack->handle});
    queuedTrack = request;
}

void MusicThread::BeginTrack(const PlayRequest& request, const RefHandle<SegmentState>& before) {
    repeatTrack = true;
    track = request;
    // With a state before it, the new one waits until that one no longer plays.
    trackState = performance->Play(request, before);
    Record(request.handle, trackState);
}

// Called a moment before the end, so that the next one follows without a gap.
void MusicThread::AdvanceTrack(bool hasEnded) {
    if (queuedTrack) {
        BeginTrack(*std::exchange(queuedTrack, std::nullopt), trackState);
    } else if (repeatTrack) {
        BeginTrack(*track, trackState);
    } else if (hasEnded) {
        // Only a real end frees the place. At the early notice the track still sounds, and another
        // that is played meanwhile has to queue behind it.
        track.reset();
        trackState = {};
    }
}
