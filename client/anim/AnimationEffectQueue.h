#pragma once

// What the movements of one object have brought about since its last update. The layers of motions and the scripts of
// effects fill the queue; the world object dispatches what is in it, and then lets it flush:
//
//     started, animationKeys      begin these, but for those whose `last` is 0
//     weenieHooks, impulses       tell the game, push the body
//     stopped                     end these
//     queue.Flush();
//
// It holds copies, so tracks may come and go meanwhile.

#include "client/anim/EffectTrack.h"
#include "core/FlatTable.h"

class AnimationEffectQueue final : public PackObj {
public:
    using EffectSet = FlatTable<uint32_t, EffectHook>;  // by effects, or by animation keys

    EffectSet started{32};
    EffectSet active{32};  // those that were started and dispatched
    EffectSet stopped{32};
    EffectSet animationKeys{32};  // of movements that began
    std::vector<WeenieHook> weenieHooks;
    std::vector<Impulse> impulses;

    // A movement with that key begins.
    void AddStartRecord(uint32_t animationKey, float time, float intensity);
    // All that came up in a track since the last time. A track that is done, or begins anew, takes its effects back
    // first.
    void ApplyTrack(EffectTrack& track);
    // Ends the effects that the track began.
    void RemoveTrack(EffectTrack& track);

    bool IsEmpty() const;
    // After the dispatch: what was started is active now.
    void Flush();

    // Hooks and impulses do not travel.
    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, started, active, stopped, animationKeys); }

private:
    void Start(const EffectHook& hook, EffectTrack& track);
    void End(uint32_t effect);
};
