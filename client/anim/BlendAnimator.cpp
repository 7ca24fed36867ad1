/*
 * Shares out a weight of 1 between a base animation and children whose shares are motion
 * parameters. ForEachPlaying works out the shares, and pose, duration and hooks all go through it,
 * so they agree on who plays.
 */
#include "client/anim/BlendAnimator.h"

template <class Visit>
void BlendAnimator::ForEachPlaying(const MotionContext& context, const Visit& visit) {
    // The two lists are read independently and may differ in length; what is left over in the
    // longer one does not play.
    const size_t count = std::min(children.size(), weightParameters.size());
    const auto weightOf = [&](size_t i) {
        const float value = context.visualObject.GetMotionParameter(weightParameters[i]);
        // Negative values end up as 0 here too.
        return value < LeastWeight ? 0 : value;
    };
    float sum = 0;
    for (size_t i = 0; i < count; i++)
        sum += weightOf(i);

    // The base gets what the children leave: 0.3 and 0.5 leave it 0.2. Children that ask for more
    // than 1 are scaled down and the base is silent: 0.9 and 0.6 become 0.6 and 0.4.
    const float ofBase = std::max(1 - sum, 0.0f), factor = sum > 1 ? 1 / sum : 1;
    AnimData* const playedBase = ofBase > 0 ? base.Get() : nullptr;
    if (playedBase) visit(*playedBase, ofBase);
    for (size_t i = 0; i < count; i++) {
        const float weight = weightOf(i) * factor;
        // The share of a child that gives null is lost; the others are not scaled up for it.
        AnimData* const child = weight > 0 ? children[i].Get() : nullptr;
        if (child) visit(*child, weight);
    }
}

void BlendAnimator::Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) {
    if (weight == 0) return;
    ForEachPlaying(context,
                   [&](AnimData& animation, float part) { animation.Evaluate(context, weight * part, phase, pose); });
}

float BlendAnimator::GetDuration(const MotionContext& context) {
    float duration = 0;
    ForEachPlaying(context,
                   [&](AnimData& animation, float part) { duration += part * animation.GetDuration(context); });
    return duration;
}

bool BlendAnimator::CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool) {
    // Wrapped here, so the children are asked without wrapping and the caller's flag is not read.
    merge.Begin(WrappedPhase(phase), HookMerge::Blend);
    ForEachPlaying(context, [&](AnimData& animation, float part) {
        animation.CollectHooks(context, merge.Limit(), merge.collected, false);
        merge.Add(part);
    });
    merge.End(track);
    return true;
}

void BlendAnimator::CollectDependencies(QualifiedDataIDSet& out) const {
    out.Add(base.ID());
    for (const AnimReference& each : children)
        out.Add(each.ID());
}

void BlendAnimator::CollectAnimations(std::vector<DataID>& out) {
    for (AnimReference& each : children)
        each.CollectAnimations(out);
}

bool BlendAnimator::UsesAnimation(DataID id) {
    return std::ranges::any_of(children, [id](AnimReference& each) { return each.Uses(id); });
}

bool BlendAnimator::Validate(uint32_t partCount, DataID, std::vector<PString>& reports) {
    // One good child is enough, and having none is not. The |= does not stop early, so each child
    // gets to report.
    bool isAnyGood = false;
    for (AnimReference& each : children)
        isAnyGood |= each.Validate(partCount, reports, false);
    return isAnyGood;
}
