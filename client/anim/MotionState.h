#pragma once

// One layer of an object's motions: all that it plays in one state. There is one motion to a channel; one that takes
// its place fades in while it fades out.
//
// Whoever asked for a motion hears once how it ended. What he does then may start and stop motions of this very layer,
// so entries are looked up again after everything that is told.

#include "client/anim/BehaviorTable.h"
#include "client/anim/EffectTrack.h"
#include "client/anim/IMotionHost.h"
#include "client/qualities/motion/BehaviorParams.h"
#include "core/FlatTable.h"
#include "core/ids/Motions.h"

class MotionSequencer;

struct MotionEntry final : EffectTrack {
    BehaviorParams request;
    float blendRate = 0;    // weight a second
    float cycleRate = 0;    // cycles a second
    bool envelope = false;  // it is played once, and fades in and out within its cycle
    bool cyclic = false;
    bool isMarked = false;
    bool loopEnding = false;
    bool altReport = false;
    float fadeTime = 0.25f;  // seconds, in and out
    uint32_t channel = 0;
    uint32_t animationKey = 0;
    bool fadingOut = false;
    bool noEnvelope = false;   // it was stopped
    bool stopPending = false;  // the envelope fades it out, and nobody has been told yet
    bool effectsRemoved = false;
    float loopStart = 0;  // in cycles
    float loopEnd = 0;
    uint32_t cycleCount = 0;

    // These do not travel.
    bool isCounted = false;  // holds its layer open
    bool isStopped = false;  // and the object knows it
    bool isEcho = false;     // the next layer plays it, too, and tells all that is to be told
    uint32_t number = 0;     // no other entry of the layer ever had it

    bool IsDone() const override { return fadingOut; }
    // What is left is the movement.
    void BecomeEcho();
    void Advance(float seconds);

    bool Serialize(PackCursor& cursor) override;

private:
    void FollowEnvelope();
    void FollowLoop();
};

class MotionState final : public PackObj {
public:
    using Entries = FlatTable<uint32_t, MotionEntry>;  // by motions

    // What plays while no counted request does.
    static constexpr uint32_t IdleMotions[] = {motion::Idle, motion::IdleToo};

    MotionState(const MotionSequencer& ofSequencer, IMotionHost& visualObject)
        : sequencer(ofSequencer), host(visualObject), context{visualObject} {}
    ~MotionState() override { Clear(); }

    // Takes over what plays in the layer before, as far as it has animations here. That layer goes on to move the
    // figure, and tells nothing any more.
    void Init(const MotionStateKey& newState, MotionState* previous);
    // Takes effects back, and shows what its motions hid.
    void Clear();

    // False when it cannot be played; who asked hears why.
    bool PlayMotion(const BehaviorParams& request);
    bool PlayMotionById(uint32_t motion) { return PlayMotion(BehaviorParams(motion)); }
    // What the next layer was asked for.
    void PlayEcho(const BehaviorParams& request);
    // While no request is counted.
    void PlayIdleMotions(float seconds);
    // These answer a motion_status.
    uint32_t StopMotion(uint32_t motion);
    uint32_t StopChannel(uint32_t channel);
    void StopRequestedMotions();
    void StopClearableMotions();
    // A cyclic motion plays its cycle to the end.
    bool EndLoop(uint32_t motion);
    // Who hears of its end from now on.
    void SetRequest(uint32_t motion, uint32_t requestId);

    // Once a frame.
    void Update(float seconds);
    void ApplyEffects();

    // Since the last question: the last counted request has ended, or the first one has begun.
    bool TakeIdle() { return std::exchange(becameIdle, false) && openRequests == 0; }
    bool TakeBusy() { return std::exchange(becameBusy, false) && openRequests > 0; }

    MotionStateKey GetState() const { return {context.element, context.mode}; }
    // For animations.
    const MotionContext& Context() const { return context; }
    // What plays, for the pose. Animations add their hooks to the entries.
    Entries& Playing() { return entries; }
    MotionEntry* FindEntry(uint32_t motion) { return entries.Find(motion); }
    bool HasEntry(uint32_t motion) const { return entries.Contains(motion); }
    bool HasFlag256() const;
    void CollectListedRequests(BehaviorList& out) const;

    bool Serialize(PackCursor& cursor) override;

private:
    using ChannelTable = FlatTable<uint32_t, uint32_t>;  // motions

    MotionAnimation Lookup(uint32_t motion) const;
    std::vector<uint32_t> Motions() const;
    MotionEntry* Find(uint32_t motion, uint32_t number);
    MotionEntry& Add(MotionEntry entry);
    void Count(MotionEntry& entry);
    void TakeOver(MotionState& previous, uint32_t motion);
    void StartBaseMotion(uint32_t motion);

    void UpdateMotion(uint32_t motion, float seconds);
    void EnterFading(const MotionEntry& entry);
    void End(uint32_t motion);
    void RemoveEffects(MotionEntry& entry);

    // These call out; afterwards, no entry is where it was.
    void TellStart(const MotionEntry& entry);
    void TellStop(MotionEntry& entry);
    void Report(MotionEntry& entry, uint32_t status);

    const MotionSequencer& sequencer;
    IMotionHost& host;
    MotionContext context;
    uint32_t openRequests = 0;  // counted entries
    bool becameIdle = false, becameBusy = false;
    uint32_t lastNumber = 0;
    Entries entries{32};
    ChannelTable channelMotions{32};
    ChannelTable fadingMotions{32};
    std::vector<uint32_t> walked;  // by the update at hand
};
