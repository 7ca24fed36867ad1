#include "client/anim/AnimationEffectQueue.h"

#include "core/Random.h"

namespace {

// Copies of what has not been told yet.
template <class Hook>
void QueueUntold(std::vector<Hook>& hooks, std::vector<Hook>& queue) {
    for (Hook& hook : hooks) {
        if (hook.reserved) continue;
        queue.push_back(hook);
        hook.reserved = 1;
    }
}

bool HappensByChance(float probability) {
    return probability == 1 || RandomFloat(0, 1) <= probability;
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
            for (const EffectHook& hook : track.firedEffects)
                Start(hook, track);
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
    const uint32_t happens = HappensByChance(hook.probability);
    const float intensity = hook.intensity + RandomFloat(-1, 1) * hook.intensityVar;
    started.Insert(hook.effect, {.effect = hook.effect, .time = hook.time, .intensity = intensity, .last = happens});
    stopped.Erase(hook.effect);  // it goes on
    track.AddStartedKey(hook.effect);
}

void AnimationEffectQueue::RemoveTrack(EffectTrack& track) {
    for (const uint32_t effect : track.startedKeys) {
        started.Erase(effect);
        if (active.Erase(effect)) stopped.Set(effect, {.effect = effect, .intensity = 0});
    }
    track.startedKeys.clear();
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
