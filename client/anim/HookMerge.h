#pragma once

// Several animations that play as one also have one set of hooks. Each contributes its own by its weight, so that an
// effect that two walks begin at different times begins once, between them. What makes one of them differs from kind to
// kind of animation.
//
//     merge.Begin(phase, HookMerge::BlendSpace);
//     animation.CollectHooks(context, merge.Limit(), merge.collected, false);
//     merge.Add(weight);
//     ...
//     merge.End(track);
//
// It keeps its memory from use to use.

#include "client/anim/EffectTrack.h"

class HookMerge {
public:
    struct Rule {
        bool seesWholeCycle;  // hooks that are not due yet have a say in the common time
        bool mergesWeenies;
        bool mergesVariation;  // and how probable an effect is; else neither varies
    };
    static constexpr Rule BlendSpace{true, true, true};
    static constexpr Rule CrossFade{true, false, true};
    static constexpr Rule Blend{false, false, false};

    void Begin(float currentPhase, const Rule& newRule);
    // Up to where each animation is to add its hooks to `collected`.
    float Limit() const { return rule.seesWholeCycle ? 1 : phase; }
    void Add(float weight);
    // Adds what is due. A hook that the track has already gets its new time and strength, and does not happen again.
    void End(EffectTrack& track);

    EffectTrack collected;

private:
    void AddEffect(const EffectHook& hook, float weight);
    void AddWeenie(const WeenieHook& hook, float weight);

    Rule rule = BlendSpace;
    float phase = 0;
    std::vector<EffectHook> effects;
    std::vector<WeenieHook> weenies;
    std::vector<Impulse> impulses;
};
