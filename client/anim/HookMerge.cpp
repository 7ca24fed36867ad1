/*
 * Blends the hooks of several animations into one set and carries over to a track those whose time
 * has come. Begin empties the lists and sets phase and rule, which the later calls depend on. For
 * each animation the caller fills `collected`, and Add folds it into the common hooks by weight
 * and empties it again. End compares the outcome with what the track already holds, so that a
 * repeated hook is updated or left alone rather than added twice.
 */
#include "client/anim/HookMerge.h"

namespace {

bool AreAlike(const EffectHook& a, const EffectHook& b) {
    return a.effect == b.effect && a.stop == b.stop;
}
bool AreAlike(const WeenieHook& a, const WeenieHook& b) {
    return a.type == b.type && a.data == b.data;
}

template <class Hook>
void AddOwn(const std::vector<Hook>& hooks, float phase, std::vector<Hook>& track) {
    for (const Hook& hook : hooks) {
        if (hook.time <= phase) EffectTrack::Add(track, hook);
    }
}

}  // namespace

void HookMerge::Begin(float currentPhase, const Rule& newRule) {
    phase = currentPhase;
    rule = newRule;
    effects.clear();
    weenies.clear();
    ownWeenies.clear();
    impulses.clear();
}

template <class Hook>
Hook& HookMerge::Join(std::vector<Common<Hook>>& commons, const Hook& hook, float weight) {
    // A common hook already told in this turn is passed over, so the second of two alike hooks in
    // one animation finds or makes a second common one.
    auto common = std::ranges::find_if(
        commons, [&](const Common<Hook>& each) { return !each.isTold && AreAlike(each.hook, hook); });
    if (common == commons.end()) common = commons.insert(common, {.hook = hook});
    common->isTold = true;
    common->weight += weight;
    // A running weighted mean: time 0.2 at weight 0.25, then 0.4 at weight 0.75, gives 0.2 + 0.2 *
    // 0.75 / 1 = 0.35.
    common->hook.time += (hook.time - common->hook.time) * weight / common->weight;
    return common->hook;
}

void HookMerge::AddEffect(const EffectHook& hook, float weight) {
    // Intensity starts at 0 because AddEffect sums the shares, the first one included. The sum is
    // not divided by the weight: an effect of intensity 1 that only one animation of weight 0.5
    // has ends at 0.5.
    const EffectHook first{.effect = hook.effect,
                           .stop = hook.stop,
                           .time = hook.time,
                           .intensity = 0,
                           .probability = rule.mergesVariation ? 0.0f : 1.0f};
    EffectHook& common = Join(effects, first, weight);
    common.intensity += weight * hook.intensity;
    if (!rule.mergesVariation) return;
    common.intensityVar += weight * hook.intensityVar;
    common.probability += weight * hook.probability;
}

void HookMerge::Add(float weight) {
    for (auto& each : effects)
        each.isTold = false;
    for (auto& each : weenies)
        each.isTold = false;
    for (const EffectHook& hook : collected.firedEffects)
        AddEffect(hook, weight);
    for (const WeenieHook& hook : collected.weenieHooks) {
        if (rule.mergesWeenies) {
            Join(weenies, hook, weight);
        } else {
            EffectTrack::Add(ownWeenies, hook);
        }
    }
    for (const Impulse& impulse : collected.impulses)
        EffectTrack::Add(impulses, impulse);
    collected.firedEffects.clear();
    collected.weenieHooks.clear();
    collected.impulses.clear();
}

// Of several that are alike, the first one is the first in the track, too.
template <class Hook, class MeetAgain>
void HookMerge::AddDue(std::vector<Common<Hook>>& commons, std::vector<Hook>& track, const MeetAgain& meetAgain) const {
    // Averaging may have changed the order, and the loop below stops at the first hook that is not
    // due.
    std::ranges::sort(commons, {}, [](const Common<Hook>& each) { return each.hook.time; });
    for (size_t i = 0; i < commons.size() && commons[i].hook.time < phase; i++) {
        const Hook& hook = commons[i].hook;
        const auto isAlike = [&hook](const Hook& each) { return AreAlike(each, hook); };
        // Counts the alike hooks before this one, to pair it with the same occurrence in the
        // track. With 2 before it, the search passes over two alike hooks and takes the third.
        auto earlier = std::count_if(commons.begin(), commons.begin() + static_cast<ptrdiff_t>(i),
                                     [&](const Common<Hook>& each) { return isAlike(each.hook); });
        const auto old = std::ranges::find_if(track, [&](const Hook& each) { return isAlike(each) && earlier-- == 0; });
        if (old == track.end()) {
            track.push_back(hook);
        } else {
            meetAgain(*old, hook);
        }
    }
}

void HookMerge::End(EffectTrack& track) {
    AddDue(effects, track.firedEffects, [](EffectHook& old, const EffectHook& hook) { old = hook; });
    for (const auto& [hook, weight, isTold] : effects) {
        // The same bound as in AddDue, so the keys marked as started belong to the effects just
        // added or updated.
        if (hook.time < phase) track.AddStartedKey(hook.effect);
    }
    AddDue(weenies, track.weenieHooks, [](WeenieHook&, const WeenieHook&) {});
    AddOwn(ownWeenies, phase, track.weenieHooks);
    AddOwn(impulses, phase, track.impulses);
}
