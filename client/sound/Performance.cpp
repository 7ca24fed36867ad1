/*
 * Plays segments: waves go straight to the voice of their path, while music is followed tick by
 * tick, rendered by the synthesizer in blocks and mixed into one stream for each path. Every
 * segment played has a state in a common list, which goes from waiting to playing, perhaps to
 * fading, and then is over. Advance moves the states on and queues notices for TakeNotice. Slow
 * preparation is kept apart: TakeWork collects it, Do carries it out on the work's own members,
 * and TakeResults brings it back. No lock is taken here, so calls on one performance must not
 * overlap.
 */
#include "client/sound/Performance.h"

#include <algorithm>
#include <cmath>

using platform::Synthesizer;

namespace {

// A stream goes to the device in pieces, some of which wait there to be heard.
constexpr size_t BlocksOfPiece = 8;
constexpr size_t FramesOfPiece = BlocksOfPiece * Synthesizer::BlockSize;
constexpr uint32_t WaitingPieces = 6;

constexpr double BlocksPerSecond = double{Synthesizer::Rate} / Synthesizer::BlockSize;
// A quarter of a second, counted in blocks.
constexpr double AlmostEnded = 0.25 * BlocksPerSecond;
// What is cut short fades so quickly that nobody hears it but as a click that is not there.
constexpr uint32_t ShortFade = 16;
constexpr auto LongestFade = static_cast<uint32_t>(6 * BlocksPerSecond);
// Of one piece at a time; a short loop would begin more and more of them.
constexpr size_t MostWaves = 64;

// At 120 quarters a minute, two quarters pass each second; their ticks are spread over the blocks
// of that second.
double TicksPerBlock(double quartersPerMinute) {
    return quartersPerMinute / 60 * Segment::TicksPerQuarter / BlocksPerSecond;
}

// With a length of 1000 and a loopEnd of 900, a repeating piece turns back at 900, and one that
// does not repeat runs to 1000. A loopEnd of zero means the whole length.
int32_t EndOf(const Segment& segment, bool repeats) {
    return repeats && segment.loopEnd > 0 ? std::min(segment.loopEnd, segment.length) : segment.length;
}

}  // namespace

// --- what takes its time ---

std::optional<Performance::Work> Performance::TakeWork() {
    Work work(device);
    for (const auto& state : states) {
        // The work holds its own handles to the segments, as the states may go while it is being
        // done.
        if (!state->segment->IsPrepared()) work.segments.push_back(state->segment);
        if (!state->segment->IsWave() && !hasTriedSynthesizer) work.needsSynthesizer = true;
    }
    if (work.segments.empty() && !work.needsSynthesizer) return {};
    return work;
}

void Performance::Work::Do() {
    for (const auto& segment : segments)
        segment->Prepare(device);
    if (needsSynthesizer) synthesizer = Synthesizer::Open(problem);
}

// Without a synthesizer music still takes its time, and ends when it should.
void Performance::TakeResults(Work work) {
    if (!work.needsSynthesizer) return;
    // Set even if no synthesizer could be opened: CanBegin waits for this, and there is no second
    // try.
    hasTriedSynthesizer = true;
    synthesizer = std::move(work.synthesizer);
}

// --- beginning and ending ---

RefHandle<SegmentState> Performance::Play(const PlayRequest& request, const RefHandle<SegmentState>& before) {
    RefHandle<SegmentState> state = MakeRef<SegmentState>();
    state->segment = request.segment;
    state->path = request.path;
    state->repeats = request.repeats;
    state->isControl = (request.flags & play_flag::Control) != 0;
    if (before) {
        state->before = before;
        // No tick gets this far in ordinary playing, so the new one begins when the one before
        // leaves the playing phase.
        state->beginsAt = INT32_MAX;
    } else if (request.flags & boundary::All) {
        // When no bars are being played, there is nothing to wait for, and the piece begins as
        // soon as it is prepared.
        if (SegmentState* const bars = FindBars()) {
            state->before = RefHandle<SegmentState>::Share(bars);
            // Rounded up, so that the boundary is not looked for from a tick that has already
            // passed.
            state->beginsAt = bars->segment->FindBoundary(static_cast<int32_t>(std::ceil(bars->tick)), request.flags);
        }
    }
    states.push_back(state);
    if (CanBegin(*state)) Begin(*state);
    return state;
}

// Whose bars count: those of the last piece that asked for it, or of the last piece at all.
SegmentState* Performance::FindBars() const {
    SegmentState* found = nullptr;
    for (const auto& state : states) {
        const bool hasBars = state->phase == Phase::Playing && !state->segment->IsWave();
        // A later state replaces the found one unless only the found one has control. A with
        // control and then B without gives A; if neither or both have it, B is taken.
        if (hasBars && (!found || state->isControl || !found->isControl)) found = state.Get();
    }
    return found;
}

bool Performance::CanBegin(const SegmentState& state) const {
    const SegmentState* const before = state.before.Get();
    // This rests on the order of the phases: whatever comes after Playing, fading included, lets
    // the next one begin. One that itself still waits holds its follower back.
    const bool isTime = !before || before->phase > Phase::Playing ||
                        (before->phase == Phase::Playing && before->tick >= state.beginsAt);
    return isTime && state.segment->IsPrepared() && (state.segment->IsWave() || hasTriedSynthesizer);
}

void Performance::BeginWaiting() {
    for (const auto& state : states) {
        if (state->phase == Phase::Waiting && CanBegin(*state)) Begin(*state);
    }
}

void Performance::Begin(SegmentState& state) {
    const Segment& segment = *state.segment;
    state.phase = Phase::Playing;
    // Lets go of the earlier state, or else a track that repeats would keep a growing chain of
    // them alive.
    state.before = {};
    notices.push_back({Notice::Kind::Started, RefHandle<SegmentState>::Share(&state)});
    if (segment.IsWave()) {
        if (segment.Samples()) state.path->Voice().Play(*segment.Samples(), state.repeats);
        return;
    }
    state.piece = FindFreePiece();
    // Clears what the previous user of this piece left in the synthesizer.
    if (state.piece != SegmentState::NoPiece) synthesizer->Reset(state.piece);
    // The tempo until the segment sets one of its own.
    state.ticksPerBlock = TicksPerBlock(120);
    state.tick = segment.start;
    // Tempo and instruments are those of that place.
    constexpr int FirstNote = 2;
    // Goes through what lies before the start without taking time. With a start at 768, a tempo at
    // tick 0 is performed and a note at 384 is skipped; nextEvent is left at the first event from
    // 768 on.
    for (; state.nextEvent < segment.events.size() && segment.events[state.nextEvent].tick < segment.start;
         state.nextEvent++) {
        if (segment.events[state.nextEvent].Rank() < FirstNote) Perform(state, segment.events[state.nextEvent]);
    }
}

// One that nobody uses, or else that of the music that has been fading for the longest time.
uint32_t Performance::FindFreePiece() {
    if (!synthesizer) return SegmentState::NoPiece;
    std::array<SegmentState*, Synthesizer::Pieces> users{};
    for (const auto& state : states) {
        if (state->piece != SegmentState::NoPiece) users[state->piece] = state.Get();
    }
    uint32_t found = SegmentState::NoPiece;
    for (uint32_t piece = 0; piece < users.size(); piece++) {
        if (!users[piece]) return piece;
        const bool isFading = users[piece]->phase == Phase::Fading;
        if (isFading && (found == SegmentState::NoPiece || users[piece]->fadingBlocks > users[found]->fadingBlocks))
            found = piece;
    }
    // The old user has to give up its piece first, so that no two states send to the same one.
    if (found != SegmentState::NoPiece) FinishFading(*users[found]);
    // NoPiece if all are taken by music that still plays: the new music then keeps its time, but
    // only its waves are heard.
    return found;
}

void Performance::FinishFading(SegmentState& state) {
    if (state.piece != SegmentState::NoPiece) synthesizer->Reset(state.piece);
    state.piece = SegmentState::NoPiece;
    state.phase = Phase::Over;
}

void Performance::End(SegmentState& state, Notice::Kind kind, uint32_t mostFading) {
    // Waves sound on until their path is taken from them.
    const bool hasFade = state.phase == Phase::Playing && !state.segment->IsWave();
    state.phase = hasFade ? Phase::Fading : Phase::Over;
    state.mostFadingBlocks = mostFading;
    state.before = {};
    if (hasFade && state.piece != SegmentState::NoPiece) synthesizer->ReleaseKeys(state.piece);
    // Told when the fade begins, not when it is over, so that what follows does not wait for the
    // last notes to die away.
    notices.push_back({kind, RefHandle<SegmentState>::Share(&state)});
}

void Performance::Stop(SegmentState& state, uint32_t flags) {
    // Once it fades or is over, its end has been told already; another End would tell it twice.
    if (state.phase > Phase::Playing) return;
    const bool isAtOnce = state.phase == Phase::Waiting || (flags & boundary::All) == 0;
    if (isAtOnce) return End(state, Notice::Kind::Stopped, ShortFade);
    const auto next = [&](const SegmentState& bars) {
        return bars.segment->FindBoundary(static_cast<int32_t>(std::ceil(bars.tick)), flags);
    };
    if (!state.segment->IsWave()) {
        // Counted in the segment's own ticks; PlayEvents stops there.
        state.stopsAt = next(state);
    } else if (flags & boundary::End) {
        // The wave plays its current round to the end, and FollowWave then tells that it has
        // ended.
        state.repeats = false;
        state.path->Voice().EndRepeating();
    } else if (const SegmentState* const bars = FindBars()) {
        // A wave has no ticks, so the way to the boundary is turned into seconds: 96 ticks at 2 a
        // block are 48 blocks, divided by the blocks of a second. Later changes of tempo do not
        // move this.
        state.secondsLeft = (next(*bars) - bars->tick) / bars->ticksPerBlock / BlocksPerSecond;
    } else {
        End(state, Notice::Kind::Stopped, ShortFade);  // a wave has no bars of its own
    }
}

void Performance::Silence(const AudioPath& path) {
    for (const auto& state : states) {
        if (state->path.Get() != &path) continue;
        if (state->phase <= Phase::Playing) End(*state, Notice::Kind::Stopped, ShortFade);
        // Not an else: End has just set playing music to fading, and this cuts that fade off in
        // the same pass.
        if (state->phase == Phase::Fading) FinishFading(*state);
    }
    // Drops the mixed sound too; if the path is used again, StreamOf begins a new stream.
    std::erase_if(streams, [&](const Stream& stream) { return stream.path.Get() == &path; });
}

bool Performance::TakeNotice(Notice& out) {
    if (notices.empty()) return false;
    out = std::move(notices.front());
    notices.pop_front();
    return true;
}

// --- going on ---

void Performance::Advance(double seconds) {
    // Only waves go by the seconds given. Music goes by how much its voices still have waiting, so
    // its ticks keep to what the device plays.
    for (const auto& state : states) {
        if (state->phase == Phase::Playing && state->segment->IsWave()) FollowWave(*state, seconds);
    }
    BeginWaiting();
    // A device that was lost takes all that it is given, and asks for more.
    for (uint32_t piece = 0; piece < 2 * WaitingPieces && NeedsMusic(); piece++)
        PlayPiece();
    // Removed only here, since the loops above and the methods they call still go through the
    // list.
    std::erase_if(states, [](const auto& state) { return state->phase == Phase::Over; });
}

void Performance::FollowWave(SegmentState& state, double seconds) {
    // Below zero means that no time to stop has been set.
    if (state.secondsLeft >= 0) {
        state.secondsLeft -= seconds;
        if (state.secondsLeft < 0) return End(state, Notice::Kind::Stopped, ShortFade);
    }
    if (!state.repeats && !state.path->Voice().IsPlaying()) End(state, Notice::Kind::Ended, ShortFade);
}

bool Performance::NeedsMusic() const {
    return std::ranges::any_of(states, [this](const auto& state) {
        if (state->segment->IsWave() || (state->phase != Phase::Playing && state->phase != Phase::Fading)) return false;
        // Music without a stream has not been mixed yet, and needs a piece whatever its voice has
        // waiting.
        const auto stream = std::ranges::find(streams, state->path, &Stream::path);
        return stream == streams.end() || stream->path->Voice().Waiting() < WaitingPieces;
    });
}

// All streams go on together, so that what begins at a bar is heard at that bar.
void Performance::PlayPiece() {
    for (Stream& stream : streams) {
        // AddSound marks the streams it writes to, through StreamOf; those still unmarked after
        // all blocks have no music left and are dropped.
        stream.isUsed = false;
        std::ranges::fill(stream.mix, 0.0f);
    }
    for (size_t block = 0; block < BlocksOfPiece; block++) {
        // Asked again for each block, so that a follower begins in the block after its boundary
        // was reached, not a whole piece later.
        BeginWaiting();
        for (const auto& state : states) {
            if (state->phase == Phase::Playing && !state->segment->IsWave()) PlayEvents(*state);
        }
        // Once a block for all music together, after the events of every state have been sent and
        // before any of the sound is mixed.
        if (synthesizer) synthesizer->Render(sound);
        for (const auto& state : states) {
            if (state->segment->IsWave()) continue;
            if (state->phase == Phase::Playing || state->phase == Phase::Fading) AddSound(*state, block);
        }
    }
    std::erase_if(streams, [](const Stream& stream) { return !stream.isUsed; });
    std::array<int16_t, 2 * FramesOfPiece> piece;
    for (Stream& stream : streams) {
        // Several loud states may add up beyond full scale: 1.5 becomes 32767 instead of
        // overflowing the 16 bits.
        std::ranges::transform(stream.mix, piece.begin(), [](float value) {
            return static_cast<int16_t>(std::clamp(value, -1.0f, 1.0f) * 32767);
        });
        stream.path->Voice().Append(piece);
    }
}

void Performance::PlayEvents(SegmentState& state) {
    const Segment& segment = *state.segment;
    const int32_t end = EndOf(segment, state.repeats), last = std::min(end, state.stopsAt);
    const double until = state.tick + state.ticksPerBlock;
    // An event exactly at the end is left out; in a loop, the one at loopStart is played in its
    // place.
    for (; state.nextEvent < segment.events.size() &&
           segment.events[state.nextEvent].tick < std::min<double>(until, last);
         state.nextEvent++) {
        Perform(state, segment.events[state.nextEvent]);
    }
    state.tick = until;
    if (until >= last) return OnLastTick(state, end);
    // A repeating piece has no end to announce. For the others the rest is compared with a quarter
    // of a second at the present tempo, and told once.
    if (state.repeats || state.hasToldEnd || end - until > AlmostEnded * state.ticksPerBlock) return;
    state.hasToldEnd = true;
    notices.push_back({Notice::Kind::AlmostEnded, RefHandle<SegmentState>::Share(&state)});
}

void Performance::OnLastTick(SegmentState& state, int32_t end) {
    const Segment& segment = *state.segment;
    // Tested before the loop, so that a stop which falls exactly on the loop's end wins over
    // another round.
    if (state.stopsAt <= end) return End(state, Notice::Kind::Stopped, LongestFade);
    // A loop that starts at or behind its end would never get on, so the piece ends instead.
    if (!state.repeats || segment.loopStart >= end) return End(state, Notice::Kind::Ended, LongestFade);
    for (const auto& other : states) {
        // The tick is about to jump back and would not reach a boundary at or behind the loop's
        // end; whoever waits for one may begin with the next block.
        if (other->before.Get() == &state && other->beginsAt >= end) other->before = {};
    }
    // Keys whose release lies behind the loop's end would otherwise stay down.
    if (state.piece != SegmentState::NoPiece) synthesizer->ReleaseKeys(state.piece);
    // Keeps what the last block ran over: with a loop from 200 to 1000, tick 1003 becomes 203, so
    // no time is lost from round to round.
    state.tick += segment.loopStart - end;
    // Sought from loopStart, not from the new tick, so that events at 200 to 203 are still played
    // in the next block.
    const auto next = std::ranges::lower_bound(segment.events, segment.loopStart, {}, &SegmentEvent::tick);
    state.nextEvent = static_cast<size_t>(next - segment.events.begin());
}

void Performance::Perform(SegmentState& state, const SegmentEvent& event) {
    switch (event.kind) {
        // Takes hold with the next block, because PlayEvents has already worked out where this one
        // ends.
        case SegmentEvent::Kind::Tempo: state.ticksPerBlock = TicksPerBlock(event.value); break;
        case SegmentEvent::Kind::Wave:
            if (state.waves.size() < MostWaves) state.waves.push_back({event.wave, event.value, 0});
            break;
        case SegmentEvent::Kind::Message: {
            constexpr uint8_t NoteOn = 0x90, Control = 0xB0;
            // The upper half of the byte is the message, the lower half its channel: 0x93 is a
            // note on channel 3.
            const int status = event.message[0] & 0xF0;
            uint8_t& heardFrom = state.heardFrom[event.message[0] & 0xF];
            if (status == Control && event.message[1] == LivelinessControl) heardFrom = event.message[2];
            // A channel set to 50 is silent at groove level 40, and is heard from 50 on.
            if (status == NoteOn && heardFrom > grooveLevel) break;
            if (state.piece != SegmentState::NoPiece)
                synthesizer->Send(state.piece, event.message[0], event.message[1], event.message[2]);
            break;
        }
    }
}

// Waves that have begun sound to their end, like strings that were struck.
void Performance::AddSound(SegmentState& state, size_t block) {
    // Left and right alternate in the mix, so each block takes up twice BlockSize floats.
    float* const out = &StreamOf(state.path).mix[2 * Synthesizer::BlockSize * block];
    Synthesizer::Block own{};
    if (state.piece != SegmentState::NoPiece) own = sound[state.piece];
    for (SegmentState::Wave& wave : state.waves) {
        const std::vector<int16_t>& samples = state.segment->waves[wave.index].samples;
        for (size_t i = 0; i < Synthesizer::BlockSize && wave.position + 1 < samples.size(); i++, wave.position += 2) {
            // The position counts single samples, two for each frame. A sample of 16384 at volume
            // 0.5 adds 0.25.
            own.left[i] += samples[wave.position] * wave.volume / 32768;
            own.right[i] += samples[wave.position + 1] * wave.volume / 32768;
        }
    }
    std::erase_if(state.waves, [&](const SegmentState::Wave& wave) {
        return wave.position + 1 >= state.segment->waves[wave.index].samples.size();
    });

    float loudness = 1, loudest = 0;
    if (state.phase == Phase::Fading)
        loudness = std::min(static_cast<float>(state.mostFadingBlocks - state.fadingBlocks) / ShortFade, 1.0f);
    for (size_t i = 0; i < Synthesizer::BlockSize; i++) {
        out[2 * i] += own.left[i] * loudness;
        out[2 * i + 1] += own.right[i] * loudness;
        // Measured before the fade is applied, so it tells whether the notes themselves have died
        // away.
        loudest = std::max({loudest, std::fabs(own.left[i]), std::fabs(own.right[i])});
    }
    if (state.phase != Phase::Fading) return;
    constexpr float Inaudible = 1e-4f;
    // Silence ends a long fade early and frees its piece, but not in the first blocks, where a
    // short pause might be taken for the end.
    const bool isSilent = loudest < Inaudible && state.fadingBlocks > ShortFade;
    if (++state.fadingBlocks >= state.mostFadingBlocks || isSilent) FinishFading(state);
}

// A new stream begins behind as much silence as the others still have to be heard.
Performance::Stream& Performance::StreamOf(const RefHandle<AudioPath>& path) {
    auto found = std::ranges::find(streams, path, &Stream::path);
    if (found == streams.end()) {
        uint32_t waiting = 0;
        for (const Stream& other : streams)
            waiting = std::max(waiting, other.path->Voice().Waiting());
        constexpr std::array<int16_t, 2 * FramesOfPiece> Silent{};
        // Adds only the difference: if another voice has 5 waiting and this one 2, it gets 3
        // silent pieces.
        for (uint32_t i = path->Voice().Waiting(); i < waiting; i++)
            path->Voice().Append(Silent);
        // The mix begins as zeros, so a stream that is added in the middle of a piece is silent in
        // the blocks before it.
        streams.push_back({path, std::vector<float>(2 * FramesOfPiece), false});
        found = streams.end() - 1;
    }
    found->isUsed = true;
    return *found;
}
