#include "client/anim/HookMerge.h"

void HookMerge::Begin(float currentPhase, const Rule& newRule) {
    phase = currentPhase;
    rule = newRule;
    effects.clear();
    weenies.clear();
    impulses.clear();
}

void HookMerge::AddEffect(const EffectHook& hook, float weight) {
    auto merged = std::ranges::find(effects, hook.effect, &EffectHook::effect);
    if (merged == effects.end()) {
        const float zeroOrOne = rule.mergesVariation ? 0 : 1;
        merged = effects.insert(merged, {.effect = hook.effect, .intensity = 0, .probability = zeroOrOne});
    }
    merged->time += weight * hook.time;
    merged->intensity += weight * hook.intensity;
    if (!rule.mergesVariation) return;
    merged->intensityVar += weight * hook.intensityVar;
    merged->probability += weight * hook.probability;
}

void HookMerge::AddWeenie(const WeenieHook& hook, float weight) {
    auto merged = std::ranges::find(weenies, hook.data, &WeenieHook::data);
    if (merged == weenies.end()) {
        merged = weenies.insert(merged, hook);
        merged->time = 0;
    }
    merged->time += weight * hook.time;
}

void HookMerge::Add(float weight) {
    for (const EffectHook& hook : collected.firedEffects)
        AddEffect(hook, weight);
    for (const WeenieHook& hook : collected.weenieHooks) {
        if (rule.mergesWeenies) {
            AddWeenie(hook, weight);
        } else {
            EffectTrack::Add(weenies, hook);
        }
    }
    for (const Impulse& impulse : collected.impulses)
        EffectTrack::Add(impulses, impulse);
    collected.firedEffects.clear();
    collected.weenieHooks.clear();
    collected.impulses.clear();
}

void HookMerge::End(EffectTrack& track) {
    for (const EffectHook& hook : effects) {
        if (!(hook.time < phase)) continue;
        const auto old = std::ranges::find(track.firedEffects, hook.effect, &EffectHook::effect);
        if (old == track.firedEffects.end()) {
            track.firedEffects.push_back(hook);
        } else {
            *old = hook;
        }
        track.AddStartedKey(hook.effect);
    }
    for (const WeenieHook& hook : weenies) {
        if (rule.mergesWeenies ? !(hook.time < phase) : hook.time > phase) continue;
        const auto isSame = [&](const WeenieHook& each) {
            return each.type == hook.type && each.data == hook.data && (rule.mergesWeenies || each.time == hook.time);
        };
        if (std::ranges::none_of(track.weenieHooks, isSame)) track.weenieHooks.push_back(hook);
    }
    for (const Impulse& impulse : impulses) {
        if (impulse.time <= phase) EffectTrack::Add(track.impulses, impulse);
    }
}
