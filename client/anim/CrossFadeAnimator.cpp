/*
 * Plays one variant, or two while the slider state ramps from its current index to its target.
 * ForEachPlaying reads that state and hands out the weights; pose, duration and hooks are all made
 * from what it visits. Without a state nothing is visited, and the duration is 0.
 */
#include "client/anim/CrossFadeAnimator.h"

#include "client/anim/MotionParamTable.h"

// Null for one that is not there.
AnimData* CrossFadeAnimator::GetVariant(float index) {
    // Negated so that a NaN is refused too, since converting it to an integer is undefined.
    // Fractions are cut off: of three variants, 2.9 gives the last, and 3 gives null.
    if (!(index >= 0 && index < static_cast<float>(variants.size()))) return nullptr;
    return variants[static_cast<size_t>(index)].Get();
}

template <class Visit>
bool CrossFadeAnimator::ForEachPlaying(const MotionContext& context, const Visit& visit) {
    const SliderState* const state = context.visualObject.GetSliderState(slider);
    AnimData* const current = state ? GetVariant(state->currentIndex) : nullptr;
    // The target counts only during a ramp.
    AnimData* next = state && state->ramping ? GetVariant(state->targetIndex) : nullptr;
    // When both indices lead to the same animation, it plays once with full weight instead of
    // being visited twice.
    if (next == current) next = nullptr;
    // A fraction of 0.25 gives the current variant 0.75 and the next 0.25. At 1 the current one is
    // no longer visited, even if the state is still ramping.
    const float part = next ? std::clamp(state->fraction, 0.0f, 1.0f) : 0;
    if (current && part < 1) visit(*current, 1 - part);
    if (next && part > 0) visit(*next, part);
    return current != nullptr;
}

void CrossFadeAnimator::Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) {
    if (weight == 0) return;
    ForEachPlaying(context,
                   [&](AnimData& animation, float part) { animation.Evaluate(context, weight * part, phase, pose); });
}

float CrossFadeAnimator::GetDuration(const MotionContext& context) {
    float duration = 0;
    // Halfway from a cycle of 2 seconds to one of 1 second, this makes 1.5.
    ForEachPlaying(context,
                   [&](AnimData& animation, float part) { duration += part * animation.GetDuration(context); });
    return duration;
}

bool CrossFadeAnimator::CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool) {
    // The phase is wrapped once for both variants, which are therefore asked without wrapping.
    merge.Begin(WrappedPhase(phase), HookMerge::CrossFade);
    const bool isPlaying = ForEachPlaying(context, [&](AnimData& animation, float part) {
        animation.CollectHooks(context, merge.Limit(), merge.collected, false);
        merge.Add(part);
    });
    merge.End(track);
    return isPlaying;
}

void CrossFadeAnimator::CollectDependencies(QualifiedDataIDSet& out) const {
    // All variants count, not just those that play now, as the slider may turn to another at any
    // time.
    for (const AnimReference& each : variants)
        out.Add(each.ID());
}

void CrossFadeAnimator::CollectAnimations(std::vector<DataID>& out) {
    for (AnimReference& each : variants)
        each.CollectAnimations(out);
}

bool CrossFadeAnimator::UsesAnimation(DataID id) {
    return std::ranges::any_of(variants, [id](AnimReference& each) { return each.Uses(id); });
}

bool CrossFadeAnimator::Validate(uint32_t partCount, DataID, std::vector<PString>& reports) {
    // One variant that does not fit spoils the whole, but the rest are still asked and can report.
    bool isGood = true;
    for (AnimReference& each : variants)
        isGood &= each.Validate(partCount, reports, true);
    return isGood;
}
