/*
 * Spreads a weight of 1 over the grid points around the current parameter values, and plays the
 * animations there by their shares. ComputeWeights fills the shared list of weights by a recursion
 * over the dimensions, anew for each pose, duration or collection of hooks, as parameters may have
 * changed. The recursion indexes without checks and relies on the grid that HasWholeGrid demands.
 */
#include "client/anim/BlendSpaceAnimator.h"

void BlendSpaceAnimator::SpreadWeight(const MotionContext& context, size_t dimension, size_t index, size_t stride,
                                      float weight) {
    // This also ends the step beyond the last sample, whose weight is 0, before its index is used.
    if (weight == 0) return;
    if (dimension == dimensions.size()) {
        weights[index] += weight;
        return;
    }
    const std::vector<float>& samples = dimensions[dimension].samples;
    // Values outside the samples play the outermost ones. The clamp also keeps `upper` past the
    // first sample, so that `lower` cannot fall below 0.
    const float value = std::clamp(context.visualObject.GetMotionParameter(dimensions[dimension].parameter), samples[0],
                                   samples.back());
    const auto upper = std::ranges::upper_bound(samples, value);
    const size_t lower = static_cast<size_t>(upper - samples.begin()) - 1;
    // With samples 0, 2 and 6, a value of 3 lies between 2 and 6: part is 0.25, so sample 1 gets
    // 0.75 of the weight and sample 2 gets 0.25.
    const float part = upper == samples.end() ? 0 : (value - samples[lower]) / (*upper - samples[lower]);
    // One step in the next dimension skips a whole row of this one. With 3 samples, then 2, the
    // strides are 1 and 3, and the point (1, 1) is animation 4.
    const size_t next = stride * samples.size();
    SpreadWeight(context, dimension + 1, index + lower * stride, next, weight * (1 - part));
    SpreadWeight(context, dimension + 1, index + (lower + 1) * stride, next, weight * part);
}

void BlendSpaceAnimator::ComputeWeights(const MotionContext& context) {
    weights.assign(animations.size(), 0);
    // Without dimensions the whole weight falls to animation 0, the only one such a grid has.
    if (!animations.empty()) SpreadWeight(context, 0, 0, 1, 1);
}

template <class Visit>
void BlendSpaceAnimator::ForEachPlaying(const MotionContext& context, const Visit& visit) {
    ComputeWeights(context);
    for (size_t i = 0; i < animations.size(); i++) {
        // Shares this small are dropped without scaling up the rest.
        if (weights[i] < Tolerance) continue;
        if (AnimData* const animation = animations[i].Get()) visit(*animation, weights[i]);
    }
}

void BlendSpaceAnimator::Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) {
    if (weight == 0) return;
    ForEachPlaying(context,
                   [&](AnimData& animation, float part) { animation.Evaluate(context, weight * part, phase, pose); });
}

float BlendSpaceAnimator::GetDuration(const MotionContext& context) {
    float duration = 0;
    ForEachPlaying(context,
                   [&](AnimData& animation, float part) { duration += part * animation.GetDuration(context); });
    return duration;
}

bool BlendSpaceAnimator::CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool) {
    merge.Begin(WrappedPhase(phase), HookMerge::BlendSpace);
    ForEachPlaying(context, [&](AnimData& animation, float part) {
        animation.CollectHooks(context, merge.Limit(), merge.collected, false);
        merge.Add(part);
    });
    merge.End(track);
    return true;
}

void BlendSpaceAnimator::CollectDependencies(QualifiedDataIDSet& out) const {
    for (const AnimReference& each : animations)
        out.Add(each.ID());
}

void BlendSpaceAnimator::CollectAnimations(std::vector<DataID>& out) {
    for (AnimReference& each : animations)
        each.CollectAnimations(out);
}

bool BlendSpaceAnimator::UsesAnimation(DataID id) {
    return std::ranges::any_of(animations, [id](AnimReference& each) { return each.Uses(id); });
}

bool BlendSpaceAnimator::Validate(uint32_t partCount, DataID, std::vector<PString>& reports) {
    // Each animation has to fit, and each is asked even after one has failed, so that all can
    // report.
    bool isGood = true;
    for (AnimReference& each : animations)
        isGood &= each.Validate(partCount, reports, true);
    return isGood;
}

bool BlendSpaceAnimator::HasWholeGrid() const {
    size_t points = 1;
    for (const BlendDimension& each : dimensions) {
        // Negated so that a NaN fails as well as an equal or smaller neighbour. Finite ends and a
        // strict rise then leave only finite samples between them.
        const auto goesBack = [](float a, float b) { return !(a < b); };
        if (each.samples.empty() || !std::isfinite(each.samples[0]) || !std::isfinite(each.samples.back()) ||
            std::ranges::adjacent_find(each.samples, goesBack) != each.samples.end()) {
            return false;
        }
        points *= each.samples.size();
        // Checked after each factor, so the product is cut off early instead of growing through a
        // long list of dimensions.
        if (points > animations.size()) return false;
    }
    // Samples of size 1 add dimensions without adding points, so the number needs a limit of its
    // own. Each dimension splits the weight in two, which makes at most 256 ends for 8.
    return dimensions.size() <= MostDimensions && points == animations.size();
}

bool BlendSpaceAnimator::Serialize(PackCursor& cursor) {
    return PackFields(cursor, dimensions, animations) && HasWholeGrid();
}
