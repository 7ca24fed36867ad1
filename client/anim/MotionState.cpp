/*
 * Holds the motions of one state, each as an entry with its own clock, weight and request, and
 * carries them from start to end. PlayMotion makes a motion the holder of its channel and sends
 * the former holder into fading; StopMotion starts a fade, and End removes the entry. Each frame
 * Update moves the clocks and ends what has faded, and ApplyEffects then hands the due effects on.
 * Reports and effects go to the host, which may call back and remove or replace entries, so an
 * entry is found again by motion and number after such calls.
 */
#include "client/anim/MotionState.h"

#include "client/anim/AnimSystemTable.h"
#include "client/anim/AnimationEffectQueue.h"
#include "client/anim/EffectScript.h"
#include "client/anim/MotionSequencer.h"
#include "client/data/FetchData.h"

// --- an entry's clock ---

void MotionEntry::BecomeEcho() {
    // The request is built anew from its motion, speed and repeat count. Its number and its wishes
    // for effects or the camera stay behind, so the echo keeps pace but reports nothing. Clock and
    // weight are not touched.
    BehaviorParams movement(request.motion);
    movement.speed = request.speed;
    movement.repeatCount = request.repeatCount;
    movement.listed = 0;
    request = movement;
    isEcho = true;
}

void MotionEntry::Advance(float seconds) {
    constexpr float MostCycles = 64;
    // Time counts cycles, not seconds: at speed 1 and 2 cycles a second, a frame of 0.1 seconds
    // adds 0.2.
    const float before = std::floor(time), later = time + request.speed * cycleRate * seconds;
    if (std::isfinite(later)) time = later;
    if (std::floor(time) != before) {
        cycleCrossed = true;
        // A motion that starts its cycle over must fire its effects again. A loop with a range
        // forgets them in FollowLoop instead, and a one-shot keeps its list, as it has no second
        // cycle.
        const bool playsOn = !envelope && !(cyclic && loopEnd > 0);
        if (playsOn) firedEffects.clear();
    }
    // Whole cycles are taken off, so the place within the cycle stays: 64.25 becomes 0.25. This
    // keeps the number small enough for exact steps.
    if (std::abs(time) >= MostCycles) time = std::fmod(time, MostCycles);
    if (envelope) time = std::min(time, 1.0f);  // who is stopped at its end does not begin again

    weight += seconds * blendRate;
    if (weight >= 1) {
        weight = 1;
        // Reaching full weight ends a fade in, while a negative rate stays, so a motion stopped at
        // full weight still fades out.
        blendRate = std::min(blendRate, 0.0f);
    }
    // This comes after the straight blend, because the envelope computes the weight from the clock
    // and overrides it. StopMotion sets noEnvelope so that its own fade is not overwritten here.
    if (envelope && !noEnvelope) FollowEnvelope();
    if (cyclic) FollowLoop();
}

// With a length of 2 seconds and a fade of 0.5, the weight is 0.5 at 0.25 seconds, 1 in the
// middle, and 0.5 again at 1.75. A length of 0.6 cuts the same fade to 0.3 at either end.
void MotionEntry::FollowEnvelope() {
    const float length = cycleRate ? 1 / cycleRate : 0, at = length * time;  // seconds
    const float fade = std::max(std::min(fadeTime, length / 2), 0.0f);       // a short one fades as long as it can
    if (loopEnding) {
        // It came long ago, and takes its time to go, however late in its cycle its loop was ended.
        const bool isOver = at >= length - fade || !(request.speed * cycleRate > 0);
        if (!isOver || std::exchange(fadingOut, true)) return;
        stopPending = true;
        blendRate = fade > 0 ? -1 / fade : 0;
        // Without a fade no rate would bring the weight down, so it drops to 0 here and
        // UpdateMotion can end the entry in the same frame.
        if (blendRate == 0) weight = 0;
    } else if (at < fade) {
        weight = at / fade;
    } else if (at >= length - fade) {
        weight = fade > 0 ? (length - at) / fade : 0;
        // UpdateMotion answers this flag by moving the motion to the fading ones and telling the
        // host. It is raised just as the fade out begins, not in each frame of it.
        stopPending |= !fadingOut;
        fadingOut = true;
    } else if (!fadingOut) {
        weight = 1;
    }
}

void MotionEntry::FollowLoop() {
    constexpr float Shortest = 0.0002f;  // a shorter one is none
    const float length = loopEnd - loopStart;
    if (!(loopEnd > 0 && length > Shortest)) {
        cycleCount++;
        return;
    }
    if (time <= loopEnd) return;
    // Example: a loop from 0.25 to 0.75 and a time of 1.9. The excess of 1.15 is 2.3 lengths, so 3
    // laps are counted and the time becomes 0.4. A long frame thus counts the laps it jumped over.
    // The clamp catches rounding at the edges.
    const float laps = std::ceil((time - loopEnd) / length);
    cycleCount += static_cast<uint32_t>(laps);
    cycleCrossed = true;
    time = std::clamp(time - laps * length, loopStart, loopEnd);
    // What lies ahead happens again.
    std::erase_if(firedEffects, [this](const EffectHook& hook) { return hook.time > time; });
}

// The sum at the end is finite only if each of its parts is, so one test refuses a stream with any
// broken number among them. Whether the entry is counted or stopped, and its own number, are not
// written here; MotionState::Serialize works them out after reading.
bool MotionEntry::Serialize(PackCursor& cursor) {
    return EffectTrack::Serialize(cursor) && PackFields(cursor, request, blendRate, cycleRate) &&
           PackBool32(cursor, envelope) && PackBool32(cursor, cyclic) && PackBool32(cursor, isMarked) &&
           PackBool32(cursor, loopEnding) && PackBool32(cursor, altReport) &&
           PackFields(cursor, fadeTime, channel, animationKey) && PackBool32(cursor, fadingOut) &&
           PackBool32(cursor, noEnvelope) && PackBool32(cursor, stopPending) &&
           PackFields(cursor, loopStart, loopEnd, cycleCount) && PackBool32(cursor, effectsRemoved) &&
           std::isfinite(time + weight + blendRate + cycleRate + fadeTime + loopStart + loopEnd);
}

// --- what plays ---

MotionAnimation MotionState::Lookup(uint32_t motion) const {
    const BehaviorTable* const table = sequencer.Table();
    return table ? table->Lookup({GetState(), motion}) : MotionAnimation();
}

// A copy of the keys, for loops whose body may add or erase entries.
std::vector<uint32_t> MotionState::Motions() const {
    std::vector<uint32_t> motions;
    motions.reserve(entries.Count());
    for (const auto& [motion, entry] : entries)
        motions.push_back(motion);
    return motions;
}

// Null when it is gone, or was begun anew.
MotionEntry* MotionState::Find(uint32_t motion, uint32_t number) {
    MotionEntry* const entry = entries.Find(motion);
    return entry && entry->number == number ? entry : nullptr;
}

MotionEntry& MotionState::Add(MotionEntry entry) {
    // A fresh number marks this entry as another than an earlier one of the same motion. Code that
    // remembers the old number then gets null from Find instead of the newcomer.
    entry.number = ++lastNumber;
    const uint32_t motion = entry.request.motion;
    entries.Set(motion, std::move(entry));
    return *entries.Find(motion);
}

void MotionState::Count(MotionEntry& entry) {
    entry.isCounted = true;
    // Only the step from none to one makes the layer busy, which is when the sequencer lets idle
    // motions give way.
    if (openRequests++ == 0) becameBusy = true;
}

void MotionState::Init(const MotionStateKey& newState, MotionState* previous) {
    context.element = newState.element;
    context.mode = newState.mode;
    if (previous) {
        // Motions are taken over before the base motions start, so StartBaseMotion finds those
        // that already run and leaves them their clocks.
        for (const uint32_t motion : previous->Motions())
            TakeOver(*previous, motion);
    }
    if (!sequencer.Table()) return;
    // The list is copied, since starting a base motion can end a fading one, and the report of
    // that may lead the host to replace the table.
    for (const uint32_t motion : std::vector(sequencer.Table()->baseMotions))
        StartBaseMotion(motion);
}

void MotionState::TakeOver(MotionState& previous, uint32_t motion) {
    MotionEntry* const old = previous.entries.Find(motion);
    if (!old) return;
    const MotionAnimation animation = Lookup(motion);
    float rate = 0;
    // The new state has no animation for this motion. Whoever asked for it hears that it was
    // interrupted, and the entry stays in the old layer as an echo, to be seen while that layer is
    // blended out.
    if (!animation.IsSet() || !host.GetCycleRate(context, animation.animationKey, rate)) {
        previous.RemoveEffects(*old);
        const uint32_t number = old->number;
        previous.TellStop(*old);
        if (MotionEntry* const left = previous.Find(motion, number)) previous.Report(*left, motion_status::Interrupted);
        if (MotionEntry* const left = previous.Find(motion, number)) left->BecomeEcho();
        return;
    }
    // The copy must be made before the old entry becomes an echo, which would strip the request.
    // It brings along time, weight and request, so the motion goes on without a break.
    MotionEntry& own = Add(*old);
    old->BecomeEcho();
    own.cycleRate = rate;
    own.channel = animation.channel;
    own.animationKey = animation.animationKey;
    own.isEcho = false;
    (own.fadingOut ? fadingMotions : channelMotions).Set(own.channel, motion);
    // The copied flag speaks of the old layer's count. It is cleared first, and Count sets it anew
    // together with this layer's number of open requests.
    if (std::exchange(own.isCounted, false) && !own.fadingOut) Count(own);
}

// One that was taken over goes on, so legs keep their step.
void MotionState::StartBaseMotion(uint32_t motion) {
    const std::optional<MotionKind> kind = FindMotion(motion);
    const MotionEntry* const old = entries.Find(motion);
    if (!kind || (old && !old->fadingOut)) return;
    const MotionAnimation animation = Lookup(motion);
    MotionEntry entry;
    if (!animation.IsSet() || !host.GetCycleRate(context, animation.animationKey, entry.cycleRate)) return;
    entry.request.motion = motion;
    entry.request.listed = 0;
    entry.envelope = kind->Is(MotionKind::OneShot);
    entry.cyclic = kind->Is(MotionKind::Cyclic);
    entry.isMarked = kind->Is(MotionKind::Marked);
    entry.fadeTime = sequencer.Table()->GetFadeTime(motion);
    entry.channel = animation.channel;
    entry.animationKey = animation.animationKey;
    // This must come before the channel is set and the entry added: End frees the channel if this
    // motion holds it and erases the entry under the same key, which would otherwise hit the new
    // one.
    End(motion);  // one that fades leaves it its place
    channelMotions.Set(entry.channel, motion);
    Add(std::move(entry));
}

// Takes back what the motions did to the object but reports no status. Echoes are passed over, as
// their requests carry nothing to take back.
void MotionState::Clear() {
    for (const uint32_t motion : Motions()) {
        MotionEntry* const entry = entries.Find(motion);
        if (!entry || entry->isEcho) continue;
        RemoveEffects(*entry);
        const BehaviorParams request = entry->request;
        const bool wasStopped = entry->isStopped;
        // Erased before the host is called, so a call that comes back doesn't meet the entry
        // again.
        entries.Erase(motion);
        constexpr float FadeTime = 0.25f;
        if (request.fadeParts && !wasStopped) host.FadeParts(1, FadeTime);
        if (request.effect && !wasStopped) host.RemoveEffect(request.effect);
        // No test of wasStopped is needed: TellStop sets hold to 0, so a stopped motion doesn't
        // end its hold twice.
        if (request.hold && host.IsPlayer()) host.HoldEnd();
    }
    entries.Clear();
    channelMotions.Clear();
    fadingMotions.Clear();
    openRequests = 0;
}

// --- beginnings ---

bool MotionState::PlayMotion(const BehaviorParams& wanted) {
    // Refusals that can be known beforehand come before the first change, so a request for an
    // unknown motion, or one without animation, leaves what plays untouched. The answer goes to
    // the host if the request has a number.
    BehaviorParams request = wanted;
    const auto answer = [&](uint32_t status) {
        if (request.requestId) host.ReportMotionStatus(request.requestId, status);
        return status == motion_status::Done;
    };
    const uint32_t motion = request.motion;
    const auto isPlaying = [&] {
        const MotionEntry* const entry = entries.Find(motion);
        return entry && !entry->fadingOut;
    };
    if (isPlaying()) return answer(motion_status::AlreadyPlaying);
    const std::optional<MotionKind> kind = FindMotion(motion);
    if (!kind) return answer(motion_status::UnknownMotion);
    const MotionAnimation animation = Lookup(motion);
    if (!animation.IsSet()) return answer(motion_status::NoAnimation);
    MotionEntry entry;
    if (!host.GetCycleRate(context, animation.animationKey, entry.cycleRate)) return answer(motion_status::Impossible);

    // Two may share a channel, but not three.
    uint32_t fading = 0;
    if (fadingMotions.Lookup(animation.channel, fading)) End(fading);
    if (entries.Contains(motion) && !isPlaying()) End(motion);
    // Ending the fading motions may have told the host, and the host may have started this very
    // motion in the meantime.
    if (isPlaying()) return answer(motion_status::AlreadyPlaying);

    entry.request = request;
    entry.fadeTime = sequencer.Table() ? sequencer.Table()->GetFadeTime(motion) : 0;
    const bool fadesIn = entry.fadeTime > 0;
    entry.weight = fadesIn ? 0 : 1;
    // A fade of 0.25 seconds gives 4 a second, from a weight of 0. Without a fade the motion
    // starts at full weight.
    entry.blendRate = fadesIn ? 1 / entry.fadeTime : 0;
    entry.envelope = kind->Is(MotionKind::OneShot);
    entry.cyclic = kind->Is(MotionKind::Cyclic);
    entry.isMarked = kind->Is(MotionKind::Marked);
    entry.channel = animation.channel;
    entry.animationKey = animation.animationKey;
    const bool isEndless = !entry.envelope && !entry.cyclic;  // nobody waits for it
    // An endless motion has no end to report. Its entry loses the number, and the request is
    // answered as done at the bottom, once the motion has started.
    if (isEndless) entry.request.requestId = 0;
    if (entry.cyclic) {
        const bool hasLoop = host.GetLoopRange(context, animation.animationKey, entry.loopStart, entry.loopEnd) &&
                             (entry.loopStart != 0 || entry.loopEnd != 0);
        // A cyclic motion whose animation has no loop range is played once instead, with the
        // envelope of a one-shot.
        entry.cyclic = hasLoop;
        entry.envelope |= !hasLoop;
    }

    MotionEntry& added = Add(std::move(entry));
    const uint32_t number = added.number;
    if (added.request.requestId && !added.request.notCounted) Count(added);
    // Its own motion stands for no former holder; the lookup replaces it if the channel is taken.
    // The new holder is entered before the former one stops, and EnterFading then sees that the
    // channel is no longer the former's to erase.
    uint32_t former = motion;
    (void)channelMotions.Lookup(animation.channel, former);
    channelMotions.Set(animation.channel, motion);
    AnimationEffectQueue* const queue = host.GetEffectQueue();
    if (queue && animation.animationKey) queue->AddStartRecord(animation.animationKey, 0, 1);

    // Whoever hears that the former one was interrupted may do anything, and this one has begun by then.
    MotionEntry interrupted;
    if (MotionEntry* const left = former == motion ? nullptr : entries.Find(former)) {
        interrupted.altReport = left->altReport;
        // The number is taken away before StopMotion, which thus has nothing to report. The former
        // owner hears of it last, after the new motion's start has been told.
        interrupted.request.requestId = std::exchange(left->request.requestId, 0);
        StopMotion(former);
    }
    const MotionEntry* const begun = Find(motion, number);
    if (begun && !begun->isStopped) TellStart(*begun);
    Report(interrupted, motion_status::Interrupted);
    return !isEndless || answer(motion_status::Done);
}

void MotionState::PlayEcho(const BehaviorParams& request) {
    MotionEntry echo;
    echo.request = request;
    echo.BecomeEcho();
    if (!PlayMotion(echo.request)) return;
    // PlayMotion builds a new entry from the request alone, so the mark has to be set on what it
    // has added.
    if (MotionEntry* const entry = entries.Find(request.motion)) entry->isEcho = true;
}

void MotionState::PlayIdleMotions(float seconds) {
    for (const uint32_t motion : IdleMotions) {
        if (!Lookup(motion).IsSet() || HasEntry(motion) || !PlayMotionById(motion)) continue;
        // The layer's update for this frame has already run, so the new idle motion makes up for
        // the same time here.
        if (MotionEntry* const entry = entries.Find(motion)) entry->Advance(seconds);
    }
}

void MotionState::TellStart(const MotionEntry& entry) {
    // What is needed is copied first, as a host call may end the entry while the rest still has to
    // be told.
    const BehaviorParams request = entry.request;
    const float fadeTime = entry.fadeTime, length = entry.cycleRate ? 1 / entry.cycleRate : 0;
    if (request.fadeParts) host.FadeParts(0, fadeTime);
    if (request.effect) host.ApplyEffect(request.effect, 1);
    if (!host.IsPlayer()) return;
    const float moveTime = request.cameraFixedRate ? -1 : length;
    if (request.hold) host.HoldStart();
    if (request.cameraMove1) host.CameraMove1(moveTime, fadeTime);
    if (request.cameraMove2) host.CameraMove2(moveTime, fadeTime);
    if (request.cameraReset) host.CameraReset();
    if (request.focusTarget == InstanceID::Null || !host.IsFocusTargetValid(request.focusTarget, request.focusPart))
        return;
    constexpr uint32_t FromHook = 0x40000002, AtHook = 0x40000001;
    constexpr float Transition = 0.5f;
    host.CameraFocus(request.focusTarget, FromHook, AtHook, length, Transition);
}

// --- ends ---

void MotionState::Report(MotionEntry& entry, uint32_t status) {
    // Taking the number out before the call makes sure that it is answered once, even if the host
    // stops the same motion from within. The entry may be gone when this returns.
    const uint32_t request = std::exchange(entry.request.requestId, 0);
    if (request == 0) return;
    if (entry.altReport) {
        host.ReportMotionStatusAlt(request, status);
    } else {
        host.ReportMotionStatus(request, status);
    }
}

// The counterpart of TellStart, and it runs once for an entry: later calls return at the first
// line. The entry is not touched after the first host call, since it may no longer exist by then.
void MotionState::TellStop(MotionEntry& entry) {
    if (std::exchange(entry.isStopped, true)) return;
    entry.stopPending = false;
    const BehaviorParams request = entry.request;
    entry.request.hold = 0;
    if (std::exchange(entry.isCounted, false)) openRequests--;
    if (request.fadeParts) host.FadeParts(1, entry.fadeTime);
    if (request.resetMovement) host.ResetMovement(0, 3);
    if (request.subject != InstanceID::Null || request.clearsTarget) host.ClearTarget();
    if (host.IsPlayer() && (request.cameraMove1 || request.cameraMove2)) host.CameraReset();
    if (request.effect) host.RemoveEffect(request.effect);
    if (request.hold && host.IsPlayer()) host.HoldEnd();
    if (openRequests == 0) becameIdle = true;
}

void MotionState::RemoveEffects(MotionEntry& entry) {
    AnimationEffectQueue* const queue = host.GetEffectQueue();
    if (queue && !entry.isEcho && !entry.effectsRemoved) queue->RemoveTrack(entry);
    entry.effectsRemoved = true;
}

void MotionState::EnterFading(const MotionEntry& entry) {
    const uint32_t motion = entry.request.motion;
    // A successor may already hold the channel, and its place must not be erased.
    if (const uint32_t* const playing = channelMotions.Find(entry.channel); playing && *playing == motion) {
        channelMotions.Erase(entry.channel);
    }
    fadingMotions.Set(entry.channel, motion);
}

// Starts the fade out and leaves the removal to UpdateMotion. With a fade time of 0.5 the weight
// falls by 2 a second from where it stands, so one at 0.6 is gone after 0.3 seconds.
uint32_t MotionState::StopMotion(uint32_t motion) {
    MotionEntry* const entry = entries.Find(motion);
    if (!entry) return motion_status::NotPlaying;
    entry->blendRate = entry->fadeTime > 0 ? -1 / entry->fadeTime : 0;
    // A weight below 0 together with fadingOut lets the next UpdateMotion end a motion that has no
    // fade.
    if (entry->fadeTime <= 0) entry->weight = -1;
    entry->noEnvelope = true;
    entry->fadingOut = true;

    // The status tells how the channel stood before; the motion is stopped whichever it is.
    uint32_t status = motion_status::Done, other = motion;
    if (fadingMotions.Lookup(entry->channel, other)) {
        if (other != motion) status = motion_status::AlreadyFading;
    } else if (channelMotions.Lookup(entry->channel, other) && other != motion) {
        status = motion_status::ChannelNotHeld;
    }
    EnterFading(*entry);
    const uint32_t number = entry->number;
    TellStop(*entry);
    if (MotionEntry* const stopped = Find(motion, number)) Report(*stopped, motion_status::Interrupted);
    return status;
}

uint32_t MotionState::StopChannel(uint32_t channel) {
    uint32_t motion = 0;
    if (fadingMotions.Contains(channel)) return motion_status::AlreadyFading;
    return channelMotions.Lookup(channel, motion) ? StopMotion(motion) : motion_status::ChannelNotHeld;
}

void MotionState::StopRequestedMotions() {
    for (const uint32_t motion : Motions()) {
        const MotionEntry* const entry = entries.Find(motion);
        if (entry && entry->request.requestId) StopMotion(motion);
    }
}

void MotionState::StopClearableMotions() {
    for (const uint32_t motion : Motions()) {
        const MotionEntry* const entry = entries.Find(motion);
        if (!entry || !entry->request.clearable) continue;
        StopMotion(motion);
        host.OnMotionCleared(motion);
    }
}

// Turns the loop into a motion that plays on from its present place to the end of the animation
// and fades out there. False when it isn't there or doesn't loop.
bool MotionState::EndLoop(uint32_t motion) {
    MotionEntry* const entry = entries.Find(motion);
    if (!entry || !entry->cyclic) return false;
    entry->cyclic = entry->isMarked = false;
    entry->envelope = entry->loopEnding = true;
    // For example 5.3 becomes 0.3. With the envelope on, Advance cuts the time to 1, so whole
    // cycles left in it would put the motion at its end at once.
    entry->time -= std::floor(entry->time);  // without a loop it has counted all its cycles
    return true;
}

void MotionState::SetRequest(uint32_t motion, uint32_t requestId) {
    MotionEntry* entry = entries.Find(motion);
    if (!entry) {
        if (requestId) host.ReportMotionStatusAlt(requestId, motion_status::NotPlaying);
        return;
    }
    const uint32_t number = entry->number;
    // The earlier request is answered before its number is replaced, or its owner would hear
    // nothing. That call may remove the entry, so it is looked up again.
    Report(*entry, motion_status::Done);
    entry = Find(motion, number);
    if (!entry) return;
    entry->request.requestId = requestId;
    entry->altReport = true;
}

// It is gone, and who asked for it hears that it is done.
void MotionState::End(uint32_t motion) {
    MotionEntry* entry = entries.Find(motion);
    if (!entry) return;
    const uint32_t number = entry->number;
    AnimationEffectQueue* const queue = host.GetEffectQueue();
    // Effects that are due are applied before the track is taken out of the queue, so the last
    // frame's effects are not lost.
    if (queue && !entry->isEcho) queue->ApplyTrack(*entry);
    RemoveEffects(*entry);
    TellStop(*entry);
    entry = Find(motion, number);
    if (!entry) return;
    for (ChannelTable* const table : {&channelMotions, &fadingMotions}) {
        const uint32_t* const held = table->Find(entry->channel);
        if (held && *held == motion) table->Erase(entry->channel);
    }
    // The entry is moved out and erased before the report, so the host can begin the same motion
    // anew inside that call without this code erasing the newcomer.
    MotionEntry ended = std::move(*entry);
    entries.Erase(motion);
    Report(ended, motion_status::Done);
}

// --- every frame ---

void MotionState::Update(float seconds) {
    context.hasMotion1 = HasEntry(motion::Move);
    // The keys are gathered first because UpdateMotion may erase entries, and its host calls may
    // add some. A motion added on the way waits until the next frame.
    walked.clear();
    for (const auto& [motion, entry] : entries)
        walked.push_back(motion);
    for (const uint32_t motion : walked)
        UpdateMotion(motion, seconds);
    if (openRequests == 0 && !HasEntry(IdleMotions[0])) becameIdle = true;
}

void MotionState::UpdateMotion(uint32_t motion, float seconds) {
    MotionEntry* entry = entries.Find(motion);
    if (!entry) return;
    const uint32_t number = entry->number;
    const auto report = [&] {
        // After each report the entry is looked up again, and false tells the caller to stop, as
        // there is nothing left to update.
        Report(*entry, motion_status::Done);
        entry = Find(motion, number);
        return entry != nullptr;
    };
    // Asked anew each frame, so a change in the animation's length takes effect at once. If it
    // can't be had, the motion stands still, and one without weight is ended below.
    if (!host.GetCycleRate(context, entry->animationKey, entry->cycleRate)) entry->cycleRate = 0;
    entry->Advance(seconds);
    if (entry->request.effectScript) {
        if (const auto script = FetchData<EffectScript>(entry->request.effectScript))
            script->FireUpTo(entry->time, *entry);
    }
    // Enough cycles answer the request but don't stop the loop, which goes on until somebody ends
    // it. Report has used up the number, so later frames say nothing.
    if (entry->cyclic && entry->cycleCount >= entry->request.repeatCount && !report()) return;
    if (entry->fadingOut && entry->request.reportAtFadeOut && !report()) return;
    if (entry->stopPending) {
        // The envelope has begun its fade out. From here the channel is free for another motion
        // and the host is told of the stop, while the entry lives on until its weight is gone.
        EnterFading(*entry);
        TellStop(*entry);
        entry = Find(motion, number);
    }
    // One that has just begun has no weight yet.
    if (entry && entry->weight <= 0 && (entry->fadingOut || !(entry->request.speed * entry->cycleRate > 0)))
        End(motion);
}

void MotionState::ApplyEffects() {
    AnimationEffectQueue* const queue = host.GetEffectQueue();
    if (!queue) return;
    for (auto& [motion, entry] : entries) {
        // The layer being entered holds the real entry, and applying its echo as well would give
        // the effects twice.
        if (!entry.isEcho) queue->ApplyTrack(entry);
    }
}

bool MotionState::HasFlag256() const {
    return std::ranges::any_of(entries, [](const auto& each) { return each.value.isMarked; });
}

void MotionState::CollectListedRequests(BehaviorList& out) const {
    for (const auto& [motion, entry] : entries) {
        if (entry.weight > 0 && !entry.fadingOut && entry.request.listed) out.push_back(entry.request);
    }
}

bool MotionState::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, openRequests) || !PackBool32(cursor, becameIdle) || !PackBool32(cursor, becameBusy) ||
        !PackFields(cursor, context.element, context.mode, entries, channelMotions, fadingMotions)) {
        return false;
    }
    if (!cursor.IsUnPacking()) return true;
    // The number read is set aside and counted again from the entries, so that it agrees with
    // their isCounted flags, which are not in the stream.
    openRequests = 0;
    for (auto& [motion, entry] : entries) {
        entry.request.motion = motion;
        entry.number = ++lastNumber;
        // A motion that fades without a pending stop has been through TellStop already. Marking it
        // so keeps the host from being told again, and it no longer counts as an open request.
        entry.isStopped = entry.fadingOut && !entry.stopPending;
        entry.isCounted = entry.request.requestId && !entry.request.notCounted && !entry.isStopped;
        openRequests += entry.isCounted;
    }
    return true;
}
