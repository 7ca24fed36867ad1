/*
 * Sorts the hooks that tracks have fired into effects to begin and effects to end, for one object.
 * A start waits in the started set until Flush moves it to the active one; an end looks in both.
 * The fired hooks stay in their track and are gone through again at each ApplyTrack, so the code
 * must tell what is new from what already runs.
 */
#include "client/anim/AnimationEffectQueue.h"

#include "core/Random.h"

namespace {

// Copies of what has not been told yet.
template <class Hook>
void QueueUntold(std::vector<Hook>& hooks, std::vector<Hook>& queue) {
    for (Hook& hook : hooks) {
        if (hook.isTold) continue;
        queue.push_back(hook);
        // Marked after the copy, so the next call passes the hook over while the queued copy keeps
        // its old mark.
        hook.isTold = 1;
    }
}

bool HappensByChance(float probability) {
    return probability == 1 || RandomFloat(0, 1) <= probability;
}

// A stop at the very time of the start counts too. Without this check a start whose stop has also
// fired would begin the effect anew at each ApplyTrack.
bool IsStoppedAgain(const EffectHook& start, const EffectTrack& track) {
    return std::ranges::any_of(track.firedEffects, [&](const EffectHook& each) {
        return each.stop && each.effect == start.effect && each.time >= start.time;
    });
}

}  // namespace

void AnimationEffectQueue::AddStartRecord(uint32_t animationKey, float time, float intensity) {
    animationKeys.Set(animationKey, {.effect = animationKey, .time = time, .intensity = intensity});
}

void AnimationEffectQueue::ApplyTrack(EffectTrack& track) {
    if (!track.firedEffects.empty()) {
        if (track.IsDone() || track.cycleCrossed) {
            RemoveTrack(track);
        } else {
            for (const EffectHook& hook : track.firedEffects) {
                if (hook.stop) {
                    End(hook.effect);
                } else if (!IsStoppedAgain(hook, track)) {
                    Start(hook, track);
                }
            }
        }
    }
    QueueUntold(track.weenieHooks, weenieHooks);
    QueueUntold(track.impulses, impulses);
}

void AnimationEffectQueue::Start(const EffectHook& hook, EffectTrack& track) {
    if (EffectHook* const running = active.Find(hook.effect)) {
        running->time = hook.time;
        running->intensity = hook.intensity;
        return;
    }
    // An effect that loses the draw is entered all the same, with `last` 0. Once active it is
    // found above, and is not drawn for again.
    const uint32_t happens = HappensByChance(hook.probability);
    const float intensity = hook.intensity + RandomFloat(-1, 1) * hook.intensityVar;
    started.Insert(hook.effect, {.effect = hook.effect, .time = hook.time, .intensity = intensity, .last = happens});
    stopped.Erase(hook.effect);  // it goes on
    track.AddStartedKey(hook.effect);
}

void AnimationEffectQueue::End(uint32_t effect) {
    started.Erase(effect);
    EffectHook running;
    if (!active.Lookup(effect, running)) return;
    active.Erase(effect);
    // What was only in started goes without a trace, and an active one that lost its draw never
    // began, so neither needs an end.
    if (running.last) stopped.Set(effect, {.effect = effect, .intensity = 0});
}

void AnimationEffectQueue::RemoveTrack(EffectTrack& track) {
    for (const uint32_t effect : track.startedKeys)
        End(effect);
    track.startedKeys.clear();
    // Otherwise the next ApplyTrack would take the effects back again instead of starting those of
    // the new cycle.
    track.cycleCrossed = false;
}

bool AnimationEffectQueue::IsEmpty() const {
    return started.IsEmpty() && active.IsEmpty() && stopped.IsEmpty() && animationKeys.IsEmpty() &&
           weenieHooks.empty() && impulses.empty();
}

void AnimationEffectQueue::Flush() {
    for (const auto& [effect, hook] : started)
        active.Set(effect, hook);
    started.Clear();
    stopped.Clear();
    weenieHooks.clear();
    impulses.clear();
}
