/*
 * Copies the hooks that are due into the lists of a track. Nothing is remembered between calls:
 * each starts at time 0 again and leaves it to EffectTrack::Add to pass over hooks already there.
 */
#include "client/anim/AnimHooks.h"

#include <algorithm>

#include "client/anim/EffectTrack.h"

namespace {

template <class Hook>
void CollectDue(const std::vector<Hook>& hooks, float phase, std::vector<Hook>& out) {
    for (const Hook& hook : hooks) {
        if (hook.time <= phase) EffectTrack::Add(out, hook);
    }
}

}  // namespace

void AnimHooks::CollectUpTo(float phase, EffectTrack& track) const {
    CollectDue(effects, phase, track.firedEffects);
    CollectDue(weenies, phase, track.weenieHooks);
    CollectDue(impulses, phase, track.impulses);
}

bool AnimHooks::GetLoop(float& start, float& end) const {
    if (!hasLoop) return false;
    start = loopStart;
    end = loopEnd;
    return true;
}
