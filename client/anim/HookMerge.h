#pragma once

// Several animations that play as one also have one set of hooks. Each contributes its own by its weight, so that an
// effect that two walks begin at different times begins once, between them: the first of one animation with the first
// of the others, and the second with the second. One that lacks a hook makes it weaker, but does not change its time.
// What else makes one of them differs from kind to kind of animation.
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
    template <class Hook>
    struct Common {
        Hook hook;
        float weight = 0;     // of those that have it
        bool isTold = false;  // by the animation whose turn it is
    };
    template <class Hook>
    static Hook& Join(std::vector<Common<Hook>>& commons, const Hook& hook, float weight);
    template <class Hook, class MeetAgain>
    void AddDue(std::vector<Common<Hook>>& commons, std::vector<Hook>& track, const MeetAgain& meetAgain) const;

    void AddEffect(const EffectHook& hook, float weight);

    Rule rule = BlendSpace;
    float phase = 0;
    std::vector<Common<EffectHook>> effects;
    std::vector<Common<WeenieHook>> weenies;
    std::vector<WeenieHook> ownWeenies;  // where they are not merged
    std::vector<Impulse> impulses;
};
